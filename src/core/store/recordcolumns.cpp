#include "recordcolumns.h"

#include "platform/text.h"
#include "store/columns.h"

namespace {

constexpr ColumnLimits chars(int count)
{
    return {.characters = count};
}
constexpr ColumnLimits memo(int leader)
{
    return {.characters = leader, .memo = true};
}
constexpr ColumnLimits between(int least, int most)
{
    return {.least = least, .most = most};
}

constexpr ColumnLimits Place = PlaceLimits, Length = between(0, Place.most);
constexpr ColumnLimits LabelsAcross = between(1, 24);

} // namespace

#define AT(name) [](Record &record) -> Member { return &record.name; }

template <> std::span<const RecordColumn<ProjectRecord>> columnsOf()
{
    using Record = ProjectRecord;
    using namespace PROJECT;
    static const RecordColumn<Record> list[] = {
        {DESCRIPTION, AT(description), chars(20)},
        {PRINTERNAME, AT(printerName), chars(128)},
        {PRINTERDRIVER, AT(printerDriver), chars(128)},
        {ORIENTATION, AT(orientation), between(1, 2)},
        {PAPERSIZE, AT(paperSize), between(0, 65535)},
        {DESCPAPER, AT(paperName), chars(128)},
        {WIDTH, AT(width), between(1, Place.most)},
        {HEIGHT, AT(height), between(1, Place.most)},
        {WIDTHUTIL, AT(widthUtil), Length},
        {HEIGHTUTIL, AT(heightUtil), Length},
        {TOPMIN, AT(topMin), Place},
        {BOTTOMMIN, AT(bottomMin), Place},
        {LEFTMIN, AT(leftMin), Place},
        {RIGHTMIN, AT(rightMin), Place},
        {TOPMAX, AT(topMax), Place},
        {BOTTOMMAX, AT(bottomMax), Place},
        {LEFTMAX, AT(leftMax), Place},
        {RIGHTMAX, AT(rightMax), Place},
        {BINSOURCE, AT(binSource), between(0, 999999999)},
        {DUPLEX, AT(duplex)},
        {COPIES, AT(copies), between(1, 9999)},
        {XCOLLATE, AT(dataEntry)},
        {RESOLUTION, AT(resolution), between(0, 9600)},
        {TYPEPROJECT, AT(typeProject)},
        {WIDTHMM, AT(widthMm), between(0, 99999)},
        {HEIGHTMM, AT(heightMm), between(0, 99999)},
        {ESCALA, AT(scale)},
        {GRID, AT(grid)},
        {VERSAO, AT(version)},
        {USERNAME, AT(pdfOptions), chars(128)},
        {SENHA, AT(scriptAllowed), chars(6)},
        {COMANDO, AT(printOffset), chars(255)},
        {DIRRET, AT(trayList), chars(255)},
        {GRIDESP, AT(gridSpacing), between(0, 16)},
        {GRIDAUTO, AT(gridMode)},
    };
    return list;
}

template <> std::span<const RecordColumn<PageRecord>> columnsOf()
{
    using Record = PageRecord;
    using namespace PAGE;
    static const RecordColumn<Record> list[] = {
        {CODPAGE, AT(code)},
        {DESCRIPTION, AT(description), chars(20)},
        {ROTATION, AT(rotation), between(0, 65535999)},
        {TOPMARGIN, AT(topMargin), Place},
        {BOTTOMMARGIN, AT(bottomMargin), Place},
        {LEFTMARGIN, AT(leftMargin), Place},
        {RIGHTMARGIN, AT(rightMargin), Place},
        {PAGEORDER, AT(order)},
        {ONLYFIRST, AT(onlyFirst)},
        {LABELLINES, AT(labelLines), LabelsAcross},
        {LABELCOLUMNS, AT(labelColumns), LabelsAcross},
        {LABELORDER, AT(labelOrder)},
        {IMPLINES, AT(printLines)},
        {LINECOLOR, AT(lineColor)},
        {LINESTYLE, AT(lineStyle)},
        {LINEHEIGHT, AT(lineHeight), Length},
        {VIAS, AT(copies), between(1, 99)},
        {FORMTOP, AT(formTop), Place},
        {FORMLEFT, AT(formLeft), Place},
        {FORMWIDTH, AT(formWidth), Length},
        {FORMHEIGHT, AT(formHeight), Length},
        {LINEHOR, AT(lineHor), Place},
        {LINEVER, AT(lineVer), Place},
        {MOLDURA, AT(frame)},
        {LINECOLORM, AT(frameColor)},
        {LINESTYLEM, AT(frameStyle)},
        {LINEHEIGHTM, AT(frameHeight), Length},
        {SUMARY, AT(adjustEach), chars(40)},
        {AJTLEFT, AT(adjustLeft)},
        {AJTTOP, AT(adjustTop)},
        {AJTLEFTV, AT(adjustLeftBy), Place},
        {AJTTOPV, AT(adjustTopBy), Place},
    };
    return list;
}

