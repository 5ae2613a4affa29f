#include "formats/readings.h"
#include "labelline.h"

bool cutsDigit(const RenderState &state, const TextPieces &pieces, const TextFit &fit, const TurnedFrame &frame,
               int across)
{
    // A digit stands on the base line and is about 7/10 of an em high.
    const int base = across + fit.output->ascent, height = fit.output->em * 7 / 10;
    const bool isLow = 2 * (qMin(base, frame.depth) - qMax(base - height, 0)) < height;
    // What lies beyond the paper altogether was put there on purpose.
    const bool isAtEdge = state.Paper.intersects(frame.page) && !state.Paper.contains(frame.page);
    const auto isOffPaper = [&](qint64 along) {
        return isAtEdge && !state.Paper.contains(frame.point(int(along), base - height / 2));
    };
    for (const TextPiece &piece : pieces) {
        if (!isLow && !isAtEdge && piece.start >= 0 && piece.start + piece.length <= frame.length)
            continue;
        const int measured = qMax(1, fit.measured(piece.text));
        for (qsizetype i = 0, before = 0; i < piece.text.size(); ++i) {
            const int width = fit.measure->width(piece.text[i]);
            const qint64 middle = piece.start + (2 * before + width) * piece.length / (2 * measured);
            before += width;
            if (hasDigit(piece.text.sliced(i, 1)) &&
                (isLow || middle < 0 || middle > frame.length || isOffPaper(middle)))
                return true;
        }
    }
    return false;
}

bool isNumber(const TobLabel &label, QStringView text)
{
    if (label.IsNumber)
        return true;
    const auto amount = WrittenAmount::read(text);
    // A code may be cut at its end on purpose.
    return amount && !amount->hasRemark && (label.Alignment != 1 || !amount->part.isEmpty());
}
