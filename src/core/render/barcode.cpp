#include "barcode_linear.h"
#include "drawing.h"
#include "turnedframe.h"

namespace {

// On screens the object of an Interleaved 2 of 5 code is stored this much shorter than its bars.
constexpr int InterleavedCut = 14;

bool isScreen(const RenderState &state)
{
    return state.RenderDpiY == 96;
}

// In 1/96 inch, before the length is scaled.
QSize baseSize(const BarcodeType &type, const QString &data, const QString &options, bool screen)
{
    const int n = int(data.size()), even = n + n % 2;
    switch (type.symbology) {
    case Symbology::Pdf417:
        return sizePdf417(options);
    case Symbology::Code39:
        return {screen ? int(roundHalfEven(16 * n * type.module)) : 16 * n, 48};
    case Symbology::Cmc7:
        return {12 * n, 13};
    case Symbology::Code128A:
    case Symbology::Code128B:
        return {(11 * n + 35) * int(type.objectWidth), 48};
    case Symbology::Code128C:
        return {(11 * even / 2 + 35) * int(type.objectWidth), 48};
    case Symbology::Ean13:
        return {134, 72};
    case Symbology::Ean14:
        return {135, 72};
    case Symbology::Ean8:
        return {88, 48};
    case Symbology::Interleaved: {
        const bool bank = isBankDatum(data);
        const int length = bank ? 405 : 9 * even + 9 - (screen ? InterleavedCut : 0);
        return {int(scaleCeil(length, int(2 * type.objectWidth), 2)), bank ? 58 : 48};
    }
    case Symbology::Bubbles: {
        const int pitch = bubblePitch(type);
        return {pitch * n, pitch};
    }
    case Symbology::Postal:
        return {25 * n + 10, 12};
    case Symbology::Unknown:
    case Symbology::QrCode: // these two have the size that is asked for
    case Symbology::DataMatrix:
        break;
    }
    return {96, 48};
}

// A whole number of dots, so that all bars of a kind are equally wide.
int moduleDots(const BarcodeType &type, int dpi)
{
    return qMax(1, int(roundHalfDown(qMax(dpi, 96) / 96.0 * type.module)));
}

// The bands beside the bars that readable text takes, in 1/96 inch.
struct TextBands
{
    int head = 0, foot = 0;
};
TextBands textBands(const BarcodeType &type, const QString &data)
{
    switch (type.symbology) {
    case Symbology::Ean13:
    case Symbology::Ean8:
        return {0, 8};
    case Symbology::Ean14:
        return {0, 18};
    default:
        return {hasBankBlocks(type, data) ? 18 : 0, 0};
    }
}

void drawLinear(RenderState &state, const BarcodeType &type, const TobCodBar &bar, QSize box, Canvas &canvas)
{
    const bool turned = bar.Rotation % 180 != 0;
    const int dpiAlong = turned ? state.RenderDpiY : state.RenderDpiX;
    const int dpiAcross = turned ? state.RenderDpiX : state.RenderDpiY;
    const int dots = moduleDots(type, dpiAlong);
    const bool ean = type.symbology == Symbology::Ean13 || type.symbology == Symbology::Ean8;
    const ModuleEdge edge{ean && dots > 1 ? 13 * dots : 10 * dots};

    LinearCode code;
    if (!encodeLinear(type.symbology, bar.Data, ean && dots == 1, code))
        return reportBarcode(state, FaultKind::NoValue, bar, QStringLiteral("só aceita dígitos"));
    if (!code.whole)
        reportBarcode(state, FaultKind::CutDigits, bar,
                      QStringLiteral("há caracteres que este tipo não aceita, ou faltam dígitos"));

    const QRect object(QPoint(bar.Left, bar.Top), box);
    const QRect background = object.adjusted(0, 0, scaled(1, state.RenderDpiX), scaled(1, state.RenderDpiY));
    if (bar.Visible != 'T')
        canvas.fill(background, White);

    // The bars are as thick as the background.
    const TurnedFrame frame(turned ? QRect(object.x(), object.y(), background.width(), object.height())
                                   : QRect(object.x(), object.y(), object.width(), background.height()),
                            bar.Rotation);

    // A code must not lose its last bars.
    const int last = frame.length + (type.symbology == Symbology::Interleaved ? InterleavedCut : 0);

    QVarLengthArray<QRect, 256> boxes;
    const auto add = [&](const Bars &bars, int from, int to) {
        for (const Bars::Bar &one : bars) {
            if (one.from > last || to <= from)
                break;
            const int start = edge(one.from);
            boxes.append(frame.box(start, from, edge(qMin(one.to, last + 1)) - start, to - from));
        }
    };
    const TextBands bands = textBands(type, bar.Data);
    add(code.bars, scaled(bands.head, dpiAcross), frame.depth - scaled(bands.foot, dpiAcross));
    if (code.shortBars.size() > 0) {
        const int thickness = turned ? box.width() : box.height();
        const bool forward = bar.Rotation == 0 || bar.Rotation == 270;
        const int height =
            forward ? frame.depth - int(roundHalfEven(thickness * 0.6)) : int(roundHalfEven(thickness * 0.5));
        add(code.shortBars, frame.depth - height, frame.depth);
    }
    if (!boxes.isEmpty()) {
        canvas.fill(boxes, Black);
        // Half of their thickness is enough for a reader.
        const QRect bars = boxes.first() | boxes.last();
        noteEdges(state, turned ? QRect(bars.center().x(), bars.y(), 1, bars.height())
                                : QRect(bars.x(), bars.center().y(), bars.width(), 1));
    }
    drawBarcodeText(state, type, bar, box, code, edge, canvas);
}

} // namespace

