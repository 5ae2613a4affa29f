#pragma once

#include "textfitting.h"
#include "turnedframe.h"

// Draws one line of a text with the alignment and spacing of its label. The frame is the label without its margins;
// "across" is the line's top in it. The canvas has the text style already. True when data have lost a digit.
bool DrawTextLine(RenderState &state, const TobLabel &label, const TextFit &fit, const TurnedFrame &frame,
                  const TextLine &line, int across, Canvas &canvas);

// Where a text of some height begins in its label.
inline int textTop(const TobLabel &label, int depth, int height)
{
    return label.VAlignment == 1 ? 0 : label.VAlignment == 2 ? depth - height : (depth - height) / 2;
}

// A part of a line that is output in one piece, in dots from the start of the frame.
struct TextPiece
{
    QStringView text;
    int start, length;
};
using TextPieces = QVarLengthArray<TextPiece, 16>;

// Whether the frame and the paper leave less than half of a digit to be seen.
bool cutsDigit(const RenderState &state, const TextPieces &pieces, const TextFit &fit, const TurnedFrame &frame,
               int across);
// Whether a text of the label is another one without a digit. Invoices list the amounts of their items in texts, too.
bool isNumber(const TobLabel &label, QStringView text);
inline bool hasDigit(QStringView text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

// Outputs the parts of a line, and notes what a text search finds in it.
void drawPieces(RenderState &state, QStringView line, const TextPieces &pieces, const TextFit &fit,
                const TurnedFrame &frame, int across, Canvas &canvas);
void RecordSearchHits(RenderState &state, QStringView line, const TextPieces &pieces, const TextFit &fit,
                      const TurnedFrame &frame, int across);
