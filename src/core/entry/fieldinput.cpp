#include "entry/fieldinput.h"

#include "formats/barcodehints.h"
#include "formats/chartrows.h"
#include "formats/copiedtext.h"
#include "formats/fieldvalues.h"
#include "formats/readings.h"
#include "platform/numberformat.h"
#include "platform/text.h"
#include "platform/typednumber.h"
#include "store/entrysettings.h"

#include <QUrl>

#include <algorithm>

namespace {

const QString LineEnd = QStringLiteral("\r\n");

bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

qsizetype digitsOf(QStringView text)
{
    return std::ranges::count_if(text, isDigit);
}

// Without signs between them, an odd number of digits can be read in two ways.
bool isOddRow(QStringView typed)
{
    return typed.size() % 2 != 0 && digitsOf(typed) == typed.size();
}

// The digits of a date or time as data files have them. A text that isn't plainly one stays, and is refused.
QString dateDigits(const QString &typed)
{
    const auto date = WrittenMoment::read(typed, u"DD/MM/AAAA");
    if (!date || !date->hasCentury || date->hasRemark || isOddRow(typed))
        return typed;
    const QString digits = QString::asprintf("%02d%02d%04d", date->day, date->month, date->year);
    return withDayFirst(digits) == digits ? digits : typed; // in 20/10/0205 a key slipped
}

QString timeDigits(const QString &typed)
{
    const auto time = WrittenMoment::read(typed, u"HH:MM:SS");
    if (!time || time->hasRemark || isOddRow(typed))
        return typed;
    return QString::asprintf("%02d%02d%02d", time->hour, time->minute, time->second);
}

QString shownDate(QStringView digits)
{
    return QStringLiteral("%1/%2/%3").arg(digits.first(2), digits.sliced(2, 2), digits.sliced(4, 4));
}

QString shownTime(QStringView digits)
{
    return QStringLiteral("%1:%2:%3").arg(digits.first(2), digits.sliced(2, 2), digits.sliced(4, 2));
}

Error tooLong(const FieldRecord &field)
{
    return {QStringLiteral("O campo %1 aceita no máximo %2 caracteres").arg(fieldLabel(field)).arg(field.size)};
}

// A line that is too wide goes on in the next one.
QStringList brokenLines(const QString &typed, int width)
{
    QStringList lines;
    for (QString line : linesOf(typed)) {
        while (width > 0 && line.size() > width) {
            const qsizetype blank = line.first(width + 1).replace(u'\t', u' ').lastIndexOf(u' ');
            lines += line.first(blank > 0 ? blank : width);
            line = line.sliced(blank > 0 ? blank + 1 : width);
        }
        lines += line;
    }
    while (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

Result<QString> storedNumber(const FieldRecord &field, const QString &typed)
{
    auto number = numberForField(field, typed);
    if (!number)
        return number;
    const double value = number->toDouble();
    if ((field.rangeMin && value < *field.rangeMin) || (field.rangeMax && value > *field.rangeMax)) {
        const auto limit = [&field](const std::optional<double> &bound) {
            return fixedNumber(*bound, field.decimals, NumberFormat::brazilian(), true);
        };
        const QString least = field.rangeMin ? QStringLiteral(" a partir de ") + limit(field.rangeMin) : QString();
        const QString most = field.rangeMax ? QStringLiteral(" até ") + limit(field.rangeMax) : QString();
        return Error{QStringLiteral("O campo %1 aceita valores").arg(fieldLabel(field)) + least + most};
    }
    return number;
}

// What is wrong with a value, as the operator sees it. The usual text is that of the logs.
Error refused(const FieldLayout &field, const QString &text, const QString &usual)
{
    const auto error = [&field](const QString &reason) {
        return Error{fieldLabel(field.record) + QLatin1String(": ") + reason};
    };
    const auto noDay = [](QStringView date) { return QStringLiteral("o dia %1 não existe").arg(shownDate(date)); };
    const auto noTime = [](QStringView time) { return QStringLiteral("a hora %1 não existe").arg(shownTime(time)); };
    const qsizetype digits = digitsOf(text) == text.size() ? text.size() : 0;
    switch (field.type) {
    case FieldType::Date:
        return error(digits == 8 ? noDay(text)
                                 : QStringLiteral("a data tem dia, mês e ano de quatro algarismos, como 31/12/2024"));
    case FieldType::Time:
        return error(digits == 6 ? noTime(text) : QStringLiteral("a hora se escreve como 23:59:00"));
    case FieldType::DateTime:
        return error(digits != 14    ? QStringLiteral("data e hora se escrevem como 31/12/2024 23:59:00")
                     : !isDate(text) ? noDay(text)
                                     : noTime(QStringView(text).sliced(8)));
    case FieldType::BarCode:
        if (const QString why = unscannable(text, field.record.barcodeType); !why.isEmpty())
            return error(why);
        return error(QStringLiteral("O código aceita: ") + barcodeHint(field.record.barcodeType));
    default:
        return {usual};
    }
}

} // namespace

QString inputHint(const FieldLayout &field)
{
    const FieldRecord &record = field.record;
    const QString hint = fillingHint(record.type);
    switch (field.type) {
    case FieldType::String:
        return allowedValues(record).isEmpty() ? QStringLiteral("%1 (até %2)").arg(hint).arg(record.size)
                                               : QStringLiteral("Um dos valores da lista");
    case FieldType::Numeric:
        return QStringLiteral("%1 (até %2)").arg(hint).arg(record.size);
    case FieldType::Float:
        return QString(qMax(1, wholeDigits(record)), u'9') +
               (record.decimals > 0 ? u',' + QString(record.decimals, u'9') : QString());
    case FieldType::Memo:
        return QStringLiteral("Até %1 linhas de %2 caracteres").arg(field.lines).arg(record.size);
    case FieldType::Graphic:
        return QStringLiteral("Até %1 linhas de valores").arg(field.lines);
    case FieldType::BarCode:
        return barcodeHint(record.barcodeType);
    case FieldType::Image:
        return QStringLiteral("Uma das imagens da lista");
    case FieldType::FileImage:
        return QStringLiteral("Nome do arquivo da imagem");
    default:
        return hint;
    }
}

QString typedText(const FieldLayout &field, const QString &value)
{
    switch (field.type) {
    case FieldType::Float:
        return value.contains(u',') ? value : QString(value).replace(u'.', u',');
    case FieldType::Date: {
        const QString date = withDayFirst(value);
        return date.size() == 8 && isDate(date) ? shownDate(date) : value;
    }
    case FieldType::Time:
        return value.size() == 6 && isTime(value) ? shownTime(value) : value;
    case FieldType::DateTime: {
        const QString both = withDayFirst(value);
        const QStringView time = QStringView(both).mid(8);
        return both.size() == 14 && isDate(both) && isTime(time) ? shownDate(both) + u' ' + shownTime(time) : value;
    }
    default:
        return QString(value).replace(QChar::SoftHyphen, u'-'); // as it is printed: a box wouldn't show it
    }
}

bool mayBeTyped(const FieldLayout &field, QStringView typed)
{
    const auto consistsOf = [typed](QStringView others) {
        return std::ranges::all_of(typed, [&](QChar c) { return (c >= u'0' && c <= u'9') || others.contains(c); });
    };
    const int size = field.record.size;
    switch (field.type) {
    case FieldType::Numeric: // what doesn't fit is refused at the end: without it, this would be another number
        return consistsOf(QStringLiteral("-,.") + addedByMask(field.record));
    case FieldType::Float:
        return consistsOf(u"-,.");
    case FieldType::Date:
        return consistsOf(u"/") && typed.size() <= 10;
    case FieldType::Time:
        return consistsOf(u":") && typed.size() <= 8;
    case FieldType::DateTime:
        return consistsOf(u"/: ") && typed.size() <= 19;
    case FieldType::GroupBox:
        return consistsOf(u",") && typed.size() <= size;
    case FieldType::Memo:
    case FieldType::Graphic:
        return true;
    default:
        return field.wholeLine || typed.size() <= size || typed.contains(u"{/");
    }
}

QString withoutFormat(const FieldLayout &field, const QString &pasted)
{
    QString text = plainText(pasted).trimmed();
    switch (field.type) {
    case FieldType::Numeric:
    case FieldType::Float: {
        const bool isWhole = field.type == FieldType::Numeric;
        const QString added = addedByMask(field.record);
        text.removeIf([&](QChar c) {
            return c == u' ' || c == QChar::Nbsp ? isWhole : added.contains(c) && !QStringView(u",.-").contains(c);
        });
        return isWhole ? text : plainAmount(text);
    }
    case FieldType::Date:
    case FieldType::DateTime:
        return text.replace(u'-', u'/').replace(u'.', u'/');
    default:
        return text;
    }
}

Result<QString> storedValue(const FieldLayout &field, const QString &typed)
{
    const FieldRecord &record = field.record;
    if (typed.trimmed().isEmpty())
        return QString();
    if (field.type == FieldType::Memo || field.type == FieldType::Graphic) {
        const QStringList lines =
            field.type == FieldType::Memo ? brokenLines(typed, record.size) : linesOf(typed.trimmed());
        if (lines.size() > field.lines)
            return Error{
                QStringLiteral("O campo %1 aceita no máximo %2 linhas").arg(fieldLabel(record)).arg(field.lines)};
        if (field.type == FieldType::Graphic)
            return NormaliseGraphRows(typed, record.value, record.size, field.lines, false, QDate::currentDate())
                .trimmed();
        return lines.join(LineEnd);
    }

    QString text = inTypedCase(record, typed);
    QStringList images;
    switch (field.type) {
    case FieldType::Date:
        text = dateDigits(text.trimmed());
        break;
    case FieldType::Time:
        text = timeDigits(text.trimmed());
        break;
    case FieldType::DateTime: {
        text = text.trimmed();
        const qsizetype blank = text.indexOf(u' ');
        text = blank > 0 ? dateDigits(text.first(blank)) + timeDigits(text.sliced(blank + 1).trimmed())
                         : withDayFirst(text);
        break;
    }
    case FieldType::CheckBox:
        text = upper(text.trimmed());
        break;
    case FieldType::FileImage: // copied in a file manager it is an address
        if (const QUrl address(text.trimmed()); address.isLocalFile())
            text = address.toLocalFile();
        break;
    case FieldType::Image:
        text = upper(text.trimmed());
        if (field.images)
            for (const ImageItemRecord &item : field.images->items)
                images += item.description;
        break;
    case FieldType::Numeric:
    case FieldType::Float:
        return storedNumber(record, text);
    default:
        break;
    }
    if (const QString wrong = ValidateFieldValue(field.type, record.barcodeType, text, images); !wrong.isEmpty())
        return refused(field, text, wrong);
    if (!field.wholeLine && text.size() > record.size && !text.contains(QLatin1String("{/")))
        return tooLong(record);
    const QStringList allowed = allowedValues(record);
    if (allowed.isEmpty())
        return text;
    const auto found =
        std::ranges::find_if(allowed, [&](const QString &item) { return sameText(item, text.trimmed()); });
    if (found == allowed.end())
        return Error{QStringLiteral("O campo %1 aceita somente os valores da sua lista").arg(fieldLabel(record))};
    return *found;
}

QString withOption(const FieldLayout &field, const QString &value, int option)
{
    QList<int> options;
    for (const QString &part : value.split(u','))
        if (const int each = intOr(part, -1); each >= 0 && !options.contains(each))
            options += each;
    if (!options.removeOne(option)) {
        if (field.record.singleChoice != 0)
            options.clear();
        options += option;
    }
    std::ranges::sort(options);
    QStringList texts;
    for (const int each : options)
        texts += QString::number(each);
    return texts.join(u',');
}
