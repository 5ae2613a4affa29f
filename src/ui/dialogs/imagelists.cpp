#include "dialogs/imagelists.h"

#include "platform/messages.h"
#include "store/columns.h"

#include <QLabel>
#include <QToolButton>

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
    : Form(QStringLiteral("Lista de Imagens"), owner), project(project), settings(settings)
{
    pendingMessage(QStringLiteral("Alterações Pendentes"));
    beginColumns();
    listFields();
    nextColumn();
    itemFields();
    endColumns();
    finish(QStringLiteral("btnretorna"), QStringLiteral("&Retorna"));
    helpTopic(QStringLiteral("hkpmListasdeImagens"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

void TFrmImageList::listFields()
{
    beginGroup(QStringLiteral("Listas de Imagens"));
    ofList += grid(QStringLiteral("locimagelist"), {}, project.ImageList,
                   {{IMAGELIST::DESCRIPTION, QStringLiteral("Lista de Imagens")}});
    renameField();
    beginLine();
    button(QStringLiteral("btnnovalista"), QStringLiteral("&Nova Lista"), [this]() -> Result<> {
        auto added = addImageList(project);
        name->setFocus();
        name->selectAll();
        return added;
    });
    ofList += button(QStringLiteral("btnexclista"), QStringLiteral("&Excluir Lista"), [this]() -> Result<> {
        if (!messages().confirm(this, QStringLiteral("Esta Operação é irreversível - Confirma a exclusão da Lista de "
                                                     "Imagens?")))
            return Error::givenUp();
        return removeImageList(project);
    });
    endLine();
    endGroup();
}

// The name belongs to the list at which typing began, also when another one is clicked before it is accepted.
void TFrmImageList::renameField()
{
    name = identifier(QStringLiteral("DESCRIPTION"), QStringLiteral("No&me:"),
                      {[this] { return project.ImageList.text(IMAGELIST::DESCRIPTION); },
                       [this](const QString &now) {
                           typed = now;
                           if (!renamed)
                               renamed = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
                       }});
    onLeave(name, [this]() -> Result<> {
        if (!project.ImageList.locate(QStringLiteral("CODIMAGELIST"), {renamed}))
            return {};
        if (auto done = renameImageList(project, typed); !done)
            return done;
        renamed = 0;
        return {};
    });
    ofList += name;
}

void TFrmImageList::itemFields()
{
    beginGroup(QStringLiteral("Items da Lista de Imagens"));
    beginColumns();
    ofItem += grid(QStringLiteral("DBGrid1"), {}, project.ImageItem,
                   {{IMAGEITEM::DESCRIPTION, QStringLiteral("Item da Lista de Imagens")}});
    ofItem.last()->setMinimumWidth(fontMetrics().averageCharWidth() * 28);
    beginLine();
    const struct
    {
        const char *name, *hint;
        Qt::ArrowType arrow;
        int by;
    } moves[] = {{"btnup", "Move o item para cima", Qt::UpArrow, -1},
                 {"btndown", "Move o item para baixo", Qt::DownArrow, 1}};
    for (const auto &[name, hint, arrow, by] : moves) {
        auto *push = new QToolButton(this);
        push->setArrowType(arrow);
        push->setToolTip(QString::fromUtf8(hint));
        ofItem += field(QLatin1String(name), {}, push);
        onClick(push, [this, by = by] { return moveImageItem(project, by); });
    }
    endLine();
    nextColumn();
    view = new ItemView(this);
    field(QStringLiteral("ScrollBox1"), {}, view);
    lbdimensao = note(QString());
    lbdimensao->setObjectName(QStringLiteral("lbdimensao"));
    endColumns();

    beginLine();
    newItem = button(QStringLiteral("btnnovoitem"), QStringLiteral("N&ovo Item"), [this] { return includeItem(); });
    ofItem += button(QStringLiteral("btnexcitem"), QStringLiteral("E&xcluir Item"), [this]() -> Result<> {
        if (!messages().confirm(this, QStringLiteral("Esta Operação é irreversível - Confirma a exclusão do Item da "
                                                     "Lista de Imagens?")))
            return Error::givenUp();
        return removeImageItem(project);
    });
    ofItem += button(QStringLiteral("btntrocar"), QStringLiteral("&Trocar Imagem"), [this] { return changePicture(); });
    endLine();
    beginLine();
    ofItem += button(QStringLiteral("btndimensao"), QStringLiteral("Altera as &dimensões da Imagem"),
                     [this] { return changeSize(); });
    ofItem +=
        button(QStringLiteral("btnpropriedades"), QStringLiteral("&Propriedades"), [this] { return changeNotes(); });
    ofItem += button(QStringLiteral("btnsalvar"), QStringLiteral("&Salvar"), [this] {
        if (saveFolder.isEmpty())
            saveFolder = settings.PictureFolder;
        return savePicture(this, view->picture(), saveFolder);
    });
    endLine();
    endGroup();
}

Result<> TFrmImageList::includeItem()
{
    const auto picture = choosePicture(this, settings, false);
    return picture ? addImageItem(project, *picture) : picture.error();
}

Result<> TFrmImageList::changePicture()
{
    const auto picture = choosePicture(this, settings, false);
    return picture ? changeImageItem(project, (*picture).size(), 'S', *picture) : picture.error();
}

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
    project.Modified = project.Modified || stored;
    return stored;
}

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

// The unit that was chosen here is the project's from now on.
void TFrmImageList::done(int result)
{
    Dataset &row = project.Project;
    if (!row.isEmpty() && row.integer(PROJECT::ESCALA) != settings.MeasureUnit) {
        row.set(PROJECT::ESCALA, settings.MeasureUnit);
        if (row.post())
            project.Modified = true;
        else
            row.cancel();
    }
    Form::done(result);
}

Tfrmimageproperties::Tfrmimageproperties(ImageItemNotes &notes, QWidget *owner)
    : Form(QStringLiteral("Propriedades da Imagem"), owner)
{
    text(QStringLiteral("Edit1"), QStringLiteral("&Descrição da Imagem"), notes.description, 50)
        ->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    capitals(QStringLiteral("Edit2"), QStringLiteral("&Password"), notes.password, 8)->setEchoMode(QLineEdit::Password);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmLocImageList::TFrmLocImageList(ProjectSession &project, int &CodImageList, int &CodImageItem, QWidget *owner)
    : Form(QStringLiteral("Localização de Listas de Imagens / Items"), owner),
      lists(project.tables()[ProjectTable::ImageList]), items(project.tables()[ProjectTable::ImageItem])
{
    attempt([this] { return items.setOrder(QStringLiteral("CODIMAGELIST;IMITEMORDER")); });
    items.setMaster(&lists, QStringLiteral("CODIMAGELIST"), QStringLiteral("CODIMAGELIST"));
    const auto go = [this](int list, int item) {
        if (!lists.locate(QStringLiteral("CODIMAGELIST"), {list}) ||
            !items.locate(QStringLiteral("CODIMAGEITEM"), {item}))
            items.first();
    };
    go(CodImageList, CodImageItem);
    beginColumns();
    lookup(QStringLiteral("vtlista"), QStringLiteral("&Lista:"), lists, IMAGELIST::CODIMAGELIST, IMAGELIST::DESCRIPTION,
           {[this] { return lists.integer(IMAGELIST::CODIMAGELIST); }, [go](int list) { go(list, 0); }});
    grid(QStringLiteral("vtitem"), {}, items, {{IMAGEITEM::DESCRIPTION, QStringLiteral("Item da Lista de Imagens")}});
    nextColumn();
    view = new ItemView(this);
    field(QStringLiteral("ScrollBox1"), {}, view);
    endColumns();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"),
            [this, &CodImageList, &CodImageItem]() -> Result<> {
                if (items.isEmpty())
                    return Error{QStringLiteral("Nenhuma Imagem Selecionada")};
                CodImageList = items.integer(IMAGEITEM::CODIMAGELIST);
                CodImageItem = items.integer(IMAGEITEM::CODIMAGEITEM);
                return {};
            });
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
    helpTopic(QStringLiteral("hkpVarImage"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

void TFrmLocImageList::refresh()
{
    view->showItem(items);
}
