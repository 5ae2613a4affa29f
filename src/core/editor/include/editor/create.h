#pragma once

#include "editor/pageeditor.h"

#include <QRect>

// New objects, one function for each kind. They look as the preferences of their kind say, lie on top of the page
// inside its margins, on the grid when the project aligns new objects to it, and are selected; the answer is their
// CODOBJECT. What the user types or chooses is asked before: these take the answers. An answer that is left out is
// what the dialog would begin with.

// The preferences of a kind, in the columns of an object; VALIGNMENT counts as it does in an object.
ObjectRecord objectPreferences(ObjectKind kind);

// Drawn with the mouse, from the point where it was pressed to the one where it was released.
bool LabelByClick(); // labels have one line: they are placed by a click, not drawn
ObjectRecord newLabel(const PageEditor &editor, QPoint from, QPoint to); // as it is drawn, for typing its text
Result<int> CreateLabelObject(PageEditor &editor, QPoint from, QPoint to, const QString &text);
Result<int> CreateBoxObject(PageEditor &editor, QPoint from, QPoint to);
Result<int> CreateLineObject(PageEditor &editor, QPoint from, QPoint to);
struct ImageChoice
{
    QByteArray picture; // of a picture file; empty takes "none.bmp"
    QSize size{80, 80};
    char stretch = 'S';
};
Result<int> CreateImageObject(PageEditor &editor, QPoint at, const ImageChoice &choice = {});

// Bound to a field of the page.
struct GroupBoxChoice
{
    QString title{};
    QStringList items{};
    int columns = 1;
};
Result<int> CreateEditObject(PageEditor &editor, QPoint at, int field);
Result<int> CreateCheckBoxObject(PageEditor &editor, QPoint at, int field, const QString &caption);
Result<int> CreateGroupBoxObject(PageEditor &editor, QPoint at, int field, const GroupBoxChoice &choice);
Result<int> CreateMemoObject(PageEditor &editor, QPoint at, int field);
Result<int> CreateGraphicObject(PageEditor &editor, QPoint at, int field);
Result<int> CreateVarImageObject(PageEditor &editor, QPoint at, int field);
Result<int> CreateFileImageObject(PageEditor &editor, QPoint at, int field);
Result<int> CreateBarCodeObject(PageEditor &editor, QPoint at, int field);
// Of the kind that shows the field's type, with what the dialogs would begin with.
Result<int> createForField(PageEditor &editor, QPoint at, int field);

// Worked out when the page is printed. The lines are what the dialogs of the kinds answer.
Result<int> CreateExpressionObject(PageEditor &editor, QPoint at, const QString &expression = {});
Result<int> CreateIifObject(PageEditor &editor, QPoint at, const QString &condition = {});
Result<int> CreateViaTextObject(PageEditor &editor, QPoint at, const QStringList &texts);
Result<int> CreateTextBankObject(PageEditor &editor, QPoint at, const QStringList &items = {});
Result<int> CreateBarCodeBankObject(PageEditor &editor, QPoint at, const QStringList &items = {});
// Of any of these kinds, from the text that its dialog answers.
Result<int> createComputed(PageEditor &editor, ObjectKind kind, QPoint at, const QString &definition);
QStringList copyNames(int copies); // "Primeira Via" ... that a ViaText begins with; at least one

// The size of a text as a new object of these preferences takes it.
QSize measuredText(const PageEditor &editor, const ObjectRecord &preferences, const QString &text);
