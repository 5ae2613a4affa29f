#include "creating.h"

#include "platform/files.h"
#include "platform/trust.h"

#include <algorithm>

namespace {

// Of two corners in any order. A start beyond the margin comes back to it, and the size stays.
QRect drawnFrame(const PageEditor &editor, QPoint from, QPoint to, QSize least)
{
    const PageGeometry &x = editor.page().x;
    return {std::max(std::min(from.x(), to.x()), x.leftMargin), std::max(std::min(from.y(), to.y()), x.topMargin),
            std::max(std::abs(to.x() - from.x()), least.width()),
            std::max(std::abs(to.y() - from.y()), least.height())};
}

void place(ObjectRecord &object, const QRect &frame)
{
    object.left = frame.x();
    object.top = frame.y();
    object.width = frame.width();
    object.height = frame.height();
}

enum Direction { Horizontal, Vertical, Falling, Rising };

} // namespace

bool LabelByClick()
{
    const ObjectRecord preferences = objectPreferences(ObjectKind::Label);
    return preferences.autoSize == 'S' || preferences.formatBorder != 0;
}

ObjectRecord newLabel(const PageEditor &editor, QPoint from, QPoint to)
{
    const ObjectRecord preferences = objectPreferences(ObjectKind::Label);
    ObjectRecord label = newObject(ObjectKind::Label, from);
    takeText(label, preferences);
    const int letter = plainTextSize(editor, preferences, QStringLiteral("A")).height();
    place(label, drawnFrame(editor, from, to, {104, letter}));
    return label;
}

Result<int> CreateLabelObject(PageEditor &editor, QPoint from, QPoint to, const QString &text)
{
    ObjectRecord label = newLabel(editor, from, to);
    label.text = text;
    if (LabelByClick()) {
        label.left = from.x();
        label.top = from.y();
        setSize(label, measuredText(editor, objectPreferences(ObjectKind::Label), text));
    }
    return insertSelected(editor, label);
}

Result<int> CreateBoxObject(PageEditor &editor, QPoint from, QPoint to)
{
    const ObjectRecord preferences = objectPreferences(ObjectKind::Box);
    ObjectRecord box = newObject(ObjectKind::Box, from);
    takeText(box, preferences);
    takeBox(box, preferences);
    box.vAlignment = 1;
    box.autoSize = 'N';
    place(box, drawnFrame(editor, from, to, {1, 1}));
    return insertSelected(editor, box);
}

Result<int> CreateLineObject(PageEditor &editor, QPoint from, QPoint to)
{
    const PageGeometry &x = editor.page().x;
    constexpr int AlmostStraight = 4;
    const auto inside = [&](QPoint at) {
        return QPoint(std::max(at.x(), x.leftMargin), std::max(at.y(), x.topMargin));
    };
    from = inside(from);
    to = inside(to);
    if (std::abs(from.x() - to.x()) < AlmostStraight)
        to.setX(from.x());
    if (std::abs(from.y() - to.y()) < AlmostStraight)
        to.setY(from.y());

    ObjectRecord line = newObject(ObjectKind::Line, from);
    place(line, drawnFrame(editor, from, to, {1, 1}));
    if (from.y() == to.y())
        line.lineDirection = Horizontal;
    else if (from.x() == to.x())
        line.lineDirection = Vertical;
    else
        line.lineDirection = (from.x() < to.x()) == (from.y() < to.y()) ? Falling : Rising;
    line.lines[0] = objectPreferences(ObjectKind::Line).lines[0];
    return insertSelected(editor, line);
}

Result<int> CreateImageObject(PageEditor &editor, QPoint at, const ImageChoice &choice)
{
    ObjectRecord image = newObject(ObjectKind::Image, at);
    image.picture = choice.picture;
    if (image.picture.isEmpty()) {
        const auto none = readFile(fileNamed(QStringLiteral("TABLES/none.bmp")));
        if (!none)
            return none.error();
        image.picture = *none;
    }
    image.stretch = choice.stretch;
    setSize(image, choice.size);
    return insertSelected(editor, image);
}
