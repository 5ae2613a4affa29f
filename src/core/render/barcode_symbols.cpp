#include "barcode_types.h"
#include "symbol.h"
#include "turnedframe.h"

#include "platform/checkdigits.h"
#include "platform/text.h"

#include <QVarLengthArray>

namespace {

// One side of a symbol on the canvas. Modules are whole dots and stand in the middle; a side too short for that is
// divided as it comes, which shows the symbol but can't be read.
struct Side
{
    int start, extent, modules, dots;
    int edge(int module) const
    {
        return dots > 0 ? start + (extent - modules * dots) / 2 + module * dots : start + module * extent / modules;
    }
};

void drawModules(const Symbol &symbol, int rotation, Side across, Side down, Canvas &canvas)
{
    const TurnedFrame frame(QRect(0, 0, across.modules, down.modules), rotation);
    QVarLengthArray<QRect, 512> boxes;
    for (const QRect &dark : symbol.dark) {
        const QRect box = frame.box(dark.x(), dark.y(), dark.width(), dark.height());
        const QPoint from(across.edge(box.x()), down.edge(box.y()));
        const QPoint to(across.edge(box.x() + box.width()), down.edge(box.y() + box.height()));
        if (from.x() < to.x() && from.y() < to.y())
            boxes.append(QRect(from.x(), from.y(), to.x() - from.x(), to.y() - from.y()));
    }
    canvas.fill(boxes, Black);
}

int correctionCodewords(int level)
{
    return 2 << qBound(0, level, 8);
}

int capacity(Pdf417Grid grid)
{
    return grid.rows * (grid.columns - 2);
}

// A backslash and three digits give a byte, two backslashes give one; anything else stays as it was typed.
QByteArray withoutEscapes(const QByteArray &text)
{
    QByteArray bytes;
    bytes.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        bytes += text[i];
        if (text[i] != '\\' || i + 1 == text.size())
            continue;
        if (text[i + 1] == '\\') {
            ++i;
            continue;
        }
        int value = 0, digits = 0;
        for (; digits < 3 && i + 1 + digits < text.size(); ++digits) {
            const char digit = text[i + 1 + digits];
            if (digit < '0' || digit > '9')
                break;
            value = value * 10 + digit - '0';
        }
        if (digits == 3 && value <= 255) {
            bytes.back() = char(value);
            i += 3;
        }
    }
    return bytes;
}

// Rough resolutions such as 203 and 288 dpi count as the nearest hundred.
int dotsFor(int modules, int dpi)
{
    return modules * qMax(1, int(scaleHalfEven(dpi, 1, 100)));
}

} // namespace

Pdf417Options Pdf417Options::parse(QStringView text)
{
    const auto number = [&](int at, int length) { return text.mid(at, length).toInt(); };
    const Pdf417Options read{
        {number(0, 2), number(2, 2)}, number(4, 2), number(6, 2), number(8, 2), number(10, 1) != 0};
    if (text.size() < 10 || read.grid.rows <= 0 || read.grid.columns <= 0 || read.level <= 0 || read.moduleWidth <= 0 ||
        read.moduleHeight <= 0)
        return {};
    return {ValidatePdf417(read.grid, read.level), read.level, read.moduleWidth, read.moduleHeight, read.shrink};
}

QString Pdf417Options::text() const
{
    QString text;
    for (const int number : {grid.rows, grid.columns, level, moduleWidth, moduleHeight})
        text += QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0'));
    return shrink ? text + u'1' : text;
}

bool Pdf417Options::hold(const QString &data) const
{
    return bool(makePdf417(withoutEscapes(toAnsi(data)), grid.rows, grid.columns - 2, qMin(level, 8)));
}

Pdf417Grid ValidatePdf417(Pdf417Grid grid, int level)
{
    constexpr int MaxRows = 90, MaxColumns = 32, MaxCodewords = 928;
    const int least = correctionCodewords(level) + 2;
    grid.columns = qBound(3, grid.columns, MaxColumns);
    grid.rows = qBound(3, grid.rows, qMin(MaxRows, MaxCodewords / (grid.columns - 2)));
    while (capacity(grid) < least && grid.rows < MaxRows)
        ++grid.rows;
    while (capacity(grid) < least)
        ++grid.columns;
    return grid;
}

