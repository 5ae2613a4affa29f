#include "dialogs/pictures.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/trust.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QLabel>

namespace {

class Hourglass
{
public:
    Hourglass() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }
    ~Hourglass() { QGuiApplication::restoreOverrideCursor(); }
    Hourglass(const Hourglass &) = delete;
};

class SizeRule : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString &text, int &) const override
    {
        for (qsizetype i = 0; i < text.size(); ++i)
            if (!FrameSize::accepts(QStringView(text).first(i), text[i]))
                return Invalid;
        return Acceptable;
    }
};

} // namespace

PictureView::PictureView(QWidget *owner) : QScrollArea(owner), shown(new QLabel(this))
{
    shown->setObjectName("Image1");
    shown->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    setWidget(shown);
    setBackgroundRole(QPalette::Base);
    setMinimumSize(fontMetrics().averageCharWidth() * 44, fontMetrics().height() * 16);
}

void PictureView::showPicture(const Picture &now, QSize frame, bool stretch)
{
    const bool same = !now.isNull() && !picture.isNull() && now.image().cacheKey() == picture.image().cacheKey();
    if (same && stretched == stretch && (!stretch || shown->size() == frame)) {
        shown->resize(frame);
        return;
    }
    picture = now;
    stretched = stretch;
    if (now.isNull() || frame.isEmpty())
        shown->clear();
    else
        shown->setPixmap(QPixmap::fromImage(stretch ? now.scaled(frame) : now.image()));
    shown->resize(frame);
}

Result<Picture> choosePicture(QWidget *owner, DesignerSettings &settings, bool metafiles, QString *file)
{
    QString patterns = "*.bmp;*.gif;*.jpg;*.jpeg";
    if (metafiles)
        patterns += ";*.wmf";
    const QString path = messages().askFile(
        owner, {.title = "Arquivo de Imagem",
                .filter = QStringLiteral("Imagens (%1)|%1").arg(patterns),
                .folder = settings.PictureFolder.isEmpty() ? settings.projectFolder() : settings.PictureFolder});
    if (path.isEmpty())
        return Error::givenUp();
    const Hourglass busy;
    auto picture = Picture::chosen(path, metafiles);
    if (!picture)
        return picture;
    settings.PictureFolder = QFileInfo(path).absolutePath();
    if (file)
        *file = path;
    return picture;
}

Result<> savePicture(QWidget *owner, const Picture &picture, QString &folder, const QString &name)
{
    QString path = messages().askFile(
        owner, {.filter = "Bitmaps (*.bmp)|*.bmp", .folder = folder, .name = name, .save = true, .mayExist = true});
    if (path.isEmpty())
        return Error::givenUp();
    if (QFileInfo(path).suffix().compare(QLatin1String("bmp"), Qt::CaseInsensitive) != 0)
        path += ".bmp";
    if (QFileInfo::exists(path) && !messages().mayReplace(owner, path))
        return Error::givenUp();
    const Hourglass busy;
    const auto bytes = bmpBytes(picture.image());
    if (!bytes)
        return bytes.error();
    if (auto written = replaceFile(path, *bytes); !written)
        return written;
    folder = QFileInfo(path).absolutePath();
    return {};
}

PictureForm::PictureForm(const QString &title, QSize size, char &stretch, const Picture &picture,
                         DesignerSettings &settings, QWidget *owner)
    : Form(title, owner), picture(picture), frame(size), settings(settings), stretch(stretch)
{
}

FrameSize::Unit PictureForm::unit() const
{
    return settings.MeasureUnit == MeasureUnit::Pixels ? FrameSize::Pixels : FrameSize::Inches;
}

void PictureForm::pictureFields()
{
    view = new PictureView(this);
    field("ScrollBox1", {}, view);
    beginLine();
    const struct
    {
        const char *name, *caption, *hint;
        int degrees;
    } buttons[] = {{"btnrotmenos", "Girar à es&querda", "90° sentido anti-horário", 270},
                   {"btnrotmais", "Girar à &direita", "90° sentido horário", 90}};
    for (int i = 0; i < 2; ++i) {
        turns[i] = button(QLatin1String(buttons[i].name), QString::fromUtf8(buttons[i].caption),
                          [this, degrees = buttons[i].degrees]() -> Result<> {
                              const Hourglass busy;
                              picture = picture.turned(degrees);
                              frame.turn();
                              return {};
                          });
        turns[i]->setToolTip(QString::fromUtf8(buttons[i].hint));
    }
}

