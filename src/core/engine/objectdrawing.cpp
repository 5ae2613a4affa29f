#include "objectdrawing.h"

#include "engine/chart.h"
#include "formats/barcodetypes.h"
#include "objecttext.h"
#include "platform/imagecanvas.h"
#include "platform/text.h"
#include "render/barcode.h"
#include "render/renderers.h"
#include "store/objectkinds.h"

namespace {

constexpr int Red = 255;

void setFont(ObjectFont &font, const ObjectLayout &object)
{
    const ObjectRecord &record = object.record;
    font.Face = object.face;
    if (!font.Face) // threads that share a text slow each other down
        font.FontName = record.fontName;
    font.FontCharset = record.fontCharset;
    font.FontColor = record.fontColor;
    font.FontSize = record.fontSize;
    font.Bold = record.fontBold;
    font.Italic = record.fontItalic;
    font.Underline = record.fontUnderline;
    font.StrikeOut = record.fontStrikeOut;
}

template <class Shape> void setPlace(Shape &shape, const QRect &box)
{
    shape.Left = box.x();
    shape.Top = box.y();
    shape.Width = box.width();
    shape.Height = box.height();
}

// What stands for a picture that isn't there.
const Picture &blank()
{
    static const Picture white = [] {
        QImage image(1, 1, QImage::Format_RGB32);
        image.fill(Qt::white);
        return Picture(image);
    }();
    return white;
}

int textLines(const ObjectRecord &record) // for which a text that sizes itself makes room
{
    return record.type == ObjectKind::Memo ? record.fieldLines : 1;
}

BoxSide side(const LineRecord &line)
{
    return {line.color, line.style, line.height};
}

} // namespace

QRect ObjectDrawing::placeOf(const ObjectLayout &object, QPoint cell) const
{
    const ObjectRecord &record = object.record;
    return scale.place(record.left, record.top, {scale.x(record.width), scale.y(record.height)}, cell);
}

QRect ObjectDrawing::draw(const ObjectLayout &object, const ObjectContent &content, QPoint cell)
{
    const ObjectRecord &record = object.record;
    const QRect box = placeOf(object, cell);
    switch (rowOf(record).shape) {
    case ObjectShape::Text:
        if (isBubbleText(record))
            return {box.topLeft(), DrawBarcode(render, bubblesOf(object, box, content), canvas)};
        return drawText(object, box, content);
    case ObjectShape::Box:
        drawBox(object, box, content);
        break;
    case ObjectShape::Line:
        drawLine(object, box);
        break;
    case ObjectShape::Picture:
        return drawPicture(object, cell, content);
    case ObjectShape::Bars:
        return drawBarcode(barcodeOf(object, box, content));
    case ObjectShape::Chart:
        drawChart(object, box, content);
        break;
    case ObjectShape::None:
        break;
    }
    return box;
}

// Sizes follow from the content alone, so they are the same for every canvas.
QSize ObjectDrawing::storedSize(const ObjectLayout &object, const ObjectContent &content) const
{
    const ObjectRecord &record = object.record;
    const QRect box(0, 0, record.width, record.height);
    RenderState screen;
    screen.DesignMode = true;
    screen.MeasureDpi = render.MeasureDpi;
    const auto symbolSize = [&screen](const TobCodBar &code) {
        QImage unseen(1, 1, QImage::Format_RGB32);
        ImageCanvas aside(unseen, 96, 96);
        return DrawBarcode(screen, code, aside);
    };
    switch (rowOf(record).shape) {
    case ObjectShape::Picture:
        return content.pictureSize;
    case ObjectShape::Bars:
        return symbolSize(barcodeOf(object, box, content));
    case ObjectShape::Box:
    case ObjectShape::Line:
    case ObjectShape::Chart:
    case ObjectShape::None:
        return box.size();
    case ObjectShape::Text:
        break;
    }
    if (isBubbleText(record))
        return symbolSize(bubblesOf(object, box, content));
    if (record.autoSize != 'S')
        return box.size();
    TobLabel label = labelOf(object, box, content);
    AutoSizeLabel(screen, label, textLines(record));
    return {label.Width, label.Height};
}

