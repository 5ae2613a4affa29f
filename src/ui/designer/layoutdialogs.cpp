#include "designer/layoutdialogs.h"

#include "designer/mainwindow.h"
#include "designer/objectdialogs.h"
#include "editor/contents.h"
#include "objects/alignment.h"
#include "objects/columnspace.h"
#include "objects/properties.h"
#include "objects/spacing.h"
#include "objects/swapfield.h"

namespace lvdesign {

Result<> chooseAlignment(TFrmMain &main)
{
    int across = 0, down = 0;
    if (auto asked = ask(TFrmAlinhamento(across, down, &main)); !asked)
        return asked;
    return align(main.editor, horizontalChoice(across), verticalChoice(down));
}

Result<> clickAlignment(TFrmMain &main)
{
    Alignment chosen = Alignment::None;
    TFrmAlinha palette(chosen, &main);
    palette.move(main.below("btnalinha"));
    auto asked = ask(palette);
    return asked ? align(main.editor, chosen) : asked;
}

Result<> chooseRotation(TFrmMain &main)
{
    const ObjectRecord *object = main.editor.reference();
    if (!object)
        return Error::givenUp();
    int angle = object->rotation;
    auto asked = ask(TFrmRotacao(angle, &main));
    return asked ? rotate(main.editor, angle) : asked;
}

Result<> changeColumnSpace(TFrmMain &main)
{
    if (main.editor.reference())
        TFrmColumnSpace(main.editor, &main).exec();
    return {};
}

Result<> spaceSelected(TFrmMain &main)
{
    const auto spacing = spacingOfSelected(main.editor);
    if (!spacing)
        return spacing.error();
    main.openSpacing(*spacing, {}, main.below("btnedit"));
    return {};
}

Result<> exchangeField(TFrmMain &main)
{
    PageEditor &editor = main.editor;
    if (editor.selection().size() != 1 || !showsField(*editor.reference()))
        return Error::givenUp();
    const ObjectRecord object = *editor.reference();
    int field = object.field;
    auto asked = ask(TFrmTrocaFields(editor, object, field, &main));
    return asked ? swapField(editor, object.code, field) : asked;
}

Result<> showProperties(TFrmMain &main)
{
    if (main.editor.objects().empty())
        return Error{"Nenhum Objeto incluido nesta página"};
    Handler changeValue; // a form has no fields of its own
    if (main.edition == TFrmMain::Projects)
        changeValue = [&main, page = main.editor.page().code] { // its dialog may end at another page
            auto done = changeFieldValue(main);
            (void)main.project.Page.locate("CODPAGE", {page});
            return done;
        };
    TFrmPropLabel properties(main.editor,
                             {.font = [&main] { return changeFont(main); },
                              .text = [&main] { return changeText(main); },
                              .direction = [&main] { return changeLineDirection(main); },
                              .bubbles = [&main] { return changeBubbleStyle(main); },
                              .swapField = [&main] { return exchangeField(main); },
                              .fieldValue = changeValue},
                             &main);
    if (!main.propertiesPlace.isNull())
        properties.setGeometry(main.propertiesPlace);
    properties.exec();
    main.propertiesPlace = properties.geometry();
    return {};
}

} // namespace lvdesign
