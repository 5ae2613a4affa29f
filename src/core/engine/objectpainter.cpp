#include "objectpainter.h"

#include "objecttext.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/renderers.h"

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

BoxSide side(const LineRecord &line)
{
    return {line.color, line.style, line.height};
}

} // namespace

void ObjectPainter::DrawObject(const ObjectLayout &object, int record, QPoint cell)
{
    const auto pass = scale.view.pass;
    if (object.isFixed ? pass == PageView::OnlyData : pass == PageView::OnlyFixed)
        return;
    const FieldValue *value = data.field(record, object.slot);
    const QRect box = placeOf(object, cell);
    switch (object.record.type) {
    case ObjectKind::Edit:
    case ObjectKind::Label:
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
    case ObjectKind::Iif:
        if (isBubbleText(object.record))
            drawBubbles(object, box, value);
        else
            drawText(object, box, value);
        break;
    case ObjectKind::CheckBox:
    case ObjectKind::Memo:
    case ObjectKind::TextBank:
        drawText(object, box, value);
        break;
    case ObjectKind::Box:
    case ObjectKind::GroupBox:
        drawBox(object, box, value);
        break;
    case ObjectKind::Line:
        drawLine(object, box);
        break;
    case ObjectKind::Image:
    case ObjectKind::VarImage:
    case ObjectKind::FileImage:
        drawImage(object, cell, value);
        break;
    case ObjectKind::BarCode:
    case ObjectKind::BarCodeBank:
        drawBarcode(object, box, value);
        break;
    case ObjectKind::Graphic:
        drawChart(object, box, record, value);
        break;
    default:
        break;
    }
}

QRect ObjectPainter::placeOf(const ObjectLayout &object, QPoint cell) const
{
    const ObjectRecord &record = object.record;
    return scale.place(record.left, record.top, {scale.x(record.width), scale.y(record.height)}, cell);
}

void ObjectPainter::drawText(const ObjectLayout &object, const QRect &box, const FieldValue *value)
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
    label.Text = objectText(object, value, values, outcome.expressionErrors);
    label.CharSpacing = record.lines[2].height;
    label.LineSpacing = isPlainText ? record.lines[3].height : 0;
    if (isCheckBox) {
        label.Checked = value && !value->formatted.isEmpty() ? value->formatted[0].toLatin1() : 'N';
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
    if (record.autoSize == 'S') {
        label.Alignment = 1;
        AutoSizeLabel(render, label, isMemo ? record.fieldLines : 1);
        if (scale.isTurned) { // it grows from the corner that lies opposite on the sheet
            label.Left += box.width() - label.Width;
            label.Top += box.height() - label.Height;
        }
    }
    if (isCheckBox)
        DrawCheckBox(render, Draw, label, canvas);
    else if (label.FormatBorder != 0)
        DrawWrappedLabel(render, Draw, label, canvas);
    else
        DrawLabel(render, Draw, label, canvas);
    mark(object, QRect(label.Left, label.Top, label.Width, label.Height));
}

void ObjectPainter::mark(const ObjectLayout &object, const QRect &box)
{
    if (object.record.visible != 'T')
        return;
    const auto six = [](int number) { return QStringLiteral("%1").arg(number, 6, 10, QChar(u'0')); };
    outcome.markedRegions +=
        QStringList{six(box.y()), six(box.x()), six(box.x() + box.width()), six(box.y() + box.height())}.join(u',');
}

void ObjectPainter::drawBubbles(const ObjectLayout &object, const QRect &box, const FieldValue *value)
{
    const ObjectRecord &record = object.record;
    if (record.type == ObjectKind::Edit && !value)
        return;
    TobCodBar code;
    setPlace(code, box);
    code.Visible = record.visible;
    code.Rotation = scale.rotation(record.rotation);
    code.UpsideDown = scale.isTurned;
    code.TypeName = record.formatBorder == 4 ? QStringLiteral("BolhaCode6cpi") : QStringLiteral("BolhaCode8cpi");
    code.BarColor = record.fontBorderColor;
    code.TextColor = record.fontColor;
    code.Caption = linesOf(objectText(object, value, values, outcome.expressionErrors)).value(0);
    code.Data = QString(code.Caption.size(), u'0');
    DrawBarcode(render, Draw, code, canvas);
    mark(object, box);
}

void ObjectPainter::drawBox(const ObjectLayout &object, const QRect &box, const FieldValue *value)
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
    shape.Title = record.text;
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
        DrawBox(render, Draw, shape, canvas);
        return;
    }
    GroupOptions options;
    options.captions = object.lines;
    options.marks = value ? value->formatted : QString();
    options.singleChoice = object.slot >= 0 && data.layout().fields[size_t(object.slot)].record.aux2 != 0;
    options.columns = record.lineDirection == 0 ? 1 : record.lineDirection;
    DrawGroupBox(render, Draw, shape, options, canvas);
}

void ObjectPainter::drawLine(const ObjectLayout &object, const QRect &box)
{
    const ObjectRecord &record = object.record;
    TobLine line;
    setPlace(line, box);
    line.Visible = record.visible;
    line.Direction = record.lineDirection;
    line.Color = record.lines[0].color;
    line.Style = record.lines[0].style;
    line.Thickness = record.lines[0].height;
    DrawLine(render, Draw, line, canvas);
}

