#include "fieldpanel.h"

#include <QHeaderView>
#include <QLabel>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

// Home and End lead to the first and the last field.
class FieldTable : public QTableWidget
{
public:
    FieldTable() : QTableWidget(0, 2) {}

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers keys) override
    {
        const bool isFar = action == MoveHome || action == MoveEnd;
        return QTableWidget::moveCursor(action, isFar ? keys | Qt::ControlModifier : keys);
    }
};

} // namespace

FieldPanel::FieldPanel(QWidget *owner)
    : QWidget(owner), notice(new QLabel), title(new QLabel), name(new QLabel), hint(new QLabel),
      instructions(new QLabel), table(new FieldTable)
{
    title->setObjectName("lbtitulo");
    table->setObjectName("campos");
    table->setHorizontalHeaderLabels({"Campo", "Conteúdo"});
    table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    table->horizontalHeader()->setHighlightSections(false);
    table->verticalHeader()->hide();
    table->setEditTriggers(QTableWidget::NoEditTriggers);
    table->setSelectionBehavior(QTableWidget::SelectRows);
    table->setSelectionMode(QTableWidget::SingleSelection);
    table->setFocusPolicy(Qt::TabFocus); // a click leaves the keys with the editor
    QFont bold = name->font();
    bold.setBold(true);
    name->setFont(bold);
    notice->setFont(bold);
    notice->setObjectName("lbaviso");
    notice->hide();
    for (QLabel *text : {notice, name, hint, instructions}) {
        text->setTextFormat(Qt::PlainText);
        text->setWordWrap(true);
    }
    hint->setObjectName("lbformato");
    instructions->setObjectName("lbinstrucoes");
    auto *box = new QVBoxLayout(this);
    box->addWidget(notice);
    box->addWidget(title);
    box->addWidget(table, 1);
    for (QLabel *text : {name, hint, instructions})
        box->addWidget(text);
    setMinimumWidth(26 * fontMetrics().averageCharWidth()); // a small screen has room for a whole A4 page beside it
    connect(table, &QTableWidget::cellClicked, this, [this](int row, int) { emit chosen(row); });
}

void FieldPanel::setNotice(const QString &text)
{
    notice->setText(text);
    notice->setVisible(!text.isEmpty());
}

void FieldPanel::showFields(const QString &text, const QList<Line> &lines)
{
    title->setText(text);
    title->setVisible(!text.isEmpty());
    const bool isNew = table->rowCount() != lines.size();
    table->setRowCount(int(lines.size()));
    for (int row = 0; row < lines.size(); ++row)
        for (int column = 0; column < 2; ++column) {
            if (!table->item(row, column))
                table->setItem(row, column, new QTableWidgetItem);
            QTableWidgetItem *item = table->item(row, column);
            item->setText(column == 0 ? lines[row].label : lines[row].value);
            item->setToolTip(item->text());
            item->setFlags(lines[row].isTyped ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::NoItemFlags);
        }
    if (isNew)
        table->resizeColumnToContents(0);
}

void FieldPanel::setCurrent(int slot, const QString &format, const QString &text)
{
    table->clearSelection();
    if (slot >= 0) {
        table->selectRow(slot);
        table->scrollToItem(table->item(slot, 0));
    }
    name->setText(slot >= 0 ? table->item(slot, 0)->text() : QString());
    hint->setText(format);
    instructions->setText(text);
}

QWidget *FieldPanel::editorParent() const
{
    return table->viewport();
}

void FieldPanel::place(QWidget *editor, int slot)
{
    table->setRowHeight(slot, qMax(table->rowHeight(slot), editor->sizeHint().height()));
    table->scrollToItem(table->item(slot, 1));
    editor->setGeometry(table->visualItemRect(table->item(slot, 1)));
}
