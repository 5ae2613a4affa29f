#include "barcode_picture.h"
#include "recordingcanvas.h"

#include "platform/paths.h"

#include <QTemporaryDir>
#include <QTest>

#include <zint.h>

namespace {

TobCodBar object(const QString &type, const QString &data, int rotation = 0, const QString &options = {})
{
    TobCodBar bar;
    bar.TypeName = type;
    bar.Data = data;
    bar.Rotation = rotation;
    bar.Options = options;
    bar.Left = 10;
    bar.Top = 20;
    bar.Width = bar.Height = 100;
    return bar;
}

struct Drawing
{
    explicit Drawing(const TobCodBar &bar, int dpi = 96, bool designer = false) : canvas(dpi)
    {
        state.RenderDpiX = state.RenderDpiY = dpi;
        state.DesignMode = designer;
        size = DrawBarcode(state, bar, canvas);
    }

    // The dark bars as modules of one dot: "1" where something dark stands in a row of dots.
    QByteArray row(int y) const
    {
        QByteArray modules;
        for (const auto &fill : canvas.fills) {
            if (fill.color != Black || y < fill.box.top() || y > fill.box.bottom())
                continue;
            const int from = fill.box.left() - 10, to = from + fill.box.width();
            modules = modules.leftJustified(qMax(qsizetype(to), modules.size()), '0');
            std::fill(modules.begin() + from, modules.begin() + to, '1');
        }
        return modules;
    }

    RecordingCanvas canvas;
    RenderState state;
    QSize size;
};

} // namespace

class BarcodeTest : public QObject
{
    Q_OBJECT

    QTemporaryDir programs;

private slots:
    // Glyphs of a test's own, beside the programs: the strip of a printer shows a bar in the left half of the cell of
    // "1".
    void initTestCase()
    {
        setProgramFolder(programs.filePath("usuario"));
        setProgramFile(programs.filePath("lvrun"));
        QVERIFY(QDir(programs.path()).mkdir("TABLES"));
        QImage strip(64, 736, QImage::Format_Mono);
        strip.fill(1);
        for (int y = 46; y < 92; ++y) {
            for (int x = 0; x < 32; ++x)
                strip.setPixel(x, y, 0);
        }
        QVERIFY(strip.save(programs.filePath("TABLES/cmc7_i.bmp")));
    }

