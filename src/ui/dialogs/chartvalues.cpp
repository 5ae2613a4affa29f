/*
 * Edits the data of a chart field: its axis types, its limits and its rows of text.
 * TFrmDigitaGraph works on copies of the field's values and writes them back on confirm. To change
 * or add a row it opens TFrmDigitaGraphvalues, which splits the row's text into an x value and a
 * value and colour per series, and builds the text again on confirm. After a change normalise()
 * fits the rows to the types and limits, and refresh() copies them into the list.
 */
#include "dialogs/chartvalues.h"

#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "controls/textrule.h"
#include "platform/messages.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <QLabel>
#include <QListWidget>
#include <QShortcut>

namespace {

// Refuses text that would not fit in a chart row while it is being typed: a QLineEdit does not
// take a change for which its validator returns Invalid. What passes still has to satisfy
// TextRule.
class ChartTextRule : public TextRule
{
public:
    using TextRule::TextRule;
    State validate(QString &text, int &caret) const override
    {
        return fitsChartRow(text) ? TextRule::validate(text, caret) : Invalid;
    }
};

} // namespace

// RowText is parsed into row once and the controls work on row, so a cancelled dialog leaves
// RowText as it was. The confirm handler keeps a reference to RowText, which therefore has to
// outlive the dialog.
TFrmDigitaGraphvalues::TFrmDigitaGraphvalues(QString &RowText, const QString &types, int series, QWidget *owner)
    : Form("Valor do Elemento Gráfico", owner), row(editedChartRow(RowText, types, series, QDate::currentDate()))
{
    xField(types.section(u',', 0, 0));
    // Looks at the y type, the part after the comma: "String,Float" gives two decimals,
    // "Date,Numeric" gives none.
    const int decimals = types.section(u',', 1) == QLatin1String("Numeric") ? 0 : 2;
    for (int i = 0; i < int(row.points.size()); ++i) {
        // The handlers below keep references to this point, so row.points must not be resized or
        // replaced while the dialog exists.
        ChartPoint &point = row.points[i];
        const QString number = QString::number(i + 1);
        beginLine(QStringLiteral("Série %1:").arg(number));
        decimal(QStringLiteral("NumEdit") + number, {}, point.value, decimals);
        // A negative colour means that the point has none of its own. The setter is empty because
        // this text just mirrors what the two buttons change.
        text(QStringLiteral("vtcor") + number, {},
             {[&point] { return point.color < 0 ? QStringLiteral("[DEFAULT]") : QString::number(point.color); },
              [](const QString &) {}})
            ->setReadOnly(true);
        color(QStringLiteral("btncor") + number, "Cor Individual",
              {[&point] { return point.color < 0 ? int(White) : point.color; },
               [&point](int now) { point.color = now; }});
        button(QStringLiteral("btndefault") + number, "D", [&point]() -> Result<> {
            point.color = -1;
            return {};
        })->setToolTip("Cor default da Série");
        endLine();
    }
    // types is captured as a copy, since the caller may pass a temporary, as TFrmDigitaGraph does.
    confirm("btnconfirma", "Con&Firma", [this, &RowText, types]() -> Result<> {
        RowText = storedChartRow(row, types);
        return {};
    });
    cancel("btncancela", "&Cancela");
}

// row.x is text whatever the type is, and each branch converts between it and its own control. A
// type that is not named here is edited as a number with two decimals.
void TFrmDigitaGraphvalues::xField(const QString &type)
{
    const QString caption = "Eixo &X:";
    if (type == QLatin1String("String")) {
        QLineEdit *edit = text("vtxstring", caption, row.x);
        edit->setValidator(new ChartTextRule(edit));
    } else if (type == QLatin1String("Date")) {
        auto *edit = new TDateEdit(this);
        // The row keeps a date as digits alone and the control shows it with slashes: "31122009"
        // becomes "31/12/2009" and back. An emptied date is stored as today's.
        const Value<QString> date([this] { return row.x.left(2) + u'/' + row.x.mid(2, 2) + u'/' + row.x.mid(4); },
                                  [this](const QString &now) {
                                      row.x = now.isEmpty() ? QDate::currentDate().toString("ddMMyyyy")
                                                            : QString(now).remove(u'/');
                                  });
        bind<QString>(edit, date, [edit](const QString &now) { edit->SetDateText(now); });
        connect(edit, &QLineEdit::textChanged, this, [=, this] { take(edit, date, edit->DateText()); });
        field("vtxdate", caption, edit);
    } else {
        decimal("vtxnum", caption,
                {[this] { return row.x.toDouble(); }, [this](double now) { row.x = FloatToStrPoint(now); }},
                type == QLatin1String("Numeric") ? 0 : 2);
    }
}

