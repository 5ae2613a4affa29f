#include "barcode_picture.h"
#include "codereaders.h"
#include "folders.h"
#include "render/renderers.h"

#include "platform/pdf.h"

#include <QImageReader>
#include <QTemporaryDir>
#include <QTest>

// Every symbol must be read back by programs that know nothing of this one.

namespace {

struct Sample
{
    const char *type, *data;
    const char *expected; // null where no reader knows the type
    const char *options = "";
};

constexpr Sample samples[] = {
    {"Code39", "*ABC-123.4 z*", "ABC-123.4 Z"}, // the value brings its own start and stop
    {"Code39_S", "*99999999*", "99999999"},
    {"Code128a", "ABC 123_", "ABC 123_"},
    {"Code128a_L", "ABC 123_", "ABC 123_"},
    {"Code128b", "Abc~123", "Abc~123"},
    {"Code128b_L", "Abc~123", "Abc~123"},
    {"Code128c", "0123456789", "0123456789"},
    {"Code128c_L", "12345", "012345"},
    {"Ean13", "7896012202586", "7896012202586"},
    {"Ean13_B", "4006381333931", "4006381333931"},
    {"Ean13dv", "7896012202586", "7896012202586"},
    {"Ean13dv_B", "7896012202586", "7896012202586"},
    {"Ean8", "78900226", "78900226"},
    {"Ean8dv", "12345670", "12345670"},
    {"Ean14", "17896012202583", "17896012202583"},
    {"Ean14dv", "17896012202583", "17896012202583"},
    {"I25", "9999999999", "9999999999"},
    {"I25_M", "1234567890", "1234567890"},
    {"I25_L", "12345", "012345"},
    {"I25dv", "1234567895", "1234567895"},
    {"I25dv_M", "1234567895", "1234567895"},
    {"I25dv_L", "1234567895", "1234567895"},
    // A bank slip leaves out the check digit of each block.
    {"I25", "50123456789011234567890128345678901243456789012345", "12345678901234567890123456789012445678901234"},
    {"Pdf417", "A\\066C\\\\ \\999 12345678901234567890", "ABC\\ \\999 12345678901234567890", "1612010103"},
    {"Pdf417", "A short text in a shrunken grid", "A short text in a shrunken grid", "24120101031"},
    {"Pdf417", "x", "x", "24120501031"},
    {"QrCode", "123456789", "12345678929B1", "1"},
    {"QrCode", "https://example.com/nota?id=42", "https://example.com/nota?id=42", "0000"},
    {"DataMatrix", "DataMatrix 0123", "DataMatrix 0123", "0000"},
    {"ECTSymbol", "01310100", nullptr},
    {"ECTSymboldv", "013101004", nullptr},
    {"BolhaCode6cpi", "0110100", nullptr},
    {"BolhaCode8cpi", "0110100", nullptr},
    {"Cmc7", "0123456789 ABCDE", nullptr},
};

TobCodBar objectOf(const Sample &sample, int rotation = 0)
{
    TobCodBar bar;
    bar.TypeName = QString::fromLatin1(sample.type);
    bar.Data = QString::fromLatin1(sample.data);
    bar.Options = QString::fromLatin1(sample.options);
    bar.Rotation = rotation;
    return bar;
}

// All samples on one page of A4. Answers the place of each, in 1/96 inch.
QList<QRect> drawSheet(Canvas &canvas, int rotation)
{
    constexpr int Edge = 20;
    const bool turned = rotation % 180 != 0;
    const int columns = turned ? 12 : 2;
    QSize size(360, 64);
    if (turned)
        size.transpose();
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = canvas.dpiX();
    QList<QRect> cells;
    QSet<int> taken;
    for (const Sample &sample : samples) {
        TobCodBar bar = objectOf(sample, rotation);
        const bool isLong = bar.Data.size() == 50; // has two places
        const int more = turned ? columns : 1;
        int place = 0;
        while (taken.contains(place) ||
               (isLong && (taken.contains(place + more) || (!turned && place % columns == columns - 1))))
            ++place;
        taken.insert(place);
        QRect cell(QPoint(Edge + place % columns * size.width(), Edge + place / columns * size.height()), size);
        if (isLong) {
            taken.insert(place + more);
            (turned ? cell.setHeight(2 * size.height()) : cell.setWidth(2 * size.width()));
        }
        BarcodePicture::place(bar, state, cell.left() + (turned ? 14 : 24), cell.top() + (turned ? 24 : 14));
        int &thickness = turned ? bar.Width : bar.Height;
        if (bar.TypeName == "QrCode" || bar.TypeName == "DataMatrix")
            bar.Width = bar.Height = 40;
        else
            thickness = qMin(thickness, int(scaleCeil(40, canvas.dpiX(), 96)));
        DrawBarcode(state, bar, canvas);
        cells.append(cell);
    }
    return cells;
}

} // namespace

class BarcodeScanTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

    QString save(const QImage &image, const QString &name)
    {
        const QString file = folder.filePath(name + ".pgm");
        image.convertToFormat(QImage::Format_Grayscale8).save(file);
        return file;
    }

private slots:
    void everyTypeIsRead_data()
    {
        QTest::addColumn<int>("dpi");
        for (int dpi : {144, 203, 300, 600})
            QTest::addRow("%d dpi", dpi) << dpi;
    }

    void everyTypeIsRead()
    {
        QFETCH(int, dpi);
        QStringList files;
        QHash<QString, const Sample *> drawn;
        for (const Sample &sample : samples) {
            if (!sample.expected)
                continue;
            for (int rotation : {0, 90, 180, 270}) {
                const BarcodePicture picture(objectOf(sample, rotation), dpi);
                QVERIFY(picture.state.Problems.empty());
                const QString name = QStringLiteral("%1_%2_%3").arg(files.size()).arg(sample.type).arg(rotation);
                files.append(save(picture.image, name));
                drawn[files.back()] = &sample;
            }
        }
        const Readings read(files);
        QStringList missed;
        for (const QString &file : std::as_const(files)) {
            const QByteArray type = drawn[file]->type;
            const QString expected = QString::fromLatin1(drawn[file]->expected);
            // The second reader doesn't know two of the types and wants more than two dots a module for some others.
            const bool readable = type != "Pdf417" && type != "DataMatrix" && dpi > 200;
            if (read.zxing[file] != expected || (readable && read.zbar[file] != expected))
                missed << file.section('/', -1) + ": " + read.zxing[file] + " / " + read.zbar[file];
        }
        QVERIFY2(missed.isEmpty(), qPrintable(missed.join('\n')));
    }

    // The first digit of an EAN-13 stands in the choice of patterns alone.
    void everyFirstDigitOfAnEan13IsRead()
    {
        const QStringList numbers{"0123456789012", "1234567890128", "2345678901234", "3456789012340", "4567890123456",
                                  "5678901234562", "6789012345678", "7890123456784", "8901234567890", "9012345678906"};
        QStringList files;
        for (const QString &number : numbers) {
            TobCodBar bar;
            bar.TypeName = "Ean13";
            bar.Data = number;
            files.append(save(BarcodePicture(bar, 203).image, number));
        }
        const Readings read(files);
        for (qsizetype i = 0; i < files.size(); ++i)
            QCOMPARE(read.zbar[files[i]], numbers[i]);
    }

    // What reads magnetic characters sees the gaps between their bars, two of them wide.
    void magneticCharactersHaveTheirGaps()
    {
        QFile table(SOURCE_FOLDER "/tables/cmc7.bars");
        QVERIFY(table.open(QIODevice::ReadOnly));
        TobCodBar line;
        line.TypeName = "Cmc7";
        QStringList expected;
        for (const QByteArray &row : table.readAll().split('\n')) {
            if (row.isEmpty() || row.startsWith('#'))
                continue;
            line.Data += QChar(row[0]);
            expected += QString::fromLatin1(row.split('|')[1].trimmed());
        }
        QCOMPARE(line.Data, QString("0123456789ABCDE"));
        for (const int dpi : {300, 600}) {
            const BarcodePicture picture(line, dpi);
            const auto startOf = [dpi](int character) { return character * 75 * dpi / 600; };
            QStringList found;
            for (int character = 0; character < expected.size(); ++character) {
                QList<int> bars;
                bool wasDark = false;
                for (int x = startOf(character); x < startOf(character + 1); ++x) {
                    bool isDark = false;
                    for (int y = 0; y < 92 * dpi / 600; ++y)
                        isDark = isDark || picture.isDark(x, y);
                    if (isDark && !wasDark)
                        bars += x;
                    wasDark = isDark;
                }
                QString gaps;
                for (qsizetype i = 1; i < bars.size(); ++i)
                    gaps += (bars[i] - bars[i - 1]) * 600 / dpi > 9 ? '1' : '0';
                found += gaps;
            }
            QCOMPARE(found, expected);
        }
    }

    void everyTypeIsReadFromPaper_data()
    {
        QTest::addColumn<int>("dpi");
        for (int dpi : {203, 300, 600})
            QTest::addRow("%d dpi", dpi) << dpi;
    }

    // A printer knows black and white dots only, and it counts them from the edge of what it can print, which lies
    // anywhere between the dots of the page.
    void everyTypeIsReadFromPaper()
    {
        QFETCH(int, dpi);
        constexpr int Rotations[] = {0, 90, 180, 270};
        QList<QRect> cells[std::size(Rotations)];
        PdfSource source;
        source.sheet = [&](int page, PdfPage &sheet) {
            sheet.dpiX = sheet.dpiY = dpi;
            return page < int(std::size(Rotations));
        };
        source.draw = [&](int page, Canvas &canvas) -> Result<> {
            cells[page] = drawSheet(canvas, Rotations[page]);
            return {};
        };
        const QString pdf = QStringLiteral(BUILD_FOLDER "/barcodes_%1.pdf").arg(dpi);
        QVERIFY(writePdfFile(pdf, source, {}));
        QCOMPARE(QProcess::execute("gs", {"-q", "-dFIXEDMEDIA", "-sPAPERSIZE=a4", "-sDEVICE=pbmraw",
                                          QStringLiteral("-r%1").arg(dpi), "-o", folder.filePath("page%d.pbm"), "-c",
                                          "<</Install {.1 .1 translate}>> setpagedevice", "-f", pdf}),
                 0);
        QImageReader::setAllocationLimit(0); // a sheet at 600 dpi
        QStringList files;
        QHash<QString, const Sample *> drawn;
        for (size_t page = 0; page < std::size(Rotations); ++page) {
            const QImage sheet(folder.filePath(QStringLiteral("page%1.pbm").arg(page + 1)));
            QVERIFY(!sheet.isNull());
            for (qsizetype i = 0; i < cells[page].size(); ++i) {
                if (!samples[i].expected)
                    continue;
                const QRect cell = cells[page][i];
                const QRect part(cell.x() * dpi / 96, cell.y() * dpi / 96, cell.width() * dpi / 96,
                                 cell.height() * dpi / 96);
                files.append(save(sheet.copy(part),
                                  QStringLiteral("%1_%2_%3").arg(i).arg(samples[i].type).arg(Rotations[page])));
                drawn[files.back()] = &samples[i];
            }
        }
        const Readings read(files);
        QStringList missed;
        for (const QString &file : std::as_const(files))
            if (read.zxing[file] != QString::fromLatin1(drawn[file]->expected))
                missed << file.section('/', -1) + ": " + read.zxing[file];
        QVERIFY2(missed.isEmpty(), qPrintable(missed.join('\n')));
    }
};

QTEST_MAIN(BarcodeScanTest)
#include "barcode_scan_test.moc"
