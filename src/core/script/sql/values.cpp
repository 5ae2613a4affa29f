#include "sql/values.h"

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
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return QStringLiteral("Integer");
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

// Some databases give dates as text.
double serialOfText(const QString &text)
{
    const QString plain = text.trimmed();
    const qsizetype split = plain.indexOf(u' ') >= 0 ? plain.indexOf(u' ') : plain.indexOf(u'T');
    const QString day = split < 0 ? plain : plain.left(split), time = split < 0 ? QString() : plain.mid(split + 1);
    if (day.contains(u':'))
        return serialOf(QTime::fromString(day, Qt::ISODateWithMs));
    QDate date = QDate::fromString(day, Qt::ISODate);
    for (const char *format : {"dd/MM/yyyy", "yyyyMMdd"}) {
        if (!date.isValid())
            date = QDate::fromString(day, QLatin1String(format));
    }
    return serialOf(date) + serialOf(QTime::fromString(time.left(12), Qt::ISODateWithMs));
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
        return moment ? serialOfText(text) : 0;
    }
    default:
        return value.toDouble();
    }
}

QByteArray textOf(const QVariant &value)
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
        return toAnsi(value.toString());
    }
}

} // namespace

ScriptValue sqlValue(const QVariant &value, SqlType type)
{
    if (value.isNull())
        return emptySqlValue(type);
    if (type == SqlType::String)
        return textOf(value);
    const double number = numberOf(value, type != SqlType::Integer && type != SqlType::Float);
    if (type != SqlType::Integer)
        return number;
    return std::fabs(number) < 2147483647.5 ? int(roundHalfEven(number)) : 0;
}
