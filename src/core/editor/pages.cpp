#include "editor/pages.h"

#include "names.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/projectvalues.h"

namespace {

// The first label cell lies between the margins. Both count upright, however the page is turned.
void layOut(PageRecord &page, const ProjectRecord &project)
{
    fitCells(page, project);
    page.x = pageGeometry(page, project);
    if (page.lineHor < page.x.leftMargin || page.lineHor > page.x.leftMargin + page.x.formWidth)
        page.lineHor = -1;
    if (page.lineVer < page.x.topMargin || page.lineVer > page.x.topMargin + page.x.formHeight)
        page.lineVer = -1;
}

Result<> postOrCancel(Dataset &rows)
{
    auto posted = rows.post();
    if (!posted)
        rows.cancel();
    return posted;
}

template <class Work> void forPages(const PageEditor &editor, const Work &work)
{
    Dataset pages(editor.project.tables()[ProjectTable::Page]);
    for (bool more = pages.first(); more; more = pages.next())
        work(pages.row());
}

QList<int> codesOf(const PageEditor &editor)
{
    QList<int> codes;
    for (const ObjectRecord &object : editor.objects())
        codes.append(object.code);
    return codes;
}

} // namespace

Result<> checkPageName(const PageEditor &editor)
{
    const Dataset &page = editor.project.Page;
    QStringList others;
    forPages(editor, [&](const Row &other) {
        if (other.integer(PAGE::CODPAGE) != page.integer(PAGE::CODPAGE))
            others += other.text(PAGE::DESCRIPTION);
    });
    return checkName(page.text(PAGE::DESCRIPTION), editor.page().description, others, QStringLiteral("Página"),
                     QStringLiteral("Encontrada outra página com o mesmo nome"));
}

Result<QPoint> postPage(PageEditor &editor)
{
    Dataset &row = editor.project.Page;
    PageRecord page = pageFrom(row.row(), editor.projectRecord());
    const QPoint moved(page.x.leftMargin - page.x.formLeft, page.x.topMargin - page.x.formTop);
    layOut(page, editor.projectRecord());
    setRow(row, page);
    if (auto posted = row.post(); !posted)
        return posted.error();
    editor.project.Modified = true;
    return moved;
}

Result<> moveWithMargin(PageEditor &editor, QPoint by)
{
    return editor.change(codesOf(editor), 0, [by](ObjectRecord &object) {
        object.left += by.x();
        object.top += by.y();
    });
}

Result<> moveOutOfMargin(PageEditor &editor)
{
    const PageGeometry x = editor.page().x;
    return editor.change(codesOf(editor), 0, [&x](ObjectRecord &object) {
        object.left = std::max(object.left, x.leftMargin);
        object.top = std::max(object.top, x.topMargin);
    });
}

int hiddenObjects(const PageEditor &editor)
{
    const QSize cell = editor.cell();
    return editor.page().cells() < 2 ? 0 : int(std::ranges::count_if(editor.objects(), [&](const ObjectRecord &object) {
        return object.left >= cell.width() || object.top >= cell.height();
    }));
}

Result<> addPage(PageEditor &editor, PageRecord page)
{
    ProjectSession &project = editor.project;
    int count = 0, code = 0, order = 0, number = 0;
    forPages(editor, [&](const Row &other) {
        ++count;
        code = std::max(code, other.integer(PAGE::CODPAGE));
        order = std::max(order, other.integer(PAGE::PAGEORDER));
        const QString name = other.text(PAGE::DESCRIPTION);
        if (name.startsWith(QLatin1String("PAGE")))
            number = std::max(number, intOr(QStringView(name).sliced(4), 0));
    });
    if (count >= MaximumPages)
        return Error{QStringLiteral("Excedido o número máximo de páginas permitidas em um projeto")};
    page.code = code + 1;
    page.order = order + 1;
    page.description = QStringLiteral("PAGE%1").arg(number + 1);
    layOut(page, editor.projectRecord());
    if (!project.Page.append())
        return Error::givenUp();
    setRow(project.Page, page);
    if (auto posted = postOrCancel(project.Page); !posted)
        return posted;
    project.PageCounters.addPage(page.code);
    project.Modified = true;
    return {};
}

Result<> copyFields(PageEditor &editor, int fromPage)
{
    const TablePointer table = editor.project.tables()[ProjectTable::Fields];
    std::vector<FieldRecord> fields;
    Dataset all(table);
    (void)all.setOrder(QStringLiteral("CODPAGE;CODFIELD"));
    for (bool more = all.find({fromPage}); more && all.integer(FIELDS::CODPAGE) == fromPage; more = all.next())
        fields.push_back(fieldFrom(all.row()));
    for (FieldRecord &field : fields) {
        field.page = editor.page().code;
        field.keyCode.clear();
        if (auto added = table->appendRow(cellsOf(field)); !added)
            return added;
    }
    editor.project.Fields.first();
    editor.project.Modified = true;
    return {};
}

Result<> deletePage(PageEditor &editor)
{
    ProjectSession &project = editor.project;
    if (project.Saving || project.Page.count() < 2)
        return Error::givenUp();
    const int code = project.Page.integer(PAGE::CODPAGE);
    project.Objects.removeAll();
    project.Fields.removeAll();
    if (!project.Page.remove())
        return Error{QStringLiteral("A página não pôde ser excluída")};
    project.PageCounters.removePage(code);
    project.Modified = true;
    return {};
}

Result<> orderPages(PageEditor &editor, const QList<int> &codes)
{
    Dataset pages(editor.project.tables()[ProjectTable::Page]);
    for (int place = 0; place < codes.size(); ++place) {
        if (!pages.locate(QStringLiteral("CODPAGE"), {codes[place]}))
            continue;
        pages.set(PAGE::PAGEORDER, place + 1);
        if (auto posted = postOrCancel(pages); !posted)
            return posted;
    }
    editor.project.Modified = true;
    return {};
}
