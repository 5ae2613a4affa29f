#pragma once

#include "store/records.h"

// Which commands fit the selected objects, given in the order in which they were selected.
struct CommandState
{
    bool selected = false;         // order, clipboard, deletion, alignment: any object
    bool specialAlignment = false; // edits alone
    bool rotation = false;         // no pictures and charts
    bool font = false;
    bool textStyle = false, columnSpace = false;
    bool changeText = false;
    bool boxStyle = false, lineStyle = false;
    bool imageStyle = false; // and the picture as PCL
    bool fieldValue = false; // and the exchange of its field
};
CommandState commandStateOf(const std::vector<const ObjectRecord *> &selection);
