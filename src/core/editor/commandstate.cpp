#include "editor/commandstate.h"

using namespace ObjectKind;

namespace {

bool isOneOf(int kind, std::initializer_list<int> kinds)
{
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

bool hasText(int kind)
{
    return !isOneOf(kind, {Image, BarCode, Line, VarImage, FileImage, Graphic});
}

CommandState stateOfOne(int kind)
{
    CommandState state;
    state.fieldValue = isOneOf(kind, {Edit, CheckBox, Memo, BarCode, VarImage, GroupBox, FileImage, Graphic});
    // The bars of a bank slip have no text, and boxes space theirs by themselves.
    state.font = state.textStyle = hasText(kind) && kind != BarCodeBank;
    state.columnSpace = state.font && !isOneOf(kind, {Box, GroupBox});
    state.changeText = hasText(kind) && !isOneOf(kind, {Edit, Memo});
    state.imageStyle = isOneOf(kind, {Image, FileImage, Graphic});
    state.boxStyle = isOneOf(kind, {Box, GroupBox});
    state.lineStyle = kind == Line;
    return state;
}

// A text that spaces itself like a box, one of several lines and a plain one have different styles.
CommandState stateOfSeveral(const std::vector<const ObjectRecord *> &selection)
{
    CommandState state;
    state.font = state.specialAlignment = true;
    bool boxes = false, memos = false, others = false;
    for (const ObjectRecord *object : selection) {
        const int kind = object->type;
        state.specialAlignment = state.specialAlignment && kind == Edit;
        state.boxStyle = isOneOf(kind, {Box, GroupBox});
        state.lineStyle = kind == Line;
        if (!hasText(kind)) {
            state.font = state.specialAlignment = false;
            break;
        }
        (state.boxStyle ? boxes : kind == Memo ? memos : others) = true;
    }
    state.textStyle = state.columnSpace = state.font && boxes + memos + others == 1;
    return state;
}

} // namespace

CommandState commandStateOf(const std::vector<const ObjectRecord *> &selection)
{
    if (selection.empty())
        return {};
    CommandState state = selection.size() == 1 ? stateOfOne(selection[0]->type) : stateOfSeveral(selection);
    state.selected = true;
    state.rotation = std::none_of(selection.begin(), selection.end(), [](const ObjectRecord *object) {
        return isOneOf(object->type, {Image, VarImage, FileImage, Graphic});
    });
    return state;
}
