#pragma once

#include "platform/rounding.h"
#include "render/drawingrecords.h"

#include <QStringView>
#include <QVarLengthArray>

// A font as it is measured (at the project's print resolution) and as it is drawn. Text is laid out in measured dots
// and only then carried over to the output, so that it takes the same room on every device.
class TextFit
{
public:
    TextFit(const RenderState &state, const ObjectFont &font) : TextFit(font, state.MeasureDpi, state.RenderDpiY) {}
    TextFit(const ObjectFont &font, int measureDpi, int outputDpi);

    int measured(QStringView text) const { return measure->width(text); }
    int toOutput(qint64 dots) const { return same ? int(dots) : int(scaleHalfEven(dots, outputDpi, measureDpi)); }
    int toOutputUp(qint64 dots) const { return same ? int(dots) : int(scaleCeil(dots, outputDpi, measureDpi)); }
    TextStyle style(const ObjectFont &font) const;

    const SizedFont *measure, *output;
    int measureDpi, outputDpi;
    int screenHeight; // of a line at 96 dpi, where all heights come from
    int lineHeight;   // the same on the output

private:
    bool same;
};

// How CharSpacing changes the length of a text.
struct CharCells
{
    CharCells(int charSpacing, int alignment, int rotation);
    bool isCells() const { return spacing > 0; }
    int cell(int dpi) const; // whole dots, as lengths are measured
    int cellStart(int index, int dpi) const;
    int least(qsizetype characters, int dpi) const; // whole dots that their cells cover: those of an exact fit do fit
    int added(qsizetype characters, int dpi) const;

    int spacing; // 0 where the label's alignment or rotation rule it out
};

struct TextLine
{
    QStringView text;
    bool hardBreak = false; // ended by a line break of the text: never justified
};
using TextLines = QVarLengthArray<TextLine, 16>;

// Lines as they stand in a text. A final line break opens no further line.
void splitLines(QStringView text, TextLines &lines);
// Lines broken to a length in 1/96 inch. A text that isn't closed by a line break ends with a line that can be
// justified.
void wrapLines(const TextFit &fit, const TobLabel &label, QStringView text, bool closed, int length, TextLines &lines);

bool isBlank(QStringView text);
inline bool hasBorder(const TobLabel &label)
{
    return label.Border == 'S' || label.Border == 'X';
}
bool isComb(const TobLabel &label);
ObjectFont combFont(const TobLabel &label); // of fixed width, whatever the label's own

// What a text needs on the output, in whole dots.
int outputLength(const TextFit &fit, const CharCells &cells, qsizetype characters, int measured);
inline int outputLength(const TextFit &fit, const CharCells &cells, QStringView text)
{
    return outputLength(fit, cells, text.size(), fit.measured(text));
}

// The label's size in 1/96 inch.
QSize layoutSize(const RenderState &state, const TobLabel &label);
inline int layoutLength(const RenderState &state, const TobLabel &label) // in reading direction
{
    const QSize size = layoutSize(state, label);
    return label.Rotation % 180 ? size.height() : size.width();
}

// Half a letter is kept free at both ends of a text with a border.
int measuredMargin(const TextFit &fit, const TobLabel &label);
