/*
 * Dialogs for the image lists of a project. TFrmImageList maintains lists and their items: its
 * handlers change the project at once, so there is a button to return but none to cancel.
 * TFrmLocImageList just picks an item and gives its codes to the caller on confirm. In both,
 * refresh() passes the current item to an ItemView, which decodes and shows the picture.
 * Tfrmimageproperties edits the notes of one item on a copy that TFrmImageList then stores.
 */
#include "dialogs/imagelists.h"

#include "editor/measureunit.h"
#include "platform/messages.h"
#include "store/columns.h"

#include <QLabel>
#include <QToolButton>

// Decodes the picture again only if its bytes differ from the last ones, since this runs at each
// refresh. Size and stretch are read each time, because they can change while the bytes stay the
// same. Bytes that can't be read, or no item, give an empty picture.
void ItemView::showItem(const Dataset &items)
{
    const QByteArray now = items.isEmpty() ? QByteArray() : items.bytes(IMAGEITEM::PICTUREDATA);
    if (now != stored) {
        stored = now;
        const auto read = Picture::fromBytes(stored);
        decoded = read ? *read : Picture();
    }
    const QSize frame =
        items.isEmpty() ? QSize(0, 0) : QSize(items.integer(IMAGEITEM::WIDTH), items.integer(IMAGEITEM::HEIGHT));
    showPicture(decoded, frame, items.text(IMAGEITEM::STRETCH) == u'S');
}

TFrmImageList::TFrmImageList(ProjectSession &project, DesignerSettings &settings, QWidget *owner)
    : Form("Lista de Imagens", owner), project(project), settings(settings)
{
    pendingMessage("Alterações Pendentes");
    beginColumns();
    listFields();
    nextColumn();
    itemFields();
    endColumns();
    finish("btnretorna", "&Retorna");
    helpTopic("hkpmListasdeImagens");
    help("btnajuda", "&Ajuda");
}

// Controls that need a list are collected in ofList, and refresh() enables or disables them
// together. "Nova Lista" stays out, because it has to work when there is no list yet.
void TFrmImageList::listFields()
{
    beginGroup("Listas de Imagens");
    ofList += grid("locimagelist", {}, project.ImageList, {{IMAGELIST::DESCRIPTION, "Lista de Imagens"}});
    renameField();
    beginLine();
    button("btnnovalista", "&Nova Lista", [this]() -> Result<> {
        auto added = addImageList(project);
        name->setFocus();
        name->selectAll();
        return added;
    });
    ofList += button("btnexclista", "&Excluir Lista", [this]() -> Result<> {
        if (!messages().confirm(this, "Esta Operação é irreversível - Confirma a exclusão da Lista de "
                                      "Imagens?"))
            return Error::givenUp();
        return removeImageList(project);
    });
    endLine();
    endGroup();
}

// The name belongs to the list at which typing began, also when another one is clicked before it is accepted.
void TFrmImageList::renameField()
{
    // The setter just notes the new name and, at the first change, the code of the list. renamed
    // is 0 while no new name is waiting.
    name = identifier("DESCRIPTION", "No&me:",
                      {[this] { return project.ImageList.text(IMAGELIST::DESCRIPTION); },
                       [this](const QString &now) {
                           typed = now;
                           if (!renamed)
                               renamed = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
                       }});
    onLeave(name, [this]() -> Result<> {
        // Goes back to the list where typing began, because renameImageList() is not told which
        // list is meant: typing at list 3 and then clicking list 5 still renames 3. If that list
        // can't be found, nothing is renamed.
        if (!project.ImageList.locate("CODIMAGELIST", {renamed}))
            return {};
        // After a failure renamed keeps its code, so leaving the field again retries the same
        // list.
        if (auto done = renameImageList(project, typed); !done)
            return done;
        renamed = 0;
        return {};
    });
    ofList += name;
}

