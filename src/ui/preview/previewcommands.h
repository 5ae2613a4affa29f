#pragma once

#include "window/commands.h"

class TFrmPreview;

CommandGroup previewFileCommands(TFrmPreview &preview); // Item1
CommandGroup previewPageCommands(TFrmPreview &preview); // turning pages, marked regions
CommandGroup previewZoomCommands(TFrmPreview &preview);
CommandGroup previewHelpCommands(TFrmPreview &preview); // Item2
CommandGroup previewKeyCommands(TFrmPreview &preview);  // keys that scroll the page