TobLabel ObjectDrawing::labelOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const
{
    const ObjectRecord &record = object.record;
    const bool isCheckBox = record.type == ObjectKind::CheckBox, isMemo = record.type == ObjectKind::Memo;
    const bool isPlainText = !isCheckBox && record.type != ObjectKind::Iif && record.type != ObjectKind::TextBank;
    TobLabel label;
    setFont(label, object);
    setPlace(label, box);
    label.Visible = record.visible;
    label.Rotation = scale.rotation(record.rotation);
    label.LayoutWidth = record.width;
    label.LayoutHeight = record.height;
    label.Text = content.text;
    label.IsNumber = object.isNumber;
    label.IsData = !object.isFixed;
    label.CharSpacing = record.characterSpacing();
    label.LineSpacing = isPlainText ? record.lineSpacing() : 0;
    if (isCheckBox) {
        label.Checked = content.checked;
    } else {
        label.Alignment = record.alignment;
        label.VAlignment = record.vAlignment;
        label.Transparent = record.fontTransparent;
        label.WordWrap = record.wordWrap;
        label.FillColor = record.fontFillColor;
        label.BorderColor = record.fontBorderColor;
        label.Border = record.border;
        label.FormatBorder =
            isMemo || record.formatBorder > 7 || (record.type == ObjectKind::TextBank && record.formatBorder > 3)
                ? 0
                : record.formatBorder;
    }
    if (label.Text.contains(QLatin1String("{/"))) {
        TobRetLabel styled = ApplyInlineStyleTags(label);
        if (styled.Bold != label.Bold || styled.Italic != label.Italic)
            label.Face = nullptr;
        label.Bold = styled.Bold;
        label.Italic = styled.Italic;
        label.Underline = styled.Underline;
        label.Text = std::move(styled.Text);
        if (styled.StrikeOut == 'S')
            label.FontColor = Red;
    } else if (label.StrikeOut == 'S') {
        label.FontColor = Red; // a text that is struck out is also red
    }
    return label;
}

QRect ObjectDrawing::drawText(const ObjectLayout &object, const QRect &box, const ObjectContent &content)
{
    const ObjectRecord &record = object.record;
    TobLabel label = labelOf(object, box, content);
    if (record.autoSize == 'S') {
        AutoSizeLabel(render, label, textLines(record));
        if (scale.isTurned) { // it grows from the corner that lies opposite on the sheet
            label.Left += box.width() - label.Width;
            label.Top += box.height() - label.Height;
        }
    }
    if (record.type == ObjectKind::CheckBox)
        DrawCheckBox(render, label, canvas);
    else if (label.FormatBorder != 0)
        DrawWrappedLabel(render, label, canvas);
    else
        DrawLabel(render, label, canvas);
    return {label.Left, label.Top, label.Width, label.Height};
}

TobCodBar ObjectDrawing::bubblesOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const
{
    const ObjectRecord &record = object.record;
    TobCodBar code;
    setPlace(code, box);
    code.Visible = record.visible;
    code.Rotation = scale.rotation(record.rotation);
    code.UpsideDown = scale.isTurned;
    code.TypeName = record.formatBorder == 4 ? QStringLiteral("BolhaCode6cpi") : QStringLiteral("BolhaCode8cpi");
    code.BarColor = record.fontBorderColor;
    code.TextColor = record.fontColor;
    code.Caption = linesOf(content.text).value(0);
    code.Data = QString(code.Caption.size(), u'0');
    return code;
}

void ObjectDrawing::drawBox(const ObjectLayout &object, const QRect &box, const ObjectContent &content)
{
    const ObjectRecord &record = object.record;
    TobBox shape;
    setFont(shape, object);
    setPlace(shape, box);
    shape.Visible = record.visible;
    shape.Rotation = scale.rotation(record.rotation);
    shape.Alignment = record.alignment;
    shape.Transparent = record.fontTransparent;
    shape.CornerSize = record.wordWrap;
    shape.FillColor = record.fontFillColor;
    shape.BorderColor = record.fontBorderColor;
    shape.Border = record.border;
    shape.Title = linesOf(record.text).join(QStringLiteral("\r\n")); // a pasted title ends with its line
    shape.RoundLU = record.boxRoundLU;
    shape.RoundRU = record.boxRoundRU;
    shape.RoundRD = record.boxRoundRD;
    shape.RoundLD = record.boxRoundLD;
    shape.BrushColor = record.brushColor;
    shape.BrushStyle = record.brushStyle;
    shape.Top1 = side(record.lines[0]);
    shape.Right2 = side(record.lines[1]);
    shape.Bottom3 = side(record.lines[2]);
    shape.Left4 = side(record.lines[3]);
    shape.Grid5 = side(record.lines[4]);
    if (scale.isTurned) {
        std::swap(shape.Top1, shape.Bottom3);
        std::swap(shape.Right2, shape.Left4);
        std::swap(shape.RoundLU, shape.RoundRD);
        std::swap(shape.RoundRU, shape.RoundLD);
    }
    shape.Columns = qMax(1, record.boxColumns);
    shape.Lines = qMax(1, record.boxLines);
    if (record.type == ObjectKind::Box) {
        DrawBox(render, shape, canvas);
        return;
    }
    GroupOptions group;
    group.captions = object.lines;
    group.marks = content.text;
    group.singleChoice = object.singleChoice;
    group.columns = record.lineDirection == 0 ? 1 : record.lineDirection;
    DrawGroupBox(render, shape, group, canvas, options);
}

