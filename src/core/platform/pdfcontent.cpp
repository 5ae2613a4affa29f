#include "pdfcontent.h"

#include "pdftext.h"

#include <cstring>

PdfFormat::PdfFormat(const PdfPage &sheet) : sheet(sheet)
{
    // In millionths of a point.
    const auto points = [](int tenths) { return scaleHalfEven(tenths, 72'000'000, 254); };
    const qint64 dotX = scaleHalfEven(72'000'000, 1, sheet.dpiX), dotY = scaleHalfEven(72'000'000, 1, sheet.dpiY);
    foot = int(scaleHalfEven(sheet.heightTenths, sheet.dpiY, 254)) - sheet.origin.y();
    const qint64 left = scaleHalfEven(sheet.origin.x(), 72'000'000, sheet.dpiX);
    const qint64 lowest = points(sheet.heightTenths) - scaleHalfEven(foot + sheet.origin.y(), 72'000'000, sheet.dpiY);
    PdfText box, matrix;
    box << "[0 0 ";
    for (const int tenths : {sheet.widthTenths, sheet.heightTenths})
        box.decimal(scaleHalfEven(points(tenths), 1, 1000), 3);
    box << ']';
    matrix.decimal(dotX, 6) << "0 0 ";
    matrix.decimal(dotY, 6);
    for (const qint64 offset : {left, lowest})
        matrix.decimal(scaleHalfEven(offset, 1, 1000), 3);
    matrix << "cm\n";
    mediaBox = box.bytes;
    toPoints = matrix.bytes;
}

std::shared_ptr<PdfRun> PdfKnown::run(int id, const PdfFormat &format) const
{
    const std::scoped_lock lock(mutex);
    const auto known = runs.find({id, &format});
    return known == runs.end() ? nullptr : known->second;
}

std::shared_ptr<PdfRun> PdfKnown::add(std::shared_ptr<PdfRun> run)
{
    const std::scoped_lock lock(mutex);
    return runs.try_emplace({run->id, run->format}, run).first->second;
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
