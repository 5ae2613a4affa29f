#include "labelline.h"

namespace {

int alignedStart(int alignment, int room)
{
    return alignment == 2 ? room : alignment == 3 ? room / 2 : 0;
}

void layOutCells(const TextFit &fit, const CharCells &cells, QStringView text, int start, TextPieces &pieces)
{
    const int pitch = cells.cellStart(1, fit.outputDpi);
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u' ')
            continue;
        const int width = fit.toOutput(fit.measure->width(text[i]));
        const int inset = width < pitch ? int(scaleHalfEven(pitch - width, 1, 2)) : 0;
        pieces.append({text.sliced(i, 1), start + cells.cellStart(int(i), fit.outputDpi) + inset, width});
    }
}

// Fills the whole length: the blanks between words grow, or all characters move where there is no such blank.
void layOutJustified(const TextFit &fit, QStringView text, int length, TextPieces &pieces)
{
    const int free = length - fit.toOutput(fit.measured(text));
    qsizetype firstWord = 0;
    while (text[firstWord] == u' ')
        ++firstWord;
    const int blanks = int(text.sliced(firstWord).count(u' '));
    if (free < 0 || blanks == 0) {
        pieces.append({text, 0, length});
        return;
    }
    // Each piece is a word with the blank before it, so that a reader of the file still finds the words apart.
    int measured = 0, passed = 0;
    for (qsizetype start = 0; start < text.size();) {
        qsizetype end = text.indexOf(u' ', qMax(start + 1, firstWord));
        if (end < 0)
            end = text.size();
        const QStringView word = text.sliced(start, end - start);
        const int from = fit.toOutput(measured);
        measured += fit.measured(word);
        if (start > 0)
            ++passed;
        const int added = passed * (free / blanks) + qMin(passed, free % blanks);
        if (!isBlank(word))
            pieces.append({word, from + added, fit.toOutput(measured) - from});
        start = end;
    }
}

TextPieces layOut(const TextFit &fit, const TobLabel &label, const TextLine &line, int length)
{
    TextPieces pieces;
    QStringView text = line.text;
    if (label.Alignment < 1 || label.Alignment > 3) {
        while (text.endsWith(u' '))
            text.chop(1);
        if (line.hardBreak)
            pieces.append({text, 0, fit.toOutput(fit.measured(text))});
        else
            layOutJustified(fit, text, length, pieces);
        return pieces;
    }
    const CharCells cells(label.CharSpacing, label.Alignment, label.Rotation);
    if (cells.isCells()) {
        layOutCells(fit, cells, text,
                    alignedStart(label.Alignment, length - cells.cellStart(int(text.size()), fit.outputDpi)), pieces);
        return pieces;
    }
    const int measured = fit.measured(text), added = cells.added(text.size(), fit.measureDpi);
    const int start = alignedStart(label.Alignment, length - fit.toOutputUp(measured + added));
    const int gap = added ? fit.toOutput(added / text.size()) : 0; // half before, half after each character
    pieces.append({text, start + gap / 2, fit.toOutput(measured + added) - gap});
    return pieces;
}

} // namespace

bool DrawTextLine(RenderState &state, const TobLabel &label, const TextFit &fit, const TurnedFrame &frame,
                  const TextLine &line, int across, Canvas &canvas)
{
    if (isBlank(line.text))
        return false;
    const TextPieces pieces = layOut(fit, label, line, frame.length);
    drawPieces(state, line.text, pieces, fit, frame, across, canvas);
    return label.IsData && cutsDigit(state, pieces, fit, frame, across);
}

void drawPieces(RenderState &state, QStringView line, const TextPieces &pieces, const TextFit &fit,
                const TurnedFrame &frame, int across, Canvas &canvas)
{
    if (frame.page.isEmpty()) // nothing would cut the text
        return;
    if (state.SearchActive)
        RecordSearchHits(state, line, pieces, fit, frame, across);
    for (const TextPiece &piece : pieces)
        canvas.text(frame.point(piece.start, across), piece.text, frame.degrees(), piece.length, frame.page);
}
