#include "platform/picture.h"

#include <QBuffer>
#include <QImageReader>
#include <QTemporaryDir>
#include <QTest>

namespace {

QImage sample()
{
    QImage image(13, 7, QImage::Format_RGB32);
    for (int y = 0; y < 7; ++y)
        for (int x = 0; x < 13; ++x)
            image.setPixel(x, y, qRgb(x * 18, y * 30, (x * y) % 3 * 100));
    return image;
}

QImage stripes()
{
    QImage image(13, 7, QImage::Format_Mono);
    image.fill(1);
    for (int x = 0; x < 13; ++x)
        image.setPixel(x, x % 7, 0);
    return image;
}

// A white BMP of 4 x 2 dots: a run for each line, their ends, and the end of the picture.
QByteArray runs()
{
    return QByteArray::fromHex("424d00000000000000003e000000"
                               "28000000040000000200000001000800010000000000000000000000000000000200000000000000"
                               "00000000ffffff00"
                               "04010000"
                               "04010000"
                               "0001");
}

QByteArray saved(const QImage &image, const char *format)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format);
    return buffer.data();
}

} // namespace

class PictureTest : public QObject
{
    Q_OBJECT

private slots:
    void readsWhatWasWritten_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QImage>("expected");
        QTest::newRow("BMP") << *bmpBytes(sample(), 300) << sample();
        QTest::newRow("BMP of one bit") << *bmpBytes(stripes()) << stripes();
        QTest::newRow("PNG") << saved(sample(), "png") << sample();
        QTest::newRow("GIF") << *gifBytes(sample()) << sample();
        QTest::newRow("GIF of two colours") << *gifBytes(stripes()) << stripes().convertToFormat(QImage::Format_RGB32);

        const QImage photo = QImage::fromData(saved(sample(), "jpg"));
        QTest::newRow("JPEG without its end mark") << saved(sample(), "jpg").chopped(2) << photo;
        QTest::newRow("GIF without its end marks") << gifBytes(sample())->chopped(2) << sample();
        QTest::newRow("BMP without its last filling byte") << saved(sample(), "bmp").chopped(1) << sample();
        QImage lines(4, 2, QImage::Format_RGB32);
        lines.fill(Qt::white);
        QTest::newRow("BMP of runs without its end mark") << runs().chopped(4) << lines;

        QImage clear = sample().convertToFormat(QImage::Format_ARGB32);
        clear.setPixel(3, 3, qRgba(200, 0, 0, 0));
        QImage whitened = sample();
        whitened.setPixel(3, 3, qRgb(255, 255, 255));
        QTest::newRow("transparent dots are white") << saved(clear, "png") << whitened;

