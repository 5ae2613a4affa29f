#include "config/entrysettings.h"

#include "controls/listitems.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/entrysettings.h"

#include <QLabel>
#include <QListWidget>

namespace {

// As people read it: "[VALOR] > 0: O valor é obrigatório".
QString readable(const QString &line)
{
    const RuleText rule = RuleText::parse(line);
    const QString compared = QStringList{rule.left, rule.comparison, rule.right}.join(u' ').trimmed();
    return compared.isEmpty() && rule.message.isEmpty() ? line : compared + QStringLiteral(": ") + rule.message;
}

QString readableLines(const QString &rules)
{
    QStringList lines;
    for (const QString &line : linesOf(rules))
        lines += readable(line);
    return lines.join(QStringLiteral("\r\n"));
}

// The tax numbers of companies and people are checked alone.
bool comparesTwo(const RuleText &rule)
{
    return rule.comparison != u"CGC" && rule.comparison != u"CPF";
}

QString listCaption(const FieldRecord &field)
{
    if (field.type == u"String")
        return QStringLiteral("&Opções de Valores para o Campo:");
    return field.type == u"CheckBox" ? QStringLiteral("Campos CheckBox &relacionados")
                                     : QStringLiteral("Formulas de Valida&ção do Campo");
}

} // namespace

