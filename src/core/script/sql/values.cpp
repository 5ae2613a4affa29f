#include "sql/values.h"

#include "formats/readings.h"
#include "platform/dates.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <cmath>

QString ColumnToVarName(const QString &columnName, int &FieldNameCounter)
{
    QString name;
    for (const QChar c : upper(columnName)) {
        const bool letter = c >= u'A' && c <= u'Z', further = (c >= u'0' && c <= u'9') || c == u'_' || c == u'$';
        if (letter || (further && !name.isEmpty()))
            name += c;
    }
    return name.isEmpty() ? "FIELD" + QString::number(FieldNameCounter++) : name.left(23);
}

QString FieldTypeName(QMetaType type)
{
    switch (type.id()) {
    case QMetaType::QString:
    case QMetaType::QByteArray:
        return QStringLiteral("String");
    case QMetaType::Char: // TINYINT
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
        return QStringLiteral("Integer");
    case QMetaType::UInt: // more than an integer of the scripts holds
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
    case QMetaType::Double:
        return QStringLiteral("Float");
    case QMetaType::QDate:
        return QStringLiteral("Date");
    case QMetaType::QTime:
        return QStringLiteral("Time");
    case QMetaType::QDateTime:
        return QStringLiteral("DateTime");
    default:
        return QStringLiteral("Filler");
    }
}

QVariant numberFromText(const QString &text, bool approximate)
{
    QString digits = text;
    if (digits.count(u',') == 1 && !digits.contains(u'.'))
        digits.replace(u',', u'.');
    bool isNumber = false;
    const double number = digits.toDouble(&isNumber);
    if (!isNumber)
        return text;
    const bool isPlain = !approximate && !digits.contains(u'e', Qt::CaseInsensitive);
    if (isPlain && digits.contains(u'.')) {
        while (digits.endsWith(u'0'))
            digits.chop(1);
        if (digits.endsWith(u'.'))
            digits.chop(1);
    }
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    return isPlain && std::count_if(digits.begin(), digits.end(), isDigit) > 15 ? QVariant(digits) : QVariant(number);
}

static constexpr struct
{
    const char16_t *name;
    SqlType type;
} types[] = {{u"STRING", SqlType::String},    {u"FILLER", SqlType::String}, {u"INTEGER", SqlType::Integer},
             {u"FLOAT", SqlType::Float},      {u"DATE", SqlType::Date},     {u"TIME", SqlType::Time},
             {u"DATETIME", SqlType::DateTime}};

SqlType sqlTypeNamed(QStringView name)
{
    for (const auto &entry : types) {
        if (sameText(name, entry.name))
            return entry.type;
    }
    return SqlType::None;
}

ScriptValue emptySqlValue(SqlType type)
{
    if (type == SqlType::String)
        return QByteArray();
    return type == SqlType::Integer ? ScriptValue(0) : ScriptValue(0.0);
}

namespace {

// As the clock shows it there, with or without a time zone behind it: "13:05:09.5-03:00".
QTime timeOfText(const QString &text)
{
    const auto isZone = [](QChar c) { return c != u':' && c != u'.' && (c < u'0' || c > u'9'); };
    const QString time = text.left(std::find_if(text.begin(), text.end(), isZone) - text.begin());
    return QTime::fromString(time.left(12), Qt::ISODateWithMs);
}

// Some databases give dates as text.
double serialOfText(const QString &text)
{
    const QString plain = text.trimmed();
    const qsizetype split = plain.indexOf(u' ') >= 0 ? plain.indexOf(u' ') : plain.indexOf(u'T');
    const QString day = split < 0 ? plain : plain.left(split), time = split < 0 ? QString() : plain.mid(split + 1);
    if (day.contains(u':'))
        return serialOf(timeOfText(day));
    QDate date = QDate::fromString(day, Qt::ISODate);
    for (const char *format : {"dd/MM/yyyy", "yyyyMMdd"}) {
        if (!date.isValid())
            date = QDate::fromString(day, QLatin1String(format));
    }
    return serialOf(date) + serialOf(timeOfText(time));
}

// "R$ 1.234,56", "-$5.00" or "1 234 ¥", as a database writes money for the country that it is set to; 0 for other
// texts.
double moneyOfText(const QString &text)
{
    const auto isDigit = [&text](qsizetype at) {
        return at >= 0 && at < text.size() && text[at] >= u'0' && text[at] <= u'9';
    };
    if (std::ranges::none_of(text, [](QChar c) { return c.category() == QChar::Symbol_Currency; }))
        return 0;
    QString digits;
    QChar separator;
    bool isOther = false; // from those before it
    qsizetype before = 0; // digits before the last separator
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (isDigit(i)) {
            digits += text[i];
        } else if ((text[i] == u'.' || text[i] == u',') && isDigit(i - 1) && isDigit(i + 1)) {
            isOther = !separator.isNull() && separator != text[i];
            separator = text[i];
            before = digits.size();
        }
    }
    const qsizetype behind = separator.isNull() ? 0 : digits.size() - before;
    const bool isThousand = behind == 3 && !isOther && !digits.startsWith(u'0');
    const double amount = digits.toDouble() / std::pow(10.0, isThousand ? 0 : double(behind));
    return text.contains(u'-') || text.contains(u'(') ? -amount : amount;
}

