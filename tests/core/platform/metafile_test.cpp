#include "platform/picture.h"

#include <QBuffer>
#include <QPainter>
#include <QRandomGenerator>
#include <QTest>

#include <initializer_list>

namespace {

// Writes metafiles record by record, as drawing programs do.
class MetafileWriter
{
public:
    MetafileWriter &record(int function, std::initializer_list<int> values, const QByteArray &rest = {})
    {
        QByteArray body = words(values) + rest;
        if (body.size() % 2)
            body += '\0';
        records += number(3 + int(body.size()) / 2) + words({function}) + body;
        return *this;
    }

    MetafileWriter &pen(int style, int width, int color)
    {
        return record(0x02FA, {style, width, 0, color & 0xFFFF, color >> 16});
    }
    MetafileWriter &brush(int style, int color, int hatch = 0)
    {
        return record(0x02FC, {style, color & 0xFFFF, color >> 16, hatch});
    }
    MetafileWriter &select(int index) { return record(0x012D, {index}); }
    MetafileWriter &rectangle(int left, int top, int right, int bottom)
    {
        return record(0x041B, {bottom, right, top, left});
    }
    MetafileWriter &text(int x, int y, const QByteArray &text)
    {
        return record(0x0521, {int(text.size())}, text + QByteArray(text.size() % 2, '\0') + words({y, x}));
    }

    // With a head that places it: units, and how many there are to the inch.
    QByteArray file(int width, int height, int perInch) const
    {
        QByteArray head = QByteArray("\xD7\xCD\xC6\x9A\0\0", 6) + words({0, 0, width, height, perInch, 0, 0});
        quint16 sum = 0;
        for (qsizetype i = 0; i < head.size(); i += 2)
            sum ^= quint16(uchar(head[i]) | uchar(head[i + 1]) << 8);
        return head + words({sum}) + plainFile();
    }
    QByteArray plainFile() const
    {
        const QByteArray all = records + number(3) + words({0});
        return words({1, 9, 0x300}) + number(9 + int(all.size()) / 2) + words({8}) + number(1000) + words({0}) + all;
    }

    static QByteArray words(std::initializer_list<int> values)
    {
        QByteArray bytes;
        for (const int value : values)
            (bytes += char(value & 255)) += char(value >> 8 & 255);
        return bytes;
    }
    static QByteArray number(int value) { return words({value, value >> 16}); }

private:
    QByteArray records;
};

constexpr int Red = 0x0000FF, Blue = 0xFF0000, Green = 0x00FF00;

QByteArray dib(const QImage &image)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "bmp");
    return buffer.data().sliced(14);
}

// One of everything that drawing programs write.
MetafileWriter sheet()
{
    MetafileWriter file;
    file.record(0x0103, {8}).record(0x020B, {0, 0}).record(0x020C, {600, 800});
    file.record(0x0102, {1}); // transparent ground
    file.pen(0, 4, 0)
        .brush(0, 0x80FFFF)
        .brush(2, Red, 3)
        .brush(2, Blue, 5)
        .pen(1, 0, Red)
        .pen(5, 0, 0)
        .brush(1, 0); // 0 to 6
    file.select(0).select(1).rectangle(20, 20, 180, 120);
    file.select(2).record(0x0418, {120, 360, 20, 200});                                             // ellipse
    file.select(3).record(0x061C, {30, 30, 120, 540, 20, 380});                                     // rounded rectangle
    file.select(1).record(0x081A, {20, 640, 70, 780, 120, 780, 20, 560 + 20});                      // pie
    file.select(6).record(0x0817, {150, 100, 250, 180, 250, 180, 150, 20});                         // arc
    file.select(4).record(0x0325, {4, 200, 150, 260, 250, 320, 150, 380, 250});                     // dashes
    file.select(0).select(3).record(0x0324, {5, 480, 140, 540, 260, 400, 180, 560, 180, 420, 260}); // star
    file.record(0x0106, {2}).record(0x0324, {5, 680, 140, 740, 260, 600, 180, 760, 180, 620, 260});
    // Text: height, width, angle, orientation, weight, styles and name.
    const auto font = [&file](int height, int angle, int weight, int styles, const char *name) {
        file.record(0x02FB, {height, 0, angle, 0, weight, styles, 0, 0, 0}, QByteArray(name) + '\0');
    };
    font(-40, 0, 700, 0, "Arial");                    // 7
    font(-28, 0, 400, 1 | 1 << 8, "Times New Roman"); // 8
    font(-24, 300, 400, 0, "Courier New");            // 9
    file.select(7).record(0x0209, {Blue & 0xFFFF, Blue >> 16}).text(20, 280, "A\xE7\xE3o, pre\xE7o \x80 5");
    file.record(0x0102, {2}).record(0x0201, {0xFF, 0xFFFF >> 8}).select(8).text(20, 340, "Com fundo");
    file.record(0x0102, {1}).select(9).record(0x012E, {24}).text(420, 400, "virado");
    file.record(0x012E, {0})
        .record(0x0A32, {300, 420, 3, 0}, QByteArray("abc\0", 4) + MetafileWriter::words({60, 60, 60}));
    // Clipped to a box, and back.
    file.record(0x001E, {}).record(0x0416, {560, 180, 420, 20}).select(1).record(0x0418, {600, 260, 400, 60});
    file.record(0x0127, {-1});
    // A picture, upright and with its mask.
    QImage image(16, 16, QImage::Format_RGB32);
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x)
            image.setPixel(x, y, qRgb(x * 16, y * 16, 128));
    file.record(0x0F43, {0x20, 0xCC, 0, 16, 16, 0, 0, 140, 140, 420, 280}, dib(image));
    file.record(0x0F43, {0xC6, 0x88, 0, 8, 8, 8, 0, 140, 140, 420, 440}, dib(image));
    file.record(0x061D, {0x42, 0x00, 40, 40, 420, 600}).record(0x061D, {0x09, 0x55, 40, 40, 440, 620});
    return file;
}

} // namespace