void reportBarcode(RenderState &state, FaultKind kind, const TobCodBar &bar, const QString &reason)
{
    if (!state.DesignMode)
        state.Problems.push_back(
            {kind,
             QStringLiteral("Código de barras %1, valor \"%2\": %3.").arg(bar.TypeName, bar.Data.left(60), reason)});
}

void noteEdges(RenderState &state, const QRect &drawn)
{
    const int hair = scaled(1, state.RenderDpiX);
    if (!state.Paper.isEmpty() && !state.Paper.adjusted(-hair, -hair, hair, hair).contains(drawn))
        state.LeavesPaper = true;
}

int BarcodeOverhang(QStringView typeName)
{
    const BarcodeType &type = barcodeType(typeName, Qt::CaseInsensitive);
    return type.symbology == Symbology::Interleaved ? int(scaleCeil(InterleavedCut, int(2 * type.objectWidth), 2)) : 0;
}

QSize BarcodeSymbolSize(const RenderState &state, const QString &typeName, const QString &data, int rotation,
                        const QString &options, int requestedSize)
{
    const BarcodeType &type = barcodeType(typeName, Qt::CaseInsensitive);
    if (type.isMatrix()) {
        const int size = qBound(40, (requestedSize + 4) / 10 * 10, 200);
        return {size, size};
    }
    const QSize base = baseSize(type, data, options, isScreen(state));
    if (state.RenderDpiY < 96)
        return base;
    return {scaled(base.width(), rotation % 180 == 0 ? state.RenderDpiX : state.RenderDpiY), base.height()};
}

QSize DrawBarcode(RenderState &state, const TobCodBar &bar, Canvas &canvas)
{
    if (isSkipped(state, bar.Visible))
        return {0, 0};
    const BarcodeType &type = barcodeType(bar.TypeName, Qt::CaseInsensitive);
    const bool matrix = type.isMatrix();
    const bool ownThickness = type.symbology == Symbology::Bubbles || type.symbology == Symbology::Cmc7 ||
                              type.symbology == Symbology::Pdf417;
    QSize box = BarcodeSymbolSize(state, bar.TypeName, bar.Data, bar.Rotation, bar.Options, bar.Height);
    if (!matrix && bar.Rotation % 180 != 0)
        box = {ownThickness ? box.height() : bar.Width, box.width()};
    else if (!matrix && !ownThickness)
        box.setHeight(bar.Height);
    if (bar.Data.isEmpty())
        return box;
    switch (type.symbology) {
    case Symbology::Unknown:
        reportBarcode(state, FaultKind::NoValue, bar, QStringLiteral("este tipo não existe"));
        drawLinear(state, type, bar, box, canvas); // its white background
        return box;
    case Symbology::Bubbles:
        drawBubbleCode(state, type, bar, canvas);
        noteEdges(state, {QPoint(bar.Left, bar.Top), box});
        return box;
    case Symbology::Cmc7:
        DrawCmc7(state, bar, box, canvas);
        noteEdges(state, {QPoint(bar.Left, bar.Top), box});
        return box;
    case Symbology::QrCode:
    case Symbology::DataMatrix:
        DrawMatrixCode(state, type, bar, box.width(), canvas);
        return box;
    case Symbology::Pdf417:
        return drawPdf417(state, bar, canvas);
    case Symbology::Code39:
    case Symbology::Code128A:
    case Symbology::Code128B:
    case Symbology::Code128C:
    case Symbology::Ean13:
    case Symbology::Ean8:
    case Symbology::Ean14:
    case Symbology::Interleaved:
    case Symbology::Postal:
        drawLinear(state, type, bar, box, canvas);
        break;
    }
    return box;
}
