#include "lvdesign/mainwindow.h"

namespace lvdesign {

namespace {

// The lens opens when the button is released, so that the next release closes it.
class OpenLens : public Gesture
{
public:
    explicit OpenLens(TFrmMain &main) : main(main) {}
    void move(const Pointer &) override {}
    void release(const Pointer &pointer) override { main.OpenMagnifier(pointer.at); }

private:
    TFrmMain &main;
};

} // namespace

// What a press on the page begins: by the tool, and by what lies under the mouse.
std::unique_ptr<Gesture> TFrmMain::chooseGesture(const Pointer &at)
{
    if (project.Saving || !QRect({}, editor.cell()).contains(at.at))
        return nullptr;
    if (at.button == Qt::LeftButton && tool() == QLatin1String("btnzoom"))
        return std::make_unique<OpenLens>(*this);
    const auto &objects = editor.objects();
    for (auto object = objects.rbegin(); object != objects.rend(); ++object)
        if (QRect(object->left, object->top, object->width, object->height).adjusted(-3, -3, 3, 3).contains(at.at)) {
            if (at.keys & Qt::ShiftModifier)
                editor.toggle(object->code);
            else if (!editor.isSelected(object->code))
                editor.select({object->code});
            return nullptr;
        }
    editor.clearSelection();
    return nullptr;
}

} // namespace lvdesign
