#include "objectsheet.h"

#include "platform/rounding.h"

namespace {

using Fill = std::function<void(TobLabel &)>;
using Renderer = void (*)(RenderState &, const TobLabel &, Canvas &);

template <class Record> void put(Record &record, const QRect &place)
{
    record.Left = place.x();
    record.Top = place.y();
    record.Width = place.width();
    record.Height = place.height();
}

SheetObject text(const char *name, QSize size, Fill fill, Renderer renderer = DrawLabel, bool turns = true)
{
    return {name, size,
            [=](RenderState &state, const QRect &place, QSize layout, int rotation, Canvas &canvas) {
                TobLabel label;
                put(label, place);
                label.LayoutWidth = layout.width();
                label.LayoutHeight = layout.height();
                label.Rotation = rotation;
                label.FontName = QStringLiteral("Arial");
                fill(label);
                renderer(state, label, canvas);
            },
            turns};
}

SheetObject box(const char *name, QSize size, std::function<void(TobBox &)> fill, bool turns)
{
    return {name, size,
            [=](RenderState &state, const QRect &place, QSize, int rotation, Canvas &canvas) {
                TobBox box;
                put(box, place);
                box.Rotation = rotation;
                box.FontName = QStringLiteral("Arial");
                box.Top1 = box.Right2 = box.Bottom3 = box.Left4 = box.Grid5 = {Black, 0, 3};
                fill(box);
                DrawBox(state, box, canvas);
            },
            turns};
}

SheetObject line(const char *name, QSize size, int style, int thickness)
{
    return {name, size,
            [=](RenderState &state, const QRect &place, QSize, int rotation, Canvas &canvas) {
                TobLine line;
                put(line, place);
                line.Direction = rotation / 90;
                line.Style = style;
                line.Thickness = thickness;
                DrawLine(state, line, canvas);
            },
            false};
}

SheetObject picture(const char *name, QSize size, char stretch, char visible)
{
    return {name, size,
            [=](RenderState &state, const QRect &place, QSize, int rotation, Canvas &canvas) {
                QImage image(60, 40, QImage::Format_RGB32);
                for (int y = 0; y < image.height(); ++y)
                    for (int x = 0; x < image.width(); ++x)
                        image.setPixel(x, y, (x / 10 + y / 10) % 2 ? qRgb(255, 255, 255) : qRgb(4 * x, 6 * y, 128));
                canvas.fill(place, 0xC0E0FF);
                TobImage record;
                put(record, place);
                record.Picture = RotateBitmap(0, rotation, Picture(image));
                record.Stretch = stretch;
                record.Visible = visible;
                DrawImage(state, record, {place.width(), place.height()}, rotation == 180, canvas);
            },
            false};
}

const QString Paragraph = QStringLiteral("O vencimento desta fatura é no dia 15. Após a data, multa de 2% e juros.\n"
                                         "Dúvidas: (11) 4002-8922");

} // namespace

