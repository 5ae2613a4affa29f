/*
 * Asks for the arguments that a script function needs before its call is inserted. askArguments()
 * picks a dialog by the function's question, runs it modally and returns the answers as strings in
 * the order in which the dialog lists them. No value comes back when the dialog was not accepted,
 * whereas a function without a question gives an empty list at once. The answers live in members
 * or controls of the dialog, so answers() is read after acceptance, before the dialog is
 * destroyed. TFrmConstantes stands apart: its caller runs it and takes a finished literal.
 */
#include "scripted/insertions.h"

#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "dialogs/masks.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"

#include <QLabel>
#include <QListWidget>

namespace {

QListWidget *pageList(const QList<PageRecords> &pages, QWidget *owner)
{
    auto *list = new QListWidget(owner);
    for (const PageRecords &page : pages)
        list->addItem(page.name);
    // Row 0 is current from the start, so a user can confirm without a click. An empty list gets
    // -1, which leaves no current item for chosen() to accept.
    list->setCurrentRow(pages.isEmpty() ? -1 : 0);
    return list;
}

// Without a page there is nothing to insert, and the dialog stays.
Result<> chosen(const QListWidget *list)
{
    return list->currentItem() ? Result<>() : Error::givenUp();
}

} // namespace

TFrmGetString::TFrmGetString(const QString &function, QWidget *owner) : Form(function, owner)
{
    for (const char *text :
         {"Se o parâmetro FIELDS_SEP foi informado, \"Posição\" refere-se a posição de um campo no registro de dados e "
          "\"Tamanho\" refere-se ao numero de bytes do campo a ser considerado, onde \"0\" significa todo o campo.",
          "Se o parâmetro FIELDS_SEP não foi informado, \"Posição\" refere-se a posição inicial em bytes no registro "
          "de dados e \"Tamanho\" refere-se ao numero de bytes a ser considerado."}) {
        QLabel *label = note(text);
        label->setWordWrap(true);
        label->setMinimumWidth(60 * fontMetrics().averageCharWidth());
    }
    TNumEdit *place = decimal("NumEdit1", "&Posição", position, 0);
    place->SetDigits(5);
    decimal("NumEdit2", "&Tamanho", size, 0)->SetDigits(5);
    // Position 0 counts as not given, so positions start at 1. Size 0 passes, because the first
    // note gives it a meaning: the whole field.
    confirm("Button1", "Con&Firma", [this, place]() -> Result<> {
        if (position != 0)
            return {};
        place->setFocus();
        return Error{"Posição não foi informada"};
    });
    cancel("Button2", "&Cancela");
}

QStringList TFrmGetString::answers() const
{
    return {QString::number(roundHalfEven(position)), QString::number(roundHalfEven(size))};
}

Tfrmbeginpage::Tfrmbeginpage(const QString &function, const QList<PageRecords> &pages, QWidget *owner)
    : Form(function, owner), ListBox1(pageList(pages, this))
{
    note("Páginas do Formulário");
    field("ListBox1", {}, ListBox1);
    QPushButton *ok = confirm("Button1", "Con&Firma", [this] { return chosen(ListBox1); });
    cancel("Button2", "&Cancela");
    // A double click goes through the button, so the check in chosen() applies to it as well.
    connect(ListBox1, &QListWidget::itemDoubleClicked, ok, [ok] { ok->click(); });
}

QStringList Tfrmbeginpage::answers() const
{
    // The current item is used without a test. That holds because chosen() refuses the
    // confirmation while no row is current.
    return {ListBox1->currentItem()->text()};
}

TFrmWriteRecord::TFrmWriteRecord(const QString &function, const QList<PageRecords> &pages, QWidget *owner)
    : Form(function, owner), RecordCounts(pages), ListBox1(pageList(pages, this)), ComboBox1(new QComboBox(this))
{
    note("Páginas do Formulário");
    field("ListBox1", {}, ListBox1);
    field("ComboBox1", "&Registros da Página", ComboBox1);
    // pageList() set the current row before the signal below was connected, so the first page's
    // records must be filled in by hand.
    FillRecords();
    connect(ListBox1, &QListWidget::currentRowChanged, this, [this] { FillRecords(); });
    confirm("Button1", "Con&Firma", [this] { return chosen(ListBox1); });
    cancel("Button2", "&Cancela");
}

void TFrmWriteRecord::FillRecords()
{
    ComboBox1->clear();
    QStringList records;
    // A page with 3 records offers REC1, REC2 and REC3. Without a current row the index is -1, and
    // the fallback of 0 records leaves the box empty.
    for (int i = 1; i <= RecordCounts.value(ListBox1->currentRow(), {{}, 0}).records; ++i)
        records += "REC" + QString::number(i);
    ComboBox1->addItems(records);
}

QStringList TFrmWriteRecord::answers() const
{
    return {ListBox1->currentItem()->text(), ComboBox1->currentText()};
}