        QImage swapped = stripes();
        swapped.setColorTable({0xFFFFFFFF, 0xFF000000});
        swapped.invertPixels();
        QTest::newRow("black may be either bit") << saved(swapped, "bmp") << stripes();
    }
    void readsWhatWasWritten()
    {
        QFETCH(QByteArray, bytes);
        QFETCH(QImage, expected);
        const auto picture = Picture::fromBytes(bytes);
        QVERIFY2(picture, picture ? "" : qPrintable(picture.error().text));
        QCOMPARE(picture->image().convertToFormat(QImage::Format_RGB32),
                 expected.convertToFormat(QImage::Format_RGB32));
        QCOMPARE(picture->size(), expected.size());
    }

    // A logo that lacks its end is still a logo; nothing else takes the place of what is missing.
    void damagedPictures_data()
    {
        QTest::addColumn<QByteArray>("whole");
        QImage photo(200, 160, QImage::Format_RGB32);
        for (int y = 0; y < photo.height(); ++y)
            for (int x = 0; x < photo.width(); ++x)
                photo.setPixel(x, y, qRgb(x, y, (x * y + x * x) % 200));
        for (const char *format : {"bmp", "jpg", "png"})
            QTest::newRow(format) << saved(photo, format);
        QTest::newRow("gif") << *gifBytes(photo);
        QTest::newRow("bmp with a palette") << saved(photo.convertToFormat(QImage::Format_Indexed8), "bmp");
        QTest::newRow("bmp in black and white") << saved(photo.convertToFormat(QImage::Format_Mono), "bmp");
    }

    void damagedPictures()
    {
        QFETCH(QByteArray, whole);
        const QImage right = Picture::fromBytes(whole)->image().convertToFormat(QImage::Format_RGB32);
        const bool isBmp = whole.startsWith("BM");
        for (const int percent : {99, 60}) {
            const Picture part = Picture::fromDamaged(whole.first(whole.size() * percent / 100));
            QVERIFY(part.isDamaged());
            QCOMPARE(part.size(), right.size());
            const QImage shown = part.image().convertToFormat(QImage::Format_RGB32);
            int same = 0, white = 0;
            for (int y = 0; y < right.height(); ++y)
                for (int x = 0; x < right.width(); ++x) {
                    const bool isWhite = shown.pixel(x, y) == 0xFFFFFFFF;
                    same += shown.pixel(x, y) == right.pixel(x, y);
                    white += isWhite && right.pixel(x, y) != 0xFFFFFFFF;
                }
            const int dots = right.width() * right.height();
            QVERIFY2(same + white >= dots * 99 / 100, qPrintable(QString("%1 + %2").arg(same).arg(white)));
            QVERIFY2(same > dots * (percent - 15) / 100, qPrintable(QString::number(same)));
            QCOMPARE(shown.pixel(3, isBmp ? 0 : 159), 0xFFFFFFFF);
        }
        QVERIFY(Picture::fromDamaged(whole.first(20)).isNull());
    }

    void refusesWhatItCannotRead_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::newRow("nothing") << QByteArray();
        QTest::newRow("a text") << QByteArray("no picture at all");
        QTest::newRow("half a PNG") << saved(sample(), "png").left(60);
        QTest::newRow("a BMP that promises too much") << saved(sample(), "bmp").left(30);
        QTest::newRow("a BMP that was cut off") << saved(sample(), "bmp").chopped(2);
        QTest::newRow("a BMP whose runs were cut off") << runs().chopped(6);
        QTest::newRow("a GIF that was cut off") << gifBytes(sample())->chopped(10);
        QTest::newRow("a JPEG that was cut off") << saved(sample(), "jpg").chopped(10);
        QByteArray claim = saved(sample(), "bmp");
        claim[19] = claim[23] = 0x40; // 16,000 dots each way
        QTest::newRow("a BMP that would take all memory") << claim;
        claim = saved(sample(), "jpg");
        claim.replace(claim.indexOf("\xFF\xC0") + 5, 4, "\x60\x60\x60\x60");
        QTest::newRow("a JPEG that would take all memory") << claim;
        QTest::newRow("a JPEG without a frame") << QByteArray("\xFF\xD8\xFF\xE0\x00\x04\x00\x00\xFF\xD9", 10);
        QTest::newRow("a JPEG that ends in a marker") << saved(sample(), "jpg").left(25);
        QByteArray empty = saved(sample(), "jpg");
        const qsizetype frame = empty.indexOf("\xFF\xC0");
        empty.replace(frame + 5, 4, QByteArray(4, 0));
        QTest::newRow("a JPEG without size") << empty;
    }
    void refusesWhatItCannotRead()
    {
        QFETCH(QByteArray, bytes);
        const auto picture = Picture::fromBytes(bytes);
        QVERIFY(!picture);
        QVERIFY(!picture.error().text.isEmpty());
    }

    // A project keeps what can be read again, and no more of it than needed.
    void storedInAProject()
    {
        QImage flag(64, 64, QImage::Format_RGB32);
        flag.fill(Qt::red);
        flag.setPixel(5, 5, qRgb(0, 0, 255));
        QImage many(64, 64, QImage::Format_RGB32);
        for (int i = 0; i < 64 * 64; ++i)
            many.setPixel(i % 64, i / 64, qRgb(i % 64 * 4, i / 64 * 4, 0));
        const int sizes[] = {13 * 7 * 4 + 54, 64 * 64 + 1100, 64 * 64 * 3 + 100};
        const int *size = sizes;
        for (const QImage &image : {stripes().convertToFormat(QImage::Format_RGB32), flag, many}) {
            const QByteArray bytes = *Picture(image).stored();
            QVERIFY(bytes.size() <= *size++);
            QCOMPARE(Picture::fromBytes(bytes)->image().convertToFormat(QImage::Format_RGB32), image);
        }
        const QByteArray photo = saved(sample(), "jpg");
        QCOMPARE(*Picture::fromBytes(photo)->stored(), photo);
    }

    void chosenByAPerson()
    {
        QTemporaryDir folder;
        const auto choose = [&](const char *name, const QByteArray &bytes) {
            QFile file(folder.filePath(name));
            return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() &&
                   Picture::chosen(file.fileName());
        };
        QVERIFY(choose("photo.JPEG", saved(sample(), "jpg")));
        QVERIFY(!choose("drawing.png", saved(sample(), "png")));
        QVERIFY(!choose("text.bmp", "BM and no more"));
        QCOMPARE(Picture::chosen(folder.filePath("none.bmp")).error().text, "Arquivo de imagem não aceito");
    }

    void jpegKeepsItsData()
    {
        const QByteArray bytes = saved(sample(), "jpg");
        const auto picture = Picture::fromBytes(bytes);
        QVERIFY(picture);
        QCOMPARE(picture->jpeg(), bytes);
        QCOMPARE(picture->image().size(), sample().size());
    }

    void gifReducesManyColours()
    {
        QImage image(64, 200, QImage::Format_RGB32);
        image.fill(Qt::white); // paper stays white
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x)
                image.setPixel(x, y, qRgb(x * 4, y * 4, 128));
        const auto picture = Picture::fromBytes(*gifBytes(image));
        QVERIFY(picture);
        for (const QPoint at : {QPoint(3, 3), QPoint(60, 5), QPoint(30, 55)}) {
            const QRgb is = picture->image().pixel(at), was = image.pixel(at);
            QVERIFY(std::abs(qRed(is) - qRed(was)) < 24 && std::abs(qGreen(is) - qGreen(was)) < 24);
        }
        QCOMPARE(picture->image().pixel(30, 100), image.pixel(30, 100));
    }

    void turnsExactly()
    {
        for (const QImage &image : {sample(), stripes()}) {
            const Picture picture(image);
            const QImage turned = picture.turned(90).image();
            QCOMPARE(turned.size(), image.size().transposed());
            for (int y = 0; y < image.height(); ++y)
                for (int x = 0; x < image.width(); ++x)
                    QCOMPARE(turned.pixel(image.height() - 1 - y, x), image.pixel(x, y));
            QCOMPARE(picture.turned(90).turned(-90).fingerprint(), picture.fingerprint());
        }
    }

    void turnedPhotosStaySmall()
    {
        QImage photo(400, 300, QImage::Format_RGB32);
        for (int y = 0; y < photo.height(); ++y)
            for (int x = 0; x < photo.width(); ++x)
                photo.setPixel(x, y, qRgb(x / 2, y / 2, (x + y) / 4));
        QBuffer buffer;
        QVERIFY(photo.save(&buffer, "jpeg"));
        const QByteArray stored = *(*Picture::fromBytes(buffer.data())).turned(90).turned(180).stored();
        QVERIFY(stored.size() < photo.sizeInBytes() / 10);
        const Picture back = *Picture::fromBytes(stored);
        QCOMPARE(back.size(), QSize(300, 400));
        QVERIFY(qRed(back.image().pixel(2, 2)) > 180); // what was at its upper right
    }

    void carriesItsResolution()
    {
        const QByteArray bytes = *bmpBytes(sample(), 600);
        QCOMPARE(QImage::fromData(bytes).dotsPerMeterX(), 23622);
    }
};

QTEST_GUILESS_MAIN(PictureTest)
#include "picture_test.moc"
