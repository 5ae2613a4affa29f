#include "engine/designpainter.h"
#include "figure.h"
#include "platform/imagecanvas.h"
#include "store/projecttext.h"

#include <QGuiApplication>

constexpr size_t Objects = 1000;

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QString folder = QStringLiteral("samples/invoice");
    auto content = readProjectText(folder);
    if (!content) {
        std::puts(qPrintable(content.error().text));
        return 1;
    }
    // The objects of a bill, again and again, each time a little lower; its charts once.
    std::vector<ObjectRecord> objects = content->pages[0].objects;
    for (ObjectRecord &object : objects)
        if (object.type == ObjectKind::Edit || object.type == ObjectKind::BarCode)
            object.sample = QStringLiteral("Maria de Souza Lima");
    const size_t once = objects.size();
    for (size_t i = 0; objects.size() < Objects; ++i) {
        if (objects[i % once].type == ObjectKind::Graphic)
            continue;
        objects.push_back(ObjectRecord(objects[i % once]));
        objects.back().code = int(objects.size()) + 1000;
        objects.back().top += 5 * int(i / once + 1);
    }
    ProjectLayout layout(std::move(*content), folder);
    layout.setObjects(0, objects);

    PictureFiles pictures;
    const PageGeometry &page = layout.pages[0].page.x;
    QImage picture(page.width, page.height, QImage::Format_RGB32);
    const double seconds = shortestRun(50, [&] {
        ObjectRecord &edited = objects[Objects / 2];
        edited.left += edited.left % 2 ? 1 : -1;
        layout.setObjects(0, objects, {edited.code});
        picture.fill(Qt::white);
        ImageCanvas canvas(picture, 96);
        DesignPainter(layout, 0, canvas, pictures).DrawObjects();
    });
    figureAtMost("1,000 objects composed again after an edit", seconds * 1000, 5, "ms");
}
