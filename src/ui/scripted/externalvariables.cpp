#include "scripted/externalvariables.h"

#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "controls/textrule.h"
#include "platform/messages.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "scripted/sqldialogs.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>

namespace {

enum Type { String, Integer, Numeric, Float, Date };
const QStringList types{"STRING", "INTEGER", "NUMERIC", "FLOAT", "DATE"};

const QStringList fixedOnes{"EMPRESA", "APLICACAO", "REMESSA", "ORDENACAO", "LOTE", "ORDEM_LOTE", "PARCELA"};

// A comma would begin the next part of the line. Those that a value has already stay.
class CommalessRule : public TextRule
{
public:
    explicit CommalessRule(QObject *owner, const QString &value = {}) : TextRule(owner), commas(value.count(u',')) {}
    State validate(QString &text, int &caret) const override
    {
        return text.count(u',') > commas ? Invalid : TextRule::validate(text, caret);
    }

private:
    const qsizetype commas;
};

} // namespace

Tfrmincvar::Tfrmincvar(const QStringList &used, const ExternalParameter *edited, QWidget *owner,
                       const std::function<SqlLogin()> &login)
    : Form(edited ? "Editar Variável Externa" : "Incluir Variável Externa", owner),
      variable(edited ? *edited : ExternalParameter()), used(used), isNew(!edited)
{
    if (edited) {
        const qsizetype known = types.indexOf(variable.type);
        type = known < 0 ? Date : int(known);
        asked = variable.asked() ? 0 : 1;
        upper = variable.upperCase() ? 1 : 0;
        bool isSize = false, isNumber = false;
        size = variable.decimals.trimmed().toInt(&isSize);
        number = variable.value.trimmed().toDouble(&isNumber);
        if (!isSize || !isNumber) {
            size = type == Float ? 2 : 8;
            number = 0;
        }
    }
    shownType = type;
    vtnome = identifier("vtnome", "&Nome da Variável", variable.name);
    vtnome->setEnabled(isNew);
    choice("vttipo", "&Tipo de Variável", {"String", "Integer", "Numeric", "Float", "Date"}, type);
    radio("vttela", "Tela", {"Sim", "Não"}, asked, 2);
    vtdesc = text("vtdesc", "&Descrição de Tela", variable.caption);
    vtdesc->setValidator(new CommalessRule(vtdesc));
    beginPanel("text");
    beginLine();
    Edit1 = text("Edit1", "&Valor Default", variable.value, 32767);
    Edit1->setValidator(new CommalessRule(Edit1, variable.value));
    if (login)
        button("SpeedButton1", "&SQL", [this, login]() -> Result<> {
            TFrmSqlVar(variable.value, login(), this).exec();
            return {};
        });
    endLine();
    radio("VTUPPER", "Normal/Upper", {"Normal", "Upper"}, upper, 2);
    endPanel();
    beginPanel("number");
    NumEdit1 = decimal("NumEdit1", "&Valor Default", number, 0);
    beginLine();
    vtdec = Form::number("vtdec", "Tamanho", size, 0, 14);
    endLine();
    endPanel();
    beginPanel("date");
    DateEdit1 = new TDateEdit(this);
    DateEdit1->SetDateValue(type == Date ? number : 0);
    field("DateEdit1", "&Valor Default", DateEdit1);
    endPanel();
    Label5 = note({});
    Label5->setWordWrap(true);
    Label5->setMinimumHeight(2 * fontMetrics().lineSpacing());
    confirm("Button1", "Con&Firma", [this] { return check(); });
    cancel("Button2", "&Cancela");
}

bool Tfrmincvar::isWhole() const
{
    return type == Integer || type == Numeric;
}

void Tfrmincvar::refresh()
{
    if (type != shownType) {
        shownType = type;
        upper = 0;
        variable.value.clear();
        size = type == Float ? 2 : 8;
        number = 0;
        DateEdit1->SetDateValue(0);
    }
    Edit1->setEnabled(!variable.hasPickList());
    showPanel(type == String ? "text" : type == Date ? "date" : "number");
    captionOf(vtdec)->setText(isWhole() ? "Tamanho" : "Decimais");
    size = isWhole() ? qBound(1, size, 14) : qBound(0, size, type == Float ? 6 : 14);
    vtdec->setRange(isWhole() ? 1 : 0, isWhole() ? 14 : 6);
    NumEdit1->SetDecimals(type == Float ? size : 0);
    NumEdit1->SetDigits(isWhole() ? size : 0);
    Label5->setText(type == String ? QString()
                    : type == Date
                        ? "Se a variável do tipo Date não for informada seu valor será 30/12/1899 SQL: '30-DEC-1899'"
                        : QString("Se a variável do tipo %1 não for informada seu valor será 0")
                              .arg(QStringList{"Integer", "Numeric", "Float"}[type - Integer]));
}