class MetafileTest : public QObject
{
    Q_OBJECT

private slots:
    void sizes_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QSize>("size");
        MetafileWriter file;
        file.rectangle(0, 0, 10, 10);
        QTest::newRow("an inch by half an inch") << file.file(1440, 720, 1440) << QSize(1152, 576);
        QTest::newRow("half a metre") << file.file(28000, 14000, 1440) << QSize(3600, 1800);
        QTest::newRow("a line") << file.file(28000, 1, 1440) << QSize(3600, 1);
        QTest::newRow("no size but a window") << file.record(0x020C, {100, 200}).plainFile() << QSize(1260, 630);
    }
    void sizes()
    {
        QFETCH(QByteArray, bytes);
        const auto picture = Picture::fromBytes(bytes);
        QVERIFY(picture);
        QTEST(picture->size(), "size");
    }

    // Where each part of the sheet lies, and the colour that it must have there.
    void everyKindOfDrawing()
    {
        const auto picture = Picture::fromBytes(sheet().file(800, 600, 800));
        QVERIFY(picture);
        const QImage &image = picture->image();
        const auto at = [&image](int x, int y) {
            return QColor(image.pixel(x * image.width() / 800, y * image.height() / 600)).name();
        };
        const auto covered = [&image](QRect box) { // the share of dots that aren't white, in percent
            int count = 0;
            for (int y = 0; y < box.height(); ++y)
                for (int x = 0; x < box.width(); ++x)
                    count += image.pixel((box.x() + x) * image.width() / 800, (box.y() + y) * image.height() / 600) !=
                             qRgb(255, 255, 255);
            return count * 100 / (box.width() * box.height());
        };
        const QString white = "#ffffff", black = "#000000", yellow = "#ffff80";
        QCOMPARE(at(20, 60), black);
        QCOMPARE(at(100, 60), yellow);
        QCOMPARE(at(205, 25), white);                                               // the corner of an ellipse
        QVERIFY(covered({250, 50, 60, 40}) > 5 && covered({250, 50, 60, 40}) < 40); // hatched
        QCOMPARE(at(700, 40), yellow);                                              // a piece of a pie
        QCOMPARE(at(700, 100), white);
        QCOMPARE(covered({472, 190, 16, 14}), 0);  // the middle of a star, by turns
        QVERIFY(covered({672, 190, 16, 14}) > 5);  // and filled
        QVERIFY(covered({20, 280, 300, 40}) > 10); // text
        QCOMPARE(at(25, 345), "#ff00ff");          // its ground
        QVERIFY(covered({420, 340, 70, 60}) > 3);  // turned upwards
        QCOMPARE(at(170, 500), yellow);            // clipped
        QCOMPARE(at(190, 500), white);
        QCOMPARE(at(281, 421), "#000080"); // a picture stands upright
        QCOMPARE(at(418, 421).left(3), "#f0");
        QCOMPARE(at(610, 430), black);
        QCOMPARE(at(630, 450), white); // inverted twice
    }

    void refused_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        const QByteArray whole = sheet().file(800, 600, 800);
        const auto row = [](const char *name, const QByteArray &bytes) { QTest::newRow(name) << bytes; };
        row("its head alone", whole.first(22));
        row("cut between two records", whole.chopped(6));
        row("cut within a record", whole.first(whole.size() / 2));
        row("a record that it doesn't know", MetafileWriter().record(0x0999, {1}).file(100, 100, 96));
        row("a record without its values", MetafileWriter().record(0x041B, {1, 2}).file(100, 100, 96));
        row("a line that promises more points", MetafileWriter().record(0x0325, {9999, 1, 1}).file(100, 100, 96));
        row("no size at all", MetafileWriter().rectangle(0, 0, 9, 9).plainFile());
        row("a window without width", MetafileWriter().record(0x020C, {100, 0}).file(100, 100, 96));
        row("a bitmap larger than its data",
            MetafileWriter()
                .record(0x0F43, {0x20, 0xCC, 0, 9, 9, 0, 0, 9, 9, 0, 0},
                        MetafileWriter::number(40) + MetafileWriter::number(30000) + MetafileWriter::number(2000) +
                            MetafileWriter::words({1, 24}) + QByteArray(24, '\0'))
                .file(100, 100, 96));
        QByteArray zigzag;
        for (int i = 0; i < 12000; ++i)
            zigzag += MetafileWriter::words({i % 2 * 100, i % 2 * 100});
        row("more work than any picture is", MetafileWriter().record(0x0324, {12000}, zigzag).file(100, 100, 1));
    }
    void refused()
    {
        QFETCH(QByteArray, bytes);
        const auto picture = Picture::fromBytes(bytes);
        QVERIFY(!picture);
        QCOMPARE(picture.error().text, "Arquivo de imagem não aceito");
    }

    void damagedFiles()
    {
        QRandomGenerator random(3);
        const QByteArray whole = sheet().file(800, 600, 8000);
        for (int i = 0; i < 600; ++i) {
            QByteArray damaged = whole;
            for (int change = random.bounded(1, 6); change > 0; --change)
                damaged[random.bounded(int(i % 2 ? 22 : 0), int(whole.size()))] = char(random.bounded(256));
            if (i % 8 != 0) // most of the time the size stays small
                damaged.replace(6, 10, whole.sliced(6, 10));
            (void)Picture::fromBytes(damaged);
        }
    }
};

QTEST_MAIN(MetafileTest)
#include "metafile_test.moc"
