#pragma once

#include "controls/form.h"
#include "store/records.h"

#include <QPoint>

namespace lvdesign {

class TFrmMain;

// Shows a dialog on a value that was there before; what was confirmed goes on.
template <class Dialog> Result<> ask(Dialog &&dialog)
{
    return dialog.exec() == QDialog::Accepted ? Result<>() : Result<>(Error::givenUp());
}

// Commands that ask before they act. Each begins with the values of the object selected first.
Result<> changeFont(TFrmMain &main);
Result<> changeFontColor(TFrmMain &main);
Result<> changeTextStyle(TFrmMain &main);
Result<> changeBoxStyle(TFrmMain &main);
Result<> changeLineStyle(TFrmMain &main);
Result<> changeLineDirection(TFrmMain &main);
Result<> changeBubbleStyle(TFrmMain &main);
Result<> changeImageStyle(TFrmMain &main);
Result<> changeText(TFrmMain &main); // what the one selected object says, with the editor of its kind

// New objects that ask for their contents first; the answer is their CODOBJECT.
Result<int> insertImage(TFrmMain &main, QPoint at);
Result<int> insertLabel(TFrmMain &main, QPoint from, QPoint to); // drawn, or at the point where it was clicked
Result<int> insertBound(TFrmMain &main, int field, QPoint at);
Result<int> insertComputed(TFrmMain &main, ObjectKind kind, QPoint at);

// How new objects look.
Result<> changePreferences(TFrmMain &main);

} // namespace lvdesign
