#include "pdf/pdfcontent.h"

#include "pdf/pdftext.h"

#include <cstring>

PdfFormat::PdfFormat(const PdfPage &sheet) : sheet(sheet)
{
    // In millionths of a point.
    const qint64 dotX = scaleHalfEven(72'000'000, 1, sheet.dpiX), dotY = scaleHalfEven(72'000'000, 1, sheet.dpiY);
    const int height = int(scaleHalfEven(sheet.heightTenths, sheet.dpiY, 254));
    foot = height - sheet.origin.y();
    // Printers count their dots from the corner where PDF begins, the lower left one of the sheet. Whole dots from
    // there keep all bars of a barcode as wide as they should be.
    const qint64 left = scaleHalfEven(sheet.origin.x(), 72'000'000, sheet.dpiX),
                 right = scaleHalfEven(height, 72'000'000, sheet.dpiY);
    const auto matrix = [](std::initializer_list<qint64> parts, std::initializer_list<qint64> offsets) {
        PdfText text;
        for (const qint64 part : parts)
            text.decimal(part, 6);
        for (const qint64 offset : offsets)
            text.decimal(scaleHalfEven(offset, 1, 1000), 3);
        return text.bytes + "cm\n";
    };
    toPoints = sheet.turned ? matrix({0, dotX, -dotY, 0}, {right, left}) : matrix({dotX, 0, 0, dotY}, {left, 0});
    PdfText box;
    box << "[0 0 ";
    const auto [first, second] = sheet.turned ? std::pair(sheet.heightTenths, sheet.widthTenths)
                                              : std::pair(sheet.widthTenths, sheet.heightTenths);
    for (const int tenths : {first, second})
        box.decimal(scaleHalfEven(tenths, 72'000, 254), 3);
    box << ']';
    mediaBox = box.bytes;
}

std::shared_ptr<PdfRun> PdfKnown::run(int objects, const PdfFormat &format) const
{
    const std::scoped_lock lock(mutex);
    const auto known = runs.find({objects, &format});
    return known == runs.end() ? nullptr : known->second;
}

std::shared_ptr<PdfRun> PdfKnown::add(std::shared_ptr<PdfRun> run)
{
    const std::scoped_lock lock(mutex);
    return runs.try_emplace({run->id.objects, run->format}, run).first->second;
}

PdfKnown::Met PdfKnown::picture(const Picture &picture, bool whiteIsClear)
{
    const QByteArray print = picture.fingerprint();
    PdfPicture::Key key{};
    std::memcpy(&key, print.constData(), std::min(sizeof key, size_t(print.size())));
    key.second ^= whiteIsClear;
    const std::scoped_lock lock(mutex);
    Entry &known = pictures[key];
    if (auto met = known.picture.lock())
        return {met, false};
    auto met = known.object ? std::make_shared<PdfPicture>(key, known.object)
                            : std::make_shared<PdfPicture>(key, picture, whiteIsClear);
    known.picture = met;
    return {met, known.object == 0};
}

void PdfKnown::written(const PdfPicture &picture)
{
    const std::scoped_lock lock(mutex);
    pictures[picture.key].object = picture.object;
}
