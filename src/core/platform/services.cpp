#include "platform/services.h"

#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QStringList>

#include <cmath>

QString StripStyleTags(const QString &text)
{
    if (!text.contains(QLatin1String("{/")))
        return text;
    QString plain = text;
    for (const QLatin1String tag :
         {QLatin1String("{/B}"), QLatin1String("{/I}"), QLatin1String("{/U}"), QLatin1String("{/S}")})
        plain.remove(tag, Qt::CaseInsensitive);
    return plain;
}

QString CutTextUnlessTagged(const QString &text, int maxLength)
{
    return text.size() <= maxLength || text.contains(QLatin1String("{/")) ? text : text.left(maxLength);
}

QString ExpandTabs(const QString &text)
{
    if (!text.contains(u'\t'))
        return text;
    QString expanded;
    int column = 0;
    for (const QChar c : text) {
        if (c == u'\t') {
            expanded += QString(8 - column, u' ');
            column = 0;
        } else {
            expanded += c;
            column = (column + 1) % 8;
        }
    }
    return expanded;
}

int ColorGroupOf(int color)
{
    static const QList<QList<int>> palettes = {
        {0, 128, 32768, 32896, 8388608, 8388736, 8421376, 12632256, 8421504, 255, 65280, 65535, 16711680, 16711935,
         16776960, 16777215},
        {5592405, 6118749, 6710886, 7237230, 7829367, 8355711, 8947848, 9474192, 12303291, 12829635, 13421772, 13948116,
         14540253, 15066597, 15395562, 15921906},
        {7667712, 9764864, 11141120, 13107200, 14745600, 16711937, 16718876, 16745090, 16750487, 16755884, 16761024,
         16766164, 16773874},
        {142, 164, 189, 217, 242, 1118719, 2631935, 9934847, 11053311, 12434943, 13553407, 14803455, 16119295},
        {26624, 33280, 38656, 45824, 51200, 57601, 64768, 6750054, 8847238, 10813348, 12451773, 14155735, 15532012}};
    for (int group = 0; group < palettes.size(); ++group)
        if (palettes[group].contains(color))
            return group;
    return 0;
}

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

QString FloatToStrPoint(double value)
{
    return generalNumber(value);
}

namespace {

// Stored for the defaults by every program of the family, although the general rule writes them otherwise.
const QString DefaultPdfText = QStringLiteral("2@S@G@V@0@V@@@J");

} // namespace

tpdfconv ParsePdfOptions(const QString &text)
{
    tpdfconv options;
    const QStringList items = text.split(u'@');
    if (items.size() < 2 || items[0] != QLatin1String("1"))
        return options;
    const auto flag = [&](int item, bool &value) {
        if (item < items.size() - 1) // an item that no "@" ends is not read
            value = items[item] == QLatin1String("S");
    };
    flag(1, options.Encrypt);
    flag(2, options.AllowPrint);
    flag(3, options.AllowSelect);
    if (items.size() > 5)
        options.Compression = qMax(0, intOr(items[4], 0));
    flag(5, options.EmbedFonts);
    if (items.size() > 7)
        options.OwnerPassword = items[6].left(6).trimmed();
    if (items.size() > 8)
        options.UserPassword = items[7].left(6).trimmed();
    return options;
}

QString FormatPdfOptions(const tpdfconv &options)
{
    if (options == tpdfconv())
        return DefaultPdfText;
    const auto flag = [](bool value) { return value ? QStringLiteral("S") : QStringLiteral("N"); };
    return QStringList{QStringLiteral("1"),
                       flag(options.Encrypt),
                       flag(options.AllowPrint),
                       flag(options.AllowSelect),
                       QString::number(options.Compression),
                       flag(options.EmbedFonts),
                       options.OwnerPassword,
                       options.UserPassword,
                       QStringLiteral("S")}
        .join(u'@');
}
