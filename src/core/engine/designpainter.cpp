#include "engine/designpainter.h"

#include "objectdrawing.h"
#include "platform/trust.h"

namespace {

// A page that is printed upside down is designed upright.
PageView uprightView(const PageLayout &page, const Canvas &canvas)
{
    PageView view;
    view.dpiX = canvas.dpiX();
    view.dpiY = canvas.dpiY();
    view.upsideDown = page.isTurned;
    return view;
}

RenderState designState(const ProjectLayout &project, const Canvas &canvas)
{
    RenderState state;
    state.DesignMode = true;
    state.RenderDpiX = canvas.dpiX();
    state.RenderDpiY = canvas.dpiY();
    state.MeasureDpi = project.project.measureDpi();
    return state;
}

} // namespace

struct DesignPainter::Private
{
    Private(const ProjectLayout &project, const PageLayout &page, Canvas &canvas, PictureFiles &pictures)
        : project(project), page(page), pictures(pictures), view(uprightView(page, canvas)), scale(page, view),
          render(designState(project, canvas)), drawing{scale, render, canvas}
    {
    }

    ObjectContent contentOf(const ObjectLayout &object) const;
    void takePicture(const ObjectRecord &record, ObjectContent &content) const;
    void takeListPicture(const ObjectRecord &record, ObjectContent &content) const;

    const ProjectLayout &project;
    const PageLayout &page;
    PictureFiles &pictures;
    const PageView view;
    const PageScale scale;
    RenderState render;
    ObjectDrawing drawing;
};

ObjectContent DesignPainter::Private::contentOf(const ObjectLayout &object) const
{
    const ObjectRecord &record = object.record;
    ObjectContent content;
    switch (record.type) {
    case ObjectKind::Edit:
    case ObjectKind::BarCode:
        content.text = record.sample;
        break;
    case ObjectKind::CheckBox:
        content.text = record.text;
        content.checked = record.sample.isEmpty() ? 'N' : record.sample[0].toLatin1();
        break;
    case ObjectKind::Memo:
        content.text = record.varLabel;
        break;
    case ObjectKind::Label:
        content.text = record.text;
        break;
    case ObjectKind::ViaText:
        content.text = object.lines.value(0).trimmed().isEmpty() ? record.description : object.lines[0];
        break;
    case ObjectKind::GroupBox:
        content.text = record.sample.isEmpty() ? QStringLiteral("0") : record.sample;
        break;
    case ObjectKind::BarCodeBank:
        content.text = QString(44, u'9');
        break;
    case ObjectKind::Graphic:
        // Its own sample rows, or those of its field.
        content.text = object.slot >= 0 && object.chart && object.chart->sampleRows.isEmpty()
                           ? page.fields[size_t(object.slot)].record.valueText
                           : QStringLiteral("DESIGN");
        for (size_t i = 0; i < object.chartLimits.size(); ++i)
            if (const int slot = object.chartLimits[i]; slot >= 0)
                content.chartLimits[i] = page.fields[size_t(slot)].record.value;
        break;
    case ObjectKind::Image:
        content.picture = object.picture;
        [[fallthrough]];
    case ObjectKind::VarImage:
    case ObjectKind::FileImage:
        takePicture(record, content);
        break;
    case ObjectKind::Expression:
    case ObjectKind::TextBank:
    case ObjectKind::Iif:
        content.text = record.description;
        break;
    case ObjectKind::None:
    case ObjectKind::Box:
    case ObjectKind::Line:
        break;
    }
    return content;
}

void DesignPainter::Private::takePicture(const ObjectRecord &record, ObjectContent &content) const
{
    content.pictureSize = {record.width, record.height};
    content.stretch = record.stretch;
    if (record.type == ObjectKind::VarImage)
        takeListPicture(record, content);
    else if (record.type == ObjectKind::FileImage)
        content.picture = pictures.named(record.sample, project.workFolder);
    if (content.picture.isNull())
        content.picture = pictures.get(fileNamed(QStringLiteral("TABLES/none.bmp")));
}

void DesignPainter::Private::takeListPicture(const ObjectRecord &record, ObjectContent &content) const
{
    content.pictureSize = {80, 80};
    content.stretch = 'S';
    for (const ImageListRecord &list : project.imageLists)
        for (const ImageItemRecord &item : list.items)
            if (item.code != 0 && item.code == record.imageItem && list.code == record.imageList) {
                content.picture = project.itemPictures.value({list.code, item.code});
                content.pictureSize = {item.width, item.height};
                content.stretch = item.stretch;
                return;
            }
}

DesignPainter::DesignPainter(const ProjectLayout &layout, int page, Canvas &canvas, PictureFiles &pictures)
    : d(std::make_unique<Private>(layout, layout.pages[size_t(page)], canvas, pictures))
{
}

DesignPainter::~DesignPainter() = default;

QSize DesignPainter::DrawObject(const ObjectLayout &object)
{
    const ObjectContent content = d->contentOf(object);
    const QSize drawn = d->drawing.draw(object, content, {}).size();
    return d->view.dpiX == 96 && d->view.dpiY == 96 ? drawn : d->drawing.storedSize(object, content);
}

void DesignPainter::DrawObjects()
{
    for (const ObjectLayout &object : d->page.objects)
        DrawObject(object);
}
