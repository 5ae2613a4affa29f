#include "textdefaults.h"

#include "formats/printmask.h"
#include "platform/picture.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr int OnePixel = 3; // 1/290 inch

void takeFrom(ObjectRecord &object, const FieldRecord &field)
{
    object.field = field.code;
    object.fieldName = field.description;
    object.sample = field.sample;
    using enum ObjectKind;
    switch (object.type) {
    case CheckBox:
        object.text = field.summary;
        break;
    case Memo:
        object.sample = field.valueText.section(QStringLiteral("\r\n"), 0, 0);
        object.varLabel = field.valueText;
        object.fieldLines = field.lines;
        break;
    case VarImage:
        object.imageList = field.imageList;
        object.imageItem = field.imageItem;
        break;
    case BarCode:
        object.barcodeType = field.barcodeType;
        object.varLabel = field.valueText;
        break;
    case Edit:
    case GroupBox:
    case FileImage:
    case Graphic:
    case None: // the others show no field
    case Box:
    case Image:
    case Line:
    case Label:
    case Expression:
    case ViaText:
    case TextBank:
    case BarCodeBank:
    case Iif:
        break;
    }
}

} // namespace

bool isLinesType(const QString &fieldType)
{
    return sameText(fieldType, u"Memo") || sameText(fieldType, u"Graphic");
}

QSize pictureSize(const QByteArray &bytes)
{
    const auto picture = bytes.isEmpty() ? Error() : Picture::fromBytes(bytes);
    return picture ? picture->size() : QSize(0, 0);
}

int lineDirectionOf(const ObjectRecord &line)
{
    return line.height <= 1 ? 0 : line.width <= 1 ? 1 : 2;
}

PageRecord TextDefaults::page(const ProjectRecord &project)
{
    PageRecord page;
    page.code = nextPage;
    page.order = nextPageOrder;
    page.topMargin = project.topMin;
    page.bottomMargin = project.bottomMin;
    page.leftMargin = project.leftMin;
    page.rightMargin = project.rightMin;
    nextField = nextFieldOrder = 1;
    return page;
}

FieldRecord TextDefaults::field(int page, const QString &type)
{
    FieldRecord field;
    field.page = page;
    field.code = nextField;
    field.order = nextFieldOrder;
    field.type = type;
    field.typedCase = 1; // letters as they are typed
    return field;
}

ObjectRecord TextDefaults::object(int page, ObjectKind kind, const FieldRecord *field)
{
    using enum ObjectKind;
    ObjectRecord object;
    object.page = page;
    object.type = kind;
    if (const auto numbers = objects.NextObjectNumbers(page, kind)) {
        object.code = numbers->code;
        object.order = numbers->order;
        object.description = kindName(kind) + QString::number(numbers->name);
    }
    object.editType = editTypeOf(kind);
    if (kind == Box || kind == GroupBox) {
        for (LineRecord &line : object.lines)
            line.height = OnePixel;
        object.wordWrap = kind == Box ? 'G' : 'N';
    }
    if (kind == Line || kind == BarCode)
        object.lines[0].height = kind == Line ? OnePixel : 1;
    if (kind == BarCode) { // bubbles with outlines, without letters
        object.lines[0].style = 1;
        object.fontName.clear();
    }
    if (kind == Expression || kind == Iif || kind == TextBank)
        object.text = object.description;
    if (kind == BarCodeBank)
        object.text = QString(44, u'9');
    if (kind == Image || kind == FileImage || kind == Graphic)
        object.stretch = 'S';
    if (field)
        takeFrom(object, *field);
    return object;
}

ImageListRecord TextDefaults::imageList()
{
    ImageListRecord list;
    list.code = nextList;
    return list;
}

ImageItemRecord TextDefaults::imageItem(const ImageListRecord &list)
{
    ImageItemRecord item;
    item.list = list.code;
    item.code = item.order = 1;
    for (const ImageItemRecord &present : list.items) {
        item.code = std::max(item.code, present.code + 1);
        item.order = std::max(item.order, present.order + 1);
    }
    return item;
}

void TextDefaults::count(const PageRecord &page)
{
    nextPage = std::max(nextPage, page.code + 1);
    nextPageOrder = std::max(nextPageOrder, page.order + 1);
    objects.addPage(page.code);
}

void TextDefaults::count(const FieldRecord &field)
{
    nextField = std::max(nextField, field.code + 1);
    nextFieldOrder = std::max(nextFieldOrder, field.order + 1);
}

void TextDefaults::count(const ImageListRecord &list)
{
    nextList = std::max(nextList, list.code + 1);
}

// The values that a new field of each type begins with.
static QString firstSample(FieldType type, int size, int decimals)
{
    switch (type) {
    case FieldType::String:
        return QString(size, u'X');
    case FieldType::Numeric:
        return QString(size, u'9');
    case FieldType::Float:
        return QString(qMax(1, size - decimals - 1), u'9') + (decimals ? u'.' + QString(decimals, u'9') : QString());
    case FieldType::Date:
        return QStringLiteral("01031999");
    case FieldType::Time:
        return QStringLiteral("214515");
    case FieldType::DateTime:
        return QStringLiteral("01031999214515");
    case FieldType::CheckBox:
        return QStringLiteral("S");
    default:
        return {};
    }
}

QString printedSample(const FieldRecord &field)
{
    const FieldType type = fieldTypeOf(field.type);
    const QString value = field.value.isEmpty() ? firstSample(type, field.size, field.decimals) : field.value;
    if (type == FieldType::Memo || type == FieldType::Graphic || type == FieldType::Image || value.isEmpty())
        return {};
    return PrintMask(type, field.printMask, field.barcodeType, field.size).format(value);
}
