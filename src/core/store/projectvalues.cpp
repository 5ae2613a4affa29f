#include "store/projectvalues.h"

#include "platform/text.h"
#include "store/records.h"

#include <algorithm>

QSize PaperPixels(int paperCode)
{
    static constexpr struct
    {
        int code, width, height;
    } papers[] = {{1, 816, 1056}, {5, 816, 1344}, {7, 696, 1008}, {8, 1122, 1587}, {9, 794, 1122}, {11, 560, 794}};
    for (const auto &paper : papers)
        if (paper.code == paperCode)
            return {paper.width, paper.height};
    return {};
}

QPoint ParseOffset(const QString &text)
{
    const qsizetype at = text.indexOf(u'@');
    if (at < 0)
        return {};
    const auto part = [](QStringView number) { return std::clamp(intOr(number, 0), -500, 500); };
    return {part(QStringView(text).first(at)), part(QStringView(text).sliced(at + 1))};
}

QString FormatOffset(QPoint offset)
{
    return QStringLiteral("%1@%2").arg(offset.x()).arg(offset.y());
}

TBinSource DecodeBinSource(int value)
{
    TBinSource bins;
    bins.Bin = value % 100;
    if (value / 100000 != 0) {
        const int both = (value - 100000) / 100;
        bins.AuxBin = both % 100;
        bins.Every = both / 100;
        bins.Interleave = true;
    }
    return bins;
}

int EncodeBinSource(const TBinSource &bins)
{
    return bins.Interleave ? bins.Bin + bins.AuxBin * 100 + bins.Every * 10000 + 100000 : bins.Bin;
}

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
        return ProjectRecord().pdfOptions;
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
