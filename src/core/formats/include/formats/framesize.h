#pragma once

#include "platform/result.h"

#include <QSize>
#include <QString>

// The frame of a picture while its size is chosen. It stays unrounded meanwhile, so that steps don't drift.
class FrameSize
{
public:
    enum Unit { Pixels, Inches }; // an inch is 96 pixels
    enum Side { Width, Height };

    explicit FrameSize(QSize pixels = {}) : sides{double(pixels.width()), double(pixels.height())} {}

    // For a picture that was chosen: its own size, or the largest of the same shape.
    static FrameSize of(QSize picture);

    QSize pixels() const;
    QString text(Side side, Unit unit) const; // for its edit box: "80" or "  0.833"
    QString caption(Unit unit) const;         // "( 80 x 80 ) pel"

    // A size as it was typed, with "," or "." before the decimals, brought within its limits. The other side stays.
    // What is no number is an error for a message box, and changes nothing.
    Result<> type(Side side, Unit unit, QStringView typed);
    static bool accepts(QStringView text, QChar key); // whether a key may be typed into a box that holds this text

    // One step, by at least a pixel. At the limit the error says so; what was reached until then stays.
    Result<> enlarge();
    Result<> reduce();
    void turn() { std::swap(sides[Width], sides[Height]); }

private:
    double sides[2]; // in pixels
};