double numberOf(const QVariant &value, bool moment)
{
    switch (value.metaType().id()) {
    case QMetaType::QDate:
        return serialOf(value.toDate());
    case QMetaType::QTime:
        return serialOf(value.toTime());
    case QMetaType::QDateTime:
        return serialOf(value.toDateTime());
    case QMetaType::QString: {
        const QString text = value.toString();
        const bool decimalComma = text.lastIndexOf(u',') > text.lastIndexOf(u'.');
        double number = 0;
        if (parseNumber(text, number, decimalComma ? NumberFormat::brazilian() : NumberFormat()) &&
            !(moment && text.size() == 8))
            return number;
        return moment ? serialOfText(text) : moneyOfText(text);
    }
    default:
        return value.toDouble();
    }
}

QByteArray textOf(const QVariant &value, bool *isCut)
{
    switch (value.metaType().id()) {
    case QMetaType::QByteArray:
        return value.toByteArray();
    case QMetaType::Float:
    case QMetaType::Double:
        return FloatToStrPoint(value.toDouble()).toLatin1();
    case QMetaType::QDate:
        return value.toDate().toString(QStringLiteral("dd/MM/yyyy")).toLatin1();
    case QMetaType::QTime:
        return value.toTime().toString(QStringLiteral("HH:mm:ss")).toLatin1();
    case QMetaType::QDateTime:
        return value.toDateTime().toString(QStringLiteral("dd/MM/yyyy HH:mm:ss")).toLatin1();
    default:
        return toAnsi(value.toString(), isCut);
    }
}

} // namespace

ScriptValue sqlValue(const QVariant &value, SqlType type, bool *isCut)
{
    if (value.isNull())
        return emptySqlValue(type);
    if (type == SqlType::String)
        return textOf(value, isCut);
    const double number = numberOf(value, type != SqlType::Integer && type != SqlType::Float);
    if (type != SqlType::Integer)
        return number;
    if (std::fabs(number) < 2147483647.5)
        return int(roundHalfEven(number));
    return std::isfinite(number) ? ScriptValue(std::nearbyint(number)) : ScriptValue(0);
}

static Reading readingOfNumber(const QVariant &value, bool isWhole, double number)
{
    constexpr double MostExact = 9007199254740992;
    if (value.metaType().id() != QMetaType::QString) // the table may have got decimals behind the script's back
        return std::fabs(number) < MostExact && value.toDouble() == number ? Reading::AsWritten : Reading::OtherValue;
    const QByteArray text = toAnsi(value.toString());
    if (!isWhole && value.toString().contains(u'e', Qt::CaseInsensitive) && text.toDouble() == number &&
        number != 0) // "1.5E3"
        return Reading::AsWritten;
    if (readingOfCode(text, number, isWhole ? "," : ".") == Reading::AsWritten)
        return Reading::AsWritten;
    if (isWhole && number != 0) { // "26.996" became 27, or "12.000" 12
        auto amount = WrittenAmount::read(value.toString(), u',');
        if (!amount)
            amount = WrittenAmount::read(value.toString(), u'.');
        if (!amount || std::fabs(amount->value()) != std::fabs(number))
            return Reading::OtherCode;
    }
    return std::min(readingOfAmount(text, number, "."), readingOfAmount(text, number, ",")); // databases write both
}

static Reading readingOfDays(const QVariant &value, bool isDay, double number)
{
    constexpr double DaysOfCalendar = 2958466;
    const QString text = value.metaType().id() == QMetaType::QString ? value.toString() : QString();
    double days = 0;
    if (text.isEmpty() || (text.size() != 8 && parseNumber(text, days))) {
        // "0935" and "050127" are no days of a calendar.
        const bool isCount = text.isEmpty() || text.contains(u'.') || text.size() == 5;
        return (number == 0 && !saysNothing(text)) || number >= (isCount ? DaysOfCalendar : 1) ? Reading::OtherValue
                                                                                               : Reading::AsWritten;
    }
    return readingOfMoment(toAnsi(text), isDay ? std::floor(number) : number,
                           isDay ? "DD/MM/AAAA" : "DD/MM/AAAA HH:MM:SS");
}

Reading readingOfColumn(const QVariant &value, SqlType type, double number)
{
    const int kind = value.metaType().id();
    const bool isMoment = kind == QMetaType::QDate || kind == QMetaType::QTime || kind == QMetaType::QDateTime,
               hasDay = type == SqlType::Date || type == SqlType::DateTime;
    Reading reading = Reading::AsWritten;
    if (!value.isNull() && !isMoment)
        reading = hasDay || type == SqlType::Time ? readingOfDays(value, type == SqlType::Date, number)
                                                  : readingOfNumber(value, type == SqlType::Integer, number);
    if (reading <= Reading::NoDay)
        return hasDay && number < 1 ? Reading::NoDay : Reading::AsWritten;
    return reading == Reading::OtherValue && type == SqlType::Integer ? Reading::OtherCode : reading;
}
