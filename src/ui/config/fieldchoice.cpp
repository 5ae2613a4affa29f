#include "config/fieldchoice.h"

#include "controls/styles.h"

#include <QListWidget>

// Chosen on the way in is the field that was being looked at.
TFrmCopiaField::TFrmCopiaField(const std::vector<FieldRecord> &fields, QList<int> &chosen, int *size, QWidget *owner)
    : Form(size ? QStringLiteral("Alterar Tamanho dos Campos") : QStringLiteral("Copia Campos para o ClipBoard"), owner)
{
    auto *list = new QListWidget(this);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    for (const FieldRecord &field : fields) {
        auto *item = new QListWidgetItem(fieldTypeIcon(field.type), field.description, list);
        item->setData(Qt::UserRole, field.code);
        if (chosen.contains(field.code))
            list->setCurrentItem(item);
    }
    list->setMinimumSize(50 * fontMetrics().averageCharWidth(), 20 * fontMetrics().height());
    field("fieldlist", {}, list);
    if (size)
        number("VTFIELDSIZE", "Novo &Tamanho:", *size, 1, 255);
    confirm("btnconfirma", "Con&firma", [list, &chosen]() -> Result<> {
        QList<int> codes;
        for (int row = 0; row < list->count(); ++row)
            if (list->item(row)->isSelected())
                codes += list->item(row)->data(Qt::UserRole).toInt();
        if (codes.isEmpty())
            return Error{"Nenhum Campo foi selecionado"};
        chosen = codes;
        return {};
    });
    cancel("btncancela", "&Cancela");
    if (!size) {
        helpTopic("vejacopiafields");
        help("btnajuda", "&Ajuda");
    }
    list->setFocus();
}