QSize SizePdf417(Pdf417Grid grid, int moduleWidth, int moduleHeight)
{
    // Each column has 17 modules, the start pattern 17 and the stop pattern 18.
    return {(17 * grid.columns + 35) * moduleWidth, grid.rows * moduleHeight};
}

Pdf417Grid ShrinkPdf417Grid(Pdf417Grid grid, int codewords)
{
    for (;;) {
        const Pdf417Grid smaller{grid.rows * 19 / 20, grid.columns * 19 / 20};
        if (smaller.rows < 3 || smaller.columns < 3 || codewords > capacity(smaller))
            return grid;
        grid = smaller;
    }
}

QSize sizePdf417(const QString &options)
{
    const Pdf417Options read = Pdf417Options::parse(options);
    return SizePdf417(read.grid, read.moduleWidth, read.moduleHeight);
}

QSize drawPdf417(RenderState &state, const TobCodBar &bar, Canvas &canvas)
{
    const Pdf417Options options = Pdf417Options::parse(bar.Options);
    const QByteArray data = withoutEscapes(toAnsi(bar.Data));
    const auto make = [&](Pdf417Grid grid) {
        return makePdf417(data, grid.rows, grid.columns - 2, qMin(options.level, 8));
    };
    Pdf417Grid grid = options.grid;
    int codewords = int(scaleCeil(data.size() + correctionCodewords(options.level) + 2, 9, 10));
    if (options.shrink)
        grid = ShrinkPdf417Grid(options.grid, codewords);
    Result<Symbol> symbol = make(grid);
    while (!symbol && grid != options.grid) { // the estimate was too low
        codewords += 1 + codewords / 10;
        grid = ShrinkPdf417Grid(options.grid, codewords);
        symbol = make(grid);
    }

    const bool turned = bar.Rotation % 180 != 0;
    const QSize module(dotsFor(turned ? options.moduleHeight : options.moduleWidth, state.RenderDpiX),
                       dotsFor(turned ? options.moduleWidth : options.moduleHeight, state.RenderDpiY));
    QSize modules = SizePdf417(grid, 1, 1);
    if (turned)
        modules.transpose();
    const QSize size(modules.width() * module.width(), modules.height() * module.height());
    if (!symbol) {
        reportBarcode(state, FaultKind::NoValue, bar, symbol.error().text);
        return size;
    }
    const int left = bar.Left + (bar.UpsideDown ? bar.Width - size.width() : 0);
    const int top = bar.Top + (bar.UpsideDown ? bar.Height - size.height() : 0);
    if (bar.Visible != 'T')
        canvas.fill(
            QRect(left, top, size.width() + scaled(1, state.RenderDpiX), size.height() + scaled(1, state.RenderDpiY)),
            White);
    drawModules(*symbol, bar.Rotation, {left, size.width(), modules.width(), module.width()},
                {top, size.height(), modules.height(), module.height()}, canvas);
    noteEdges(state, {QPoint(left, top), size});
    return size;
}

void DrawMatrixCode(RenderState &state, const BarcodeType &type, const TobCodBar &bar, int size, Canvas &canvas)
{
    QByteArray data = toAnsi(bar.Data);
    const bool qr = type.symbology == Symbology::QrCode;
    if (qr && bar.Options == u"1")
        data += toAnsi(CalcCrc16Hex(bar.Data));
    const Result<Symbol> symbol = qr ? makeQrCode(data) : makeDataMatrix(data);
    if (!symbol)
        return reportBarcode(state, FaultKind::NoValue, bar, symbol.error().text);
    const int width = scaled(size, state.RenderDpiX), height = scaled(size, state.RenderDpiY);
    const Side across{bar.Left, width, symbol->columns, width / symbol->columns};
    const Side down{bar.Top, height, symbol->rows, height / symbol->rows};
    if (across.dots == 0 || down.dots == 0)
        reportBarcode(state, FaultKind::CutDigits, bar,
                      QStringLiteral("o objeto é pequeno demais para o símbolo ser lido nesta resolução"));
    drawModules(*symbol, bar.Rotation, across, down, canvas);
    noteEdges(state, QRect(bar.Left, bar.Top, width, height));
}