    void sizeFollowsTypeAndDatum_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("data");
        QTest::addColumn<int>("dpi");
        QTest::addColumn<int>("requested");
        QTest::addColumn<QSize>("size");
        QTest::newRow("the long form is twice as long") << "Code128a_L"
                                                        << "ABCD" << 96 << 0 << QSize(158, 48);
        QTest::newRow("an odd number of digits counts as even") << "Code128c"
                                                                << "123" << 96 << 0 << QSize(57, 48);
        QTest::newRow("the small form is shorter on screen") << "Code39_S"
                                                             << "*1*" << 96 << 0 << QSize(34, 48);
        QTest::newRow("the small form in print") << "Code39_S"
                                                 << "*1*" << 300 << 0 << QSize(150, 48);
        QTest::newRow("interleaved, on screen") << "I25"
                                                << "123" << 96 << 0 << QSize(31, 48);
        QTest::newRow("half as long again, rounded up") << "I25_M"
                                                        << "12" << 300 << 0 << QSize(129, 48);
        QTest::newRow("a bank slip") << "I25"
                                     << "50" + QString(48, '1') << 96 << 0 << QSize(405, 58);
        QTest::newRow("the length is scaled, the thickness is not") << "Ean13"
                                                                    << "1" << 600 << 0 << QSize(838, 72);
        QTest::newRow("tens, fives go down") << "QrCode"
                                             << "1" << 600 << 55 << QSize(50, 50);
        QTest::newRow("tens, sixes go up") << "DataMatrix"
                                           << "1" << 96 << 46 << QSize(50, 50);
        QTest::newRow("never below 40") << "QrCode"
                                        << "1" << 96 << 3 << QSize(40, 40);
        QTest::newRow("any letter case") << "QRCODE"
                                         << "1" << 96 << 999 << QSize(200, 200);
        QTest::newRow("an unknown type") << "Other"
                                         << "1" << 96 << 0 << QSize(96, 48);
    }

    void sizeFollowsTypeAndDatum()
    {
        QFETCH(QString, type);
        QFETCH(QString, data);
        QFETCH(int, dpi);
        QFETCH(int, requested);
        RenderState state;
        state.RenderDpiX = state.RenderDpiY = dpi;
        QTEST(BarcodeSymbolSize(state, type, data, 0, {}, requested), "size");
    }

    void objectsAreHiddenOrLeftEmpty()
    {
        TobCodBar bar = object("Code39", "*1*");
        QCOMPARE(Drawing(bar).size, QSize(48, 100));
        bar.Visible = 'T';
        QCOMPARE(Drawing(bar).canvas.fills[0].color, Black);
        bar.Visible = 'N';
        QCOMPARE(Drawing(bar).size, QSize(0, 0));
        QCOMPARE(Drawing(bar, 96, true).size, QSize(48, 100));

        const Drawing empty(object("Code39", {}));
        QCOMPARE(empty.size, QSize(0, 100));
        QVERIFY(empty.canvas.fills.isEmpty());
    }

    void postalDigitsAreTallAndShortBars()
    {
        TobCodBar bar = object("ECTSymbol", "1");
        bar.Height = 12;
        const Drawing drawing(bar);
        QCOMPARE(drawing.row(21), QByteArray("11000"
                                             "00000"
                                             "00000"
                                             "00000"
                                             "11000"
                                             "11000"
                                             "11"));
        QCOMPARE(drawing.row(31), QByteArray("11000").repeated(6) + "11");
    }

    void barsThatReachBeyondTheBoxAreKept()
    {
        const TobCodBar bar = object("I25", "9999999999");
        QCOMPARE(Drawing(bar).row(30).size(), 99);
        QCOMPARE(Drawing(bar).size.width(), 85);
    }

    void whatCannotBeDrawnIsTold_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("data");
        QTest::addColumn<QString>("options");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<bool>("drawn");
        QTest::newRow("letters in a code of digits") << "Code128c"
                                                     << "12A4"
                                                     << ""
                                                     << "dígitos" << false;
        QTest::newRow("a character without a pattern") << "Code128b"
                                                       << "d'Ouro"
                                                       << ""
                                                       << "caracteres" << true;
        QTest::newRow("an EAN without its last digits") << "Ean13"
                                                        << "789601220"
                                                        << ""
                                                        << "faltam dígitos" << true;
        QTest::newRow("an unknown type") << "Code93"
                                         << "123"
                                         << ""
                                         << "não existe" << true;
        QTest::newRow("more than a PDF417 grid holds") << "Pdf417" << QString(60, 'x') << "0304010103"
                                                       << "mais linhas" << false;
        QTest::newRow("more than a QR Code holds") << "QrCode" << QString(3000, 'x') << ""
                                                   << "não cabe" << false;
        QTest::newRow("too many modules for the object") << "QrCode" << QString(900, 'x') << ""
                                                         << "pequeno" << true;
        QTest::newRow("no CMC-7 glyphs for screens") << "Cmc7"
                                                     << "1"
                                                     << ""
                                                     << "CMC-7" << true;
    }

    void whatCannotBeDrawnIsTold()
    {
        QFETCH(QString, type);
        QFETCH(QString, data);
        QFETCH(QString, options);
        QFETCH(QString, reason);
        const Drawing drawing(object(type, data, 0, options));
        QCOMPARE(drawing.state.Problems.size(), 1);
        const PageFault &fault = drawing.state.Problems[0];
        QVERIFY2(fault.text.contains(reason), qPrintable(fault.text));
        QTEST(!drawing.canvas.fills.isEmpty(), "drawn");
        QVERIFY(Drawing(object(type, data, 0, options), 96, true).state.Problems.empty());
    }

    void matrixModulesAreWholeDotsInTheMiddle()
    {
        TobCodBar bar = object("DataMatrix", "0000000000"); // 12 modules
        bar.Height = 123;
        const Drawing drawing(bar, 300);
        QCOMPARE(drawing.size, QSize(120, 120));
        QRect whole;
        for (const auto &fill : drawing.canvas.fills) {
            QCOMPARE(fill.box.width() % 31, 0);
            whole |= fill.box;
        }
        QCOMPARE(whole, QRect(10 + 1, 20 + 1, 12 * 31, 12 * 31));
    }

    void pdf417GridsFitDatumAndLevel()
    {
        QCOMPARE(ShrinkPdf417Grid({24, 12}, 15), (Pdf417Grid{14, 4}));
        QCOMPARE(ShrinkPdf417Grid({24, 12}, 500), (Pdf417Grid{24, 12}));
        QCOMPARE(ValidatePdf417({24, 12}, 1), (Pdf417Grid{24, 12}));
        QCOMPARE(ValidatePdf417({89, 29}, 1), (Pdf417Grid{34, 29}));
        QCOMPARE(ValidatePdf417({3, 3}, 5), (Pdf417Grid{66, 3}));
        QCOMPARE(SizePdf417({24, 12}, 1, 3), QSize(239, 72));
        // A zero anywhere gives the usual grid; modules grow with the resolution.
        QCOMPARE(Drawing(object("Pdf417", "1", 90, "2400050909")).size, QSize(72, 239));
        QCOMPARE(Drawing(object("Pdf417", "1", 0, "2412010103"), 300).size, QSize(717, 216));
        const QString value(60, 'x');
        QVERIFY(Pdf417Options::parse(u"2412010103").hold(value));
        QVERIFY(!Pdf417Options::parse(u"0304010103").hold(value));
    }

    // The pattern of a QR Code is chosen here, among eight: as the library that encodes it would choose.
    void qrCodesHaveTheBestPattern()
    {
        for (int i = 0; i < 400; ++i) {
            const QString text = QStringLiteral("%1 Nota %2").arg(i * 7919, 4 + i % 9).arg(i).repeated(1 + i % 20);
            const QByteArray bytes = text.toLatin1();
            const std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)> own(ZBarcode_Create(), &ZBarcode_Delete);
            own->symbology = BARCODE_QRCODE;
            QCOMPARE(ZBarcode_Encode(own.get(), reinterpret_cast<const uchar *>(bytes.data()), int(bytes.size())), 0);

            const Drawing drawn(object("QrCode", text));
            const int modules = own->width, side = drawn.size.width(), dots = side / modules,
                      edge = 10 + (side - modules * dots) / 2;
            QImage image(side + 20, side + 30, QImage::Format_Mono);
            image.fill(0);
            for (const auto &fill : drawn.canvas.fills)
                for (int y = fill.box.top(); fill.color == Black && y <= fill.box.bottom(); ++y)
                    for (int x = fill.box.left(); x <= fill.box.right(); ++x)
                        image.setPixel(x, y, 1);
            for (int y = 0; y < modules; ++y)
                for (int x = 0; x < modules; ++x)
                    QVERIFY2(image.pixelIndex(edge + x * dots, edge + 10 + y * dots) ==
                                 (own->encoded_data[y][x >> 3] >> (x & 7) & 1),
                             bytes.constData());
        }
    }

    void bubblesAreFilledOrLettered()
    {
        TobCodBar bar = object("BolhaCode6cpi", "0100");
        bar.Caption = "ABC";
        const Drawing drawing(bar);
        QCOMPARE(drawing.size, QSize(64, 16));
        QCOMPARE(drawing.canvas.textsOnly(), (QStringList{"A", "C"}));
        QCOMPARE(drawing.canvas.shapes, 5);

        bar.Rotation = 180; // begins at the right, letters stay upright
        const Drawing turned(bar);
        QVERIFY(turned.canvas.texts[0].at.x() > turned.canvas.texts[1].at.x());
        QCOMPARE(turned.canvas.texts[0].degrees, 0);
        bar.Outline = 0;
        QCOMPARE(Drawing(bar).canvas.shapes, 1);
        QVERIFY(Drawing(bar).canvas.texts.isEmpty());
    }

    void cmc7LinesComeFromTheGlyphStrip()
    {
        const Drawing drawing(object("Cmc7", "0a1"), 600);
        QVERIFY(drawing.state.Problems.empty());
        QCOMPARE(drawing.canvas.fills.size(), 2);
        QCOMPARE(drawing.canvas.fills[0].box, QRect(10, 20, 225, 92));
        QCOMPARE(drawing.canvas.fills[1].box, QRect(10 + 150, 20, 32, 92));
        // Resolutions near 300 dpi count as 300; turned, the line runs down.
        const Drawing turned(object("Cmc7", "1", 90), 360);
        QCOMPARE(turned.canvas.fills[1].box, QRect(10, 20, 46, 16));
        // Where that makes the line too large for a reader, the run says so; a preview is only looked at.
        const Drawing thermal(object("Cmc7", "1"), 203);
        QCOMPARE(thermal.state.Problems.size(), 1);
        QVERIFY(thermal.state.Problems[0].text.contains("48% maior"));
        QVERIFY(Drawing(object("Cmc7", "1"), 288).state.Problems.empty());
    }

    void readableDigitsStandUnderTheBars()
    {
        QCOMPARE(Drawing(object("Ean13", "7896012202586"), 300).canvas.textsOnly(),
                 (QStringList{"7", "896012", "202586"}));
        QCOMPARE(Drawing(object("Ean14", "17896012202583"), 300).canvas.textsOnly(),
                 QStringList("1  78  96012  20258  3"));
        TobCodBar flat = object("Ean8", "78900226");
        flat.Height = 30; // thinner than its digits
        QVERIFY(Drawing(flat, 300).canvas.texts.isEmpty());

        const QString slip = "50123456789011234567890128345678901243456789012345";
        const QStringList blocks{"12345678901  1", "23456789012  8", "34567890124  3", "45678901234  5"};
        for (int rotation : {0, 90, 180, 270})
            QCOMPARE(Drawing(object("I25", slip, rotation)).canvas.textsOnly(), blocks);
        QVERIFY(Drawing(object("I25_L", slip)).canvas.texts.isEmpty());
    }
};

QTEST_MAIN(BarcodeTest)
#include "barcode_test.moc"