void TFrmImageList::itemFields()
{
    beginGroup("Items da Lista de Imagens");
    beginColumns();
    ofItem += grid("DBGrid1", {}, project.ImageItem, {{IMAGEITEM::DESCRIPTION, "Item da Lista de Imagens"}});
    // last() is the grid added on the line above, so nothing may be added to ofItem between the
    // two.
    ofItem.last()->setMinimumWidth(fontMetrics().averageCharWidth() * 28);
    beginLine();
    const struct
    {
        const char *name, *hint;
        Qt::ArrowType arrow;
        int by;
    } moves[] = {{"btnup", "Move o item para cima", Qt::UpArrow, -1},
                 {"btndown", "Move o item para baixo", Qt::DownArrow, 1}};
    // The captured copy of by is needed because the moves array is gone when the button is
    // clicked.
    for (const auto &[name, hint, arrow, by] : moves) {
        auto *push = new QToolButton(this);
        push->setArrowType(arrow);
        push->setToolTip(QString::fromUtf8(hint));
        ofItem += field(QLatin1String(name), {}, push);
        onClick(push, [this, by = by] { return moveItem(by); });
    }
    endLine();
    nextColumn();
    view = new ItemView(this);
    field("ScrollBox1", {}, view);
    lbdimensao = note(QString());
    lbdimensao->setObjectName("lbdimensao");
    endColumns();

    beginLine();
    // Not part of ofItem: adding an item needs a list but no existing item, so refresh() enables
    // this button on its own.
    newItem = button("btnnovoitem", "N&ovo Item", [this] { return includeItem(); });
    ofItem += button("btnexcitem", "E&xcluir Item", [this]() -> Result<> {
        if (!messages().confirm(this, "Os arquivos de dados nomeiam as imagens pela ordem da lista: os itens "
                                      "seguintes mudam de nome.\n\nEsta Operação é irreversível - Confirma a exclusão "
                                      "do Item da Lista de Imagens?"))
            return Error::givenUp();
        return removeImageItem(project);
    });
    ofItem += button("btntrocar", "&Trocar Imagem", [this] { return changePicture(); });
    endLine();
    beginLine();
    ofItem += button("btndimensao", "Altera as &dimensões da Imagem", [this] { return changeSize(); });
    ofItem += button("btnpropriedades", "&Propriedades", [this] { return changeNotes(); });
    // The first save starts from settings.PictureFolder; once saveFolder is filled, the setting is
    // no longer read. The picture saved is the one the view holds, so the view has to be up to
    // date.
    ofItem += button("btnsalvar", "&Salvar", [this] {
        if (saveFolder.isEmpty())
            saveFolder = settings.PictureFolder;
        return savePicture(this, view->picture(), saveFolder);
    });
    endLine();
    endGroup();
}

// by is -1 for up and 1 for down. The question is asked until it is answered with yes; mayMove
// then remembers the consent for as long as the dialog exists.
Result<> TFrmImageList::moveItem(int by)
{
    mayMove =
        mayMove || messages().confirm(this, "Os arquivos de dados nomeiam as imagens pela ordem da lista: itens que "
                                            "trocam de lugar trocam de nome.\n\nMover?");
    return mayMove ? moveImageItem(project, by) : Error::givenUp();
}

Result<> TFrmImageList::includeItem()
{
    const auto picture = choosePicture(this, settings, false);
    return picture ? addImageItem(project, *picture) : picture.error();
}

// The item takes over the size of the new picture and is set to stretch, so its former dimensions
// are lost.
Result<> TFrmImageList::changePicture()
{
    const auto picture = choosePicture(this, settings, false);
    return picture ? changeImageItem(project, (*picture).size(), 'S', *picture) : picture.error();
}

