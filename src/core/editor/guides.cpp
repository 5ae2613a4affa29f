#include "editor/guides.h"

#include "store/columns.h"

#include <algorithm>

int gridStep(const ProjectRecord &project)
{
    switch (project.gridSpacing) {
    case 4:
    case 8:
        return 4;
    case 16:
        return 8;
    default:
        return 6;
    }
}

int snapped(int position, int step)
{
    const int over = position % step;
    return over < 3 ? position - over : position + step - over;
}

int guideOf(const PageRecord &page, Qt::Orientation ruler)
{
    return ruler == Qt::Horizontal ? page.lineHor : page.lineVer;
}

static bool isInCell(const PageRecord &page, Qt::Orientation ruler, int position)
{
    const int begin = ruler == Qt::Horizontal ? page.x.leftMargin : page.x.topMargin;
    const int length = ruler == Qt::Horizontal ? page.x.formWidth : page.x.formHeight;
    return position > begin && position < begin + length;
}

Result<> setGuide(PageEditor &editor, Qt::Orientation ruler, int position)
{
    if (editor.project.Saving || !editor.page().code)
        return Error::givenUp();
    if (!isInCell(editor.page(), ruler, position))
        position = -1;
    if (position == guideOf(editor.page(), ruler))
        return {};
    Dataset &page = editor.project.Page;
    page.set(ruler == Qt::Horizontal ? PAGE::LINEHOR : PAGE::LINEVER, position);
    if (auto posted = page.post(); !posted) {
        page.cancel();
        return posted;
    }
    editor.project.Modified = true;
    return {};
}

Result<> toggleAnchor(PageEditor &editor, int position)
{
    QList<int> &anchors = editor.settings.AnchorList;
    if (!anchors.removeOne(position) && isInCell(editor.page(), Qt::Horizontal, position))
        anchors.insert(std::ranges::lower_bound(anchors, position), position);
    return editor.settings.saveAnchors();
}

void dropAnchorsOutside(PageEditor &editor)
{
    editor.settings.AnchorList.removeIf([&](int anchor) { return !isInCell(editor.page(), Qt::Horizontal, anchor); });
}
