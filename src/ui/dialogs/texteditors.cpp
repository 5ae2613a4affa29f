#include "dialogs/texteditors.h"

#include "formats/contents.h"
#include "platform/text.h"

#include <QFontDatabase>
#include <QToolButton>

static QFont typewriter()
{
    QFont font("Courier New");
    font.setStyleHint(QFont::TypeWriter);
    return font;
}

TFrmDigitaMemo::TFrmDigitaMemo(QStringList &ContentLines, int MaxLines, int MaxWidth, QWidget *owner)
    : Form("Conteúdo do Campo Memo", owner), typed(ContentLines.join("\r\n"))
{
    auto *lines = memo("Memo1", {}, typed);
    lines->setFont(typewriter());
    lines->setLineWrapMode(QPlainTextEdit::NoWrap);
    lines->setMinimumWidth(60 * fontMetrics().averageCharWidth());
    note(QStringLiteral("Até %1 linhas de %2 caracteres; o que passar disso é cortado.").arg(MaxLines).arg(MaxWidth));
    action("btnlimpa", "&Limpa", [this]() -> Result<> {
        typed.clear();
        return {};
    })->setToolTip("Limpa conteúdo do campo");
    confirm("btnconfirma", "Con&firma", [=, this, &ContentLines]() -> Result<> {
        ContentLines = memoContent(typed, MaxLines, MaxWidth);
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaEdicaodeCampoMemo");
    help("btnajuda", "&Ajuda");
    lines->setFocus();
}

TFrmDigitaViaText::TFrmDigitaViaText(QStringList &Texts, int copies, QWidget *owner)
    : Form("Conteúdo do Campo Via Text", owner)
{
    keepValue(Texts);
    Texts = copyTexts(Texts, copies);
    for (int i = 0; i < Texts.size(); ++i) {
        auto *line = text(QStringLiteral("via%1").arg(i + 1), QStringLiteral("Via %1").arg(i + 1, 2, 10, QChar(u'0')),
                          {[&Texts, i] { return Texts.value(i); }, [&Texts, i](const QString &now) { Texts[i] = now; }},
                          LongestContent);
        line->setFont(typewriter());
        line->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    }
    action("btnlimpa", "&Limpa", [&Texts]() -> Result<> {
        Texts.fill(QString());
        return {};
    });
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("vejaConteudodocampoViaText");
    help("btnajuda", "&Ajuda");
}

TFrmDigitaGroupBox::TFrmDigitaGroupBox(GroupBoxChoice &choice, QWidget *owner)
    : Form("Conteúdo do Campo GroupBox", owner), rows(choice.items)
{
    rows.resize(MostGroupItems);
    text("edtitulo", "&Título:", choice.title, LongestContent);
    beginLine("Colunas:");
    number("edcolunas", {}, choice.columns, 1, 9);
    endLine();
    beginColumns();
    for (int i = 0; i < rows.size(); ++i) {
        if (i == rows.size() / 2)
            nextColumn();
        auto *line =
            text(QStringLiteral("item%1").arg(i + 1), QStringLiteral("%1").arg(i + 1, 2, 10, QChar(u'0')),
                 {[this, i] { return rows[i]; }, [this, i](const QString &now) { rows[i] = now; }}, LongestContent);
        line->setFont(typewriter());
        line->setMinimumWidth(32 * fontMetrics().averageCharWidth());
        lines += line;
    }
    endColumns();

    // They move the item that the caret is in, so they don't take the focus.
    beginLine();
    note("Ordenação dos Campos");
    const struct
    {
        const char *name;
        Qt::ArrowType arrow;
        int by;
    } moves[] = {{"btnsobe", Qt::UpArrow, -1}, {"btndesce", Qt::DownArrow, 1}};
    for (const auto &[name, arrow, by] : moves) {
        auto *push = new QToolButton(this);
        push->setArrowType(arrow);
        push->setFocusPolicy(Qt::NoFocus);
        push->setToolTip("Ordenação dos Campos");
        field(QLatin1String(name), {}, push);
        onClick(push, [this, by = by]() -> Result<> {
            move(by);
            return {};
        });
    }
    endLine();
    action("btnlimpa", "&Limpa", [this]() -> Result<> {
        rows.fill(QString());
        return {};
    });
    confirm("btnconfirma", "Con&firma", [this, &choice]() -> Result<> {
        choice.items = groupItems(rows);
        choice.columns = qMax(1, choice.columns);
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaItensdoGroupBox");
    help("btnajuda", "&Ajuda");
}

void TFrmDigitaGroupBox::move(int by)
{
    const int row = int(lines.indexOf(qobject_cast<QLineEdit *>(focusWidget())));
    if (row < 0 || row + by < 0 || row + by >= rows.size())
        return;
    rows.swapItemsAt(row, row + by);
    lines[row + by]->setFocus();
}
