/*
 * Carries out the commands that open a dialog before they change objects. The style commands
 * follow one path: read the reference object, copy its values into a local, let the dialog edit
 * that local, and pass it to a setter of the editor. With no object or a dismissed dialog they
 * return early and nothing is changed. changeText chooses its dialog by the kind of object, while
 * changePreferences needs no object.
 */
#include "lvdesign/objectdialogs.h"

#include "controls/colorsection.h"
#include "controls/typeface.h"
#include "dialogs/expressions.h"
#include "dialogs/preferences.h"
#include "dialogs/styles.h"
#include "dialogs/texteditors.h"
#include "editor/contents.h"
#include "lvdesign/mainwindow.h"
#include "platform/text.h"

namespace lvdesign {

Result<> changeFont(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    const FontChoice font = fontOf(*object);
    // Filled by position, so the order of Typeface's members matters here; the way back below goes
    // by name.
    Typeface chosen{font.color, font.name, font.size, font.bold, font.italic, font.underline, font.strikeOut};
    if (auto asked = ask(TFrmFonte(chosen, &main)); !asked)
        return asked;
    return setFont(main.editor, {.name = chosen.name,
                                 .size = chosen.size,
                                 .color = chosen.color,
                                 .bold = chosen.bold,
                                 .italic = chosen.italic,
                                 .underline = chosen.underline,
                                 .strikeOut = chosen.strikeOut});
}

Result<> changeFontColor(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    // Only the colour is passed on, so the other font properties are not touched, unlike in
    // changeFont.
    Color color = object->fontColor;
    if (auto asked = ask(TFrmCor(color, &main)); !asked)
        return asked;
    return setFontColor(main.editor, color);
}

Result<> changeTextStyle(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    TextObjectStyle style = textStyleOf(*object);
    // The dialog also gets the object's text class, which the other style dialogs do without.
    if (auto asked = ask(Tfrmtextstyle(style, textClassOf(*object), &main)); !asked)
        return asked;
    return setTextStyle(main.editor, style);
}

Result<> changeBoxStyle(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    BoxStyle style = boxStyleOf(*object);
    if (auto asked = ask(TFrmBoxStyle(style, &main)); !asked)
        return asked;
    return setBoxStyle(main.editor, style);
}

Result<> changeLineStyle(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    // The first line record alone gives the starting values, whatever further ones the object has.
    LineRecord style = object->lines[0];
    if (auto asked = ask(TFrmCorLine(style, &main)); !asked)
        return asked;
    return setLineStyle(main.editor, style);
}

// Gives the expression dialogs the page's fields, read anew at each call and with their
// descriptions in upper case.
static QList<FieldSlot> fieldsOfPage(const PageEditor &editor)
{
    QList<FieldSlot> fields;
    for (const FieldRecord &field : editor.fields())
        fields.append({upper(field.description), fieldTypeOf(field.type), field.size, field.lines, field.decimals});
    return fields;
}

Result<> changeText(TFrmMain &main)
{
    PageEditor &editor = main.editor;
    // The size is tested first, since reference() can be null and is dereferenced right after.
    if (editor.selection().size() != 1 || !hasOwnText(*editor.reference()))
        return Error::givenUp();
    // A copy, not a pointer as in the commands above, so the code used after the dialog is that of
    // the object it was opened for.
    const ObjectRecord object = *editor.reference();
    // Leaves early because its dialog edits a whole choice, not a single text.
    if (object.type == ObjectKind::GroupBox) {
        GroupBoxChoice choice = groupBoxOf(object);
        if (auto asked = ask(TFrmDigitaGroupBox(choice, &main)); !asked)
            return asked;
        return setGroupBox(editor, object.code, choice);
    }
    QString text = ownText(object);
    Result<> asked = Error::givenUp();
    switch (object.type) {
    case ObjectKind::Box:
    case ObjectKind::CheckBox:
    case ObjectKind::Label:
        asked = ask(TFrmDigitaLabelWrap(text, object, main.settings, &main));
        break;
    case ObjectKind::Expression:
        asked = ask(TFrmDigitaTextExpresson(text, fieldsOfPage(editor), ExpressionUse::Text, &main));
        break;
    case ObjectKind::Iif:
        asked = ask(TFrmdigitaiif(text, fieldsOfPage(editor), &main));
        break;
    case ObjectKind::ViaText: {
        QStringList texts = linesOf(text);
        asked = ask(TFrmDigitaViaText(texts, editor.page().copies, &main));
        // Each line ends in a line break, the last one too: "A" and "B" become "A\r\nB\r\n". After
        // a dismissed dialog this text is not used.
        text = texts.join(QStringLiteral("\r\n")) + QStringLiteral("\r\n");
        break;
    }
    // An error with a message, so that the user learns why nothing opened; the early exits above
    // merely give up.
    default:
        return Error{QStringLiteral("O conteúdo deste objeto ainda não pode ser alterado")};
    }
    // The text is written only if the dialog was accepted.
    return asked ? setOwnText(editor, object.code, text) : asked;
}

Result<> changePreferences(TFrmMain &main)
{
    TFrmPrefObjects(&main).exec();
    // Done however the dialog was closed, as its answer is not looked at.
    main.showEditBar();
    return {};
}

} // namespace lvdesign
