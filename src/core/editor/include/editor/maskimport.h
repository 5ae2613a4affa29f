#pragma once

#include "editor/pageeditor.h"
#include "formats/kordexmask.h"

// Draws a mask text on the open page: its lines, boxes and labels become objects, which join the selection. They stay
// when the user gives up or the text turns out to be wrong. The function is asked before each line whether to go on.
Result<> importMask(PageEditor &editor, TTradutor &translator, QIODevice &mask, const std::function<bool()> &goOn);