TFrmMultLineWW::TFrmMultLineWW(QWidget *owner) : Form("MultLineWW", owner)
{
    QLineEdit *name = text("Edit0", "&Variável:", variable);
    number("vlinespace", "&Width Size:", width, 50, 5000);
    // These boxes mirror the font that the button below adjusts. Each is bound to a getter and a
    // setter that does nothing, so the font has one place where it changes.
    const auto shown = [this](const char *control, const char *caption, std::function<QString()> value) {
        text(control, caption, {std::move(value), [](const QString &) {}})->setReadOnly(true);
    };
    shown("Edit1", "Font Name: ", [this] { return font.name; });
    shown("Edit2", "Font Size", [this] { return QString::number(font.size); });
    shown("Edit3", "Font Bold", [this] { return QString(font.bold ? "true" : "false"); });
    typeface("Button1", "&Ajustar Font", font);
    confirm("Button2", "Con&Firma", [this, name]() -> Result<> {
        // Trimmed before the test, so a name of blanks counts as missing and the script gets the
        // name without blanks around it.
        variable = variable.trimmed();
        if (!variable.isEmpty())
            return {};
        name->setFocus();
        return Error{"Nome da variável não foi informado"};
    });
    cancel("Button3", "&Cancela");
}

QStringList TFrmMultLineWW::answers() const
{
    return {variable, QString::number(width), font.name, QString::number(font.size), font.bold ? "true" : "false"};
}

TFrmConstantes::TFrmConstantes(QWidget *owner) : Form("Constantes", owner)
{
    choice("vttipo", "&Tipo de Constante", {"String", "Integer", "Numeric", "Float", "Date"}, type);
    beginPanel("text");
    Form::text("Edit1", "&Valor", text, 32767);
    endPanel();
    beginPanel("number");
    numberEdit = decimal("NumEdit1", "&Valor", number, 0);
    endPanel();
    beginPanel("date");
    dateEdit = new TDateEdit(this);
    field("DateEdit1", "&Valor", dateEdit);
    endPanel();
    // A date is the one constant that can be missing: an empty text is a valid string literal, and
    // a number is at least 0 from the start.
    confirm("Button1", "Con&Firma", [this]() -> Result<> {
        if (type != Date || !dateEdit->IsEmptyDate(dateEdit->DateText()))
            return {};
        dateEdit->setFocus();
        return Error{"Data não foi informada"};
    });
    cancel("Button2", "&Cancela");
}

// Changing the type discards what was entered under the former one, since Integer, Numeric and
// Float share one number box with differing decimals. shownType remembers the type last handled;
// without it, a refresh under the same type would wipe the entry.
void TFrmConstantes::refresh()
{
    if (type != shownType) {
        shownType = type;
        text.clear();
        number = 0;
        dateEdit->SetDateText({});
        numberEdit->SetDecimals(type == Float ? 6 : 0);
    }
    showPanel(type == String ? "text" : type == Date ? "date" : "number");
}

// Writes the value as the script language spells it. With the number 5, Integer gives 5 and
// Numeric gives 5.0. A date goes in as the number of its day with ".0" behind it, not as a text.
QString TFrmConstantes::literal() const
{
    switch (type) {
    case String:
        return "'" + text + "'";
    case Integer:
        return QString::number(roundHalfEven(number));
    case Numeric:
        return QString::number(roundHalfEven(number)) + ".0";
    case Float:
        return FloatToStrPoint(number);
    default:
        return FloatToStrPoint(dateEdit->DateValue()) + ".0";
    }
}

// The owner comes first here, though the dialogs take it last, because a parameter pack can be
// deduced only at the end of the parameter list.
template <class Dialog, class... Arguments>
static std::optional<QStringList> ask(QWidget *owner, const Arguments &...arguments)
{
    Dialog dialog(arguments..., owner);
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return dialog.answers();
}

// The mask is taken by value: the copy starts with the suggestion of the caller, is handed to the
// dialog, and is returned as the single answer once the dialog is accepted.
template <class Dialog, class... Arguments>
static std::optional<QStringList> askMask(QWidget *owner, QString mask, const Arguments &...arguments)
{
    Dialog dialog(mask, arguments..., owner);
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return QStringList{mask};
}

std::optional<QStringList> askArguments(const ScriptFunction &function, const QList<PageRecords> &pages, QWidget *owner)
{
    const QString name = function.name;
    switch (function.question) {
    case ScriptFunction::Nothing:
        // Leads to the empty list at the end, which means "insert without arguments", unlike
        // std::nullopt, which means "do not insert". With no default case, a compiler can warn
        // about a question that is not handled.
        break;
    case ScriptFunction::PositionAndSize:
        return ask<TFrmGetString>(owner, name);
    case ScriptFunction::Page:
        return ask<Tfrmbeginpage>(owner, name, pages);
    case ScriptFunction::PageAndRecord:
        return ask<TFrmWriteRecord>(owner, name, pages);
    case ScriptFunction::Wrapping:
        return ask<TFrmMultLineWW>(owner);
    case ScriptFunction::StringMask:
        return askMask<TFrmStringEditMask>(owner, "N,N", QString("Xx").repeated(512));
    case ScriptFunction::NumericMask:
        return askMask<TFrmNumericEditMask>(owner, "00000", QString("99999"));
    case ScriptFunction::FloatMask:
        return askMask<TFrmFloatEditMask>(owner, "9.999,99", 2, QString("9999999999"));
    case ScriptFunction::DateMask:
        return askMask<TFrmDateEditMask>(owner, "DD/MM/AAAA");
    case ScriptFunction::TimeMask:
        return askMask<TFrmTimeEditMask>(owner, "HH:MM:SS");
    case ScriptFunction::DateTimeMask:
        return askMask<TFrmDateTimeEditMask>(owner, "DD/MM/AAAA HH:MM:SS");
    }
    return QStringList();
}
