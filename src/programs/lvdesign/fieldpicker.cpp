/*
 * Lists the page's fields that suit one field tool in a small floating window, and turns the rows
 * dragged out of it into objects. The constructor fills the list once and stores each field's code
 * with its row. brings() tells whether a drop started in this list, and drop() works from the
 * selected rows, not from the event's data, so it makes sense only after brings() has said yes.
 */
#include "lvdesign/fieldpicker.h"

#include "window/look.h"

#include <QDropEvent>
#include <QLabel>
#include <QListWidget>
#include <QShortcut>
#include <QVBoxLayout>

namespace lvdesign {

namespace {

// The captions hold UTF-8 text with accents, so they have to be read with fromUtf8, not as
// Latin-1.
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

// By the numbers of the type pictures.
constexpr const char *icons[] = {"view-calendar-day",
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

} // namespace

TFrmDbObjects::TFrmDbObjects(PageEditor &editor, FieldTool tool, const QString &button, QWidget *owner)
    : QWidget(owner, Qt::Tool), editor(editor), tool(tool), toolButton(button), ListBoxEdit(new QListWidget(this))
{
    setObjectName(QStringLiteral("FrmDbObjects"));
    setAttribute(Qt::WA_DeleteOnClose);
    // Keeps the keyboard focus where it was when the list appears.
    setAttribute(Qt::WA_ShowWithoutActivating);
    // A tool without a row in kinds leaves the window untitled.
    for (const Kind &kind : kinds)
        if (kind.tool == tool)
            setWindowTitle(QString::fromUtf8(kind.caption));
    ListBoxEdit->setObjectName(QStringLiteral("ListBoxEdit"));
    ListBoxEdit->setDragEnabled(true);
    // Only Edit fields can be dropped several at a time; with the other tools drop() finds one row
    // at most.
    ListBoxEdit->setSelectionMode(tool == FieldTool::Edit ? QAbstractItemView::ExtendedSelection
                                                          : QAbstractItemView::SingleSelection);
    for (const FieldEntry &entry : fieldEntries(editor, tool)) {
        // The glyph indexes icons directly, so it must lie between 0 and 16, and a new picture
        // number needs a new row there.
        auto *item = new QListWidgetItem(themeIcon(QLatin1String(icons[entry.glyph])), entry.text, ListBoxEdit);
        item->setData(Qt::UserRole, entry.code);
    }
    auto *rows = new QVBoxLayout(this);
    // The wording depends on the count, so this has to follow the loop that fills the list.
    rows->addWidget(new QLabel(ListBoxEdit->count() ? QStringLiteral("Arraste para a página:")
                                                    : QStringLiteral("A página não tem campos deste tipo."),
                               this));
    rows->addWidget(ListBoxEdit);
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &QWidget::close);
    resize(fontMetrics().averageCharWidth() * 44, fontMetrics().height() * 18);
}

bool TFrmDbObjects::brings(const QDropEvent *event) const
{
    // For a drag out of another program source() is null, which does not match the list.
    return event->source() == ListBoxEdit;
}

Result<> TFrmDbObjects::drop(QPoint at)
{
    // Lives until the return, so it spans the creation of all the rows.
    PageEditor::Step step(editor);
    QList<int> created;
    for (const QListWidgetItem *item : ListBoxEdit->selectedItems()) {
        const auto object = createDropped(editor, tool, item->data(Qt::UserRole).toInt(), at);
        // The first failure ends the drop: later rows are not tried and the selection stays as it
        // was.
        if (!object)
            return object.error();
        created += *object;
        // An object placed at top 100 with height 20 puts the next one at 122, in the same column.
        if (const ObjectRecord *placed = editor.object(*object)) // the next one below
            at.ry() = placed->top + placed->height + 2;
    }
    editor.select(created);
    return {};
}

} // namespace lvdesign
