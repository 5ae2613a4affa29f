#include "config/entrysettings.h"

#include "controls/listitems.h"
#include "editor/fields.h"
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
    return lines.join("\r\n");
}

// The tax numbers of companies and people are checked alone.
bool comparesTwo(const RuleText &rule)
{
    return rule.comparison != u"CGC" && rule.comparison != u"CPF";
}

QString listCaption(const FieldRecord &field)
{
    if (field.type == u"String")
        return "&Opções de Valores para o Campo:";
    return field.type == u"CheckBox" ? QStringLiteral("Campos CheckBox &relacionados")
                                     : QStringLiteral("Formulas de Valida&ção do Campo");
}

} // namespace

TFrmDataEntry::TFrmDataEntry(PageEditor &editor, QWidget *owner)
    : Form("Configuração para Entrada de Dados do Campo", owner), editor(editor), fields(editor.project.Fields)
{
    const FieldRecord field = fieldFrom(fields.row());
    beginGroup(QStringLiteral("%1 (%2)").arg(field.description, field.type));
    check("ISENTRY", "Campo &digitado na Entrada de Dados", {fields, FIELDS::ISENTRY});
    whenTyped.push_back(text("SUMARYFIELD", "Descrição do Ca&mpo:", {fields, FIELDS::SUMARY}, 40));
    whenTyped.push_back(memo("INSTRUCOES", "&Instruções de Preenchimento:", {fields, FIELDS::INSTRUCOES}));
    listFields();
    if (hasTypedCase(field))
        whenTyped.push_back(
            radio("AUX1", "Letras digitadas", {"LowerCase", "Normal", "UpperCase"}, {fields, FIELDS::AUX1}, 3));
    if (hasRange(field)) {
        beginLine("Intervalo aceito:");
        rangeMin = optional("RANGEMIN", "d&e", {fields, FIELDS::RANGEMIN}, field.decimals);
        whenTyped.push_back(rangeMin);
        whenTyped.push_back(optional("RANGEMAX", "a&té", {fields, FIELDS::RANGEMAX}, field.decimals));
        endLine();
    }
    if (field.type == u"String")
        whenTyped.push_back(check("AUX3", "&Uso Obrigatório", {fields, FIELDS::AUX3}));
    if (field.type == u"Memo" || field.type == u"Graphic")
        whenTyped.push_back(check("PROTEGIDO", "&Protegido?", {fields, FIELDS::AUX3}));
    check("OBRIGATORIO", "Utiliza o &valor Default do campo na Entrada de Dados?", {fields, FIELDS::OBRIGATORIO});
    endGroup();
    helpTopic("vejadataentry");
    confirm("btnconfirmacampo", "Con&firma", [this]() -> Result<> {
        FieldRecord field = fieldFrom(fields.row());
        auto finished = finishEntrySettings(field);
        if (!finished)
            rangeMin->setFocus();
        else if (isPending())
            setRow(fields, field);
        this->editor.project.Modified = this->editor.project.Modified || isPending();
        return finished;
    });
    cancel("Btncancelacampo", "&Cancela");
    help("btnajuda", "&Ajuda");
}

// What the list holds depends on the type; most types have none.
void TFrmDataEntry::listFields()
{
    const FieldRecord field = fieldFrom(fields.row());
    if (!hasRules(field) && field.type != u"String" && field.type != u"CheckBox")
        return;
    const Value<QString> stored(fields, FIELDS::COMBO);
    const auto asTyped = [](const QString &text) { return text; };
    QPlainTextEdit *list =
        memo("COMBO", listCaption(field), hasRules(field) ? stored.as<QString>(readableLines, asTyped) : stored);
    whenTyped.push_back(list);
    if (!hasRules(field)) {
        list->setPlaceholderText(field.type == u"String"
                                     ? QStringLiteral("Um valor por linha. Sem nenhum, qualquer valor é aceito")
                                     : QStringLiteral("O nome de um campo em cada linha"));
        return;
    }
    list->setReadOnly(true);
    beginLine(" ");
    whenTyped.push_back(button("Button1", "I&ncluir...", [this] { return includeRule(); }));
    whenTyped.push_back(button("Button2", "A&lterar...", [this] { return changeRules(); }));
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
    if (TFrmIncFormulasCampo dialog(
            rule, "Incluir Formulas de Validação do Campo", [this](const RuleText &made) { return tryRule(made); },
            this);
        dialog.exec() != Accepted)
        return Error::givenUp();
    fields.set(FIELDS::COMBO, (linesOf(fields.text(FIELDS::COMBO)) << rule.text()).join("\r\n"));
    return {};
}

