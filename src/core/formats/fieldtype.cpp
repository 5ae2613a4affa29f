#include "formats/fieldtype.h"

const QStringList &fieldTypeWords()
{
    static const QStringList words =
        QStringLiteral("String Numeric Float Date Time DateTime CheckBox GroupBox Image FileImage Memo Graphic BarCode")
            .split(u' ');
    return words;
}

FieldType fieldTypeOf(QStringView word)
{
    const qsizetype place = fieldTypeWords().indexOf(word);
    return place < 0 ? FieldType::Other : FieldType(place);
}
