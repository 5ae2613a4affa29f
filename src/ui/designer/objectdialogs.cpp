#include "designer/objectdialogs.h"

#include "controls/colorsection.h"
#include "controls/typeface.h"
#include "designer/digitalabel.h"
#include "designer/mainwindow.h"
#include "dialogs/banks.h"
#include "dialogs/charts.h"
#include "dialogs/expressions.h"
#include "dialogs/pictures.h"
#include "dialogs/preferences.h"
#include "dialogs/styles.h"
#include "dialogs/texteditors.h"
#include "editor/contents.h"
#include "editor/fields.h"
#include "editor/measureunit.h"
#include "engine/pagepainter.h"
#include "platform/text.h"
#include "platform/trust.h"

namespace lvdesign {

Result<> changeFont(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    const FontChoice font = fontOf(*object);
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
    LineRecord style = object->lines[0];
    if (auto asked = ask(TFrmCorLine(style, &main)); !asked)
        return asked;
    return setLineStyle(main.editor, style);
}

Result<> changeLineDirection(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object || object->type != ObjectKind::Line)
        return Error::givenUp();
    int direction = object->lineDirection;
    if (auto asked = ask(TFrmDirectionLine(direction, &main)); !asked)
        return asked;
    return setLineDirection(main.editor, direction);
}

Result<> changeBubbleStyle(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object || !hasBubbles(*object))
        return Error::givenUp();
    BubbleStyle style = bubbleStyleOf(*object);
    if (auto asked = ask(TFrmContornoStyle(style, &main)); !asked)
        return asked;
    return setBubbleStyle(main.editor, style);
}

static Result<Picture> emptyPicture()
{
    return Picture::fromFile(fileNamed("TABLES/none.bmp"));
}

// A chart shows each change while its dialog is open: it stays in sight where the screen has the room.
static void placeBeside(QDialog &dialog, const QRect &shown)
{
    constexpr int Gap = 16;
    const QRect room = dialog.screen()->availableGeometry();
    const QSize size = dialog.sizeHint();
    const auto within = [&](int x, int y) {
        return QPoint(qBound(room.x(), x, qMax(room.x(), room.x() + room.width() - size.width())),
                      qBound(room.y(), y, qMax(room.y(), room.y() + room.height() - size.height())));
    };
    const QPoint places[] = {within(shown.x() + shown.width() + Gap, shown.y()),
                             within(shown.x(), shown.y() + shown.height() + Gap),
                             within(shown.x() - size.width() - Gap, shown.y())};
    const auto isFree = [&](QPoint at) { return !QRect(at, size).intersects(shown); };
    const auto found = std::ranges::find_if(places, isFree);
    dialog.move(found == std::end(places) ? places[0] : *found);
}

Result<> changeImageStyle(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    if (object->type == ObjectKind::Graphic) { // stores by itself
        TFrmConfigGraph dialog(main.editor, object->code, &main);
        const QRect box =
            main.canvas()->toWidget(QRectF(object->left, object->top, object->width, object->height)).toRect();
        placeBeside(dialog, {main.canvas()->mapToGlobal(box.topLeft()), box.size()});
        dialog.exec();
        return {};
    }
    const bool isFile = object->type == ObjectKind::FileImage;
    ImageStyle style = imageStyleOf(*object);
    auto shown =
        isFile ? PictureFiles().named(object->sample, main.project.workFolder()) : Picture::fromBytes(style.picture);
    if (!shown || shown->isNull())
        shown = emptyPicture();
    if (!shown)
        return shown.error();
    if (auto asked = ask(TFrmImagem(style, *shown, isFile, main.settings, &main)); !asked)
        return asked;
    keepMeasureUnit(main.project, main.settings.MeasureUnit);
    return setImageStyle(main.editor, style);
}

Result<int> insertImage(TFrmMain &main, QPoint at)
{
    const auto none = emptyPicture();
    if (!none)
        return none.error();
    ImageStyle style{.size = {80, 80}, .stretch = 'S', .picture = {}};
    if (auto asked = ask(TFrmImagem(style, *none, false, main.settings, &main)); !asked)
        return asked.error();
    keepMeasureUnit(main.project, main.settings.MeasureUnit);
    return CreateImageObject(main.editor, at, {.picture = style.picture, .size = style.size, .stretch = style.stretch});
}

