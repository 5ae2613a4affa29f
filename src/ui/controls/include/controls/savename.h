#pragma once

#include "platform/messages.h"

// Asks under what name something is saved; empty when given up. A name without the extension gets it, and whether a
// file of that name may be replaced is asked then: the dialog has only seen the shorter one.
QString askSaveName(QWidget *owner, const FileQuestion &question);
