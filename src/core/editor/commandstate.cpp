#include "editor/commandstate.h"

#include "store/objectkinds.h"

namespace {

// The bars of a bank slip have their digits.
bool hasText(ObjectKind kind)
{
    const ObjectShape shape = rowOf(kind).shape;
    return shape == ObjectShape::Text || shape == ObjectShape::Box || kind == ObjectKind::BarCodeBank;
}

CommandState stateOfOne(ObjectKind kind)
{
    const ObjectKindRow &row = rowOf(kind);
    CommandState state;
    state.fieldValue = row.subject == ObjectSubject::Field;
    state.columnSpace = row.shape == ObjectShape::Text;
    state.boxStyle = row.shape == ObjectShape::Box; // boxes space their text by themselves
    state.font = state.textStyle = state.columnSpace || state.boxStyle;
    state.changeText = row.typed || kind == ObjectKind::GroupBox;
    state.imageStyle = !canTurn(kind) && kind != ObjectKind::VarImage; // which looks as its list says
    state.lineStyle = kind == ObjectKind::Line;
    return state;
}

// A text that spaces itself like a box, one of several lines and a plain one have different styles.
CommandState stateOfSeveral(const std::vector<const ObjectRecord *> &selection)
{
    CommandState state;
    state.font = state.specialAlignment = true;
    bool boxes = false, memos = false, others = false;
    for (const ObjectRecord *object : selection) {
        const ObjectKind kind = object->type;
        state.specialAlignment = state.specialAlignment && kind == ObjectKind::Edit;
        state.boxStyle = rowOf(kind).shape == ObjectShape::Box;
        state.lineStyle = kind == ObjectKind::Line;
        if (!hasText(kind)) {
            state.font = state.specialAlignment = false;
            break;
        }
        (state.boxStyle ? boxes : kind == ObjectKind::Memo ? memos : others) = true;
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
    state.rotation = std::ranges::all_of(selection, [](const ObjectRecord *object) { return canTurn(object->type); });
    return state;
}
