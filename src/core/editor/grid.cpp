#include "editor/grid.h"

#include <algorithm>

void SnapToGrid(const PageEditor &editor, ObjectRecord &object)
{
    const ProjectRecord &project = editor.projectRecord();
    if (project.grid != 'S')
        return;
    const int spacing = project.gridSpacing;
    const auto nearest = [spacing](int position, int margin) {
        const int beyond = position % spacing;
        return std::max(margin, position - beyond + (beyond > spacing / 2 ? spacing : 0));
    };
    object.left = nearest(object.left, editor.page().x.leftMargin);
    object.top = nearest(object.top, editor.page().x.topMargin);
}

Result<> alignToGrid(PageEditor &editor)
{
    return editor.changeSelected(UndoJournal::Moved, [&](ObjectRecord &object) { SnapToGrid(editor, object); });
}
