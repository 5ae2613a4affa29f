#include "render/renderers.h"

#include "drawing.h"
#include "labelline.h"

namespace {

// The cells of a comb label, in measured dots from the start of the text. Each holds one letter of the fixed-width font
// and half a letter on either side.
struct Comb
{
    int letter = 0, cell = 0;
    qint64 start = 0; // of the first cell
    int cells = 0;
    int firstLetter = 0; // the cell of the text's first letter
};

Comb planComb(const TobLabel &label, const TextFit &fit, int length, int letters)
{
    Comb comb;
    comb.letter = fit.measured(u" ");
    comb.cell = 2 * comb.letter;
    // A label that lacks less than a pixel for its last cell, or has less than one to spare, was made for whole cells.
    const int pixel = int(scaleCeil(1, fit.measureDpi, 96));
    qint64 room = scaleFloor(length, fit.measureDpi, 96);
    if (comb.cell < room) {
        const qint64 rest = room % comb.cell;
        if (rest < pixel)
            room -= rest;
        else if (rest > comb.cell - pixel)
            room += comb.cell - rest;
    }
    constexpr qint64 MostCells = 10000; // whatever a project says
    comb.cells = int(qMin(room / comb.cell, MostCells));
    if (label.Alignment == 2) {
        comb.start = room - qint64(comb.cells) * comb.cell;
        comb.firstLetter = comb.cells - letters;
    } else if (label.Alignment > 2) {
        // The middle of the label lies between two cells.
        comb.start = room % comb.cell / 2 + (comb.cells % 2 ? comb.letter : 0);
        comb.cells -= comb.cells % 2;
        comb.firstLetter = comb.cells / 2 - (letters + 1) / 2;
    }
    return comb;
}

void drawCells(RenderState &state, const TobLabel &label, const TextFit &fit, const Comb &comb, Canvas &canvas)
{
    if (comb.cells < 1 || label.Alignment == 0)
        return;
    const TurnedFrame frame(label);
    const int pixel = pixels(state, 1), gap = pixels(state, 3), depth = frame.depth;
    const BoxSide pen{label.BorderColor, 0, 1};
    const auto upright = [&](int at, int from) { drawRule(state, frame.box(at, from, 0, depth - from), pen, canvas); };
    const auto level = [&](int from, int to, int at) {
        drawRule(state, frame.box(from, at, to - from, 0), pen, canvas);
    };
    const auto edge = [&](int cell) { return fit.toOutput(comb.start + qint64(cell) * comb.cell); };

    if (label.FormatBorder == 3) { // each letter in a box of its own
        for (int cell = 0; cell < comb.cells; ++cell) {
            const int from = edge(cell) + (cell == 0 ? pixel : gap - pixel);
            const int to = edge(cell + 1) - (cell + 1 == comb.cells ? 2 * pixel : pixel);
            upright(from, 0);
            upright(to, 0);
            level(from, to, 0);
            level(from, to, depth);
        }
        return;
    }
    const bool open = label.FormatBorder == 2; // low walls between the letters and nothing above
    const int first = edge(0), last = edge(comb.cells) - pixel;
    upright(first, 0);
    for (int cell = 1; cell < comb.cells; ++cell)
        upright(edge(cell) - (label.Alignment == 2 ? 0 : pixel), open ? depth / 2 : 0);
    upright(last, 0);
    level(first, last, depth);
    if (!open)
        level(first, last, 0);
}

} // namespace

void DrawWrappedLabel(RenderState &state, const TobLabel &label, Canvas &canvas)
{
    if (!isComb(label))
        return DrawLabel(state, label, canvas);
    if (isSkipped(state, label.Visible))
        return;

    const ObjectFont font = combFont(label);
    const TextFit fit(state, font);
    const QStringView text = QStringView(label.Text).trimmed();
    const Comb comb = planComb(label, fit, layoutLength(state, label), int(text.size()));
    if (label.Transparent == 'N')
        canvas.fill(wholeBox(label), label.FillColor);

    TextPieces letters;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] <= u' ')
            continue;
        const qint64 start = comb.start + qint64(comb.firstLetter + i) * comb.cell + comb.letter / 2;
        letters.append({text.sliced(i, 1), fit.toOutput(start), fit.toOutput(comb.letter)});
    }
    if (!letters.isEmpty() && label.Width > 0 && label.Height > 0) {
        const TurnedFrame frame(label);
        const int across = textTop(label, frame.depth, fit.lineHeight);
        if (label.IsData && cutsDigit(state, letters, fit, frame, across) && isNumber(label, text))
            state.CutText = text.toString();
        canvas.setTextStyle(fit.style(font));
        drawPieces(state, text, letters, fit, frame, across, canvas);
    }
    if (label.Border == 'S' || !letters.isEmpty())
        drawCells(state, label, fit, comb, canvas);
}
