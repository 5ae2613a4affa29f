#include "dialogs/expressions.h"

#include "dialogs/masks.h"
#include "platform/messages.h"
#include "platform/typednumber.h"

#include <QApplication>
#include <QClipboard>
#include <QListWidget>
#include <QRegularExpression>
#include <QToolButton>

// The checker counts characters as a text box does: one for a line end.
static QString withoutReturns(QString text)
{
    return text.remove(u'\r');
}

static void putCaret(QPlainTextEdit *box, qsizetype position)
{
    QTextCursor caret = box->textCursor();
    caret.setPosition(int(position));
    box->setTextCursor(caret);
    box->setFocus();
}

// Whoever tests expressions is told that they are right, too, and of sums that others work out in another order.
static Result<> told(QWidget &dialog, Result<> tested, const QStringList &expressions)
{
    if (!tested)
        return tested;
    const bool isSurprising =
        std::ranges::any_of(expressions, [](const QString &each) { return TextExpression(each, {}).multipliesSums(); });
    // A thousand and a day, for those who wrote them.
    const QRegularExpression misleading(QStringLiteral(R"(\s*([1-9]\d{0,2}\.\d{3}|\d+/\d+/\d+)\s*)"));
    QString text = "Expressão OK";
    if (isSurprising)
        text += "\n\nAs contas são feitas da esquerda para a direita. Para multiplicar ou dividir antes de somar, use "
                "parênteses.";
    if (expressions.indexOf(misleading) >= 0)
        text += "\n\nMas 1.500 é 1,5, e uma data fica entre apóstrofos: '01/01/2027'.";
    messages().inform(&dialog, text);
    return {};
}

static void asExpressionBox(QPlainTextEdit *box, int lines)
{
    QFont font("Courier New");
    font.setStyleHint(QFont::TypeWriter);
    box->setFont(font);
    const int line = box->fontMetrics().height();
    box->setMinimumHeight(lines * line + 2 * line / 3);
    box->setMaximumHeight(3 * lines * line / 2);
    box->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // lines are wrapped
}

TFrmDigitaTextExpresson::TFrmDigitaTextExpresson(QString &expression, const QList<FieldSlot> &fields, ExpressionUse use,
                                                 QWidget *owner)
    : Form("Conteúdo do Text Expresson", owner), expression(expression), fields(fields), use(use)
{
    edexpressao = memo("edexpressao", {}, expression);
    asExpressionBox(edexpressao, 6);
    operators();
    constants();
    beginColumns();
    QStringList names, shown;
    for (const FieldSlot &field : expressionFields(fields, use)) {
        names += field.name;
        shown += QStringLiteral("%1 (%2)").arg(field.name, fieldTypeWords().value(int(field.type)));
    }
    const auto bracket = [this](const QStringList &names) {
        return [this, names](int row) -> Result<> {
            insert(u'[' + names[row] + u']');
            return {};
        };
    };
    list("fields", "Campos", shown, bracket(names), "Nenhum Campo Selecionado");
    nextColumn();
    const QStringList variables = expressionVariables(use);
    list("variaveis", "Variáveis", variables, bracket(variables), "Nenhuma Variável Selecionada");
    if (const QStringList functions = expressionFunctions(use); !functions.isEmpty()) {
        nextColumn();
        list(
            "funcoes", "Funções", functions, [this, functions](int row) { return includeFunction(functions[row]); },
            "Nenhuma Função Selecionada");
    }
    endColumns();
    action("btnlimpa", "&Limpa", [this]() -> Result<> {
        this->expression.clear();
        return {};
    });
    action("btntesta", "&Testa", [this] { return told(*this, test(), {this->expression}); });
    confirm("btnconfirma", "Con&firma", [this] { return test(); });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaconteudodotextexpression");
    help("btnajuda", "&Ajuda");
    edexpressao->moveCursor(QTextCursor::End);
    edexpressao->setFocus();
}

void TFrmDigitaTextExpresson::operators()
{
    const struct
    {
        const char *name, *caption, *hint;
    } buttons[] = {{"btnmais", "+", "Soma"},
                   {"btnmenos", "-", "Subtração"},
                   {"btnvezes", "*", "Multiplicação"},
                   {"btndivide", "/", "Divisão"},
                   {"btnconcatena", "&", "Concatenação"},
                   {"btnparcelamaior", "P", "Parcela Maior"},
                   {"btnparcelamenor", "p", "Parcelas Menores"},
                   {"btnround", "R", "Round Decimals"},
                   {"btntrunc", "T", "Trunc Decimals"},
                   {"btnagrupa", "()", "Agrupamento"}};
    beginLine();
    for (const auto &[name, caption, hint] : buttons) {
        const QString sign = QLatin1String(caption);
        auto *push = new QToolButton(this);
        push->setText(sign == u"&" ? QStringLiteral("&&") : sign);
        push->setToolTip(QString::fromUtf8(hint));
        push->setFocusPolicy(Qt::NoFocus); // the caret stays where the text goes
        push->setMinimumWidth(2 * fontMetrics().height());
        field(QLatin1String(name), {}, push);
        onClick(push, [this, sign]() -> Result<> {
            if (sign == u"()")
                insert(sign, 1);
            else
                insert(u' ' + sign + u' ');
            return {};
        });
    }
    endLine();
}

void TFrmDigitaTextExpresson::constants()
{
    beginLine("Constante:");
    edconstant = text("edconstant", {}, constant);
    choice("constanttype", {}, {"String", "Numeric", "Float"}, constantType);
    button("btnconstante", "&Incluir", [this]() -> Result<> {
        static constexpr FieldType types[] = {FieldType::String, FieldType::Numeric, FieldType::Float};
        constexpr int AnyDecimals = 10;
        const auto number = typedNumber(constant, constantType == 2 ? AnyDecimals : 0);
        auto written = expressionConstant(types[constantType], constantType > 0 && number ? *number : constant);
        if (!written) {
            edconstant->setFocus();
            return written.error();
        }
        insert(*written);
        return {};
    });
    endLine();
}

