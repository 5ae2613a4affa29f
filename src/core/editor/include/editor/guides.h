#pragma once

#include "editor/pageeditor.h"

// What helps to place objects and is never printed: the two guides of a page, and the anchors, which all pages share.

// The step in which guides, moves and pasted objects snap: half the distance of the grid's points or about that.
int gridStep(const ProjectRecord &project);
// A little behind a step belongs to it, whatever the step.
int snapped(int position, int step);

// The guide that a ruler sets: the horizontal ruler a vertical line. Outside the first cell there is none.
int guideOf(const PageRecord &page, Qt::Orientation ruler); // -1 none
Result<> setGuide(PageEditor &editor, Qt::Orientation ruler, int position);

// Sets an anchor, or takes the one away that is there.
Result<> toggleAnchor(PageEditor &editor, int position);
// Only those inside the first cell of the page shown stay.
void dropAnchorsOutside(PageEditor &editor);
