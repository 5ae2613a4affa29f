#include "scripted/getpar.h"

#include "controls/dateedit.h"
#include "controls/linebox.h"
#include "controls/numedit.h"
#include "controls/textrule.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "script/scriptfile.h"
#include "script/sqlsession.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

namespace {

constexpr int NarrowEditor = 121;

bool wantsCapitals(const ExternalParameter &parameter)
{
    return intOr(parameter.decimals, 0) != 0;
}

} // namespace

Tfrmgetpar::Tfrmgetpar(const ParameterRequest &asked, QWidget *owner) : Form("Parâmetros", owner), request(asked)
{
    auto *area = new QScrollArea(this);
    auto *inside = new QWidget(area);
    auto *places = new QGridLayout(inside);
    places->setColumnStretch(0, 1);
    int count = 0;
    for (qsizetype i = 0; i < request.lines.size(); ++i) {
        ExternalParameter parameter = ExternalParameter::fromLine(request.lines[i]);
        if (parameter.name.isEmpty() || !parameter.asked())
            continue;
        const QString number = QString::number(++count);
        const Editor editor = editorFor(parameter);
        editor.control->setObjectName("LVEdit" + number);
        auto *label = new QLabel(parameter.caption, inside);
        label->setObjectName("LVLabel" + number);
        label->setBuddy(editor.control);
        places->addWidget(label, 2 * count, 0, 1, 2);
        places->addWidget(editor.control, 2 * count + 1, 0);

        if (auto *list = qobject_cast<QComboBox *>(editor.control); list && parameter.hasPickList()) {
            // "T" lets the user type a value that is not in the list, "C" goes back to choosing.
            auto *toggle = new QPushButton("T", inside);
            toggle->setObjectName("LVBM" + number);
            toggle->setFixedWidth(toggle->sizeHint().height());
            places->addWidget(toggle, 2 * count + 1, 1);
            connect(toggle, &QPushButton::clicked, this, [list, toggle] {
                list->setEditable(!list->isEditable());
                if (list->isEditable()) {
                    list->setCompleter(nullptr); // what is typed counts, not an item that begins like it
                    list->setValidator(new TextRule(list->lineEdit()));
                }
                toggle->setText(list->isEditable() ? QStringLiteral("C") : QStringLiteral("T"));
                list->setFocus();
            });
        }
        onStore([this, i, parameter, value = editor.value]() mutable {
            parameter.value = value();
            request.lines[i] = parameter.line();
        });
    }
    places->setRowStretch(2 * count + 2, 1);
    area->setWidget(inside);
    area->setWidgetResizable(true);
    area->setFocusPolicy(Qt::NoFocus); // the first editor has it
    area->setMinimumSize(343, 177);
    field("ScrollBox1", {}, area);
    confirm("Button1", "Con&Firma", [] { return Result<>(); });
    cancel("Button2", "&Cancela");
}

Tfrmgetpar::Editor Tfrmgetpar::editorFor(const ExternalParameter &parameter)
{
    if (parameter.type == u"DATE")
        return dateEditor(parameter);
    if (parameter.type != u"STRING")
        return numberEditor(parameter, parameter.type == u"INTEGER" || parameter.type == u"NUMERIC");
    if (parameter.hasPickList())
        return listEditor(parameter);
    if (parameter.name == u"PARCELA" && request.kind == scriptKindName(ScriptKind::Dozoruvoror))
        return instalmentEditor(parameter);
    return textEditor(parameter);
}

Tfrmgetpar::Editor Tfrmgetpar::textEditor(const ExternalParameter &parameter)
{
    const bool capitals = wantsCapitals(parameter);
    auto *edit = new LineBox(capitals ? upper(parameter.value) : parameter.value);
    edit->setValidator(new TextRule(edit, capitals));
    return {edit, [edit] { return edit->text(); }};
}

Tfrmgetpar::Editor Tfrmgetpar::listEditor(const ExternalParameter &parameter)
{
    auto *list = new QComboBox;
    list->addItems(FillSqlList(parameter.value.mid(5), wantsCapitals(parameter)));
    list->setCurrentIndex(-1);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return {list, [list] { return list->currentText(); }};
}

Tfrmgetpar::Editor Tfrmgetpar::instalmentEditor(const ExternalParameter &parameter)
{
    auto *list = new QComboBox;
    list->addItems({QString(), "PUN", "PCD"});
    for (int i = 1; i <= 100; ++i)
        list->addItem(QStringLiteral("P%1").arg(i, 2, 10, QChar(u'0')));
    list->setCurrentIndex(list->findText(parameter.value, Qt::MatchFixedString)); // letter case ignored
    list->setMaximumWidth(NarrowEditor);
    return {list, [list] { return list->currentText(); }};
}

Tfrmgetpar::Editor Tfrmgetpar::dateEditor(const ExternalParameter &parameter)
{
    auto *edit = new TDateEdit;
    edit->SetDateValue(parameter.number());
    edit->setMaximumWidth(NarrowEditor);
    return {edit, [edit] { return FloatToStrPoint(edit->DateValue()); }};
}

Tfrmgetpar::Editor Tfrmgetpar::numberEditor(const ExternalParameter &parameter, bool whole)
{
    const auto number =
        std::make_shared<double>(whole ? double(roundHalfEven(parameter.number())) : parameter.number());
    const int places = intOr(parameter.decimals, 0);
    TNumEdit *edit =
        decimal({[number] { return *number; }, [number](double now) { *number = now; }}, whole ? 0 : places);
    if (whole && places > 0)
        edit->SetDigits(qMax(places, int(edit->text().size())));
    edit->setMaximumWidth(NarrowEditor);
    return {edit, [number] { return FloatToStrPoint(*number); }};
}

// An empty item and the first column of the rows; nothing when the connection or the command fails.
QStringList Tfrmgetpar::FillSqlList(const QString &SqlText, bool UpperCase) const
{
    SqlSession session;
    if (!session.ConnectDatabase(request.user, request.password, request.connection) ||
        !session.PrepareSqlCommand(StripParamMarkers(SqlText), {}))
        return {};
    QStringList items{QString()};
    for (SqlRows *const rows = session.mainRows();;) {
        const auto more = rows->next();
        if (!more || !*more)
            return items;
        items += UpperCase ? upper(rows->text(0)) : rows->text(0);
    }
}

std::optional<QStringList> askScriptParameters(QWidget *owner, const ParameterRequest &request)
{
    Tfrmgetpar dialog(request, owner);
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return dialog.ParamLines();
}