Result<int> insertLabel(TFrmMain &main, QPoint from, QPoint to)
{
    PageEditor &editor = main.editor;
    QString text;
    if (LabelByClick())
        text = TFrmDigitaLabel::ask(*main.canvas(), from).value_or(QString());
    else if (auto asked = ask(TFrmDigitaLabelWrap(text, newLabel(editor, from, to), main.settings, &main)); !asked)
        return asked.error();
    return text.isEmpty() ? Result<int>(Error::givenUp()) : CreateLabelObject(editor, from, to, text);
}

Result<int> insertBound(TFrmMain &main, int code, QPoint at)
{
    PageEditor &editor = main.editor;
    const FieldRecord *field = editor.field(code);
    if (field && field->type == QLatin1String("CheckBox")) {
        const auto caption = TFrmDigitaLabel::ask(*main.canvas(), at, field->summary);
        return caption ? CreateCheckBoxObject(editor, at, code, *caption) : Result<int>(Error::givenUp());
    }
    if (field && field->type == QLatin1String("GroupBox")) {
        GroupBoxChoice choice{.title = field->summary};
        if (auto asked = ask(TFrmDigitaGroupBox(choice, &main)); !asked)
            return asked.error();
        return CreateGroupBoxObject(editor, at, code, choice);
    }
    return createForField(editor, at, code);
}

template <class Dialog> static Result<> askBank(TFrmMain &main, BankText::Mode kind, QString &text)
{
    auto list = BankList::open(text, kind);
    if (!list)
        return list.error();
    auto asked = ask(Dialog(*list, fieldsOfPage(main.editor), &main));
    text = list->text();
    return asked;
}

// The definition of a text that is worked out when the page is printed.
static Result<> askComputed(TFrmMain &main, ObjectKind kind, QString &text)
{
    const PageEditor &editor = main.editor;
    switch (kind) {
    case ObjectKind::Expression:
        return ask(TFrmDigitaTextExpresson(text, fieldsOfPage(editor), ExpressionUse::Text, &main));
    case ObjectKind::Iif:
        return ask(TFrmdigitaiif(text, fieldsOfPage(editor), &main));
    case ObjectKind::ViaText: {
        QStringList texts = linesOf(text);
        auto asked = ask(TFrmDigitaViaText(texts, editor.page().copies, &main));
        text = texts.join("\r\n") + QStringLiteral("\r\n");
        return asked;
    }
    case ObjectKind::TextBank:
        return askBank<TFrmDigitaTextBank>(main, BankText::Text, text);
    case ObjectKind::BarCodeBank:
        return askBank<TFrmDigitaBarCodeBank>(main, BankText::BarCode, text);
    case ObjectKind::None: // nothing of the others is worked out
    case ObjectKind::Box:
    case ObjectKind::Edit:
    case ObjectKind::CheckBox:
    case ObjectKind::Memo:
    case ObjectKind::Image:
    case ObjectKind::BarCode:
    case ObjectKind::Line:
    case ObjectKind::Label:
    case ObjectKind::VarImage:
    case ObjectKind::GroupBox:
    case ObjectKind::FileImage:
    case ObjectKind::Graphic:
        break;
    }
    return Error::givenUp();
}

Result<> changeText(TFrmMain &main)
{
    PageEditor &editor = main.editor;
    if (editor.selection().size() != 1 || !hasOwnText(*editor.reference()))
        return Error::givenUp();
    const ObjectRecord object = *editor.reference();
    if (object.type == ObjectKind::GroupBox) {
        GroupBoxChoice choice = groupBoxOf(object);
        if (auto asked = ask(TFrmDigitaGroupBox(choice, &main)); !asked)
            return asked;
        return setGroupBox(editor, object.code, choice);
    }
    QString text = ownText(object);
    Result<> asked = Error::givenUp();
    if (rowOf(object).subject == ObjectSubject::VarLabel) {
        asked = askComputed(main, object.type, text);
    } else {
        if (text.endsWith("\r\n") && !text.endsWith("\r\n\r\n"))
            text.chop(2); // a copied text ends with a line break that shows nothing
        asked = ask(TFrmDigitaLabelWrap(text, object, main.settings, &main));
    }
    return asked ? setOwnText(editor, object.code, text) : asked;
}

Result<int> insertComputed(TFrmMain &main, ObjectKind kind, QPoint at)
{
    PageEditor &editor = main.editor;
    QString text;
    if (kind == ObjectKind::ViaText)
        text = copyNames(editor.page().copies).join("\r\n");
    if (auto asked = askComputed(main, kind, text); !asked)
        return asked.error();
    return createComputed(editor, kind, at, text);
}

Result<> changePreferences(TFrmMain &main)
{
    TFrmPrefObjects(&main).exec();
    main.showEditBar();
    return {};
}

} // namespace lvdesign
