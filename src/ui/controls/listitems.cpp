#include "controls/listitems.h"

#include <QComboBox>
#include <QListWidget>

void setItems(QComboBox *list, const QStringList &items)
{
    QStringList now;
    for (int i = 0; i < list->count(); ++i)
        now += list->itemText(i);
    if (now == items)
        return;
    list->clear();
    list->addItems(items);
}

void setItems(QListWidget *list, const QStringList &items)
{
    while (list->count() > items.size())
        delete list->takeItem(list->count() - 1);
    for (int i = 0; i < items.size(); ++i)
        if (i < list->count())
            list->item(i)->setText(items[i]);
        else
            list->addItem(items[i]);
}
