#pragma once

#include "editor/pageeditor.h"
#include "engine/designpainter.h"

namespace lvdesign {

// The page that is open, as its designer sees it: the first label cell with its objects, and around it the other cells,
// numbered, and the margins. The lens draws the same at a higher resolution.
class PagePicture
{
public:
    explicit PagePicture(PageEditor &editor) : editor(editor) {}

    void follow(PageChanges what, const QList<int> &objects); // what the editor told of
    void compose(Canvas &canvas);                             // also stores the sizes that objects take by themselves

private:
    void compile();
    void drawBackground(Canvas &canvas) const;
    void drawGrid(Canvas &canvas) const;
    void drawObjects(Canvas &canvas);
    void drawMargins(Canvas &canvas) const;

    PageEditor &editor;
    std::unique_ptr<ProjectLayout> layout;
    int place = -1; // of the page in the layout
    PictureFiles pictures;
};

} // namespace lvdesign
