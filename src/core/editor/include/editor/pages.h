#pragma once

#include "editor/pageeditor.h"

// What is done to the pages of a project. The page shown is the row under ProjectSession::Page, and a dialog may be
// editing it: then these see what the row holds already.

// Names are unique in a project and begin with a letter. A name that was there before stays allowed.
Result<> checkPageName(const PageEditor &editor);

// Posts the row with its first label cell worked out anew; a guide that lies outside that cell goes. Answers how far
// the top left margin went.
Result<QPoint> postPage(PageEditor &editor);
// Afterwards: the page's objects go with the margin, or only those that it covers now are moved out of it.
Result<> moveWithMargin(PageEditor &editor, QPoint by);
Result<> moveOutOfMargin(PageEditor &editor);
// Objects that a page of several labels prints outside the first one, where the designer doesn't show them.
int hiddenObjects(const PageEditor &editor);

// A new page behind the others, with its own code and name and otherwise as given; it is shown then.
Result<> addPage(PageEditor &editor, PageRecord page);
// The fields of another page, without their keys.
Result<> copyFields(PageEditor &editor, int fromPage);
Result<> deletePage(PageEditor &editor); // with its objects and fields; never the last one
Result<> orderPages(PageEditor &editor, const QList<int> &codes);
