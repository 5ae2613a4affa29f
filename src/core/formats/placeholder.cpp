#include "formats/placeholder.h"

#include "platform/text.h"

#include <algorithm>

QChar placeholderCharacter(FieldType type, const QString &value)
{
    const QString text = upper(value).trimmed();
    const auto only = [&text](QStringView characters) {
        return std::ranges::all_of(text, [characters](QChar c) { return characters.contains(c); });
    };
    switch (type) {
    case FieldType::String:
        return only(u"X") ? u'X' : QChar();
    case FieldType::Memo:
        return only(u"X\r\n") ? u'X' : QChar();
    case FieldType::Numeric:
    case FieldType::Float:
    case FieldType::BarCode:
        return only(u"9.") ? u'9' : QChar();
    default:
        return {};
    }
}

bool isPlaceholder(FieldType type, const QString &value)
{
    return value.trimmed().size() > 1 && !placeholderCharacter(type, value).isNull();
}