void ObjectDrawing::drawLine(const ObjectLayout &object, const QRect &box)
{
    const ObjectRecord &record = object.record;
    TobLine line;
    setPlace(line, box);
    line.Visible = record.visible;
    line.Direction = record.lineDirection;
    line.Color = record.lines[0].color;
    line.Style = record.lines[0].style;
    line.Thickness = record.lines[0].height;
    DrawLine(render, line, canvas);
}

// What reaches beyond the page's first cell is cut, in every cell.
QRect ObjectDrawing::drawPicture(const ObjectLayout &object, QPoint cell, const ObjectContent &content)
{
    const ObjectRecord &record = object.record;
    TobImage image;
    const QSize design = content.pictureSize;
    const QRect box = scale.place(record.left, record.top, {scale.x(design.width()), scale.y(design.height())}, cell);
    setPlace(image, box);
    image.Visible = record.visible;
    image.Stretch = content.stretch;
    image.Picture = content.picture.isNull() ? blank() : content.picture;
    if (scale.isTurned)
        image.Picture = RotateBitmap(0, 180, image.Picture);
    if (scale.view.dpiY == 96) {
        DrawImageFitted(render, image, scale.isTurned, canvas);
        return box;
    }
    const int beyondRight = scale.x(record.left) + scale.x(record.width) - (scale.left + scale.cell.width());
    const int beyondBottom = scale.y(record.top) + scale.y(record.height) - (scale.top + scale.cell.height());
    const QSize visible(box.width() - qMax(0, beyondRight), box.height() - qMax(0, beyondBottom));
    DrawImage(render, image, visible, scale.isTurned, canvas);
    return box;
}

TobCodBar ObjectDrawing::barcodeOf(const ObjectLayout &object, const QRect &box, const ObjectContent &content) const
{
    const ObjectRecord &record = object.record;
    TobCodBar code;
    setPlace(code, box);
    code.Visible = record.visible;
    code.Rotation = scale.rotation(record.rotation);
    code.UpsideDown = scale.isTurned;
    code.Options = QStringLiteral("2412010103");
    code.Data = content.text;
    if (record.type == ObjectKind::BarCodeBank) {
        code.TypeName = QStringLiteral("I25");
        return code;
    }
    code.TypeName = record.barcodeType;
    // Bubble codes keep their letters where texts have their font.
    code.Caption = record.fontName;
    code.BarColor = code.TextColor = record.lines[0].color;
    code.Outline = record.lines[0].style;
    code.FillSize = record.brushColor;
    const BarcodeType &type = barcodeType(code.TypeName);
    if (type.isMatrix()) {
        code.Width = record.width; // the renderer scales these two itself
        code.Height = record.height;
    }
    if (type.isSymbol())
        code.Options = record.varLabel;
    return code;
}

QRect ObjectDrawing::drawBarcode(TobCodBar code)
{
    const BarcodeType &type = barcodeType(code.TypeName);
    if (scale.isTurned && !type.isSymbol() && type.symbology != Symbology::Bubbles) {
        // Bars start at the corner of their object, which lies opposite on the sheet, and are as long as their value.
        const int length = BarcodeSymbolSize(render, code.TypeName, code.Data, code.Rotation, code.Options, 0).width();
        if (code.Rotation % 180 == 0)
            code.Left += code.Width - length;
        else
            code.Top += code.Height - length;
    }
    const QSize size = DrawBarcode(render, code, canvas);
    return {QPoint(code.Left, code.Top), size};
}

void ObjectDrawing::drawChart(const ObjectLayout &object, const QRect &box, const ObjectContent &content)
{
    TobGraphic chart;
    setPlace(chart, box);
    chart.Visible = object.record.visible;
    chart.Rotation = scale.rotation(object.record.rotation);
    if (object.chart)
        chart.Settings = *object.chart;
    QString *const limits[] = {&chart.Settings.y.maximum, &chart.Settings.y.minimum, &chart.Settings.y.increment};
    for (size_t i = 0; i < content.chartLimits.size(); ++i)
        if (!content.chartLimits[i].isNull())
            *limits[i] = content.chartLimits[i];
    chart.Values = content.text;
    if (object.slot >= 0)
        chart.Field = scale.layout.fields[size_t(object.slot)].record.description;
    chart.Today = scale.view.runStart.date();
    DrawChart(render, chart, canvas);
}
