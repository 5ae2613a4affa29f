/*
 * Turns the lines, boxes and labels that a translator finds in a mask text into objects on the
 * open page. importMask gives the translator a callback for each of the three; it builds a record
 * on top of newFrom and passes it to the shared add, which inserts it at the mask's place. The new
 * codes gather behind the old selection and are selected at the end, whatever the outcome.
 */
#include "editor/maskimport.h"

#include "creating.h"
#include "platform/canvas.h"

#include <algorithm>

namespace {

// The angle is brought into 0 to 359 first, so -90 becomes 270; one that is no quarter turn, such
// as 45, becomes 0. A side of length 0 becomes 1.
ObjectRecord newFrom(ObjectKind kind, const VTOBMASC &drawn)
{
    ObjectRecord object = newObject(kind, drawn.place);
    const int turn = (drawn.rotation % 360 + 360) % 360;
    object.rotation = turn % 90 == 0 ? turn : 0;
    const auto sideOf = [](int length) { return length == 0 ? 1 : length; };
    setSize(object, {sideOf(drawn.size.width()), sideOf(drawn.size.height())});
    return object;
}

ObjectRecord ImportMaskLine(const VTOBLINE &drawn)
{
    ObjectRecord line = newFrom(ObjectKind::Line, drawn);
    line.rotation = 0;
    line.lineDirection = drawn.isVertical;
    line.lines[0] = {Black, drawn.style, drawn.thickness};
    return line;
}

ObjectRecord ImportMaskBox(const VTOBBOX &drawn)
{
    ObjectRecord box = newFrom(ObjectKind::Box, drawn);
    takeText(box, objectPreferences(ObjectKind::Box));
    box.alignment = box.vAlignment = 1;
    box.autoSize = box.border = 'N';
    box.formatBorder = 0;
    const auto flag = [](bool isSet) { return isSet ? 'S' : 'N'; };
    box.boxRoundLU = flag(drawn.roundLU);
    box.boxRoundRU = flag(drawn.roundRU);
    box.boxRoundRD = flag(drawn.roundRD);
    box.boxRoundLD = flag(drawn.roundLD);
    box.brushColor = drawn.fillColor.value_or(White);
    box.brushStyle = int(drawn.fillColor ? BrushStyle::Solid : BrushStyle::Clear);
    box.lines.fill({Black, drawn.style, drawn.thickness});
    return box;
}

ObjectRecord ImportMaskLabel(const PageEditor &editor, const VTOBLABEL &drawn)
{
    ObjectRecord label = newFrom(ObjectKind::Label, drawn);
    label.alignment = drawn.alignment;
    label.vAlignment = drawn.vAlignment;
    label.fontName = drawn.fontName;
    label.fontSize = drawn.fontSize;
    label.fontBold = drawn.bold ? 'S' : 'N';
    label.fontItalic = drawn.italic ? 'S' : 'N';
    label.fontUnderline = label.fontStrikeOut = label.wordWrap = label.border = 'N';
    label.fontTransparent = label.autoSize = 'S';
    label.fontFillColor = White;
    label.text = drawn.text;
    limit(label);
    // Measured only now, since the text's size depends on the font set above; it replaces the size
    // that newFrom took from the mask.
    const QSize size = plainTextSize(editor, label, label.text);
    setSize(label, size);
    // Up by about three quarters of the height: a label 20 high moves by 5 - 20 = -15.
    label.top += size.height() / 4 - size.height(); // about where the base line lies
    return label;
}

} // namespace

Result<> importMask(PageEditor &editor, TTradutor &translator, QIODevice &mask, const std::function<bool()> &goOn)
{
    QList<int> selected = editor.selection();
    const auto add = [&](ObjectRecord object) -> Result<> {
        // The place is taken from the record as the mask gave it, not from created, which insert
        // moves into the margins.
        const auto code = editor.insert(object, [&](ObjectRecord &created) {
            // Exactly where the mask has it, also outside the margins.
            const PageGeometry &x = editor.page().x;
            created.left = object.left + x.leftMargin;
            created.top = object.top + x.topMargin;
            limit(created);
        });
        if (!code)
            return code.error();
        selected.append(*code);
        return {};
    };
    const auto translated = translator.Translate(
        mask, {.OnLineRead = [&] { return goOn() ? Result<>() : Error::givenUp(); },
               .OnLine = [&](const VTOBLINE &line) { return add(ImportMaskLine(line)); },
               .OnBox = [&](const VTOBBOX &box) { return add(ImportMaskBox(box)); },
               .OnLabel = [&](const VTOBLABEL &label) { return add(ImportMaskLabel(editor, label)); }});
    // Comes before the result is returned, so that objects drawn before an error or a stop are
    // selected too.
    editor.select(selected);
    return translated;
}