// The dialog gets copies of size, stretch and picture, so cancelling changes nothing. The
// fingerprints tell whether the picture itself was altered; if it was just resized, an empty
// Picture is passed on instead of the same image.
Result<> TFrmImageList::changeSize()
{
    const ImageItemRecord item = imageItemFrom(project.ImageItem.row());
    QSize size(item.width, item.height);
    char stretch = item.stretch;
    const Picture before = view->picture();
    Picture picture = before;
    if (TFrmAlteraDimImage(size, stretch, picture, settings, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    const bool turned = picture.fingerprint() != before.fingerprint();
    return changeImageItem(project, size, stretch, turned ? picture : Picture());
}

Result<> TFrmImageList::changeNotes()
{
    ImageItemNotes notes = imageItemNotes(project);
    if (Tfrmimageproperties(notes, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    auto stored = setImageItemNotes(project, notes);
    // A successful store marks the project as modified; a failed one leaves the mark as it was and
    // does not clear it.
    project.Modified = project.Modified || stored;
    return stored;
}

// An item counts only if there is a list too. Any measure unit other than Pixels gives the
// dimensions in inches.
void TFrmImageList::refresh()
{
    const bool hasList = !project.ImageList.isEmpty(), hasItem = hasList && !project.ImageItem.isEmpty();
    for (QWidget *control : ofList)
        control->setEnabled(hasList);
    newItem->setEnabled(hasList);
    for (QWidget *control : ofItem)
        control->setEnabled(hasItem);
    view->showItem(project.ImageItem);
    const FrameSize frame({project.ImageItem.integer(IMAGEITEM::WIDTH), project.ImageItem.integer(IMAGEITEM::HEIGHT)});
    const bool pixels = settings.MeasureUnit == MeasureUnit::Pixels;
    lbdimensao->setText(hasItem ? frame.caption(pixels ? FrameSize::Pixels : FrameSize::Inches) : QString());
}

// QDialog comes through here for accept and reject alike, so the measure unit is kept however the
// dialog is closed.
void TFrmImageList::done(int result)
{
    keepMeasureUnit(project, settings.MeasureUnit);
    Form::done(result);
}

Tfrmimageproperties::Tfrmimageproperties(ImageItemNotes &notes, QWidget *owner) : Form("Propriedades da Imagem", owner)
{
    text("Edit1", "&Descrição da Imagem", notes.description, 50)
        ->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    capitals("Edit2", "&Password", notes.password, 8)->setEchoMode(QLineEdit::Password);
    confirm("btnconfirma", "Con&Firma");
    cancel("btncancela", "&Cancela");
}

// CodImageList and CodImageItem give the starting position and are written on confirm only, so
// cancelling leaves both as they were.
TFrmLocImageList::TFrmLocImageList(ProjectSession &project, int &CodImageList, int &CodImageItem, QWidget *owner)
    : Form("Localização de Listas de Imagens / Items", owner), lists(project.tables()[ProjectTable::ImageList]),
      items(project.tables()[ProjectTable::ImageItem])
{
    // The order begins with the list code, the field by which setMaster() then ties the items to
    // the current list; within a list the items follow IMITEMORDER.
    attempt([this] { return items.setOrder("CODIMAGELIST;IMITEMORDER"); });
    items.setMaster(&lists, "CODIMAGELIST", "CODIMAGELIST");
    // The list has to be located first, because items then covers that list alone. If either code
    // isn't found, the first item is taken; the lookup relies on this when it passes 0 for the
    // item.
    const auto go = [this](int list, int item) {
        if (!lists.locate("CODIMAGELIST", {list}) || !items.locate("CODIMAGEITEM", {item}))
            items.first();
    };
    go(CodImageList, CodImageItem);
    beginColumns();
    lookup("vtlista", "&Lista:", lists, IMAGELIST::CODIMAGELIST, IMAGELIST::DESCRIPTION,
           {[this] { return lists.integer(IMAGELIST::CODIMAGELIST); }, [go](int list) { go(list, 0); }});
    grid("vtitem", {}, items, {{IMAGEITEM::DESCRIPTION, "Item da Lista de Imagens"}});
    nextColumn();
    view = new ItemView(this);
    field("ScrollBox1", {}, view);
    endColumns();
    confirm("btnconfirma", "Con&firma", [this, &CodImageList, &CodImageItem]() -> Result<> {
        // A list without items can be chosen in the lookup but not confirmed, since there would be
        // no item code to return.
        if (items.isEmpty())
            return Error{"Nenhuma Imagem Selecionada"};
        CodImageList = items.integer(IMAGEITEM::CODIMAGELIST);
        CodImageItem = items.integer(IMAGEITEM::CODIMAGEITEM);
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("hkpVarImage");
    help("btnajuda", "&Ajuda");
}

void TFrmLocImageList::refresh()
{
    // Also called when nothing has moved; showItem() then finds the same bytes and does not decode
    // them again.
    view->showItem(items);
}
