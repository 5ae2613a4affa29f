#pragma once

#include "window/commands.h"

namespace lvdesign {

class TFrmMain;

// A file for each: whoever builds a dialog fills in its line there.
CommandGroup fileCommands(TFrmMain &main);   // Item1
CommandGroup editCommands(TFrmMain &main);   // Item2, and with it the clipboard and undo
CommandGroup objectCommands(TFrmMain &main); // the rest of Item2: what is done to the selected objects
CommandGroup viewCommands(TFrmMain &main);   // Item3
CommandGroup toolsCommands(TFrmMain &main);  // Item4: running the project
CommandGroup fieldsCommands(TFrmMain &main); // Item5: the project's pages, fields, pictures and data
CommandGroup helpCommands(TFrmMain &main);   // Item6
CommandGroup insertCommands(TFrmMain &main); // the tools for new objects
CommandGroup keyCommands(TFrmMain &main);    // keys that hold on the page alone

} // namespace lvdesign
