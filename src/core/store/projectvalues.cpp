#include "store/projectvalues.h"

#include "platform/text.h"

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
