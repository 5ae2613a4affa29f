#include "labelline.h"

#include "platform/text.h"

namespace {

bool isSeparator(QChar character)
{
    return QStringView(u" !\"(),-./:;<>?[]_{|}").contains(character);
}

void WordBoundsAt(QStringView text, qsizetype &start, qsizetype &end)
{
    while (start > 0 && !isSeparator(text[start]) && !isSeparator(text[start - 1]))
        --start;
    while (end < text.size() && !isSeparator(text[end - 1]) && !isSeparator(text[end]))
        ++end;
}

// Where a character begins or ends on the output.
int edgeOf(const QChar *character, bool end, const TextPieces &pieces, const TextFit &fit)
{
    for (const TextPiece &piece : pieces) {
        if (character < piece.text.begin())
            return piece.start; // a blank that isn't output
        if (character < piece.text.end()) {
            const int whole = qMax(1, fit.measured(piece.text));
            const int before = fit.measured(piece.text.first(character - piece.text.begin() + end));
            return piece.start + int(scaleHalfEven(before, piece.length, whole));
        }
    }
    return pieces.last().start + pieces.last().length;
}

} // namespace

void RecordSearchHits(RenderState &state, QStringView line, const TextPieces &pieces, const TextFit &fit,
                      const TurnedFrame &frame, int across)
{
    const QString wanted = state.SearchText.trimmed();
    if (wanted.isEmpty() || pieces.isEmpty())
        return;
    const QString text = state.SearchCaseSensitive ? line.toString() : upper(line);
    const QString searched = state.SearchCaseSensitive ? wanted : upper(wanted);

    qsizetype from = 0;
    for (qsizetype found; (found = text.indexOf(searched, from)) >= 0; from = found + searched.size()) {
        qsizetype start = found, end = found + searched.size();
        const bool opens = start == 0 || isSeparator(text[start - 1]);
        const bool closes = end == text.size() || isSeparator(text[end]);
        if (state.SearchWholeWord && !(opens && closes))
            continue;
        // The whole word is marked, also where only a part of it was searched.
        WordBoundsAt(text, start, end);
        const int left = qBound(0, edgeOf(line.data() + start, false, pieces, fit), frame.length);
        const int right = qBound(0, edgeOf(line.data() + end - 1, true, pieces, fit), frame.length);
        const int top = qBound(0, across, frame.depth), bottom = qBound(0, across + fit.lineHeight, frame.depth);
        if (left < right && top < bottom)
            state.SearchHits.append(frame.box(left, top, right - left, bottom - top));
    }
}
