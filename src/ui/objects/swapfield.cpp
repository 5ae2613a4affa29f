#include "objects/swapfield.h"

#include "controls/styles.h"
#include "editor/contents.h"
#include "editor/fieldlist.h"

#include <QListWidget>

QIcon fieldIcon(int glyph)
{
    static constexpr const char *names[] = {"view-calendar-day",
                                            "view-calendar-time-spent",
                                            "checkbox",
                                            "format-precision-more",
                                            "view-preview",
                                            "view-list-text",
                                            "format-list-ordered",
                                            "view-list-details",
                                            "draw-text",
                                            "clock",
                                            "insert-math-expression",
                                            "edit-copy",
                                            "",
                                            "view-barcode",
                                            "view-barcode",
                                            "code-context",
                                            "office-chart-bar"};
    return QIcon::fromTheme(QLatin1String(names[glyph]));
}

TFrmTrocaFields::TFrmTrocaFields(const PageEditor &editor, const ObjectRecord &object, int &chosen, QWidget *owner)
    : Form({}, owner), ListBoxEdit(new QListWidget(this))
{
    const QString kind = object.type == ObjectKind::VarImage ? QStringLiteral("Image") : kindName(object.type);
    setWindowTitle(QStringLiteral("Troca de Campo (%1)").arg(kind));
    for (const FieldRecord *offered : fieldsFor(editor, object.type)) {
        auto *item = new QListWidgetItem(fieldTypeIcon(offered->type), offered->description, ListBoxEdit);
        item->setData(Qt::UserRole, offered->code);
        if (offered->code == object.field || !ListBoxEdit->currentItem())
            ListBoxEdit->setCurrentItem(item);
    }
    field("ListBoxEdit", {}, ListBoxEdit);
    QPushButton *done = confirm("btnconfirma", "Con&firma", [this, &chosen]() -> Result<> {
        chosen = ListBoxEdit->currentItem()->data(Qt::UserRole).toInt();
        return {};
    });
    done->setEnabled(ListBoxEdit->count() > 0);
    cancel("btncancela", "&Cancela");
    helpTopic("hkptrocacampo");
    help("btnajuda", "&Ajuda");
    connect(ListBoxEdit, &QListWidget::itemDoubleClicked, done, &QPushButton::click);
}
