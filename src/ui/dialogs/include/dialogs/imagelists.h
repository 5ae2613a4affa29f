#pragma once

#include "dialogs/pictures.h"
#include "editor/imagelists.h"

// An item of an image list as objects show it.
class ItemView : public PictureView
{
public:
    using PictureView::PictureView;
    void showItem(const Dataset &items);
    const Picture &picture() const { return decoded; }

private:
    QByteArray stored;
    Picture decoded;
};

// The image lists of a project and their items. Every change is stored at once.
class TFrmImageList : public Form
{
public:
    TFrmImageList(ProjectSession &project, DesignerSettings &settings, QWidget *owner = nullptr);

protected:
    void refresh() override;
    void done(int result) override;

private:
    void listFields();
    void itemFields();
    void renameField();
    Result<> moveItem(int by);
    Result<> includeItem();
    Result<> changePicture();
    Result<> changeSize();
    Result<> changeNotes();

    ProjectSession &project;
    DesignerSettings &settings;
    QString typed, saveFolder;
    int renamed = 0;      // the list whose name is being typed
    bool mayMove = false; // who has agreed once isn't asked at each place
    QLineEdit *name = nullptr;
    QLabel *lbdimensao = nullptr;
    ItemView *view = nullptr;
    QList<QWidget *> ofList, ofItem; // there must be one
    QWidget *newItem = nullptr;
};

// What data entry shows and asks for an item.
class Tfrmimageproperties : public Form
{
public:
    explicit Tfrmimageproperties(ImageItemNotes &notes, QWidget *owner = nullptr);
};

// Picks an item of a list; 0 is none.
class TFrmLocImageList : public Form
{
public:
    TFrmLocImageList(ProjectSession &project, int &CodImageList, int &CodImageItem, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Dataset lists, items;
    ItemView *view = nullptr;
};
