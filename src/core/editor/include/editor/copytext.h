#pragma once

#include "editor/pageeditor.h"

class QWidget;

// Objects as text: on the clipboard, in the files of the object library (".sob") and as forms. Other programs of the
// family read and write it too.

QString objectText(const PageEditor &editor, const QList<int> &codes); // with CR LF

// What became of a text. Objects that were read before a fault stay. In part: a fault between the objects, or some that
// have no field here.
enum class Pasted { NotObjects, CutOff, InPart, Complete };
// New objects from a text, which are selected then, PasteCount steps beside the places in the text. The user is asked
// before a field is copied to the page, and told of fields that are missing.
Result<Pasted> pasteText(PageEditor &editor, const QString &text, QWidget *owner = nullptr);

// The selected objects and the clipboard. What is pasted after a copy lies beside the copied objects, each time a step
// further; after a cut it lies where they were.
Result<> copyObjects(PageEditor &editor);
Result<> cutObjects(PageEditor &editor);
Result<> pasteObjects(PageEditor &editor, QWidget *owner = nullptr);

// Files of the object library. The name gets ".sob" when it has another ending; a file that exists is replaced when the
// user says so.
QString objectLibraryFolder(); // where the file dialogs begin
Result<> saveObjectFile(PageEditor &editor, const QString &name, QWidget *owner = nullptr);
Result<Pasted> pasteObjectFile(PageEditor &editor, const QString &name, QWidget *owner = nullptr);
