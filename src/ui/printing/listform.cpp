#include "printing/listform.h"

#include "controls/listitems.h"

#include <QFontDatabase>
#include <QLabel>
#include <QListWidget>

QListWidget *ListForm::lines(const QString &name, const QString &heading, const std::function<QStringList()> &texts,
                             int &chosen)
{
    auto *list = new QListWidget(this);
    if (!heading.isEmpty())
        note(heading)->setBuddy(list);
    bind<int>(list, chosen, [list, texts](int now) {
        setItems(list, texts());
        list->setCurrentRow(now);
    });
    connect(list, &QListWidget::currentRowChanged, this,
            [this, list, &chosen](int now) { take<int>(list, chosen, now); });
    list->setMinimumHeight(8 * fontMetrics().height());
    list->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    field(name, {}, list);
    return list;
}

void ListForm::aligned(QListWidget *list)
{
    list->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    if (QLabel *heading = captionOf(list)) { // its words stand above their columns
        heading->setFont(list->font());
        heading->setIndent(4);
    }
}

void showUnavailable(QPushButton *advancedSettings)
{
    advancedSettings->setEnabled(false);
    advancedSettings->setToolTip("Configurações Avançadas não disponível para esta Impressora");
}
