#include "dialogs/texteditors.h"

#include "render/renderers.h"

#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

TFrmDigitaLabelWrap::TFrmDigitaLabelWrap(QString &text, const ObjectRecord &object, DesignerSettings &settings,
                                         QWidget *owner)
    : Form("Edição de Texto", owner), object(object), settings(settings), ScrollBox1(new QScrollArea(this))
{
    beginLine();
    for (const int dpi : {96, 144, 192, 288}) {
        const int percent = dpi * 100 / 96;
        QPushButton *zoom =
            button(QStringLiteral("btn%1").arg(percent), QStringLiteral("%1%").arg(percent), [this, dpi]() -> Result<> {
                this->settings.LabelEditorDpi = dpi;
                Memo1->moveCursor(QTextCursor::Start);
                Memo1->setFocus();
                return {};
            });
        zooms.emplace_back(dpi, zoom);
    }
    endLine();
    Memo1 = memo("Memo1", {}, text);
    Memo1->setFrameStyle(QFrame::NoFrame);
    Memo1->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    Memo1->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // lines are as long with few of them as with many
    ScrollBox1->setWidget(Memo1);
    ScrollBox1->setWidgetResizable(true);
    ScrollBox1->setFocusPolicy(Qt::NoFocus);
    ScrollBox1->setMinimumSize(60 * fontMetrics().averageCharWidth(), 12 * fontMetrics().height());
    field("ScrollBox1", {}, ScrollBox1);
    connect(Memo1, &QPlainTextEdit::cursorPositionChanged, this, &TFrmDigitaLabelWrap::keepCaretInView);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejaDigitacaodetexto");
    help("btnajuda", "&Ajuda");
    resize(screen()->availableSize().width() * 9 / 10, sizeHint().height());
    Memo1->setFocus();
}

void TFrmDigitaLabelWrap::refresh()
{
    const int dpi = settings.LabelEditorDpi;
    for (const auto &[zoom, push] : zooms)
        push->setEnabled(zoom != dpi);

    QFont font(object.fontName);
    const double exactly = qMax(1, object.fontSize) * dpi / 72.0;
    font.setPixelSize(qMax(1, qRound(exactly)));
    font.setBold(object.fontBold == 'S');
    font.setItalic(object.fontItalic == 'S');
    font.setUnderline(object.fontUnderline == 'S');
    font.setStrikeOut(object.fontStrikeOut == 'S');
    font.setKerning(false);
    font.setHintingPreference(QFont::PreferNoHinting);
    Memo1->setFont(font);

    const bool wraps = object.wordWrap == 'S' || object.wordWrap == 'X';
    const int across = object.rotation == 90 || object.rotation == 270 ? object.height : object.width;
    // The screen has letters of whole pixels alone: the lines grow or shrink with them, and break where the page does.
    const int margins = object.border == 'S' || object.border == 'X' ? Memo1->fontMetrics().horizontalAdvance(u'M') : 0;
    const int width = qRound((wraps ? across : 4096) * dpi / 96.0 * font.pixelSize() / exactly) - margins;
    Memo1->setLineWrapMode(wraps ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
    Memo1->setFixedWidth(width + int(2 * Memo1->document()->documentMargin()) +
                         Memo1->verticalScrollBar()->sizeHint().width());
}

void TFrmDigitaLabelWrap::keepCaretInView()
{
    const QRect caret = Memo1->cursorRect();
    ScrollBox1->ensureVisible(caret.center().x(), 0, 3 * Memo1->fontMetrics().averageCharWidth(), 0);
}

// The zoom is remembered however the editor was left.
void TFrmDigitaLabelWrap::done(int result)
{
    attempt([this] { return settings.saveLabelEditorDpi(); });
    Form::done(result);
}
