#include "store/projectsession.h"
#include "store/projectvalues.h"

#include <algorithm>

Result<> ProjectSession::addFirstRows(const ProjectRecord &given)
{
    ProjectRecord project = given;
    project.version = ProjectVersion;
    project.pdfOptions = FormatPdfOptions(ParsePdfOptions(project.pdfOptions));

    PageRecord page;
    page.code = page.order = 1;
    page.description = QStringLiteral("PAGE1");
    page.topMargin = project.topMin;
    page.bottomMargin = project.bottomMin;
    page.leftMargin = project.leftMin;
    page.rightMargin = project.rightMin;
    fitCells(page, project);

    if (auto added = open[ProjectTable::Project]->appendRow(cellsOf(project)); !added)
        return added;
    if (auto added = open[ProjectTable::Page]->appendRow(cellsOf(page)); !added)
        return added;
    Modified = true;
    return OpenProjectTables();
}

QString reducedAreaQuestion(const ProjectRecord &now, const ProjectRecord &next)
{
    const bool narrower = next.widthUtil < now.widthUtil, lower = next.heightUtil < now.heightUtil;
    if (!narrower && !lower)
        return {};
    const QString what = narrower && lower ? QStringLiteral("Horizontal e Vertical do Projeto foram reduzidas")
                         : narrower        ? QStringLiteral("Horizontal do Projeto foi reduzida")
                                           : QStringLiteral("Vertical do Projeto foi reduzida");
    return QStringLiteral("A área util %1, isto poderá afetar o posicionamento dos objetos. Confirma as alterações do "
                          "projeto?")
        .arg(what);
}

Result<> ProjectSession::changeProject(const ProjectRecord &project)
{
    const ProjectRecord before = projectFrom(Project.row());
    ProjectRecord next = project;
    next.pdfOptions = FormatPdfOptions(ParsePdfOptions(next.pdfOptions));
    setRow(Project, next);
    if (auto posted = Project.post(); !posted)
        return posted;
    Modified = true;

    using Edge = int ProjectRecord::*;
    constexpr Edge least[] = {&ProjectRecord::topMin, &ProjectRecord::bottomMin, &ProjectRecord::leftMin,
                              &ProjectRecord::rightMin};
    constexpr Edge most[] = {&ProjectRecord::topMax, &ProjectRecord::bottomMax, &ProjectRecord::leftMax,
                             &ProjectRecord::rightMax};
    const bool isOther = next.widthUtil != before.widthUtil || next.heightUtil != before.heightUtil ||
                         std::ranges::any_of(least, [&](Edge edge) { return next.*edge > before.*edge; }) ||
                         std::ranges::any_of(most, [&](Edge edge) { return next.*edge < before.*edge; });
    Result<> outcome;
    if (!isOther)
        return outcome;
    Dataset pages(open[ProjectTable::Page]);
    pages.forEach([&](Dataset &row) {
        if (!outcome)
            return;
        PageRecord page = pageFrom(row.row());
        // Margins of a larger paper may leave nothing between them.
        if (page.leftMargin + page.rightMargin >= next.width) {
            page.leftMargin = std::min(page.leftMargin, next.leftMax);
            page.rightMargin = std::min(page.rightMargin, next.rightMax);
        }
        if (page.topMargin + page.bottomMargin >= next.height) {
            page.topMargin = std::min(page.topMargin, next.topMax);
            page.bottomMargin = std::min(page.bottomMargin, next.bottomMax);
        }
        fitCells(page, next);
        setRow(row, page);
        outcome = row.post();
    });
    return outcome;
}
