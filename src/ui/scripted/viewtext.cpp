#include "scripted/viewtext.h"

#include "scripted/scripttext.h"

#include <QFileInfo>
#include <QLabel>

TFrmViewText::TFrmViewText(QWidget *owner)
    : Form("Arquivo Texto", owner), name(note(" Arquivo Texto: ")), shown(new ScriptText(this))
{
    shown->setReadOnly(true);
    shown->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    shown->setLineWrapMode(QPlainTextEdit::WidgetWidth);
    shown->setWordWrapMode(QTextOption::WrapAnywhere);
    field("Memo1", {}, shown);
    shown->setMinimumSize(90 * shown->fontMetrics().averageCharWidth(), 8 * shown->fontMetrics().lineSpacing());
    QPalette colors = shown->palette(); // the selection is seen while the user types in the script
    colors.setBrush(QPalette::Inactive, QPalette::Highlight, colors.brush(QPalette::Active, QPalette::Highlight));
    colors.setBrush(QPalette::Inactive, QPalette::HighlightedText,
                    colors.brush(QPalette::Active, QPalette::HighlightedText));
    shown->setPalette(colors);
    beginLine();
    position = new QLabel(this);
    field("posicao", {}, position);
    button("btnprimeira", "<<", [this] { return showLine(1); });
    button("btnanterior", "<", [this] { return showLine(qMax<qint64>(1, current - 1)); });
    button("btnproxima", ">", [this] { return showLine(current + 1); });
    button("btnultima", ">>", [this] { return showLine(lines.count()); });
    lineNumber = new QLabel(this);
    field("linha", {}, lineNumber);
    endLine();
    connect(shown, &QPlainTextEdit::cursorPositionChanged, this, &TFrmViewText::updatePosition);
    connect(shown, &QPlainTextEdit::selectionChanged, this, &TFrmViewText::updatePosition);
    updatePosition();
}

Result<> TFrmViewText::open(const QString &path)
{
    if (auto opened = lines.open(path); !opened)
        return opened;
    name->setText("Arquivo " + QFileInfo(path).fileName());
    return showLine(1);
}

void TFrmViewText::setFieldSeparator(const QString &text)
{
    separator = text;
    updatePosition();
}

Result<> TFrmViewText::showLine(qint64 line)
{
    current = qMin(line, lines.count());
    auto text = lines.line(current);
    if (!text)
        return text.error();
    shown->setPlainText(text->replace(u' ', u'_'));
    lineNumber->setText(current > 0 ? "Linha " + QString::number(current) : QString());
    updatePosition();
    return {};
}

void TFrmViewText::updatePosition()
{
    const int start = shown->selectionStart();
    QString text = QString("(Pos: %1) (Tam: %2)").arg(start + 1).arg(shown->selectionLength());
    if (!separator.isEmpty())
        text += QString(" (Cam: %1)").arg(shown->text().left(start).count(separator) + 1);
    position->setText(text);
}