std::span<const GeometryColumn> geometryColumns()
{
    using namespace PAGE;
    using X = PageGeometry;
    static const GeometryColumn list[] = {
        {PAPERSIZE, &X::paperSize},
        {XROTATION, &X::rotation},
        {XORIENTATION, &X::orientation},
        {XWIDTH, &X::width},
        {XHEIGHT, &X::height},
        {XWIDTHUTIL, &X::widthUtil},
        {XHEIGHTUTIL, &X::heightUtil},
        {XTOPMIN, &X::topMin},
        {XBOTTOMMIN, &X::bottomMin},
        {XLEFTMIN, &X::leftMin},
        {XRIGHTMIN, &X::rightMin},
        {XTOPMAX, &X::topMax},
        {XBOTTOMMAX, &X::bottomMax},
        {XLEFTMAX, &X::leftMax},
        {XRIGHTMAX, &X::rightMax},
        {XTOPMARGIN, &X::topMargin},
        {XBOTTOMMARGIN, &X::bottomMargin},
        {XLEFTMARGIN, &X::leftMargin},
        {XRIGHTMARGIN, &X::rightMargin},
        {XFORMTOP, &X::formTop},
        {XFORMLEFT, &X::formLeft},
        {XFORMWIDTH, &X::formWidth},
        {XFORMHEIGHT, &X::formHeight},
    };
    return list;
}

template <> std::span<const RecordColumn<FieldRecord>> columnsOf()
{
    using Record = FieldRecord;
    using namespace FIELDS;
    static const RecordColumn<Record> list[] = {
        {CODPAGE, AT(page)},
        {CODFIELD, AT(code)},
        {DESCRIPTION, AT(description), chars(20)},
        {TYPEFIELD, AT(type), chars(20)},
        {FIELDVALUE, AT(value), chars(255)},
        {EDITMASK, AT(printMask), chars(255)},
        {RESULTMASK, AT(sample), chars(255)},
        {FIELDSIZE, AT(size), between(0, 255)},
        {FIELDLINES, AT(lines), between(0, 255)},
        {DECIMALS, AT(decimals), between(0, 10)},
        {CODIMAGELIST, AT(imageList)},
        {CODIMAGEITEM, AT(imageItem)},
        {TYPECODBAR, AT(barcodeType), chars(20)},
        {FIELDSORDER, AT(order)},
        {FIELDVALUETEXT, AT(valueText), memo(10)},
        {SUMARY, AT(summary), chars(255)},
        {ISENTRY, AT(isEntry)},
        {INSTRUCOES, AT(instructions), memo(10)},
        {OBRIGATORIO, AT(required)},
        {RANGEMIN, AT(rangeMin)},
        {RANGEMAX, AT(rangeMax)},
        {AUX1, AT(typedCase)},
        {AUX2, AT(singleChoice)},
        {AUX3, AT(aux3)},
        {COMBO, AT(combo), memo(10)},
        {CONSISTFUNC, AT(keyCode), memo(10)},
    };
    return list;
}

