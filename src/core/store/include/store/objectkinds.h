#pragma once

#include "store/records.h"

#include <array>

// What is known of each kind of object: a row each, in the order of their numbers. A new kind needs a row here; the
// switches that treat each kind in its own way are named by the compiler.

enum class ObjectShape { None, Text, Box, Line, Picture, Bars, Chart }; // what it is drawn as
enum class ObjectSubject { None, Text, Field, VarLabel, Picture };      // what it shows

struct ObjectKindRow
{
    ObjectKind kind;
    const char *name; // under which its objects are counted and created
    ObjectShape shape;
    ObjectSubject subject;
    const char *help;                       // its topic
    const char *fields = "";                // the types of data field that it can show
    QString ObjectRecord::*typed = nullptr; // what a person types: a text, or the definition of what is worked out
    const char *definition = "";            // what that is called, when it can name fields
    enum { Bubbles = 1, Spacing = 2 };
    int text = 0; // Bubbles: may be printed for a machine to read. Spacing: between its letters and lines
};

inline constexpr auto objectKinds = [] {
    using Kind = ObjectKind;
    using Shape = ObjectShape;
    using Of = ObjectSubject;
    constexpr auto Text = &ObjectRecord::text, VarLabel = &ObjectRecord::varLabel;
    constexpr auto Types = "Date DateTime Float Numeric String Time";
    constexpr int Bubbles = ObjectKindRow::Bubbles, Spacing = ObjectKindRow::Spacing;
    return std::to_array<ObjectKindRow>({
        {Kind::None, "", Shape::None, Of::None, ""}, // a number that no kind has, in a damaged project
        {Kind::Box, "Box", Shape::Box, Of::Text, "hkpbox", "", Text},
        {Kind::Edit, "Edit", Shape::Text, Of::Field, "hkpedit", Types, nullptr, "", Bubbles | Spacing},
        {Kind::CheckBox, "CheckBox", Shape::Text, Of::Field, "hkpcheckbox", "CheckBox", Text},
        {Kind::Memo, "Memo", Shape::Text, Of::Field, "hkpmemo", "Memo", nullptr, "", Spacing},
        {Kind::Image, "Image", Shape::Picture, Of::Picture, "hkpimagem"},
        {Kind::BarCode, "BarCode", Shape::Bars, Of::Field, "hkpbarcode", "BarCode"},
        {Kind::Line, "Line", Shape::Line, Of::None, "hkplinha"},
        {Kind::Label, "Label", Shape::Text, Of::Text, "hkplabel", "", Text, "", Bubbles | Spacing},
        {Kind::VarImage, "VarImage", Shape::Picture, Of::Field, "hkpvarimage", "Image"},
        {Kind::Expression, "Expression", Shape::Text, Of::VarLabel, "hkptextexpression", "", VarLabel, "expressão",
         Bubbles | Spacing},
        {Kind::ViaText, "ViaText", Shape::Text, Of::VarLabel, "hkpviatext", "", VarLabel, "", Bubbles | Spacing},
        {Kind::GroupBox, "GroupBox", Shape::Box, Of::Field, "hkpgroupbox", "GroupBox"},
        {Kind::TextBank, "TextBank", Shape::Text, Of::VarLabel, "hkptextbank", "", VarLabel, "boleto"},
        {Kind::BarCodeBank, "BarCodeBank", Shape::Bars, Of::VarLabel, "hkpbarcodebank", "", VarLabel, "boleto"},
        {Kind::FileImage, "FileImage", Shape::Picture, Of::Field, "hkpfileimage", "FileImage"},
        {Kind::Iif, "IIF", Shape::Text, Of::VarLabel, "hkptextexpression", "", VarLabel, "condição", Bubbles},
        {Kind::Graphic, "Graphic", Shape::Chart, Of::Field, "hkpgraphic", "Graphic", nullptr, "gráfico"},
    });
}();
static_assert(objectKinds.size() == size_t(ObjectKind::Last) + 1);
static_assert([] {
    for (size_t i = 0; i < objectKinds.size(); ++i)
        if (objectKinds[i].kind != ObjectKind(i))
            return false;
    return true;
}());

inline const ObjectKindRow &rowOf(ObjectKind kind)
{
    return objectKinds[size_t(kind) < objectKinds.size() ? size_t(kind) : 0];
}
inline const ObjectKindRow &rowOf(const ObjectRecord &object)
{
    return rowOf(object.type);
}

ObjectKind kindNamed(QStringView name);       // None when there is no such kind
QString kindName(ObjectKind kind);            // "Box", "Edit", "CheckBox" ...
QStringList fieldTypesOf(ObjectKind kind);    // none for the kinds that show no field
char editTypeOf(ObjectKind kind);             // 'S' shows a field, 'V' is worked out, 'N' is the same on every page
bool canTurn(ObjectKind kind);                // pictures and charts stand upright
int preferencesRow(ObjectKind kind);          // OBJECTTYPE of PrefObjects
inline constexpr int ToolBarPreferences = 13; // the row there that says whether the toolbar of the objects shows
