#include "barcode_picture.h"
#include "codereaders.h"
#include "render/renderers.h"

#include "platform/pdf.h"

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

// All samples under their names on one page of A4. Answers the place of each, in 1/96 inch.
QList<QRect> drawSheet(Canvas &canvas)
{
    constexpr int Left = 24, Top = 20, CellWidth = 360, CellHeight = 60;
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = canvas.dpiX();
    const auto dots = [&](int value) { return int(scaleCeil(value, canvas.dpiX(), 96)); };
    QList<QRect> cells;
    int column = 0, row = 0;
    for (const Sample &sample : samples) {
        TobCodBar bar = objectOf(sample);
        const bool wide = bar.Data.size() == 50;
        if (wide && column != 0) {
            column = 0;
            ++row;
        }
        const QRect cell(Left + column * CellWidth, Top + row * CellHeight, wide ? 2 * CellWidth : CellWidth,
                         CellHeight);
        TobLabel name;
        name.Left = dots(cell.left());
        name.Top = dots(cell.top() + 16);
        name.Width = dots(75);
        name.Height = dots(16);
        name.FontName = "Arial";
        name.FontSize = 8;
        name.Text = bar.TypeName;
        DrawLabel(state, name, canvas);
        BarcodePicture::place(bar, state, cell.left() + 80, cell.top());
        if (bar.TypeName == "QrCode" || bar.TypeName == "DataMatrix")
            bar.Width = bar.Height = 50;
        bar.Height = qMin(bar.Height, dots(50));
        bar.Caption = "ABCDEFG";
        DrawBarcode(state, bar, canvas);
        cells.append(cell);
        column = wide ? 0 : 1 - column;
        row += column == 0;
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
                QVERIFY2(picture.state.Problems.isEmpty(), qPrintable(picture.state.Problems.join('\n')));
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

    void everyTypeIsReadFromAPdf()
    {
        QList<QRect> cells;
        PdfSource source;
        source.sheet = [](int page, PdfPage &) { return page == 0; };
        source.draw = [&](int, Canvas &canvas) -> Result<> {
            cells = drawSheet(canvas);
            return {};
        };
        const QString pdf = QStringLiteral(BUILD_FOLDER "/barcodes.pdf");
        QVERIFY(writePdfFile(pdf, source, {}));
        const QString page = folder.filePath("page");
        QCOMPARE(QProcess::execute("pdftoppm", {"-r", "300", "-gray", "-singlefile", pdf, page}), 0);

        const QImage sheet(page + ".pgm");
        QStringList files;
        for (const QRect &cell : std::as_const(cells)) {
            const QRect part(cell.x() * 300 / 96, cell.y() * 300 / 96, cell.width() * 300 / 96,
                             cell.height() * 300 / 96);
            files.append(save(sheet.copy(part), QStringLiteral("cell%1").arg(files.size())));
        }
        const Readings read(files);
        for (qsizetype i = 0; i < files.size(); ++i) {
            if (samples[i].expected)
                QCOMPARE(read.zxing[files[i]], QString::fromLatin1(samples[i].expected));
        }
    }
};

QTEST_MAIN(BarcodeScanTest)
#include "barcode_scan_test.moc"
