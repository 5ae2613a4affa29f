#include "expressionwords.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

// Three parts with one separator between each two, in an order that dates have.
bool isDateMask(QStringView mask)
{
    static constexpr QStringView Days[] = {u"d", u"D", u"DD"}, Months[] = {u"m", u"M", u"MM", u"MMM", u"MMMM"},
                                 Years[] = {u"a", u"A", u"AA", u"AAAA"};
    QStringView parts[3];
    int count = 0;
    for (qsizetype from = 0, at = 0; at <= mask.size(); ++at) {
        if (at < mask.size() && !QStringView(u" ,./-").contains(mask[at]))
            continue;
        if (count == 3)
            return false;
        parts[count++] = mask.sliced(from, at - from);
        from = at + 1;
    }
    const auto isOne = [](QStringView part, const auto &of) { return std::ranges::find(of, part) != std::end(of); };
    if (count < 3 || parts[0].isEmpty())
        return false;
    switch (upper(parts[0][0]).unicode()) {
    case u'D':
        return isOne(parts[0], Days) && isOne(parts[1], Months) && isOne(parts[2], Years);
    case u'M':
        return isOne(parts[0], Months) && isOne(parts[1], Days) && isOne(parts[2], Years);
    case u'A':
        return isOne(parts[0], Years) && isOne(parts[1], Months) && isOne(parts[2], Days);
    default:
        return false;
    }
}

bool isTimeMask(QStringView mask)
{
    return (mask.startsWith(u"hh") || mask.startsWith(u"HH")) && QStringView(u":MM:SS").startsWith(mask.sliced(2)) &&
           (mask.size() - 2) % 3 == 0;
}

// The date part ends at the blank behind its third part.
bool isDateTimeMask(QStringView mask)
{
    const qsizetype hour = mask.indexOf(u'h', 0, Qt::CaseInsensitive);
    return hour > 0 && mask[hour - 1] == u' ' && isDateMask(mask.first(hour - 1)) && isTimeMask(mask.sliced(hour));
}

// "007.50" as "7.5"; empty when it is no number.
QString shortest(QStringView typed)
{
    const QStringView number = typed.trimmed();
    const bool negative = number.startsWith(u'-');
    const QList<QStringView> parts = number.sliced(negative).split(u'.');
    const bool isNumber = parts.size() <= 2 && std::ranges::all_of(parts, [](QStringView part) {
                              return std::ranges::all_of(part, isDigit);
                          });
    if (!isNumber || (parts[0].isEmpty() && parts.value(1).isEmpty()))
        return {};
    QStringView whole = parts[0], part = parts.value(1);
    while (whole.size() > 1 && whole.startsWith(u'0'))
        whole = whole.sliced(1);
    while (part.endsWith(u'0'))
        part.chop(1);
    const QString digits = (whole.isEmpty() ? QStringLiteral("0") : whole.toString()) %
                           (part.isEmpty() ? QString() : u'.' + part.toString());
    return negative && digits != u"0" ? u'-' + digits : digits;
}

} // namespace

const ExpressionVariable ExpressionVariables[] = {
    {u"Sys_Date", FieldType::Date, true},      {u"Sys_DateTime", FieldType::DateTime, true},
    {u"Sys_Time", FieldType::Time, true},      {u"Page_Number", FieldType::Numeric, true},
    {u"Page_Max", FieldType::Numeric, false},  {u"Record_Number", FieldType::Numeric, true},
    {u"Via_Number", FieldType::Numeric, true}, {u"Record_Convert", FieldType::Numeric, false}};

const ExpressionFunction ExpressionFunctions[] = {{u"Format_Date", isDateMask},
                                                  {u"Format_DateTime", isDateTimeMask},
                                                  {u"Format_Time", isTimeMask},
                                                  {u"Format_Numeric", [](QStringView) { return true; }},
                                                  {u"Format_Float", [](QStringView mask) { return mask.size() >= 4; }},
                                                  {u"Format_String", [](QStringView) { return true; }}};

QStringList expressionVariables(ExpressionUse use)
{
    QStringList names;
    for (const ExpressionVariable &variable : ExpressionVariables)
        if (variable.inConditions || use == ExpressionUse::Text)
            names += variable.name.toString();
    return names;
}

QStringList expressionFunctions(ExpressionUse use)
{
    QStringList names;
    for (const ExpressionFunction &function : ExpressionFunctions)
        if (use != ExpressionUse::Compared)
            names += function.name.toString();
    return names;
}

QList<FieldSlot> expressionFields(const QList<FieldSlot> &ofPage, ExpressionUse use)
{
    QList<FieldSlot> fields;
    for (const FieldSlot &field : ofPage) {
        switch (field.type) {
        case FieldType::CheckBox:
        case FieldType::GroupBox:
        case FieldType::Image:
        case FieldType::Memo:
        case FieldType::Graphic:
            break;
        case FieldType::BarCode:
            if (use != ExpressionUse::Text)
                break;
            [[fallthrough]];
        default:
            fields += field;
        }
    }
    return fields;
}

Result<QString> expressionConstant(FieldType type, QStringView typed)
{
    if (typed.isEmpty())
        return Error{QStringLiteral("Valor da Constante é Obrigatório")};
    if (type == FieldType::String) {
        if (typed.contains(u'\''))
            return Error{QStringLiteral("O texto não pode conter apóstrofo")};
        return QString(u'\'' % typed % u'\'');
    }
    const QString number = shortest(typed);
    if (number.isEmpty() || (type == FieldType::Numeric && number.contains(u'.')) || number.size() > LongestNumber)
        return Error{QStringLiteral("O valor não é um número válido")};
    return number;
}

QString expressionCall(QStringView function, QStringView mask)
{
    return function % u"(,'" % mask % u"')";
}
