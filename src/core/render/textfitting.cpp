#include "textfitting.h"

namespace {

const FontFace &faceOf(const ObjectFont &font)
{
    return font.Face ? *font.Face : FontFace::get(font.FontName, font.Bold == 'S', font.Italic == 'S');
}

} // namespace

TextFit::TextFit(const ObjectFont &font, int measureDpi, int outputDpi)
    : measureDpi(measureDpi), outputDpi(outputDpi), same(measureDpi == outputDpi)
{
    const FontFace &face = faceOf(font);
    measure = &SizedFont::get(face, font.FontSize, measureDpi);
    output = same ? measure : &SizedFont::get(face, font.FontSize, outputDpi);
    screenHeight = SizedFont::get(face, font.FontSize, 96).height();
    lineHeight = int(scaleCeil(screenHeight, outputDpi, 96));
}

TextStyle TextFit::style(const ObjectFont &font) const
{
    return {output, font.FontColor, font.Underline == 'S', font.StrikeOut == 'S'};
}

CharCells::CharCells(int charSpacing, int alignment, int rotation)
    : spacing(rotation % 180 == 0 && alignment >= 1 && alignment <= 3 ? charSpacing : 0)
{
}

int CharCells::cell(int dpi) const
{
    return int(spacing < 100 ? scaleCeil(spacing, dpi, 96) : scaleCeil(spacing, dpi, 9600));
}

int CharCells::cellStart(int index, int dpi) const
{
    return int(scaleCeil(qint64(index) * spacing, dpi, spacing < 100 ? 96 : 9600));
}

int CharCells::least(qsizetype characters, int dpi) const
{
    return int(scaleFloor(characters * spacing, dpi, spacing < 100 ? 96 : 9600));
}

int CharCells::added(qsizetype characters, int dpi) const
{
    return spacing < 0 ? int(scaleCeil(characters * -qint64(spacing), dpi, 96)) : 0;
}

bool isBlank(QStringView text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c <= u' '; });
}

bool isComb(const TobLabel &label)
{
    return label.FormatBorder != 0 && label.FormatBorder != 6 && label.FormatBorder != 7;
}

ObjectFont combFont(const TobLabel &label)
{
    ObjectFont font = label;
    font.FontName = QStringLiteral("Courier New");
    font.Face = nullptr;
    return font;
}

int outputLength(const TextFit &fit, const CharCells &cells, qsizetype characters, int measured)
{
    if (cells.isCells())
        return int(characters) * cells.cell(fit.outputDpi);
    return fit.toOutputUp(measured + cells.added(characters, fit.measureDpi));
}

QSize layoutSize(const RenderState &state, const TobLabel &label)
{
    return {label.LayoutWidth >= 0 ? label.LayoutWidth : int(scaleFloor(label.Width, 96, state.RenderDpiX)),
            label.LayoutHeight >= 0 ? label.LayoutHeight : int(scaleFloor(label.Height, 96, state.RenderDpiY))};
}

int measuredMargin(const TextFit &fit, const TobLabel &label)
{
    return hasBorder(label) ? fit.measured(u"M") / 2 : 0;
}

void splitLines(QStringView text, TextLines &lines)
{
    for (qsizetype start = 0; start < text.size();) {
        qsizetype end = start;
        while (end < text.size() && text[end] != u'\r' && text[end] != u'\n')
            ++end;
        lines.append({text.sliced(start, end - start)});
        start = end + (text.sliced(end).startsWith(u"\r\n") ? 2 : 1);
    }
}

void wrapLines(const TextFit &fit, const TobLabel &label, QStringView text, bool closed, int length, TextLines &lines)
{
    const CharCells cells(label.CharSpacing, label.Alignment, label.Rotation);
    const int dpi = fit.measureDpi;
    const qint64 room = scaleFloor(length, dpi, 96) - 2 * measuredMargin(fit, label);

    // Values may be filled up with blanks; those that don't fit make no lines of their own.
    qsizetype firstLine = lines.size();
    const auto close = [&](QStringView line) {
        if (lines.size() == firstLine || !isBlank(line))
            lines.append({line});
        while (lines.size() > firstLine + 1 && isBlank(lines.last().text))
            lines.removeLast();
        lines.last().hardBreak = true;
        firstLine = lines.size();
    };

    qsizetype start = 0, breakAt = -1;
    int width = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar character = text[i];
        if (character == u'\r' || character == u'\n') {
            close(text.sliced(start, i - start));
            if (character == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
                ++i;
            start = i + 1;
            width = 0;
            breakAt = -1;
            continue;
        }
        width += fit.measure->width(character);
        if (character == u' ' || (character == u'.' && i + 1 < text.size() && text[i + 1] == u'.'))
            breakAt = i;
        const qsizetype count = i + 1 - start;
        if ((cells.isCells() ? cells.least(count, dpi) : width + cells.added(count, dpi)) <= room)
            continue;
        if (breakAt >= 0) {
            // The blank, or the first dot of a pair, goes.
            lines.append({text.sliced(start, breakAt - start)});
            start = breakAt + 1;
        } else if (i > start) {
            lines.append({text.sliced(start, i - start)});
            start = i;
        }
        width = fit.measured(text.sliced(start, i + 1 - start));
        breakAt = -1;
    }
    const QStringView rest = text.sliced(start);
    if (closed && !text.isEmpty() && !text.endsWith(u'\n') && !text.endsWith(u'\r'))
        close(rest);
    else if (!closed && !isBlank(rest))
        lines.append({rest.trimmed()});
}
