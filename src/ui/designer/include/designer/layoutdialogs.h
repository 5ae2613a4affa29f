#pragma once

#include "platform/result.h"

namespace lvdesign {

class TFrmMain;

// Commands that ask how the selected objects are to lie on the page, or which field they show.
Result<> chooseAlignment(TFrmMain &main); // one way across the page and one down
Result<> clickAlignment(TFrmMain &main);  // by a click on one of the pictures below the tool button
Result<> chooseRotation(TFrmMain &main);
Result<> changeColumnSpace(TFrmMain &main);
Result<> spaceSelected(TFrmMain &main); // live, while the window stays open
Result<> exchangeField(TFrmMain &main);
Result<> changeFieldValue(TFrmMain &main); // in the page dialog, which begins with the object's field
Result<> showProperties(TFrmMain &main);

} // namespace lvdesign