TFrmDataEntry::TFrmDataEntry(PageEditor &editor, QWidget *owner)
    : Form(QStringLiteral("Configuração para Entrada de Dados do Campo"), owner), editor(editor),
      fields(editor.project.Fields)
{
    const FieldRecord field = fieldFrom(fields.row());
    beginGroup(QStringLiteral("%1 (%2)").arg(field.description, field.type));
    check(QStringLiteral("ISENTRY"), QStringLiteral("Campo &digitado na Entrada de Dados"), {fields, FIELDS::ISENTRY});
    whenTyped.push_back(
        text(QStringLiteral("SUMARYFIELD"), QStringLiteral("Descrição do Ca&mpo:"), {fields, FIELDS::SUMARY}, 40));
    whenTyped.push_back(memo(QStringLiteral("INSTRUCOES"), QStringLiteral("&Instruções de Preenchimento:"),
                             {fields, FIELDS::INSTRUCOES}));
    listFields();
    if (hasTypedCase(field))
        whenTyped.push_back(radio(QStringLiteral("AUX1"), QStringLiteral("Letras digitadas"),
                                  {QStringLiteral("LowerCase"), QStringLiteral("Normal"), QStringLiteral("UpperCase")},
                                  {fields, FIELDS::AUX1}, 3));
    if (hasRange(field)) {
        beginLine(QStringLiteral("Intervalo aceito:"));
        rangeMin =
            optional(QStringLiteral("RANGEMIN"), QStringLiteral("d&e"), {fields, FIELDS::RANGEMIN}, field.decimals);
        whenTyped.push_back(rangeMin);
        whenTyped.push_back(
            optional(QStringLiteral("RANGEMAX"), QStringLiteral("a&té"), {fields, FIELDS::RANGEMAX}, field.decimals));
        endLine();
    }
    if (field.type == u"String")
        whenTyped.push_back(check(QStringLiteral("AUX3"), QStringLiteral("&Uso Obrigatório"), {fields, FIELDS::AUX3}));
    if (field.type == u"Memo" || field.type == u"Graphic")
        whenTyped.push_back(check(QStringLiteral("PROTEGIDO"), QStringLiteral("&Protegido?"), {fields, FIELDS::AUX3}));
    check(QStringLiteral("OBRIGATORIO"), QStringLiteral("Utiliza o &valor Default do campo na Entrada de Dados?"),
          {fields, FIELDS::OBRIGATORIO});
    endGroup();
    helpTopic(QStringLiteral("vejadataentry"));
    confirm(QStringLiteral("btnconfirmacampo"), QStringLiteral("Con&firma"), [this]() -> Result<> {
        FieldRecord field = fieldFrom(fields.row());
        auto finished = finishEntrySettings(field);
        if (!finished)
            rangeMin->setFocus();
        else if (isPending())
            setRow(fields, field);
        this->editor.project.Modified = this->editor.project.Modified || isPending();
        return finished;
    });
    cancel(QStringLiteral("Btncancelacampo"), QStringLiteral("&Cancela"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

// What the list holds depends on the type; most types have none.
void TFrmDataEntry::listFields()
{
    const FieldRecord field = fieldFrom(fields.row());
    if (!hasRules(field) && field.type != u"String" && field.type != u"CheckBox")
        return;
    const Value<QString> stored(fields, FIELDS::COMBO);
    const auto asTyped = [](const QString &text) { return text; };
    QPlainTextEdit *list = memo(QStringLiteral("COMBO"), listCaption(field),
                                hasRules(field) ? stored.as<QString>(readableLines, asTyped) : stored);
    whenTyped.push_back(list);
    if (!hasRules(field)) {
        list->setPlaceholderText(field.type == u"String"
                                     ? QStringLiteral("Um valor por linha. Sem nenhum, qualquer valor é aceito")
                                     : QStringLiteral("O nome de um campo em cada linha"));
        return;
    }
    list->setReadOnly(true);
    beginLine(QStringLiteral(" "));
    whenTyped.push_back(
        button(QStringLiteral("Button1"), QStringLiteral("I&ncluir..."), [this] { return includeRule(); }));
    whenTyped.push_back(
        button(QStringLiteral("Button2"), QStringLiteral("A&lterar..."), [this] { return changeRules(); }));
    endLine();
}

void TFrmDataEntry::refresh()
{
    const bool typed = fields.text(FIELDS::ISENTRY) == u"S";
    for (QWidget *control : whenTyped)
        control->setEnabled(typed);
}

Result<> TFrmDataEntry::includeRule()
{
    RuleText rule;
    rule.left = u'[' + fields.text(FIELDS::DESCRIPTION) + u']';
    if (TFrmIncFormulasCampo dialog(rule, QStringLiteral("Incluir Formulas de Validação do Campo"), this);
        dialog.exec() != Accepted)
        return Error::givenUp();
    fields.set(FIELDS::COMBO, (linesOf(fields.text(FIELDS::COMBO)) << rule.text()).join(QStringLiteral("\r\n")));
    return {};
}

Result<> TFrmDataEntry::changeRules()
{
    QStringList rules = linesOf(fields.text(FIELDS::COMBO));
    if (TFrmExcFormulaCampo dialog(rules, this); dialog.exec() != Accepted)
        return Error::givenUp();
    fields.set(FIELDS::COMBO, rules.join(QStringLiteral("\r\n")));
    return {};
}

TFrmIncFormulasCampo::TFrmIncFormulasCampo(RuleText &rule, const QString &title, QWidget *owner)
    : Form(title, owner), rule(rule)
{
    static const QStringList comparisons{QStringLiteral("="),   QStringLiteral(">"),  QStringLiteral("<"),
                                         QStringLiteral(">="),  QStringLiteral("<="), QStringLiteral("<>"),
                                         QStringLiteral("CGC"), QStringLiteral("CPF")};
    QLineEdit *left = capitals(QStringLiteral("EXP1"), QStringLiteral("Expressão &1:"), rule.left);
    QComboBox *comparison = choice(QStringLiteral("ComboBox1"), QStringLiteral("C&ondicional:"), comparisons,
                                   {[&rule] { return int(comparisons.indexOf(rule.comparison)); },
                                    [&rule](int item) { rule.comparison = comparisons.value(item); }});
    right = capitals(QStringLiteral("EXP2"), QStringLiteral("Expressão &2:"), rule.right);
    QLineEdit *message = text(QStringLiteral("mens"), QStringLiteral("&Mensagem de Erro:"), rule.message);
    message->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    confirm(QStringLiteral("Button3"), QStringLiteral("Con&Firma"), [=, this, &rule]() -> Result<> {
        const auto missing = [](QWidget *control, const QString &text) {
            control->setFocus();
            return Error{text};
        };
        if (rule.left.trimmed().isEmpty())
            return missing(left, QStringLiteral("Expressão1 não foi informada"));
        if (rule.comparison.isEmpty())
            return missing(comparison, QStringLiteral("Condicional não foi informada"));
        if (comparesTwo(rule) && rule.right.trimmed().isEmpty())
            return missing(right, QStringLiteral("Expressão não foi informada"));
        if (rule.message.trimmed().isEmpty())
            return missing(message, QStringLiteral("Mensagem de erro não foi informada"));
        return {};
    });
    cancel(QStringLiteral("Button2"), QStringLiteral("&Cancela"));
    comparison->setFocus();
}

void TFrmIncFormulasCampo::refresh()
{
    if (!comparesTwo(rule))
        rule.right.clear();
    right->setEnabled(comparesTwo(rule));
}

TFrmExcFormulaCampo::TFrmExcFormulaCampo(QStringList &rules, QWidget *owner)
    : Form(QStringLiteral("Alterar Formulas de Validação do Campo"), owner), lines(rules), list(new QListWidget(this))
{
    field(QStringLiteral("ListBox1"), {}, list);
    list->setMinimumWidth(60 * fontMetrics().averageCharWidth());
    show(0);
    connect(list, &QListWidget::itemDoubleClicked, this, [this] { attempt([this] { return change(); }); });
    action(QStringLiteral("Button1"), QStringLiteral("&Excluir"), [this]() -> Result<> {
        if (const int row = list->currentRow(); row >= 0) {
            lines.removeAt(row);
            show(row);
        }
        return {};
    });
    action(QStringLiteral("Button4"), QStringLiteral("&Alterar..."), [this] { return change(); });
    confirm(QStringLiteral("Button3"), QStringLiteral("Con&Firma"), [this, &rules]() -> Result<> {
        rules = lines;
        return {};
    });
    cancel(QStringLiteral("Button2"), QStringLiteral("&Cancela"));
}

void TFrmExcFormulaCampo::show(int row)
{
    list->clear();
    for (const QString &line : std::as_const(lines))
        list->addItem(readable(line));
    list->setCurrentRow(qMin(row, list->count() - 1));
}

Result<> TFrmExcFormulaCampo::change()
{
    const int row = list->currentRow();
    if (row < 0)
        return Error{QStringLiteral("Nenhuma formula de validação foi selecionada")};
    RuleText rule = RuleText::parse(lines[row]);
    if (TFrmIncFormulasCampo dialog(rule, QStringLiteral("Alteração de Formula de Validação do Campo"), this);
        dialog.exec() != Accepted)
        return Error::givenUp();
    lines[row] = rule.text();
    show(row);
    return {};
}

TFrmKey::TFrmKey(QString &code, QWidget *owner) : Form(QStringLiteral("Definição de Chave"), owner)
{
    QStringList captions{QStringLiteral("No Key"), QStringLiteral("Primary Key")},
        codes{QString(), QStringLiteral("PK")};
    for (int i = 1; i <= 8; ++i) {
        captions += QStringLiteral("Alternate Key %1").arg(i);
        codes += QStringLiteral("AK%1").arg(i);
    }
    radio(QStringLiteral("RadioGroup1"), QStringLiteral("Definição de Chave"), captions, coded<QString>(code, codes));
    confirm(QStringLiteral("Button1"), QStringLiteral("Con&Firma"));
    cancel(QStringLiteral("Button2"), QStringLiteral("&Cancela"));
}
