#include "platform/checkdigits.h"

#include "platform/text.h"

QString CalcCrc16Hex(const QString &text)
{
    quint16 crc = 0xFFFF;
    for (const QChar c : text) {
        crc ^= quint16(ansiByte(c) << 8);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 0x8000 ? quint16(crc << 1) ^ 0x1021 : quint16(crc << 1);
    }
    return QStringLiteral("%1").arg(crc, 4, 16, QChar(u'0')).toUpper();
}

QString Mod10CheckDigit(const QString &digits)
{
    int sum = 0;
    for (const QChar c : digits) {
        if (c < u'0' || c > u'9')
            return {};
        sum += c.unicode() - u'0';
    }
    return QString::number((10 - sum % 10) % 10);
}
