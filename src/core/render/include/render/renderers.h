#pragma once

#include "render/drawingrecords.h"

#include <QList>
#include <QStringView>

// One renderer for each kind of object. Hidden objects are drawn by a designer only.

// Dots of a stored thickness: n is n / 2.9 dots at 100 dpi.
int lineDots(int thickness, int dpi);

// The pen of a stored line, also for frames and grids that are drawn without a record. Styled lines are 1/100 inch
// wide, whatever their thickness.
Pen linePen(const RenderState &state, int color, int style, int thickness);

void DrawLine(RenderState &state, const TobLine &line, Canvas &canvas);
void DrawArc(RenderState &state, const TobArc &arc, Canvas &canvas);
void DrawBox(RenderState &state, const TobBox &box, Canvas &canvas);

// Where an option of a group box stands, so that a mouse click or an editor can find it.
struct GroupOption
{
    int index = 0;
    QRect bubble, caption;
};
struct GroupOptions
{
    QStringList captions;
    QString marks; // the marked options, counted from 0, separated by commas
    bool singleChoice = false;
    int columns = 1;
};
void DrawGroupBox(RenderState &state, const TobBox &box, const GroupOptions &options, Canvas &canvas,
                  QList<GroupOption> *geometry = nullptr);

void DrawLabel(RenderState &state, const TobLabel &label, Canvas &canvas);
// Draws the comb labels (FormatBorder 1 to 3) and hands all others on to DrawLabel.
void DrawWrappedLabel(RenderState &state, const TobLabel &label, Canvas &canvas);
void DrawCheckBox(RenderState &state, const TobLabel &label, Canvas &canvas);

// For screens at 96 dpi, where a picture's pixels are dots. A page that is printed upside down shows the bottom right
// corner of a picture that is larger than its frame.
void DrawImageFitted(RenderState &state, const TobImage &image, bool fromBottomRight, Canvas &canvas);
// For every other resolution. The visible size is the part of the frame that lies on the page, in dots.
void DrawImage(RenderState &state, const TobImage &image, QSize visible, bool fromBottomRight, Canvas &canvas);
Picture RotateBitmap(int fromAngle, int toAngle, const Picture &source);

// The size of a text in dots of the output. It comes from widths at MeasureDpi, so it agrees on every device.
QSize MeasureText(const RenderState &state, const ObjectFont &font, QStringView text, int alignment = 0,
                  int rotation = 0, int charSpacing = 0);

// Makes a label or check box as large as its text and aligns it to the left; true when its size has changed. With
// RenderDpiX and RenderDpiY 96 that is the size to store. Memos pass their number of lines.
bool AutoSizeLabel(const RenderState &state, TobLabel &label, int lines = 1);
inline QSize GetLabelStoredSize(const TobLabel &label)
{
    return {label.Width, label.Height};
}

// The label's text broken into lines that fit its width, each ended by CR LF. Width and Height are 1/96 inch.
QString WrapLabelText(const TobLabel &label, int measureDpi);

// How wide an editor at a zoom (96, 144, 192 or 288 dpi) has to be to break lines about where the label will.
int CorrectFontMetrics(int fontSize, int width, int dpi, char border);

// Style tags inside a text: {/B} {/I} {/U} {/S} switch a style on, the same in lower case switch it off.
TobRetLabel ApplyInlineStyleTags(const TobLabel &label);