QListWidget *TFrmDigitaTextExpresson::list(const QString &name, const QString &caption, const QStringList &items,
                                           const std::function<Result<>(int row)> &include, const QString &nothing)
{
    beginGroup(caption);
    auto *shown = new QListWidget(this);
    shown->addItems(items);
    shown->setMinimumHeight(7 * fontMetrics().height());
    shown->setMinimumWidth(qMin(shown->sizeHintForColumn(0), 40 * fontMetrics().averageCharWidth()) +
                           2 * fontMetrics().height());
    field(name, {}, shown);
    QPushButton *push = button(QStringLiteral("btn") + name, "Incluir", [=]() -> Result<> {
        if (shown->currentRow() < 0)
            return Error{nothing};
        return include(shown->currentRow());
    });
    connect(shown, &QListWidget::itemDoubleClicked, push, &QPushButton::click);
    endGroup();
    return shown;
}

// What was inserted last can be pasted again.
void TFrmDigitaTextExpresson::insert(const QString &text, int caretBack)
{
    QApplication::clipboard()->setText(text);
    edexpressao->insertPlainText(text);
    putCaret(edexpressao, edexpressao->textCursor().position() - caretBack);
}

Result<> TFrmDigitaTextExpresson::includeFunction(const QString &function)
{
    QString mask;
    const auto ask = [&](auto &&editor) { return editor.exec() == Accepted; };
    bool chosen = false;
    if (function == u"Format_Date") {
        mask = "DD/MM/AAAA";
        chosen = ask(TFrmDateEditMask(mask, this));
    } else if (function == u"Format_DateTime") {
        mask = "DD/MM/AAAA HH:MM:SS";
        chosen = ask(TFrmDateTimeEditMask(mask, this));
    } else if (function == u"Format_Time") {
        mask = "HH:MM:SS";
        chosen = ask(TFrmTimeEditMask(mask, this));
    } else if (function == u"Format_Numeric") {
        mask = "00000";
        chosen = ask(TFrmNumericEditMask(mask, "99999", this));
    } else if (function == u"Format_Float") {
        mask = "9.999,99";
        chosen = ask(TFrmFloatEditMask(mask, 2, "9999999999", this));
    } else {
        mask = "N,N";
        chosen = ask(TFrmStringEditMask(mask, QStringLiteral("Xx").repeated(512), this));
    }
    if (!chosen)
        return Error::givenUp();
    const QString call = expressionCall(function, mask);
    insert(call, int(call.size() - call.indexOf(u'(') - 1));
    return {};
}

Result<> TFrmDigitaTextExpresson::test()
{
    if (const auto mistake = CheckExpression(withoutReturns(expression), fields, use)) {
        putCaret(edexpressao, mistake->position);
        return Error{mistake->text};
    }
    putCaret(edexpressao, withoutReturns(expression).size());
    return {};
}

TFrmdigitaiif::TFrmdigitaiif(QString &condition, const QList<FieldSlot> &fields, QWidget *owner)
    : Form("Conteúdo do IIF", owner), parts(ConditionText::parse(condition)), fields(fields)
{
    const QStringList comparisons{"=", ">", "<", ">=", "<=", "<>"};
    if (!comparisons.contains(parts.comparison))
        parts.comparison = comparisons[0];
    part("IF", "EDEXP1", "Button1", parts.left, ExpressionUse::Compared);
    beginLine();
    choice("EDOPER", {}, comparisons, coded<QString>(parts.comparison, comparisons));
    endLine();
    part({}, "EDEXP2", "Button2", parts.right, ExpressionUse::Compared);
    part("THEN", "EDTHEN", "Button3", parts.thenText, ExpressionUse::Result);
    part("ELSE", "EDELSE", "Button4", parts.elseText, ExpressionUse::Result);
    action("btnlimpa", "&Limpa", [this]() -> Result<> {
        parts = ConditionText();
        parts.comparison = u'=';
        return {};
    });
    action("btntesta", "&Testa", [this] {
        return told(*this, test(), {parts.left, parts.right, parts.thenText, parts.elseText});
    });
    confirm("btnconfirma", "Con&firma", [this, &condition]() -> Result<> {
        if (auto right = test(); !right)
            return right;
        condition = parts.text();
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaconteudodoiif");
    help("btnajuda", "&Ajuda");
}

void TFrmdigitaiif::part(const QString &caption, const QString &name, const QString &builder, QString &value,
                         ExpressionUse use)
{
    if (!caption.isEmpty())
        note(caption);
    beginLine();
    QPlainTextEdit *box = memo(name, {}, value);
    asExpressionBox(box, 3);
    box->setMinimumWidth(70 * fontMetrics().averageCharWidth());
    memos.push_back(box);
    button(builder, "...", [this, &value, use]() -> Result<> {
        QString edited = value;
        if (TFrmDigitaTextExpresson dialog(edited, fields, use, this); dialog.exec() != Accepted)
            return Error::givenUp();
        value = edited;
        return {};
    })->setToolTip("Montar a expressão");
    endLine();
}

Result<> TFrmdigitaiif::test()
{
    ConditionText plain = parts;
    for (QString *text : {&plain.left, &plain.right, &plain.thenText, &plain.elseText})
        text->remove(u'\r');
    if (const auto mistake = CheckCondition(plain, fields)) {
        putCaret(memos[size_t(mistake->part)], mistake->position);
        return Error{mistake->text};
    }
    return {};
}
