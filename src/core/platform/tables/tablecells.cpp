#include "tables/tablestorage.h"

#include "platform/rounding.h"
#include "platform/text.h"

#include <QDate>
#include <QtEndian>

#include <array>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

constexpr qint64 DayZero = 1721425; // Julian day number before 1 January of year 1

bool allZero(const uchar *bytes, int count)
{
    return std::all_of(bytes, bytes + count, [](uchar byte) { return byte == 0; });
}

qint64 longAt(const uchar *bytes)
{
    const quint32 stored = qFromBigEndian<quint32>(bytes);
    return stored == 0 ? 0 : qint32(stored ^ 0x80000000u);
}

qint64 shortAt(const uchar *bytes)
{
    const quint16 stored = qFromBigEndian<quint16>(bytes);
    return stored == 0 ? 0 : qint16(stored ^ 0x8000u);
}

double doubleAt(const uchar *bytes)
{
    const quint64 stored = qFromBigEndian<quint64>(bytes);
    if (stored == 0)
        return 0;
    constexpr quint64 top = quint64(1) << 63;
    return std::bit_cast<double>(stored & top ? stored ^ top : ~stored);
}

void putDouble(double value, uchar *bytes)
{
    constexpr quint64 top = quint64(1) << 63;
    const quint64 bits = std::bit_cast<quint64>(value == 0 ? 0.0 : value); // -0.0 would sort below 0
    qToBigEndian<quint64>(bits & top ? ~bits : bits ^ top, bytes);
}

int textLength(const uchar *bytes, int width)
{
    const void *end = std::memchr(bytes, 0, size_t(width));
    return end ? int(static_cast<const uchar *>(end) - bytes) : width;
}

QString numberText(double value)
{
    return QString::number(value, 'g', 15);
}

bool readNumber(const QVariant &value, double &number)
{
    bool ok = true;
    if (value.typeId() == QMetaType::QString)
        number = QStringView(value.toString()).trimmed().toDouble(&ok);
    else
        number = value.toDouble(&ok);
    return ok && std::isfinite(number);
}

// A whole number between the limits; the lowest one of each type stands for null in the file.
bool readInteger(const QVariant &value, qint64 limit, Fit fit, qint64 &integer)
{
    double number = 0;
    if (!readNumber(value, number) || std::abs(number) > double(limit) + 0.5)
        return false;
    integer = roundHalfEven(number);
    return std::abs(integer) <= limit && (fit == Fit::Cut || double(integer) == number);
}

bool putText(const CellPlace &place, const QVariant &value, uchar *to, Fit fit)
{
    const QByteArray text = value.typeId() == QMetaType::QByteArray ? value.toByteArray() : toAnsi(value.toString());
    if (fit == Fit::Exact && text.size() > place.width)
        return false;
    // A zero ends the text in the file.
    const qsizetype length = std::min<qsizetype>(qstrnlen(text.constData(), size_t(text.size())), place.width);
    std::memcpy(to, text.constData(), size_t(length));
    return true;
}

bool putFixed(const CellPlace &place, const QVariant &value, uchar *to, Fit fit)
{
    qint64 integer = 0;
    double number = 0;
    switch (place.type) {
    case ColumnType::Text:
        return putText(place, value, to, fit);
    case ColumnType::Date: {
        const qint64 day = value.toDate().isValid() ? value.toDate().toJulianDay() - DayZero : 0;
        if (day <= 0 || day > 0x7FFFFFFF)
            return false;
        qToBigEndian<quint32>(quint32(day) ^ 0x80000000u, to);
        return true;
    }
    case ColumnType::Short:
        if (!readInteger(value, 0x7FFF, fit, integer))
            return false;
        qToBigEndian<quint16>(quint16(integer) ^ 0x8000u, to);
        return true;
    case ColumnType::Long:
        if (!readInteger(value, 0x7FFFFFFF, fit, integer))
            return false;
        qToBigEndian<quint32>(quint32(integer) ^ 0x80000000u, to);
        return true;
    case ColumnType::Number:
        if (!readNumber(value, number))
            return false;
        putDouble(number, to);
        return true;
    case ColumnType::Logical:
        *to = value.toBool() ? 0x81 : 0x80;
        return true;
    case ColumnType::Memo:
    case ColumnType::Graphic:
        break;
    }
    return false;
}

} // namespace

