#pragma once

#include <QStringView>

// The types of a data field, by the words that the project keeps.
enum class FieldType {
    String,
    Numeric,
    Float,
    Date,
    Time,
    DateTime,
    CheckBox,
    GroupBox,
    Image,
    FileImage,
    Memo,
    Graphic,
    BarCode,
    Other
};

FieldType fieldTypeOf(QStringView word);
