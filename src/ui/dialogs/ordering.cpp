#include "dialogs/ordering.h"

#include "controls/styles.h"

#include <QListWidget>
#include <QShortcut>

OrderForm::OrderForm(const QString &title, const QString &listName, QList<OrderEntry> &entries, int current,
                     QWidget *owner, const QString &hint)
    : Form(title, owner), list(new QListWidget(this))
{
    if (!hint.isEmpty())
        note(hint);
    for (qsizetype i = 0; i < entries.size(); ++i) {
        auto *item = new QListWidgetItem(fieldTypeIcon(entries[i].type), entries[i].name, list);
        item->setData(Qt::UserRole, int(i));
        if (entries[i].code == current)
            list->setCurrentItem(item);
    }
    beginColumns();
    field(listName, {}, list);
    nextColumn();
    const struct
    {
        const char *name, *caption, *icon;
        Qt::Key key;
        int by;
    } moves[] = {{"btnsobe", "Para Ci&ma", "go-up", Qt::Key_Up, -1},
                 {"btndesce", "Para &Baixo", "go-down", Qt::Key_Down, 1}};
    for (const auto &way : moves) {
        const int by = way.by;
        QPushButton *push = button(QLatin1String(way.name), QLatin1String(way.caption), [this, by]() -> Result<> {
            move(by);
            return {};
        });
        push->setIcon(QIcon::fromTheme(QLatin1String(way.icon)));
        push->setToolTip(QKeySequence(Qt::CTRL | way.key).toString(QKeySequence::NativeText));
        connect(new QShortcut(Qt::CTRL | way.key, this), &QShortcut::activated, push, &QPushButton::click);
    }
    endColumns();
    confirm("btnconfirma", "Con&firma", [this, &entries]() -> Result<> {
        const QList<OrderEntry> before = entries;
        for (int i = 0; i < list->count(); ++i)
            entries[i] = before[list->item(i)->data(Qt::UserRole).toInt()];
        return {};
    });
    cancel("btncancela", "&Cancela");
    help("btnajuda", "&Ajuda");
    list->setFocus();
}

// Nothing moves when a part of the block has reached the end.
void OrderForm::move(int by)
{
    const int count = list->count(), end = by < 0 ? 0 : count - 1;
    for (int i = 0, row = end; i < count; ++i, row -= by) {
        if (!list->item(row)->isSelected())
            continue;
        if (row == end)
            return;
        const bool current = list->currentRow() == row;
        QListWidgetItem *item = list->takeItem(row);
        list->insertItem(row + by, item);
        if (current)
            list->setCurrentItem(item, QItemSelectionModel::NoUpdate);
        item->setSelected(true);
    }
}

TFrmPageOrder::TFrmPageOrder(QList<OrderEntry> &pages, int current, QWidget *owner)
    : OrderForm("Ordenação das Páginas", "pagelist", pages, current, owner)
{
    helpTopic("vejapageorder");
}

TFrmFieldOrder::TFrmFieldOrder(QList<OrderEntry> &fields, int current, QWidget *owner)
    : OrderForm("Ordenação de Campos", "fieldlist", fields, current, owner,
                "Os arquivos de dados trazem os valores nesta ordem.")
{
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    helpTopic("vejafieldorder");
}