const QList<SheetObject> &sheetObjects()
{
    static const QList<SheetObject> objects{
        text("single line", {150, 20}, [](TobLabel &label) { label.Text = QStringLiteral("Ação nº 1.234,56 gjpqy"); }),
        text("right, bottom, frame", {150, 40},
             [](TobLabel &label) {
                 label.Text = QStringLiteral("Total: R$ 98,70");
                 label.Alignment = label.VAlignment = 2;
                 label.Border = 'S';
                 label.Bold = 'S';
             }),
        text("centred on colour, double rule", {150, 40},
             [](TobLabel &label) {
                 label.Text = QStringLiteral("Duas\nlinhas");
                 label.Alignment = label.VAlignment = 3;
                 label.Transparent = 'N';
                 label.FillColor = 0xD0FFFF;
                 label.Border = 'S';
                 label.FormatBorder = 7;
                 label.FontSize = 9;
                 label.Underline = 'S';
             }),
        text("wrapped", {150, 100},
             [](TobLabel &label) {
                 label.Text = Paragraph;
                 label.WordWrap = 'S';
             }),
        text("justified, line spacing", {160, 120},
             [](TobLabel &label) {
                 label.Text = Paragraph;
                 label.WordWrap = 'S';
                 label.Alignment = 4;
                 label.Border = 'S';
                 label.LineSpacing = 180;
                 label.FontName = QStringLiteral("Times New Roman");
             }),
        text("dot leader", {150, 50},
             [](TobLabel &label) {
                 label.Text = QStringLiteral("Pague por este cheque a quantia de cem reais");
                 label.WordWrap = 'X';
             }),
        text(
            "cells", {150, 20},
            [](TobLabel &label) {
                label.Text = QStringLiteral("12345-678");
                label.CharSpacing = 15;
            },
            DrawLabel, false),
        text(
            "spread", {150, 20},
            [](TobLabel &label) {
                label.Text = QStringLiteral("ESPAÇADO");
                label.CharSpacing = -6;
                label.Alignment = 3;
            },
            DrawLabel, false),
        text(
            "comb", {160, 20},
            [](TobLabel &label) {
                label.Text = QStringLiteral("CPF123");
                label.FormatBorder = 1;
                label.Border = 'S';
            },
            DrawWrappedLabel),
        text(
            "open comb, right", {160, 20},
            [](TobLabel &label) {
                label.Text = QStringLiteral("9.87");
                label.FormatBorder = 2;
                label.Border = 'S';
                label.Alignment = 2;
                label.VAlignment = 3;
            },
            DrawWrappedLabel),
        text(
            "separate cells, centred", {160, 24},
            [](TobLabel &label) {
                label.Text = QStringLiteral("ABC");
                label.FormatBorder = 3;
                label.Border = 'S';
                label.Alignment = label.VAlignment = 3;
            },
            DrawWrappedLabel),
        text(
            "check box", {150, 20},
            [](TobLabel &label) {
                label.Text = QStringLiteral("Aceito os termos");
                label.Checked = 'S';
            },
            DrawCheckBox),
        box(
            "box with title", {150, 100},
            [](TobBox &box) {
                box.Title = QStringLiteral("Sacado");
                box.RoundLU = box.RoundRU = box.RoundRD = box.RoundLD = 'S';
            },
            true),
        box(
            "thick rounded box", {150, 100},
            [](TobBox &box) {
                box.RoundLU = box.RoundRD = 'S';
                box.Top1.Thickness = box.Right2.Thickness = box.Bottom3.Thickness = box.Left4.Thickness = 16;
                box.BrushStyle = 0;
                box.BrushColor = 0xE0E0E0;
            },
            false),
        box(
            "grid, hatched", {150, 100},
            [](TobBox &box) {
                box.Lines = 4;
                box.Columns = 3;
                box.BrushStyle = 3;
                box.BrushColor = 0xFFC080;
                box.Grid5 = {0x0000FF, 2, 3};
            },
            false),
        {"group box",
         {160, 100},
         [](RenderState &state, const QRect &place, QSize, int rotation, Canvas &canvas) {
             TobBox box;
             put(box, place);
             box.Rotation = rotation;
             box.FontName = QStringLiteral("Arial");
             box.Title = QStringLiteral("Sexo");
             box.Top1 = box.Right2 = box.Bottom3 = box.Left4 = {Black, 0, 1};
             DrawGroupBox(state, box, {{"Fem", "Masc", "Outro", "N/D"}, QStringLiteral("1,3"), false, 2}, canvas);
         }},
        line("thick line", {150, 100}, 0, 12),
        line("dashed line", {150, 100}, 1, 3),
        line("dash-dot-dot", {150, 100}, 4, 3),
        picture("stretched picture", {150, 60}, 'S', 'S'),
        picture("automatic picture", {40, 60}, 'A', 'S'),
        picture("cropped, white transparent", {40, 30}, 'N', 'T'),
    };
    return objects;
}

int sheetPages()
{
    return int(sheetObjects().size() + SheetRows - 1) / SheetRows;
}

QSize sheetSize(int dpi)
{
    return {int(scaleCeil(4 * SheetCell, dpi, 96)), int(scaleCeil(SheetRows * SheetCell, dpi, 96))};
}

namespace {

void drawAt(const SheetObject &object, QPoint cell, int rotation, int dpi, Canvas &canvas)
{
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = dpi;
    const QSize layout = rotation % 180 ? object.size.transposed() : object.size;
    const auto dots = [&](int units) { return int(scaleCeil(units, dpi, 96)); };
    const QPoint corner = cell + QPoint(SheetCell - layout.width(), SheetCell - layout.height()) / 2;
    object.draw(state, {dots(corner.x()), dots(corner.y()), dots(layout.width()), dots(layout.height())}, layout,
                rotation, canvas);
}

} // namespace

void drawSheet(int page, int dpi, Canvas &canvas)
{
    for (int row = 0; row < SheetRows && page * SheetRows + row < sheetObjects().size(); ++row)
        for (int turn = 0; turn < 4; ++turn)
            drawAt(sheetObjects()[page * SheetRows + row], {turn * SheetCell, row * SheetCell}, turn * 90, dpi, canvas);
}

void drawSheetObject(const SheetObject &object, int rotation, int dpi, Canvas &canvas)
{
    drawAt(object, {0, 0}, rotation, dpi, canvas);
}
