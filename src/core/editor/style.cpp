#include "editor/style.h"

#include "formats/barcodetypes.h"

#include <algorithm>

namespace {

char flag(bool value)
{
    return value ? 'S' : 'N';
}

bool isBox(const ObjectRecord &object)
{
    return rowOf(object).shape == ObjectShape::Box;
}

bool hasSpacing(const ObjectRecord &object)
{
    return rowOf(object).text & ObjectKindRow::Spacing;
}

// The objects of a style's own kinds: its columns mean other things elsewhere.
template <class Test> Result<> changeThose(PageEditor &editor, Test test, std::function<void(ObjectRecord &)> work)
{
    QList<int> codes;
    for (const ObjectRecord *object : editor.selectedObjects())
        if (test(*object))
            codes.append(object->code);
    return editor.change(codes, 0, std::move(work));
}

} // namespace

FontChoice fontOf(const ObjectRecord &object)
{
    return {.name = object.fontName,
            .size = object.fontSize,
            .color = object.fontColor,
            .bold = object.fontBold == 'S',
            .italic = object.fontItalic == 'S',
            .underline = object.fontUnderline == 'S',
            .strikeOut = object.fontStrikeOut == 'S'};
}

Result<> setFont(PageEditor &editor, const FontChoice &font)
{
    return editor.changeSelected(0, [&](ObjectRecord &object) {
        object.fontName = font.name;
        object.fontSize = font.size;
        object.fontColor = font.color;
        object.fontBold = flag(font.bold);
        object.fontItalic = flag(font.italic);
        object.fontUnderline = flag(font.underline);
        object.fontStrikeOut = flag(font.strikeOut);
    });
}

Result<> setFontColor(PageEditor &editor, int color)
{
    return editor.changeSelected(0, [&](ObjectRecord &object) { object.fontColor = color; });
}

TextClass textClassOf(const ObjectRecord &object)
{
    return isBox(object) ? TextClass::BoxTitle : object.type == ObjectKind::Memo ? TextClass::Memo : TextClass::Text;
}

TextObjectStyle textStyleOf(const ObjectRecord &object)
{
    TextObjectStyle style{.transparent = flag(object.fontTransparent == 'S'),
                          .border = object.border == 'S' || object.border == 'N' ? object.border : 'X',
                          .wordWrap = object.wordWrap == 'S' || object.wordWrap == 'X' ? object.wordWrap : 'N',
                          .fillColor = object.fontFillColor,
                          .borderColor = object.fontBorderColor,
                          .formatBorder = object.formatBorder,
                          .autoSize = flag(object.autoSize == 'S'),
                          .spacing = {}};
    if (hasSpacing(object))
        style.spacing = {object.characterSpacing(), object.lineSpacing()};
    return style;
}

Result<> setTextStyle(PageEditor &editor, const TextObjectStyle &style)
{
    return editor.changeSelected(0, [&](ObjectRecord &object) {
        object.fontTransparent = style.transparent;
        object.border = style.border;
        if (!isBox(object)) // there it is the size of the corners
            object.wordWrap = style.wordWrap;
        object.fontFillColor = style.fillColor;
        object.fontBorderColor = style.borderColor;
        object.formatBorder = style.formatBorder;
        object.autoSize = style.autoSize;
        if (style.spacing && hasSpacing(object))
            object.setSpacing(style.spacing->first, style.spacing->second);
    });
}

BoxStyle boxStyleOf(const ObjectRecord &object)
{
    return {.cornerSize = object.wordWrap == 'P' || object.wordWrap == 'M' ? object.wordWrap : 'G',
            .roundLU = object.boxRoundLU,
            .roundRU = object.boxRoundRU,
            .roundRD = object.boxRoundRD,
            .roundLD = object.boxRoundLD,
            .brushColor = object.brushColor,
            .brushStyle = object.brushStyle,
            .lines = object.lines,
            .columns = object.boxColumns,
            .rows = object.boxLines};
}

Result<> setBoxStyle(PageEditor &editor, const BoxStyle &style)
{
    return changeThose(editor, isBox, [&](ObjectRecord &object) {
        object.wordWrap = style.cornerSize;
        object.boxRoundLU = style.roundLU;
        object.boxRoundRU = style.roundRU;
        object.boxRoundRD = style.roundRD;
        object.boxRoundLD = style.roundLD;
        object.brushColor = style.brushColor;
        object.brushStyle = style.brushStyle;
        object.lines = style.lines;
        object.boxColumns = style.columns;
        object.boxLines = style.rows;
    });
}

Result<> setLineStyle(PageEditor &editor, const LineRecord &style)
{
    return changeThose(
        editor, [](const ObjectRecord &object) { return object.type == ObjectKind::Line; },
        [&](ObjectRecord &object) { object.lines[0] = style; });
}

Result<> setLineDirection(PageEditor &editor, int direction)
{
    enum { Horizontal, Vertical };
    const QSize page(editor.page().x.width, editor.page().x.height);
    return changeThose(
        editor,
        [direction](const ObjectRecord &object) {
            return object.type == ObjectKind::Line && object.lineDirection != direction;
        },
        [&](ObjectRecord &line) {
            const bool wasStraight = line.lineDirection == Horizontal || line.lineDirection == Vertical;
            const int length = std::max(line.width, line.height);
            if (wasStraight) {
                line.width = std::max(1, std::min(length, page.width() - line.left));
                line.height = std::max(1, std::min(length, page.height() - line.top));
            }
            if (direction == Horizontal)
                line.height = 1;
            else if (direction == Vertical)
                line.width = 1;
            line.lineDirection = direction;
        });
}

bool hasBubbles(const ObjectRecord &object)
{
    return object.type == ObjectKind::BarCode && barcodeType(object.barcodeType).symbology == Symbology::Bubbles;
}

BubbleStyle bubbleStyleOf(const ObjectRecord &object)
{
    return {.outline = object.lines[0].style == 1,
            .color = object.lines[0].color,
            .size = object.brushColor == 1 || object.brushColor == 2 ? object.brushColor : 0,
            .text = object.fontName};
}

Result<> setBubbleStyle(PageEditor &editor, const BubbleStyle &style)
{
    return changeThose(editor, hasBubbles, [&](ObjectRecord &object) {
        object.lines[0].style = style.outline ? 1 : 0;
        object.lines[0].color = style.color;
        object.brushColor = style.size;
        object.fontName = style.text.value_or(object.fontName);
    });
}

ImageStyle imageStyleOf(const ObjectRecord &object)
{
    return {.size = {object.width, object.height},
            .stretch = object.stretch == 'S' || object.stretch == 'N' ? object.stretch : 'A',
            .picture = object.picture};
}

Result<> setImageStyle(PageEditor &editor, const ImageStyle &style)
{
    const auto isPicture = [](const ObjectRecord &object) {
        return object.type == ObjectKind::Image || object.type == ObjectKind::FileImage;
    };
    return changeThose(editor, isPicture, [&](ObjectRecord &object) {
        object.width = style.size.width();
        object.height = style.size.height();
        object.stretch = style.stretch;
        if (object.type == ObjectKind::Image)
            object.picture = style.picture;
    });
}

bool hasColumnSpace(const ObjectRecord &object)
{
    return rowOf(object).shape == ObjectShape::Text;
}

Result<> setColumnSpace(PageEditor &editor, int value)
{
    if (editor.selection().isEmpty())
        return {};
    return changeThose(editor, hasColumnSpace,
                       [&](ObjectRecord &object) { object.setSpacing(value, object.lineSpacing()); });
}
