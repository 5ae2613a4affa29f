#include "render/renderers.h"

#include "drawing.h"
#include "formats/readings.h"
#include "labelline.h"

namespace {

// Letters that a text carries to say that it has an end of its own: no dots follow, and its last line is justified.
constexpr QStringView OpenEnd = u"@1@";

// What a text says between two line breaks, of which a line may be a part.
QStringView paragraphOf(QStringView text, QStringView line)
{
    const auto isBreak = [](QChar c) { return c == u'\r' || c == u'\n'; };
    qsizetype from = line.data() - text.data(), end = from + line.size();
    while (from > 0 && !isBreak(text[from - 1]))
        --from;
    while (end < text.size() && !isBreak(text[end]))
        ++end;
    return text.sliced(from, end - from);
}

void drawLines(RenderState &state, const TobLabel &label, const TextFit &fit, QStringView text, const TextLines &lines,
               const TurnedFrame &frame, Canvas &canvas)
{
    const int count = int(lines.size());
    // The top of a line, and the height of all lines up to it.
    const auto down = [&](int line) {
        return int(label.LineSpacing ? scaleCeil(qint64(line) * label.LineSpacing, state.RenderDpiY, 960)
                                     : scaleCeil(qint64(line) * fit.screenHeight, state.RenderDpiY, 96));
    };
    for (int i = 0; i < count; ++i) {
        int across = down(i);
        if (label.VAlignment == 2)
            across = frame.depth - down(count - i);
        else if (label.VAlignment != 1)
            across += (frame.depth - down(count)) / 2;
        const bool isSeen = across < frame.depth && across + fit.output->height() > 0;
        const QStringView line = lines[i].text;
        const bool isCut =
            isSeen ? DrawTextLine(state, label, fit, frame, lines[i], across, canvas) : label.IsData && hasDigit(line);
        if (!isCut)
            continue;
        // The end of a long text may be cut on purpose. An amount isn't, nor is the price behind an item.
        const QStringView item = paragraphOf(text, line), last = item.trimmed().split(u' ').last();
        const auto price = isSeen || last.data() < line.data() ? std::nullopt : WrittenAmount::read(last);
        if (isNumber(label, item) || (price && !price->hasRemark && price->part.size() == 2))
            state.CutText = item.toString();
    }
}

void drawLabelBorder(RenderState &state, const TobLabel &label, Canvas &canvas)
{
    if (label.Border != 'S' && !(label.Border == 'X' && !isBlank(label.Text)))
        return;
    const BoxSide pen{label.BorderColor, 0, 1};
    if (label.FormatBorder == 0)
        return drawFrame(state, {label.Left, label.Top, label.Width, label.Height}, pen, canvas);
    const TurnedFrame frame(label);
    drawRule(state, frame.box(0, frame.depth, frame.length, 0), pen, canvas);
    if (label.FormatBorder == 7)
        drawRule(state, frame.box(0, frame.depth - pixels(state, 2), frame.length, 0), pen, canvas);
}

// Dots for the whole label and half of it again, since pairs of them get lost where lines are broken.
QString dotLeader(const TobLabel &label, const RenderState &state)
{
    const TextFit screen(label, state.MeasureDpi, 96);
    const int dot = qMax(1, screen.toOutputUp(screen.measured(u".")));
    const int height = qMax<int>(1, label.LineSpacing ? int(scaleCeil(label.LineSpacing, 1, 10)) : screen.lineHeight);
    const QSize size = layoutSize(state, label);
    constexpr qint64 Most = 1 << 20; // whatever a project says
    const qint64 across = scaleCeil(qMax(0, size.width()), 1, dot), down = scaleCeil(qMax(0, size.height()), 1, height);
    return QString(qMin(scaleHalfEven(across * down, 3, 2), Most), u'.');
}

// In a label that isn't aligned to the top, dots that find no room would push out the text.
void dropSurplusDots(const RenderState &state, const TobLabel &label, const TextFit &fit, TextLines &lines)
{
    const QSize size = layoutSize(state, label);
    const int depth = label.Rotation % 180 ? size.width() : size.height();
    const int pitch = label.LineSpacing > 0 ? label.LineSpacing : 10 * qMax(1, fit.screenHeight);
    while (lines.size() > qMax(1, 10 * depth / pitch) && lines.last().text.count(u'.') == lines.last().text.size())
        lines.removeLast();
}

} // namespace

void DrawLabel(RenderState &state, const TobLabel &label, Canvas &canvas)
{
    if (isSkipped(state, label.Visible))
        return;
    const TextFit fit(state, label);
    QStringView text = label.Text;
    QString changed;
    const bool openEnd = text.contains(OpenEnd);
    if (openEnd) {
        changed = label.Text;
        changed.remove(OpenEnd.toString());
        while (!changed.isEmpty() && changed.back() <= u' ')
            changed.chop(1);
        text = changed;
    } else if (label.WordWrap == 'X') {
        changed = label.Text;
        if (changed.endsWith(u'\n'))
            changed.chop(changed.endsWith(u"\r\n") ? 2 : 1);
        changed += dotLeader(label, state);
        text = changed;
    }

    TextLines lines;
    if (label.WordWrap == 'S' || label.WordWrap == 'X')
        wrapLines(fit, label, text, !openEnd, layoutLength(state, label), lines);
    else
        splitLines(text, lines);
    if (label.WordWrap == 'X' && !openEnd && label.VAlignment != 1)
        dropSurplusDots(state, label, fit, lines);

    if (label.Transparent == 'N')
        canvas.fill(wholeBox(label), label.FillColor);
    canvas.setTextStyle(fit.style(label));
    if (label.Width > 0 && label.Height > 0)
        drawLines(state, label, fit, text, lines, TurnedFrame(label).inset(fit.toOutput(measuredMargin(fit, label))),
                  canvas);
    drawLabelBorder(state, label, canvas);
}