Result<> Tfrmincvar::check()
{
    if (isNew && (variable.name.isEmpty() || used.contains(variable.name, Qt::CaseInsensitive))) {
        vtnome->setFocus();
        return Error{variable.name.isEmpty() ? "Nome da variável não foi informada" : "Variável já existente"};
    }
    variable.caption = variable.caption.trimmed();
    if (asked == 0 && variable.caption.isEmpty()) {
        vtdesc->setFocus();
        return Error{"Descrição de Tela não foi informada"};
    }
    return {};
}

QString Tfrmincvar::line() const
{
    ExternalParameter done = variable;
    done.marker = asked == 0 ? u'@' : u'$';
    done.type = types[type];
    done.size = type == String ? "50" : type == Date ? "8" : "14";
    done.decimals = QString::number(type == String ? upper : type == Date ? 0 : size);
    if (type == Integer)
        done.value = QString::number(roundHalfEven(number));
    else if (type == Numeric)
        done.value = QString::number(roundHalfEven(number)) + ".0";
    else if (type == Float)
        done.value = FloatToStrPoint(number);
    else if (type == Date)
        done.value = FloatToStrPoint(DateEdit1->DateValue()) + ".0";
    return done.line();
}

ExternalVariables::ExternalVariables(QWidget *owner) : QWidget(owner), ListBox2(new QListWidget(this))
{
    auto *places = new QGridLayout(this);
    places->setContentsMargins({});
    places->setSpacing(2);
    places->addWidget(ListBox2, 0, 0, 1, 6);
    ListBox2->setObjectName("ListBox2");
    connect(ListBox2, &QListWidget::itemDoubleClicked, this,
            [this](const QListWidgetItem *item) { emit chosen(item->text()); });
    const struct
    {
        const char *name, *caption, *hint;
        std::function<Result<>()> work;
    } buttons[] = {{"btnincpar", "Incluir", "", [this] { return include(); }},
                   {"btnexcpar", "Excluir", "", [this] { return exclude(); }},
                   {"btneditpar", "Editar", "", [this] { return edit(); }},
                   {"btnup", "↑", "Para cima", [this] { return move(-1); }},
                   {"btndown", "↓", "Para baixo", [this] { return move(1); }}};
    int place = 0; // two stand under a narrow list, and three below
    for (const auto &button : buttons) {
        auto *push = new QToolButton(this);
        push->setText(button.caption);
        push->setFocusPolicy(Qt::TabFocus);
        push->setObjectName(button.name);
        push->setToolTip(button.hint);
        push->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        const int span = place < 6 ? 3 : 2;
        places->addWidget(push, 1 + place / 6, place % 6, 1, span);
        place += span;
        connect(push, &QToolButton::clicked, this, [this, work = button.work] { Form::attempt(window(), work); });
    }
}

void ExternalVariables::setLines(const QStringList &lines)
{
    ExtParLines = lines;
    ListBox2->clear();
    for (const QString &line : lines)
        ListBox2->addItem(line.section(u'=', 0, 0));
}

Result<> ExternalVariables::check(const QString &refusal) const
{
    if (!ListBox2->currentItem())
        return Error{"Nenhuma Variável Externa foi selecionada"};
    if (keepsFixedOnes && fixedOnes.contains(ListBox2->currentItem()->text()))
        return Error{refusal};
    return {};
}

static QStringList namesIn(const QListWidget *list)
{
    QStringList names;
    for (int i = 0; i < list->count(); ++i)
        names += list->item(i)->text();
    return names;
}

Result<> ExternalVariables::include()
{
    Tfrmincvar dialog(namesIn(ListBox2), nullptr, window(), login);
    if (dialog.exec() == QDialog::Accepted) {
        setLines(ExtParLines + QStringList{dialog.line()});
        ListBox2->setCurrentRow(ListBox2->count() - 1);
        emit changed();
    }
    return {};
}

Result<> ExternalVariables::exclude()
{
    if (auto possible = check("Esta variável externa não poderá ser excluida"); !possible)
        return possible;
    if (!messages().confirm(window(), "Confirma a Exlcusão da Variável"))
        return {};
    const int row = ListBox2->currentRow();
    ExtParLines.removeAt(row);
    delete ListBox2->takeItem(row);
    ListBox2->setCurrentRow(qMin(row, ListBox2->count() - 1));
    emit changed();
    return {};
}

Result<> ExternalVariables::edit()
{
    if (auto possible = check("Esta variável externa não poderá ser alterada"); !possible)
        return possible;
    const int row = ListBox2->currentRow();
    const ExternalParameter variable = ExternalParameter::fromLine(ExtParLines[row]);
    Tfrmincvar dialog({}, &variable, window(), login);
    if (dialog.exec() == QDialog::Accepted) {
        ExtParLines[row] = dialog.line();
        emit changed();
    }
    return {};
}

Result<> ExternalVariables::move(int by)
{
    const int row = ListBox2->currentRow();
    if (row < 0 || row + by < 0 || row + by >= ListBox2->count())
        return {};
    ExtParLines.swapItemsAt(row, row + by);
    ListBox2->insertItem(row + by, ListBox2->takeItem(row));
    ListBox2->setCurrentRow(row + by);
    emit changed();
    return {};
}
