#include "editor/zorder.h"

Result<> bringToFront(PageEditor &editor)
{
    int highest = editor.objects().empty() ? 0 : editor.objects().back().order;
    auto raised = editor.changeSelected(0, [&](ObjectRecord &object) {
        if (object.order < highest)
            object.order = ++highest;
    });
    if (raised && !editor.objects().empty())
        editor.project.PageCounters.countObject(editor.objects().back()); // the next new object lies above it
    return raised;
}

Result<> sendToBack(PageEditor &editor)
{
    int lowest = editor.objects().empty() ? 0 : editor.objects().front().order;
    return editor.changeSelected(0, [&](ObjectRecord &object) {
        if (object.order > lowest)
            object.order = --lowest;
    });
}
