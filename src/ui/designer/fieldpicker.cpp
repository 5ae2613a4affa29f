#include "designer/fieldpicker.h"

#include "controls/styles.h"
#include "objects/swapfield.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QVBoxLayout>

namespace lvdesign {

namespace {

struct Kind
{
    FieldTool tool;
    const char *caption;
};
constexpr Kind kinds[] = {
    {FieldTool::Edit, "Objetos de Dados (Edit)"},         {FieldTool::CheckBox, "Objetos de Dados (CheckBox)"},
    {FieldTool::GroupBox, "Objetos de Dados (GroupBox)"}, {FieldTool::Memo, "Objetos de Dados (Memo)"},
    {FieldTool::Graphic, "Objetos de Dados (Graphic)"},   {FieldTool::Image, "Objetos de Dados (Image / FileImage)"},
    {FieldTool::BarCode, "Objetos de Dados (BarCode)"},   {FieldTool::Computed, "Variáveis Automáticas"}};

} // namespace

TFrmDbObjects::TFrmDbObjects(PageEditor &editor, FieldTool tool, const QString &button, QWidget *owner)
    : QWidget(owner, Qt::Tool), editor(editor), tool(tool), toolButton(button), ListBoxEdit(new QListWidget(this))
{
    setObjectName("FrmDbObjects");
    setAttribute(Qt::WA_DeleteOnClose);
    for (const Kind &kind : kinds)
        if (kind.tool == tool)
            setWindowTitle(QString::fromUtf8(kind.caption));
    ListBoxEdit->setObjectName("ListBoxEdit");
    ListBoxEdit->setDragEnabled(true);
    ListBoxEdit->setSelectionMode(tool == FieldTool::Edit ? QAbstractItemView::ExtendedSelection
                                                          : QAbstractItemView::SingleSelection);
    for (const FieldEntry &entry : fieldEntries(editor, tool, editor.settings.FormsEdition)) {
        const QIcon icon =
            tool == FieldTool::Computed ? fieldIcon(entry.glyph) : fieldTypeIcon(editor.field(entry.code)->type);
        auto *item = new QListWidgetItem(icon, entry.text, ListBoxEdit);
        item->setData(Qt::UserRole, entry.code);
    }
    auto *rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel(ListBoxEdit->count() ? QStringLiteral("Arraste para a página:")
                                                    : QStringLiteral("A página não tem campos deste tipo."),
                               this));
    rows->addWidget(ListBoxEdit);
    setFocusProxy(ListBoxEdit);
    resize(fontMetrics().averageCharWidth() * 58, fontMetrics().height() * 18);
}

// Escape is a shortcut of the main window too, and two shortcuts for one key would both stay silent.
bool TFrmDbObjects::event(QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress)
        if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
            event->accept();
            if (event->type() == QEvent::KeyPress)
                close();
            return true;
        }
    return QWidget::event(event);
}

bool TFrmDbObjects::brings(const QDropEvent *event) const
{
    return event->source() == ListBoxEdit;
}

QList<int> TFrmDbObjects::chosen() const
{
    QList<int> codes;
    for (int row = 0; row < ListBoxEdit->count(); ++row)
        if (const QListWidgetItem *item = ListBoxEdit->item(row); item->isSelected())
            codes += item->data(Qt::UserRole).toInt();
    return codes;
}

ObjectKind TFrmDbObjects::computed() const
{
    const QList<int> codes = chosen();
    return tool == FieldTool::Computed && !codes.isEmpty() ? computedKind(codes[0]) : ObjectKind::None;
}

} // namespace lvdesign