void ObjectPainter::drawImage(const ObjectLayout &object, QPoint cell, const FieldValue *value)
{
    const ObjectRecord &record = object.record;
    const QSize size(record.width, record.height);
    if (record.type == ObjectKind::Image) {
        drawPicture(object, cell, object.picture, size, record.stretch);
        return;
    }
    if (!value)
        return;
    if (record.type == ObjectKind::FileImage) {
        QString name = value->formatted;
        if (name.startsWith(u'@'))
            name =
                isPlainFileName(QStringView(name).sliced(1)) ? storedPath(project.workFolder, name.mid(1)) : QString();
        else
            name = absoluteName(name.trimmed());
        const Picture picture = name.isEmpty() ? Picture() : pictures.get(name);
        if (picture.isNull() && !value->formatted.trimmed().isEmpty())
            outcome.problems += QStringLiteral("A imagem \"%1\" não foi encontrada").arg(value->formatted);
        drawPicture(object, cell, picture, size, record.stretch);
        return;
    }
    const FieldLayout &field = data.layout().fields[size_t(object.slot)];
    if (!field.images)
        return;
    for (const ImageItemRecord &item : field.images->items)
        if (item.code == value->imageItem)
            drawPicture(object, cell, project.itemPictures.value({item.list, item.code}), {item.width, item.height},
                        item.stretch);
}

// What reaches beyond the page's first cell is cut, in every cell.
void ObjectPainter::drawPicture(const ObjectLayout &object, QPoint cell, Picture picture, QSize design, char stretch)
{
    const ObjectRecord &record = object.record;
    TobImage image;
    const QRect box = scale.place(record.left, record.top, {scale.x(design.width()), scale.y(design.height())}, cell);
    setPlace(image, box);
    image.Visible = record.visible;
    image.Stretch = stretch;
    if (picture.isNull())
        picture = blank();
    image.Picture = scale.isTurned ? RotateBitmap(0, 180, picture) : std::move(picture);
    if (scale.view.dpiY == 96) {
        DrawImageFitted(render, Draw, image, scale.isTurned, canvas);
        return;
    }
    const int beyondRight = scale.x(record.left) + scale.x(record.width) - (scale.left + scale.cell.width());
    const int beyondBottom = scale.y(record.top) + scale.y(record.height) - (scale.top + scale.cell.height());
    const QSize visible(box.width() - qMax(0, beyondRight), box.height() - qMax(0, beyondBottom));
    DrawImage(render, Draw, image, visible, scale.isTurned, canvas);
}

void ObjectPainter::drawBarcode(const ObjectLayout &object, QRect box, const FieldValue *value)
{
    const ObjectRecord &record = object.record;
    TobCodBar code;
    code.Visible = record.visible;
    code.Rotation = scale.rotation(record.rotation);
    code.UpsideDown = scale.isTurned;
    code.Options = QStringLiteral("2412010103");
    const bool isMatrix =
        record.type == ObjectKind::BarCode && (record.barcodeType == u"QrCode" || record.barcodeType == u"DataMatrix");
    if (record.type == ObjectKind::BarCodeBank) {
        code.TypeName = QStringLiteral("I25");
        code.Data = object.bank.evaluate(values).text;
    } else {
        if (!value)
            return;
        code.TypeName = record.barcodeType;
        // Bubble codes keep their letters where texts have their font.
        code.Caption = record.fontName;
        code.BarColor = code.TextColor = record.lines[0].color;
        code.Outline = record.lines[0].style;
        code.FillSize = record.brushColor;
        if (isMatrix) {
            code.Data = value->lines;
            code.Options = record.varLabel;
            box.setSize({record.width, record.height}); // the renderer scales these two itself
        } else if (code.TypeName == QLatin1String("Pdf417")) {
            code.Data = ExpandFieldList(value->lines, data.layout().fieldSlots, values);
            code.Options = record.varLabel;
        } else {
            code.Data = value->formatted;
            if (code.Data.isEmpty()) // of a type that doesn't exist, which is told where it would be drawn
                code.Data = value->value.trimmed();
        }
    }
    if (scale.isTurned && !isMatrix && code.TypeName != u"Pdf417" && !code.TypeName.startsWith(u"Bolha")) {
        // Bars start at the corner of their object, which lies opposite on the sheet, and are as long as their value.
        const int length = BarcodeSymbolSize(render, code.TypeName, code.Data, code.Rotation, code.Options, 0).width();
        if (code.Rotation % 180 == 0)
            box.translate(box.width() - length, 0);
        else
            box.translate(0, box.height() - length);
    }
    setPlace(code, box);
    DrawBarcode(render, Draw, code, canvas);
}

void ObjectPainter::drawChart(const ObjectLayout &object, const QRect &box, int record, const FieldValue *value)
{
    TobGraphic chart;
    setPlace(chart, box);
    chart.Visible = object.record.visible;
    chart.Rotation = scale.rotation(object.record.rotation);
    chart.Settings = object.chart;
    // The ends and steps of the value axis may come from fields of the record.
    for (QString *limit : {&chart.Settings.y.maximum, &chart.Settings.y.minimum, &chart.Settings.y.increment})
        if (const QStringView name = chartField(*limit); !name.isEmpty())
            if (const FieldValue *found = data.field(record, data.layout().slotOf(name)))
                *limit = found->value;
    chart.Values = value ? value->lines.trimmed() : QString();
    chart.Today = scale.view.runStart.date();
    DrawChart(render, Draw, chart, canvas);
}