void PictureForm::sizeBox(const QString &name, FrameSize::Side side)
{
    auto *box = text(name, "Pixel Horiz.",
                     {[this, side] { return frame.text(side, unit()).trimmed(); }, [](const QString &) {}}, 6);
    box->setValidator(new SizeRule(box));
    box->setInputMethodHints(Qt::ImhPreferNumbers);
    box->setAlignment(Qt::AlignRight);
    onLeave(box, [this, side, box] { return frame.type(side, unit(), box->text()); });
    for (auto *label : findChildren<QLabel *>())
        if (label->buddy() == box)
            captions[side] = label;
}

void PictureForm::sizeFields()
{
    beginGroup("Redimensionar");
    sizeBox("HSIZE", FrameSize::Width);
    sizeBox("VSIZE", FrameSize::Height);
    beginLine();
    button("BtnMais", "&Aumentar", [this] { return frame.enlarge(); });
    button("BtnMenos", "Di&minuir", [this] { return frame.reduce(); });
    endLine();
    endGroup();
    // A project in centimetres keeps them until somebody chooses here.
    radio("vtescala", "Escala", {"Pixel", "Polegada"},
          coded<int>(settings.MeasureUnit, {MeasureUnit::Pixels, MeasureUnit::Inches}), 2);
    radio("vtstretch", "Stretch", {"Sim", "Não", "Auto"}, coded<char>(stretch, {'S', 'N', 'A'}), 3);
}

void PictureForm::refresh()
{
    const QString measure = unit() == FrameSize::Pixels ? QStringLiteral("Pixel ") : QStringLiteral("Pol. ");
    captions[FrameSize::Width]->setText(measure + QStringLiteral("Horiz."));
    captions[FrameSize::Height]->setText(measure + QStringLiteral("Vert."));
    view->showPicture(picture, frame.pixels(), stretch != 'N');
}

TFrmImagem::TFrmImagem(ImageStyle &style, const Picture &shown, bool isFile, DesignerSettings &settings, QWidget *owner)
    : PictureForm("Imagem", style.size, style.stretch, shown, settings, owner)
{
    beginColumns();
    pictureFields();
    endLine();
    nextColumn();
    sizeFields();
    endColumns();
    const QList<QPushButton *> ofPicture{
        action("btnselimagem", "&Seleciona", [this] { return select(); }),
        action("btnlimpa", "&Limpa", [this] { return clear(); }),
        action("btnsalvar", "Sal&var",
               [this] {
                   if (saveFolder.isEmpty())
                       saveFolder = this->settings.PictureFolder;
                   const QFileInfo chosen(file);
                   const bool isBitmap = chosen.suffix().compare(QLatin1String("bmp"), Qt::CaseInsensitive) == 0;
                   return savePicture(this, picture, saveFolder, isBitmap ? chosen.fileName() : QString());
               }),
        turns[0], turns[1]};
    for (QPushButton *push : ofPicture)
        push->setEnabled(!isFile);
    confirm("btnconfirma", "Con&firma", [this, isFile, &style, shown]() -> Result<> {
        if (!isFile && picture.fingerprint() != shown.fingerprint()) {
            const auto stored = picture.stored();
            if (!stored)
                return stored.error();
            style.picture = *stored;
        }
        style.size = frame.pixels();
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejalateraimagem");
    help("btnajuda", "Aj&uda");
}

void TFrmImagem::take(const Picture &other)
{
    picture = other;
    frame = FrameSize::of(other.size());
}

Result<> TFrmImagem::select()
{
    const auto chosen = choosePicture(this, settings, true, &file);
    if (!chosen)
        return chosen.error();
    take(*chosen);
    return {};
}

Result<> TFrmImagem::clear()
{
    const auto none = Picture::fromFile(fileNamed("TABLES/none.bmp"));
    if (!none)
        return none.error();
    take(*none);
    return {};
}

TFrmAlteraDimImage::TFrmAlteraDimImage(QSize &size, char &stretch, Picture &item, DesignerSettings &settings,
                                       QWidget *owner)
    : PictureForm("Altera dimensões da Imagem", size, stretch, item, settings, owner)
{
    beginColumns();
    pictureFields();
    endLine();
    nextColumn();
    sizeFields();
    endColumns();
    confirm("btnconfirma", "Con&firma", [this, &size, &item]() -> Result<> {
        size = frame.pixels();
        item = picture;
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejaalteradimimage");
    help("btnajuda", "Aj&uda");
}
