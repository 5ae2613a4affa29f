#pragma once

#include "platform/result.h"

namespace lvdesign {

class TFrmMain;

// Commands that ask before they act. Each begins with the values of the object selected first.
Result<> changeFont(TFrmMain &main);
Result<> changeTextStyle(TFrmMain &main);
Result<> changeBoxStyle(TFrmMain &main);
Result<> changeLineStyle(TFrmMain &main);
Result<> changeText(TFrmMain &main); // what the one selected object says, with the editor of its kind

// How new objects look.
Result<> changePreferences(TFrmMain &main);

} // namespace lvdesign