Result<> TFrmDataEntry::changeRules()
{
    QStringList rules = linesOf(fields.text(FIELDS::COMBO));
    if (TFrmExcFormulaCampo dialog(
            rules, [this](const RuleText &made) { return tryRule(made); }, this);
        dialog.exec() != Accepted)
        return Error::givenUp();
    fields.set(FIELDS::COMBO, rules.join("\r\n"));
    return {};
}

Result<> TFrmDataEntry::tryRule(const RuleText &rule) const
{
    return ::tryRule(rule, fieldTypeOf(fields.text(FIELDS::TYPEFIELD)), fieldsOfPage(editor));
}

TFrmIncFormulasCampo::TFrmIncFormulasCampo(RuleText &rule, const QString &title, const RuleTrial &trial, QWidget *owner)
    : Form(title, owner), rule(rule)
{
    static const QStringList comparisons{"=", ">", "<", ">=", "<=", "<>", "CGC", "CPF"};
    QLineEdit *left = capitals("EXP1", "Expressão &1:", rule.left);
    QComboBox *comparison = choice("ComboBox1", "C&ondicional:", comparisons,
                                   {[&rule] { return int(comparisons.indexOf(rule.comparison)); },
                                    [&rule](int item) { rule.comparison = comparisons.value(item); }});
    right = capitals("EXP2", "Expressão &2:", rule.right);
    QLineEdit *message = text("mens", "&Mensagem de Erro:", rule.message);
    message->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    confirm("Button3", "Con&Firma", [=, this, &rule]() -> Result<> {
        const auto missing = [](QWidget *control, const QString &text) {
            control->setFocus();
            return Error{text};
        };
        if (rule.left.trimmed().isEmpty())
            return missing(left, "Expressão1 não foi informada");
        if (rule.comparison.isEmpty())
            return missing(comparison, "Condicional não foi informada");
        if (comparesTwo(rule) && rule.right.trimmed().isEmpty())
            return missing(right, "Expressão não foi informada");
        if (rule.message.trimmed().isEmpty())
            return missing(message, "Mensagem de erro não foi informada");
        return trial(rule);
    });
    cancel("Button2", "&Cancela");
    comparison->setFocus();
}

void TFrmIncFormulasCampo::refresh()
{
    if (!comparesTwo(rule))
        rule.right.clear();
    right->setEnabled(comparesTwo(rule));
}

TFrmExcFormulaCampo::TFrmExcFormulaCampo(QStringList &rules, RuleTrial trial, QWidget *owner)
    : Form("Alterar Formulas de Validação do Campo", owner), lines(rules), trial(std::move(trial)),
      list(new QListWidget(this))
{
    field("ListBox1", {}, list);
    list->setMinimumWidth(60 * fontMetrics().averageCharWidth());
    show(0);
    connect(list, &QListWidget::itemDoubleClicked, this, [this] { attempt([this] { return change(); }); });
    action("Button1", "&Excluir", [this]() -> Result<> {
        if (const int row = list->currentRow(); row >= 0) {
            lines.removeAt(row);
            show(row);
        }
        return {};
    });
    action("Button4", "&Alterar...", [this] { return change(); });
    confirm("Button3", "Con&Firma", [this, &rules]() -> Result<> {
        rules = lines;
        return {};
    });
    cancel("Button2", "&Cancela");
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
        return Error{"Nenhuma formula de validação foi selecionada"};
    RuleText rule = RuleText::parse(lines[row]);
    if (TFrmIncFormulasCampo dialog(rule, "Alteração de Formula de Validação do Campo", trial, this);
        dialog.exec() != Accepted)
        return Error::givenUp();
    lines[row] = rule.text();
    show(row);
    return {};
}

TFrmKey::TFrmKey(QString &code, QWidget *owner) : Form("Definição de Chave", owner)
{
    QStringList captions{"No Key", "Primary Key"}, codes{QString(), "PK"};
    for (int i = 1; i <= 8; ++i) {
        captions += QStringLiteral("Alternate Key %1").arg(i);
        codes += QStringLiteral("AK%1").arg(i);
    }
    radio("RadioGroup1", "Definição de Chave", captions, coded<QString>(code, codes));
    confirm("Button1", "Con&Firma");
    cancel("Button2", "&Cancela");
}
