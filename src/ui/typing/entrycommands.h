#pragma once

#include "window/commands.h"

class TFrmEntry;

CommandGroup entryFileCommands(TFrmEntry &entry);
CommandGroup entryPageCommands(TFrmEntry &entry);
CommandGroup entryHelpCommands(TFrmEntry &entry);
