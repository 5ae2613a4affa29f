#pragma once

#include "render/drawingrecords.h"

#include <QStringView>

// Data files may carry drawing commands beside their values: F (font), T (text), L (line), R (rectangle), B (box).
// A font and a text stay set until the next command changes them, also on later pages and documents. So whoever draws
// a page hands in what all pages before it have left.
struct DrawCommandState : ObjectFont
{
    QString Text;
    bool operator==(const DrawCommandState &) const = default;
};

// Where the commands of a record are drawn, in dots of the canvas.
struct CommandPlace
{
    int OriginX = 0, OriginY = 0; // of the record
    int MarginX = 0, MarginY = 0; // that the printer can't reach; taken off every position
    bool UpsideDown = false;      // the page is printed turned by 180 degrees
    int PageWidth = 0, PageHeight = 0;
};

// A line is kept as the two digits of its record, the letter of the command, a comma and the parameters.
void DrawCommandLine(RenderState &state, DrawCommandState &command, const CommandPlace &place, QStringView line,
                     Canvas &canvas);
// What a line leaves for those after it, without drawing: for an index that notes the state of each page.
void FollowCommandLine(DrawCommandState &command, QStringView line);
