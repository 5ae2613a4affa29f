#include "copykeys.h"

#include "store/objectkinds.h"

namespace {

using enum ObjectKind;

constexpr quint32 of(std::initializer_list<ObjectKind> kinds)
{
    quint32 bits = 0;
    for (const ObjectKind kind : kinds)
        bits |= 1u << int(kind);
    return bits;
}
template <class Test> constexpr quint32 those(Test test)
{
    quint32 bits = 0;
    for (const ObjectKindRow &row : objectKinds)
        if (row.kind != None && test(row))
            bits |= 1u << int(row.kind);
    return bits;
}

constexpr quint32 All = those([](const ObjectKindRow &) { return true; });
constexpr quint32 Boxes = those([](const ObjectKindRow &row) { return row.shape == ObjectShape::Box; });
constexpr quint32 Fonts = Boxes | those([](const ObjectKindRow &row) { return row.shape == ObjectShape::Text; });
constexpr quint32 Texts = Fonts & ~Boxes & ~of({CheckBox});
constexpr quint32 Lines = Boxes | of({BarCode, Line});
constexpr quint32 Fields = those([](const ObjectKindRow &row) { return row.subject == ObjectSubject::Field; });

} // namespace

#define AT(name) [](ObjectRecord &object) -> CopyKey::Member { return &object.name; }

std::span<const CopyKey> copyKeys()
{
    using enum CopyKey::Form;
    static const CopyKey list[] = {
        {"CODPAGE", Number, All, AT(page)},
        {"EDITTYPE", Letter, All, AT(editType), "SNV", 0},
        {"DESCRIPTION", Text, All, AT(description)},
        {"ROTATION", Number, All, AT(rotation)},
        {"OBJECTLEFT", Number, All, AT(left)},
        {"OBJECTTOP", Number, All, AT(top)},
        {"OBJECTWIDTH", Number, All, AT(width)},
        {"OBJECTHEIGHT", Number, All, AT(height)},
        {"VISIBLE", Letter, All, AT(visible), "NPT", 'S'},
        {"COLUMNSPACE", Number, All, AT(lines[2].height)},
        {"LINESPACE", Number, of({Memo}), AT(lines[3].height)},
        {"ALIGNMENT", Number, Boxes | Texts, AT(alignment)},
        {"VALIGNMENT", Number, Texts, AT(vAlignment)},
        {"FONTNAME", Text, Fonts, AT(fontName)},
        {"FONTCHARSET", Number, Fonts, AT(fontCharset), "", 0, {INT_MIN, INT_MAX}, 0},
        {"FONTCOLOR", Number, Fonts, AT(fontColor)},
        {"FONTSIZE", Number, Fonts, AT(fontSize)},
        {"FONTBOLD", Letter, Fonts, AT(fontBold)},
        {"FONTITALIC", Letter, Fonts, AT(fontItalic)},
        {"FONTUNDERLINE", Letter, Fonts, AT(fontUnderline)},
        {"FONTSTRIKEOUT", Letter, Fonts, AT(fontStrikeOut)},
        {"FONTTRANSPARENT", Letter, Fonts, AT(fontTransparent)},
        // Two lines with one name: the size of corners, or how a text is wrapped.
        {"WORDWRAP", Letter, Boxes, AT(wordWrap), "PM", 'G'},
        {"WORDWRAP", Letter, Fonts & ~Boxes, AT(wordWrap), "SNX", 'N'},
        {"FONTFILLCOLOR", Number, Fonts, AT(fontFillColor)},
        {"FONTBORDERCOLOR", Number, Fonts, AT(fontBorderColor)},
        {"AUTOSIZE", Letter, Fonts, AT(autoSize)},
        {"BORDER", Letter, Fonts, AT(border)},
        {"FORMATBORDER", Number, Fonts, AT(formatBorder), "", 0, {0, 7}},
        {"TEXT", TextBlock, Boxes | of({CheckBox, Label}), AT(text)},
        {"BOXROUNDLU", Letter, Boxes, AT(boxRoundLU)},
        {"BOXROUNDRU", Letter, Boxes, AT(boxRoundRU)},
        {"BOXROUNDRD", Letter, Boxes, AT(boxRoundRD)},
        {"BOXROUNDLD", Letter, Boxes, AT(boxRoundLD)},
        {"BRUSHCOLOR", Number, Boxes, AT(brushColor)},
        {"BRUSHSTYLE", Number, Boxes, AT(brushStyle)},
        {"LINEDIRECTION", Number, of({Line}), AT(lineDirection)},
        {"LINECOLOR1", Number, Lines, AT(lines[0].color)},
        {"LINESTYLE1", Number, Lines, AT(lines[0].style)},
        {"LINEHEIGHT1", Number, Lines, AT(lines[0].height)},
        {"LINECOLOR2", Number, Boxes, AT(lines[1].color)},
        {"LINESTYLE2", Number, Boxes, AT(lines[1].style)},
        {"LINEHEIGHT2", Number, Boxes, AT(lines[1].height)},
        {"LINECOLOR3", Number, Boxes, AT(lines[2].color)},
        {"LINESTYLE3", Number, Boxes, AT(lines[2].style)},
        {"LINEHEIGHT3", Number, Boxes, AT(lines[2].height)},
        {"LINECOLOR4", Number, Boxes, AT(lines[3].color)},
        {"LINESTYLE4", Number, Boxes, AT(lines[3].style)},
        {"LINEHEIGHT4", Number, Boxes, AT(lines[3].height)},
        {"BOXCOLUNMS", Number, Boxes, AT(boxColumns)},
        {"BOXLINES", Number, Boxes, AT(boxLines)},
        {"LINECOLOR5", Number, Boxes, AT(lines[4].color)},
        {"LINESTYLE5", Number, Boxes, AT(lines[4].style)},
        {"LINEHEIGHT5", Number, Boxes, AT(lines[4].height)},
        {"STRETCH", Letter, of({Image, FileImage}), AT(stretch), "SNA", 'N'},
        {"PICTUREDATA", PictureBlock, of({Image}), AT(picture)},
        {"CODFIELD", Number, Fields, AT(field)},
        {"DESCFIELD", Text, Fields, AT(fieldName)},
        {"TEXTEXPRESSION", TextBlock, of({Expression}), AT(varLabel)},
        {"IIF", TextBlock, of({Iif}), AT(varLabel)},
        {"VIATEXT", TextBlock, of({ViaText}), AT(varLabel)},
        {"TEXTBANK", TextBlock, of({TextBank}), AT(varLabel)},
        {"CNFGRAPH", TextBlock, of({Graphic}), AT(varLabel)},
        {"BARCODEBANK", TextBlock, of({BarCodeBank}), AT(varLabel)},
        {"COLUNAS", Number, of({GroupBox}), AT(lineDirection)},
        {"GROUPTEXT", TextBlock, of({GroupBox}), AT(varLabel)},
        {"LABEL", Text, of({BarCode}), AT(fontName)},
        {"BOLHASIZE", Number, of({BarCode}), AT(brushColor), "", 0, {0, 2}, 0},
        {"BARCODEEXP", TextBlock, of({BarCode}), AT(varLabel)},
    };
    return list;
}

QString copyKindName(ObjectKind kind)
{
    return kind == Expression ? QStringLiteral("TextExpression") : kindName(kind);
}

ObjectKind copyKind(QStringView name)
{
    for (const ObjectKindRow &row : objectKinds)
        if (row.kind != None && name == copyKindName(row.kind))
            return row.kind;
    return None;
}
