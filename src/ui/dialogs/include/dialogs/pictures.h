#pragma once

#include "controls/form.h"
#include "editor/style.h"
#include "formats/framesize.h"
#include "platform/picture.h"

#include <QScrollArea>

// A picture in a frame of its own size, as the page will show it.
class PictureView : public QScrollArea
{
public:
    explicit PictureView(QWidget *owner = nullptr);
    void showPicture(const Picture &picture, QSize frame, bool stretched);

private:
    QLabel *const shown;
    Picture picture;
    bool stretched = false;
};

// Asks for a picture file; given up silently when nobody chooses one. The folder is remembered.
Result<Picture> choosePicture(QWidget *owner, DesignerSettings &settings, bool metafiles, QString *file = nullptr);
// Writes a picture as a bitmap file, and remembers its folder.
Result<> savePicture(QWidget *owner, const Picture &picture, QString &folder, const QString &name = {});

// How large a frame is, and how its picture fills it.
class PictureForm : public Form
{
protected:
    PictureForm(const QString &title, QSize size, char &stretch, const Picture &picture, DesignerSettings &settings,
                QWidget *owner);

    void pictureFields(); // the picture, with a line of buttons for it; open until endLine()
    void sizeFields();
    void refresh() override;

    Picture picture;
    FrameSize frame;
    DesignerSettings &settings;
    QPushButton *turns[2] = {};

private:
    void sizeBox(const QString &name, FrameSize::Side side);
    FrameSize::Unit unit() const;

    char &stretch;
    QLabel *captions[2] = {};
    PictureView *view = nullptr;
};

// The picture and the frame of an Image object. Of a picture that is a file only the frame can be changed.
class TFrmImagem : public PictureForm
{
public:
    TFrmImagem(ImageStyle &style, const Picture &shown, bool isFile, DesignerSettings &settings,
               QWidget *owner = nullptr);

private:
    Result<> select();
    Result<> clear();
    void take(const Picture &other);

    QString file, saveFolder;
};

// Size, quarter turns and stretch of an item of an image list.
class TFrmAlteraDimImage : public PictureForm
{
public:
    TFrmAlteraDimImage(QSize &size, char &stretch, Picture &picture, DesignerSettings &settings,
                       QWidget *owner = nullptr);
};
