#pragma once

#include <QStringList>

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

const QStringList &fieldTypeWords(); // in the order above
FieldType fieldTypeOf(QStringView word);
