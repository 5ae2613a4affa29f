#pragma once

#include "editor/pageeditor.h"

// The selected objects above or below all others; among themselves the one selected last ends outermost.
Result<> bringToFront(PageEditor &editor);
Result<> sendToBack(PageEditor &editor);
