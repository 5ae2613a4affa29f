#include "render/renderers.h"

#include "textfitting.h"

QSize MeasureText(const RenderState &state, const ObjectFont &font, QStringView text, int alignment, int rotation,
                  int charSpacing)
{
    const TextFit fit(state, font);
    return {outputLength(fit, CharCells(charSpacing, alignment, rotation), text), fit.lineHeight};
}

namespace {

QSize neededSize(const TobLabel &label, int lineCount, int measureDpi, int outputDpi)
{
    const bool bordered = hasBorder(label), comb = bordered && isComb(label);
    const TextFit fit(comb ? combFont(label) : static_cast<const ObjectFont &>(label), measureDpi, outputDpi);
    const CharCells cells(comb ? 0 : label.CharSpacing, label.Alignment, label.Rotation); // a comb has its own
    const int height = fit.lineHeight;
    // A border keeps half a letter free at both ends, a comb half a letter beside each letter.
    const auto length = [&](QStringView text, QStringView beside) {
        const int whole =
            outputLength(fit, cells, text.size() + beside.size(), fit.measured(text) + fit.measured(beside));
        if (!cells.isCells() || text.isEmpty())
            return whole;
        // A cell may be narrower than its letter, and than the one that stands for the ends.
        const QStringView last = beside.isEmpty() ? text.last(1) : beside;
        return qMax(whole,
                    outputLength(fit, cells, text.chopped(beside.isEmpty())) + fit.toOutputUp(fit.measured(last)));
    };

    TextLines lines;
    splitLines(label.Text, lines);
    const QStringView first = lines.isEmpty() || isBlank(lines[0].text) ? QStringView(u"A") : lines[0].text;
    if (label.Checked)
        return {length(first, {}) + height + height / 2, height};
    const QStringView beside = bordered ? QStringView(u"M") : QStringView();
    if (lineCount == 1)
        return {length(first, comb ? first : beside), height};

    int width = length(u"X", {});
    for (const TextLine &line : lines)
        width = qMax(width, length(line.text, beside));
    const int spacing = int(scaleCeil(label.LineSpacing, outputDpi, 960));
    return {width, height + (lineCount - 1) * (spacing ? spacing : height)};
}

} // namespace

bool AutoSizeLabel(const RenderState &state, TobLabel &label, int lines)
{
    label.Alignment = 1;
    const int count = qMax(1, lines);
    QSize size = neededSize(label, count, state.MeasureDpi, state.RenderDpiY);
    QSize layout = state.RenderDpiY == 96 ? size : neededSize(label, count, state.MeasureDpi, 96);
    if (label.Rotation % 180 != 0) {
        size.transpose();
        layout.transpose();
    }
    const bool changed = GetLabelStoredSize(label) != size;
    label.Width = size.width();
    label.Height = size.height();
    label.LayoutWidth = layout.width();
    label.LayoutHeight = layout.height();
    return changed;
}

QString WrapLabelText(const TobLabel &label, int measureDpi)
{
    TextLines lines;
    wrapLines(TextFit(label, measureDpi, 96), label, label.Text, false,
              label.Rotation % 180 ? label.Height : label.Width, lines);
    QString text;
    text.reserve(label.Text.size() + 2 * lines.size());
    for (const TextLine &line : lines)
        text.append(line.text).append(u"\r\n");
    return text;
}

int CorrectFontMetrics(int fontSize, int width, int dpi, char border)
{
    // Editors set text a little wider or narrower than a page, by the zoom; in thousandths.
    constexpr struct
    {
        int dpi, factor;
    } zooms[] = {{96, 978}, {144, 1009}, {192, 984}, {288, 1007}};
    for (const auto &zoom : zooms) {
        if (zoom.dpi != dpi)
            continue;
        const qint64 corrected = scaleHalfEven(width, zoom.factor, 1000);
        const qint64 margin = border == 'S' ? scaleHalfEven(fontSize, 115, 100) : 0;
        return int(scaleHalfEven(corrected - margin, dpi, 96));
    }
    return 0;
}