uchar upperByte(uchar byte)
{
    static const auto capitals = [] {
        std::array<uchar, 256> all{};
        for (int i = 0; i < 256; ++i)
            all[size_t(i)] = ansiByte(upper(ansiCharacter(uchar(i))));
        return all;
    }();
    return capitals[byte];
}

bool isNullAt(const CellPlace &place, RowView row)
{
    return place.isBlob() ? row.blobs[place.blob].isEmpty() : allZero(row.fixed + place.offset, place.width);
}

qint64 integerAt(const CellPlace &place, RowView row)
{
    const uchar *bytes = row.fixed + place.offset;
    switch (place.type) {
    case ColumnType::Long:
    case ColumnType::Date:
        return longAt(bytes);
    case ColumnType::Short:
        return shortAt(bytes);
    case ColumnType::Number:
        return roundHalfEven(doubleAt(bytes));
    case ColumnType::Logical:
        return *bytes == 0x81;
    case ColumnType::Text:
    case ColumnType::Memo:
        return intOr(textAt(place, row), 0);
    case ColumnType::Graphic:
        break;
    }
    return 0;
}

double numberAt(const CellPlace &place, RowView row)
{
    if (place.type == ColumnType::Number)
        return doubleAt(row.fixed + place.offset);
    if (place.type == ColumnType::Text || place.type == ColumnType::Memo)
        return textAt(place, row).trimmed().toDouble();
    return double(integerAt(place, row));
}

QString textAt(const CellPlace &place, RowView row)
{
    if (place.type == ColumnType::Memo)
        return fromAnsi(row.blobs[place.blob]);
    const uchar *bytes = row.fixed + place.offset;
    if (place.type == ColumnType::Text)
        return fromAnsi(QByteArrayView(bytes, textLength(bytes, place.width)));
    if (place.isBlob() || isNullAt(place, row))
        return {};
    if (place.type == ColumnType::Number)
        return numberText(doubleAt(bytes));
    return valueAt(place, row).toString();
}

QVariant valueAt(const CellPlace &place, RowView row)
{
    if (isNullAt(place, row))
        return {};
    const uchar *bytes = row.fixed + place.offset;
    switch (place.type) {
    case ColumnType::Text:
    case ColumnType::Memo:
        return textAt(place, row);
    case ColumnType::Date:
        return QDate::fromJulianDay(longAt(bytes) + DayZero);
    case ColumnType::Short:
    case ColumnType::Long:
        return int(integerAt(place, row));
    case ColumnType::Number:
        return doubleAt(bytes);
    case ColumnType::Logical:
        return *bytes == 0x81;
    case ColumnType::Graphic:
        return row.blobs[place.blob];
    }
    return {};
}

bool putValue(const CellPlace &place, const QVariant &value, RowContent &row, Fit fit)
{
    if (place.isBlob()) {
        QByteArray &blob = row.blobs[size_t(place.blob)];
        blob = value.typeId() == QMetaType::QByteArray ? value.toByteArray() : toAnsi(value.toString());
        return true;
    }
    uchar *to = row.bytes() + place.offset;
    std::memset(to, 0, size_t(place.width));
    if (!value.isValid() || value.isNull())
        return true;
    // An empty edit field leaves a number empty.
    if (value.typeId() == QMetaType::QString && value.toString().isEmpty())
        return true;
    return putFixed(place, value, to, fit);
}

bool sameCell(const CellPlace &place, RowView a, RowView b, bool ignoreCase)
{
    const bool text = place.type == ColumnType::Text || place.type == ColumnType::Memo;
    const auto same = [&](uchar x, uchar y) { return x == y || (ignoreCase && text && upperByte(x) == upperByte(y)); };
    if (place.isBlob())
        return std::equal(a.blobs[place.blob].begin(), a.blobs[place.blob].end(), b.blobs[place.blob].begin(),
                          b.blobs[place.blob].end(), [&](char x, char y) { return same(uchar(x), uchar(y)); });
    return std::equal(a.fixed + place.offset, a.fixed + place.offset + place.width, b.fixed + place.offset, same);
}