template <> std::span<const RecordColumn<ObjectRecord>> columnsOf()
{
    using Record = ObjectRecord;
    using namespace OBJECTS;
    static const RecordColumn<Record> list[] = {
        {CODPAGE, AT(page)},
        {CODOBJECT, AT(code)},
        {EDITTYPE, AT(editType)},
        {DESCRIPTION, AT(description), chars(20)},
        {TYPE, AT(type)},
        {ROTATION, AT(rotation)},
        {ORDER, AT(order)},
        {LEFT, AT(left), Place},
        {TOP, AT(top), Place},
        {WIDTH, AT(width), Place},
        {HEIGHT, AT(height), Place},
        {ALIGNMENT, AT(alignment)},
        {VALIGNMENT, AT(vAlignment)},
        {FONTNAME, AT(fontName), chars(128)},
        {FONTCHARSET, AT(fontCharset)},
        {FONTCOLOR, AT(fontColor)},
        {FONTSIZE, AT(fontSize), between(0, 999)},
        {FONTBOLD, AT(fontBold)},
        {FONTITALIC, AT(fontItalic)},
        {FONTUNDERLINE, AT(fontUnderline)},
        {FONTSTRIKEOUT, AT(fontStrikeOut)},
        {FONTTRANSPARENT, AT(fontTransparent)},
        {WORDWRAP, AT(wordWrap)},
        {FONTFILLCOLOR, AT(fontFillColor)},
        {FONTBORDERCOLOR, AT(fontBorderColor)},
        {TEXT, AT(text), memo(100)},
        {BOXROUNDLU, AT(boxRoundLU)},
        {BOXROUNDRU, AT(boxRoundRU)},
        {BOXROUNDRD, AT(boxRoundRD)},
        {BOXROUNDLD, AT(boxRoundLD)},
        {BRUSHCOLOR, AT(brushColor)},
        {BRUSHSTYLE, AT(brushStyle)},
        {LINEDIRECTION, AT(lineDirection)},
        {LINECOLOR1, AT(lines[0].color)},
        {LINESTYLE1, AT(lines[0].style)},
        {LINEHEIGHT1, AT(lines[0].height), Place},
        {LINECOLOR2, AT(lines[1].color)},
        {LINESTYLE2, AT(lines[1].style)},
        {LINEHEIGHT2, AT(lines[1].height), Place},
        {LINECOLOR3, AT(lines[2].color)},
        {LINESTYLE3, AT(lines[2].style)},
        {LINEHEIGHT3, AT(lines[2].height), Place},
        {LINECOLOR4, AT(lines[3].color)},
        {LINESTYLE4, AT(lines[3].style)},
        {LINEHEIGHT4, AT(lines[3].height), Place},
        {BOXCOLUNMS, AT(boxColumns), between(1, 100)},
        {BOXLINES, AT(boxLines), between(1, 100)},
        {LINECOLOR5, AT(lines[4].color)},
        {LINESTYLE5, AT(lines[4].style)},
        {LINEHEIGHT5, AT(lines[4].height), Place},
        {BORDER, AT(border)},
        {FORMATBORDER, AT(formatBorder)},
        {PICTUREDATA, AT(picture)},
        {RESOLUTION, AT(resolution), between(0, 9600)},
        {CODFIELD, AT(field)},
        {DESCFIELD, AT(fieldName), chars(20)},
        {RESULTMASK, AT(sample), chars(255)},
        {CODIMAGELIST, AT(imageList)},
        {CODIMAGEITEM, AT(imageItem)},
        {FIELDLINES, AT(fieldLines), between(0, 255)},
        {TYPECODBAR, AT(barcodeType), chars(20)},
        {VARLABEL, AT(varLabel), memo(10)},
        {AUTOSIZE, AT(autoSize)},
        {STRETCH, AT(stretch)},
        {VISIBLE, AT(visible)},
        {VISIBLEFUNC, AT(visibleFunc), memo(10)},
        {COLORFUNC, AT(colorFunc), memo(10)},
        {FONTFUNC, AT(fontFunc), memo(10)},
        {SIZEFUNC, AT(sizeFunc), memo(10)},
        {STYLEFUNC, AT(styleFunc), memo(10)},
    };
    return list;
}

template <> std::span<const RecordColumn<ImageListRecord>> columnsOf()
{
    using Record = ImageListRecord;
    using namespace IMAGELIST;
    static const RecordColumn<Record> list[] = {
        {CODIMAGELIST, AT(code)},
        {DESCRIPTION, AT(description), chars(20)},
    };
    return list;
}

template <> std::span<const RecordColumn<ImageItemRecord>> columnsOf()
{
    using Record = ImageItemRecord;
    using namespace IMAGEITEM;
    static const RecordColumn<Record> list[] = {
        {CODIMAGELIST, AT(list)},
        {CODIMAGEITEM, AT(code)},
        {DESCRIPTION, AT(description), chars(20)},
        {WIDTH, AT(width), between(0, 65535)},
        {HEIGHT, AT(height), between(0, 65535)},
        {PICTUREDATA, AT(picture)},
        {RESOLUTION, AT(resolution), between(0, 9600)},
        {IMITEMORDER, AT(order)},
        {STRETCH, AT(stretch)},
    };
    return list;
}

void assign(Member member, const QVariant &cell)
{
    struct Assign
    {
        const QVariant &cell;
        void operator()(int *to) const { *to = cell.toInt(); }
        void operator()(char *to) const
        {
            const QString text = cell.toString();
            *to = text.isEmpty() ? 0 : char(ansiByte(text[0]));
        }
        void operator()(QString *to) const { *to = cell.toString(); }
        void operator()(QByteArray *to) const { *to = cell.toByteArray(); }
        void operator()(std::optional<double> *to) const
        {
            *to = cell.isNull() ? std::nullopt : std::optional<double>(cell.toDouble());
        }
        void operator()(ObjectKind *to) const { *to = objectKindFrom(cell.toInt()); }
    };
    std::visit(Assign{cell}, member);
}

QVariant cellOf(Member member)
{
    struct Cell
    {
        QVariant operator()(const int *from) const { return *from; }
        QVariant operator()(const char *from) const
        {
            return *from ? QVariant(QString(ansiCharacter(uchar(*from)))) : QVariant();
        }
        QVariant operator()(const QString *from) const { return from->isEmpty() ? QVariant() : QVariant(*from); }
        QVariant operator()(const QByteArray *from) const { return from->isEmpty() ? QVariant() : QVariant(*from); }
        QVariant operator()(const std::optional<double> *from) const { return *from ? QVariant(**from) : QVariant(); }
        QVariant operator()(const ObjectKind *from) const { return int(*from); }
    };
    return std::visit(Cell{}, member);
}
