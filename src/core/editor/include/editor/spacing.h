#pragma once

#include "editor/pageeditor.h"

#include <QPoint>

// Objects laid out in a column, in a row, or in columns that begin at the anchors, live while a dialog is open. It
// holds a PageEditor::Step, so that the undo journal keeps how they were before its first change, not the steps
// between.
struct FieldSpacing
{
    enum Kind { Vertical, Horizontal, AtAnchors };

    int kind = Vertical;
    int vertical = 4, horizontal = 96; // from one object's corner to the next
    QPoint start;
    int fontHeight = 4; // of a line of text: the closest vertical spacing
};

// For the selected objects: begins at the reference object with the spacing that the first two have. For fields dropped
// at a point: the spacing that was chosen last.
Result<FieldSpacing> spacingOfSelected(PageEditor &editor);
FieldSpacing spacingForFields(const PageEditor &editor, QPoint at);

// The selected objects. New ones have no place to go back to: kind 0.
Result<> ApplySpacing(PageEditor &editor, const FieldSpacing &spacing, char undoKind = UndoJournal::Moved);
Result<> PlaceFields(PageEditor &editor, const FieldSpacing &spacing, const QList<int> &fields); // new, all selected
// When the dialog closes: the next one begins with this.
Result<> rememberSpacing(PageEditor &editor, const FieldSpacing &spacing);

// Anchors, counted from 0, as an editor with arrows changes them.
int shownAnchor(const PageEditor &editor, int anchor);                  // in steps of 6, as its box shows it
std::pair<int, int> anchorLimits(const PageEditor &editor, int anchor); // between its neighbours, inside the cell
Result<> moveAnchor(PageEditor &editor, int anchor, int to);            // within them