TFrmDigitaGraph::TFrmDigitaGraph(FieldRecord &field, QWidget *owner)
    : Form("Conteúdo do Campo Graphic", owner), xType(field.value.section(u',', 0, 0)),
      yType(field.value.section(u',', 1)), lines(field.lines), series(qBound(1, field.size, 10)),
      rows(linesOf(field.valueText.trimmed()))
{
    // The new type has to be stored before normalise() runs, because normalise() reads it through
    // types().
    const auto typed = [this](QString &type) {
        return Value<QString>([&type] { return type; },
                              [this, &type](const QString &now) {
                                  type = now;
                                  normalise();
                              });
    };
    // Runs when the lines or series field is left, not at each keystroke: typing 10 must not fit
    // the rows to 1 on the way.
    const auto left = [this]() -> Result<> {
        normalise();
        return {};
    };
    beginColumns();
    const QStringList numbers{"Numeric", "Float"}, all = numbers + QStringList{"String", "Date"};
    radio("vtxtipo", "Tipo de Campo Eixo X", all, coded<QString>(typed(xType), all), 2);
    radio("vtytipo", "Tipo de Campo Eixo Y", numbers, coded<QString>(typed(yType), numbers), 2);
    nextColumn();
    onLeave(number("vtlinhas", "&Linhas:", lines, 0, 255), left);
    onLeave(number("vtseries", "&Séries", series, 1, 10), left);
    endColumns();
    rowButtons();
    action("btnlimpa", "Linhas em &Branco", [this]() -> Result<> {
        rows.clear();
        normalise(true);
        return {};
    })->setToolTip("Limpa conteúdo do campo");
    action("btnvalida", "&Valida Campo Graphic", [this]() -> Result<> {
        normalise();
        messages().inform(this, "Conteúdo do Campo OK");
        return {};
    });
    confirm("btnconfirma", "Con&firma", [this, &field]() -> Result<> {
        normalise();
        field.value = types();
        field.lines = lines;
        field.size = series;
        // The last row ends with a line break too: rows a and b give "a\r\nb\r\n". Without rows
        // the text is empty, not a lone break.
        field.valueText = rows.isEmpty() ? QString() : rows.join("\r\n") + QStringLiteral("\r\n");
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaEdicaodeCampoGraphic");
    help("btnajuda", "&Ajuda");
}

void TFrmDigitaGraph::rowButtons()
{
    QFont typewriter("Courier New");
    typewriter.setStyleHint(QFont::TypeWriter);
    header = note(QString());
    header->setFont(typewriter);
    Memo1 = new QListWidget(this);
    Memo1->setFont(typewriter);
    const Value<int> place(current);
    bind<int>(Memo1, place, [this](int now) { Memo1->setCurrentRow(now); });
    connect(Memo1, &QListWidget::currentRowChanged, this, [=, this](int now) { take(Memo1, place, now); });
    field("Memo1", {}, Memo1);
    const struct
    {
        QString name, caption;
        QKeySequence key;
        Handler work;
    } commands[] = {{"btnalterar", "Alterar Linha", Qt::Key_Return, [this] { return change(); }},
                    {"btndepois", "Incluir Linha (depois)", Qt::Key_Insert, [this] { return insert(false); }},
                    {"btnantes", "Incluir Linha (antes)", Qt::CTRL | Qt::Key_Insert, [this] { return insert(true); }},
                    {"btnexcluir", "Excluir Linha", Qt::Key_Delete, [this] { return remove(); }}};
    beginLine();
    for (const auto &[name, caption, key, work] : commands) {
        QPushButton *push = button(name, caption, work);
        auto *shortcut = new QShortcut(key, Memo1);
        // The keys act just while the list has the focus, so Delete and Return keep their usual
        // meaning in the other fields. They click the button, so that key, double click and button
        // share one path.
        shortcut->setContext(Qt::WidgetShortcut);
        connect(shortcut, &QShortcut::activated, push, &QPushButton::click);
        if (key == QKeySequence(Qt::Key_Return))
            connect(Memo1, &QListWidget::itemDoubleClicked, push, &QPushButton::click);
    }
    endLine();
}

QString TFrmDigitaGraph::types() const
{
    return xType + u',' + yType;
}

// Joins the rows, has them fitted to the current types, series and line limit, and splits them
// again. The whole list is replaced, so no reference to a row may be kept across this call.
void TFrmDigitaGraph::normalise(bool padRows)
{
    rows = linesOf(NormaliseGraphRows(rows.join("\r\n"), types(), series, lines, padRows, QDate::currentDate()));
}

Result<> TFrmDigitaGraph::change()
{
    if (current < 0 || current >= rows.size())
        return Error::givenUp();
    // On confirm the dialog writes straight into rows[current], so rows must not change while it
    // is open.
    if (TFrmDigitaGraphvalues(rows[current], types(), series, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    normalise();
    return {};
}

Result<> TFrmDigitaGraph::insert(bool before)
{
    if (rows.size() >= lines)
        return Error{"Número máximo de linhas já programado"};
    // An empty x, then value 0 and the default colour for each series: two series give
    // ";0;-1;0;-1".
    QString row = QStringLiteral(";0;-1").repeated(series);
    if (TFrmDigitaGraphvalues(row, types(), series, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    const bool has = current >= 0 && current < rows.size();
    // With row 2 selected the new row becomes 2 (before) or 3 (after); without a selection it goes
    // to the end. current then points at the new row.
    current = int(has ? current + (before ? 0 : 1) : rows.size());
    rows.insert(current, row);
    normalise();
    return {};
}

Result<> TFrmDigitaGraph::remove()
{
    if (current < 0 || current >= rows.size() || !messages().confirm(this, "Confirma exclusão da linha?"))
        return Error::givenUp();
    // current keeps its number and so points at the row that followed. If the last row was
    // removed, refresh() pulls it back.
    rows.removeAt(current);
    normalise();
    return {};
}

void TFrmDigitaGraph::refresh()
{
    QString columns = "EixoX";
    for (int i = 1; i <= series; ++i)
        columns += QStringLiteral(";Serie%1;Cor%1").arg(i);
    header->setText(columns);
    // Items are reused instead of clearing the list, which would lose the current row. takeItem()
    // hands over ownership, hence the delete.
    while (Memo1->count() > rows.size())
        delete Memo1->takeItem(Memo1->count() - 1);
    while (Memo1->count() < rows.size())
        Memo1->addItem(QString());
    for (int i = 0; i < rows.size(); ++i)
        Memo1->item(i)->setText(rows[i]);
    // Keeps current within the rows: after the last of three is removed, 2 becomes 1. With no rows
    // it is -1, which change() and remove() refuse.
    current = qBound(rows.isEmpty() ? -1 : 0, current, int(rows.size()) - 1);
}
