#include "folders.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/pdf.h"
#include "platform/processes.h"

#include <QBuffer>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <array>

namespace {

QImage shades(int seed)
{
    QImage image(20, 10, QImage::Format_RGB32);
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 20; ++x)
            image.setPixel(x, y, qRgb(x * 12, y * 25, seed * 37 % 256));
    return image;
}

void useFont(Canvas &canvas, const char *name, int points, Color color = Black)
{
    canvas.setTextStyle({&SizedFont::get(QLatin1String(name), points, canvas.dpiY()), color});
}

// A page as a print run has it: a fixed part, texts, a barcode, and now and then a picture of its own.
Result<> mixedPage(int page, Canvas &canvas)
{
    if (canvas.beginRun({page % 3})) {
        canvas.setPen({Black, 3});
        canvas.rectangle({100, 100, 1000, 300});
        useFont(canvas, "Arial", 12, 0x0000C0);
        canvas.text({120, 120}, QStringLiteral("Formulário %1").arg(page % 3));
        canvas.picture({900, 120, 100, 50}, Picture(shades(page % 3)));
        canvas.endRun();
    }
    const int document = page / 2; // of two copies
    if (canvas.beginRun({3, document})) {
        useFont(canvas, document % 2 ? "Courier New" : "Times New Roman", 10);
        for (int field = 0; field < 5; ++field)
            canvas.text({100, 500 + 60 * field}, QStringLiteral("Campo%1_%2").arg(document).arg(field), 0, 500 + field);
        if (canvas.beginRun({4})) { // on every page
            canvas.fill(QRect(100, 1000, 50, 50), 0x00C000);
            canvas.endRun();
        }
        canvas.endRun(document % 5 != 0);
    }
    std::vector<QRect> bars;
    for (int bar = 0; bar < 20; ++bar)
        if ((page >> bar % 10) & 1)
            bars.push_back({100 + 6 * bar, 900, 6, 100});
    canvas.fill(bars, Black);
    if (page % 7 == 0)
        canvas.picture({600, 900, 200, 100}, Picture(shades(page)));
    return {};
}

PdfSource pages(int count, const std::function<Result<>(int, Canvas &)> &draw, const PdfPage &sheet = {})
{
    PdfSource source;
    source.sheet = [=](int page, PdfPage &format) {
        format = sheet;
        return page < count;
    };
    source.draw = draw;
    return source;
}

PdfOptions fixedId()
{
    PdfOptions options;
    options.documentId = "0123456789abcdef";
    return options;
}

// Every primitive once, in 1/96 inch.
void everything(Canvas &canvas)
{
    const int dpi = canvas.dpiX();
    const auto dots = [=](int length) { return length * dpi / 96; };
    const auto at = [=](int x, int y) { return QPoint(dots(x), dots(y)); };
    const auto box = [=](int x, int y, int w, int h) { return QRect(dots(x), dots(y), dots(w), dots(h)); };
    canvas.fill(box(10, 10, 80, 40), 0xC0FFC0);
    for (int style = 0; style < 5; ++style) {
        canvas.setPen({0x0000FF, dots(3), PenStyle(style)});
        canvas.line(at(100, 10 + 10 * style), at(200, 10 + 10 * style));
        canvas.line(at(210 + 10 * style, 10), at(215 + 10 * style, 50));
    }
    canvas.setPen({0x800000, dots(2)});
    for (int style = 0; style < 8; ++style) {
        canvas.setBrush({0x00A000, BrushStyle(style)});
        canvas.rectangle(box(10 + 35 * style, 60, 30, 20));
        canvas.ellipse(box(10 + 35 * style, 90, 30, 20));
    }
    canvas.setBrush({0x00C0FF, BrushStyle::Solid});
    canvas.roundedRectangle(box(10, 120, 40, 30), dots(10), dots(8));
    canvas.arc(box(60, 120, 40, 30), at(80, 120), at(60, 135));
    canvas.pie(box(110, 120, 40, 30), at(150, 135), at(130, 120));
    const std::array corners{at(160, 120), at(200, 125), at(180, 150)};
    canvas.polygon(corners);
    canvas.polyline(std::array{at(210, 120), at(230, 150), at(250, 120)});
    int y = 160;
    for (const char *name : {"Arial", "Times New Roman", "Nimbus Sans", "URW Bookman"}) {
        for (int style = 0; style < 4; ++style) {
            const SizedFont &font = SizedFont::get(QLatin1String(name), 9, dpi, style & 1, style & 2);
            canvas.setTextStyle({&font, 0x400000, style == 1, style == 2});
            canvas.text(at(10 + 75 * style, y), u"Ação (1) €");
        }
        y += 14;
    }
    useFont(canvas, "Arial", 10);
    for (const int degrees : {0, 90, 180, 270, 30})
        canvas.text(at(60, 270), u"   Giro", degrees);
    canvas.text(at(110, 230), u"Espalhado", 0, dots(120));
    canvas.text(at(110, 250), u"Apertado e longo", 0, dots(70));
    canvas.text(at(110, 270), u"Texto cortado", 0, -1, box(115, 272, 40, 8));
    canvas.fill(box(200, 250, 90, 50), 0xFFC080);
    QImage mark(16, 8, QImage::Format_Mono);
    mark.fill(1);
    for (int x = 0; x < 16; ++x)
        mark.setPixel(x, x / 2, 0);
    canvas.picture(box(205, 255, 32, 16), Picture(mark));
    canvas.setMode(DrawMode::And);
    canvas.picture(box(205, 280, 32, 16), Picture(mark));
    canvas.setMode(DrawMode::Copy);
    canvas.picture(box(245, 255, 40, 20), Picture(shades(1)));
    canvas.picture(box(245, 280, 40, 16), Picture(shades(1)), {5, 2, 10, 4});
    canvas.pushClip(box(10, 290, 40, 20));
    canvas.fill(box(0, 280, 30, 100), Black);
    canvas.popClip();
}

} // namespace

class PdfTest : public QObject
{
    Q_OBJECT

private slots:
    void sameBytesFromAnyThreads()
    {
        QByteArray first;
        for (const int threads : {1, 4})
            for (const bool parallel : {false, true}) {
                PdfSource source = pages(200, mixedPage);
                source.parallel = parallel;
                PdfOptions options = fixedId();
                options.threads = threads;
                QBuffer buffer;
                buffer.open(QIODevice::WriteOnly);
                QVERIFY(writePdf(buffer, source, options));
                if (first.isEmpty())
                    first = buffer.data();
                QVERIFY2(buffer.data() == first, QByteArray::number(threads).constData());
            }
        QVERIFY(replaceFile(at("mixed.pdf"), first));
        QVERIFY2(run("qpdf", {"--check", at("mixed.pdf")}).contains("No syntax or stream encoding errors"),
                 said.constData());
        const QStringList words = QString::fromUtf8(run("pdftotext", {at("mixed.pdf"), "-"})).simplified().split(u' ');
        for (int page = 0; page < 200; ++page) {
            QCOMPARE(words.value(page * 7), QStringLiteral("Formulário"));
            QCOMPARE(words.value(page * 7 + 6), QStringLiteral("Campo%1_4").arg(page / 2));
        }
        // 3 in the fixed parts and 29 of pages of their own, of which one is equal to one of the fixed parts.
        QSet<QByteArray> objects;
        const QList<QByteArray> pictures = run("pdfimages", {"-list", at("mixed.pdf")}).split('\n').mid(2);
        for (const QByteArray &picture : pictures)
            if (!picture.isEmpty() && !picture.contains("[inline]")) // bars of a code
                objects += picture.simplified().split(' ').value(10);
        QCOMPARE(objects.size(), 31);
    }

    void looksLikeTheImage()
    {
        constexpr int Dpi = 192;
        const QSize size(300 * Dpi / 96, 320 * Dpi / 96);
        const PdfPage sheet{300 * 2540 / 960, 320 * 2540 / 960, Dpi, Dpi, {}};
        QVERIFY(writePdfFile(at("page.pdf"),
                             pages(
                                 1,
                                 [](int, Canvas &canvas) -> Result<> {
                                     everything(canvas);
                                     return {};
                                 },
                                 sheet),
                             fixedId()));
        run("pdftoppm", {"-r", QString::number(Dpi), "-png", at("page.pdf"), at("page")});
        QVERIFY2(said.isEmpty(), said.constData());
        const QImage printed = QImage(at("page-1.png")).convertToFormat(QImage::Format_RGB32);
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::white);
        ImageCanvas canvas(image, Dpi);
        everything(canvas);

        // Edges may differ by a part of a dot; blurred a little, no place may.
        const auto soft = [&](const QImage &sharp) {
            return sharp.copy(QRect({}, size)).scaled(size / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        };
        const QImage a = soft(printed), b = soft(image);
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                for (const int part : {0, 8, 16})
                    if (const int off = std::abs(int(a.pixel(x, y) >> part & 0xFF) - int(b.pixel(x, y) >> part & 0xFF));
                        off > 40) {
                        printed.save(QStringLiteral(BUILD_FOLDER "/pdf_test_printed.png"));
                        image.save(QStringLiteral(BUILD_FOLDER "/pdf_test_image.png"));
                        QFAIL(qPrintable(QStringLiteral("%1 off at %2, %3").arg(off).arg(x * 8).arg(y * 8)));
                    }
    }

    void sheetsDiffer()
    {
        PdfSource source;
        source.sheet = [](int page, PdfPage &sheet) {
            if (page == 1)
                sheet = {1000, 500, 300, 300, {30, 60}};
            return page < 3;
        };
        source.draw = [](int page, Canvas &canvas) -> Result<> {
            if (canvas.beginRun({1})) { // the same run on two formats
                canvas.fill(QRect(0, 0, 300, 300), Black);
                canvas.endRun();
            }
            return canvas.size() == (page == 1 ? QSize(1181, 591) : QSize(4961, 7016)) ? Result<>() : Error{"size"};
        };
        QVERIFY(writePdfFile(at("sheets.pdf"), source, fixedId()));
        const QByteArray sizes = run("pdfinfo", {"-f", "1", "-l", "3", at("sheets.pdf")}).simplified();
        QVERIFY2(sizes.contains("Page 1 size: 595.276 x 841.89 pts") && sizes.contains("Page 2 size: 283.465 x") &&
                     sizes.contains("Page 3 size: 595.276"),
                 sizes.constData());
        run("pdftoppm", {"-r", "100", "-png", at("sheets.pdf"), at("sheets")});
        const QImage small(at("sheets-2.png")), large(at("sheets-3.png"));
        QCOMPARE(qGray(small.pixel(9, 30)), 255); // the corner lies 10 and 20 dots in at this resolution
        QCOMPARE(qGray(small.pixel(12, 22)), 0);
        QCOMPARE(qGray(small.pixel(107, 117)), 0);
        QCOMPARE(qGray(small.pixel(112, 30)), 255);
        QCOMPARE(qGray(large.pixel(48, 48)), 0);
        QCOMPARE(qGray(large.pixel(52, 52)), 255);
    }

    void passwordsAndPermissions_data()
    {
        QTest::addColumn<QByteArray>("user");
        QTest::addColumn<QByteArray>("owner");
        QTest::newRow("opens for everybody") << QByteArray() << QByteArray("chave");
        QTest::newRow("without any password") << QByteArray() << QByteArray();
        QTest::newRow("both") << QByteArray("abc1") << QByteArray("chave");
        QTest::newRow("without the owner's") << QByteArray("abc1") << QByteArray();
    }
    void passwordsAndPermissions()
    {
        QFETCH(QByteArray, user);
        QFETCH(QByteArray, owner);
        PdfOptions options = fixedId();
        options.title = QStringLiteral("Fatura de março");
        options.encrypt = true;
        options.userPassword = user;
        options.ownerPassword = owner;
        options.allowCopy = false;
        QVERIFY(writePdfFile(at("locked.pdf"), pages(3, mixedPage), options));
        QVERIFY(readFile(at("locked.pdf"))->contains("/Type/Catalog")); // where all readers find it
        const QString password = QStringLiteral("--password=") + QString::fromLatin1(user);
        const QByteArray report = run("qpdf", {password, "--show-encryption", "--check", at("locked.pdf")});
        for (const char *part : {"R = 6", "extract for any purpose: not allowed", "print high resolution: allowed",
                                 "modify anything: not allowed", "Supplied password is user password", "No syntax"})
            QVERIFY2(report.contains(part), report.constData());
        QVERIFY(!report.contains("Supplied password is owner password"));
        const QStringList open{"-upw", QString::fromLatin1(user), at("locked.pdf")};
        QVERIFY(run("pdfinfo", open).contains("Fatura de março"));
        QVERIFY(run("pdftotext", open + QStringList{"-"}).contains("Campo0_0"));
        if (!user.isEmpty())
            QVERIFY(run("pdfinfo", {at("locked.pdf")}).contains("Incorrect password"));
        // Pictures keep their colors.
        options.encrypt = false;
        QVERIFY(writePdfFile(at("open.pdf"), pages(3, mixedPage), options));
        run("pdftoppm", QStringList{"-r", "40", "-png"} + open + QStringList{at("locked")});
        run("pdftoppm", {"-r", "40", "-png", at("open.pdf"), at("open")});
        const QImage locked(at("locked-1.png"));
        QVERIFY(!locked.isNull());
        QCOMPARE(locked, QImage(at("open-1.png")));
    }

    void jpegDataGoInAsTheyAre()
    {
        QBuffer grey;
        grey.open(QIODevice::WriteOnly);
        shades(3).convertToFormat(QImage::Format_Grayscale8).save(&grey, "jpg");
        const QByteArray cmyk = *readFile(QStringLiteral(SOURCE_FOLDER "/tests/core/platform/cmyk.jpg"));
        const Picture ink = *Picture::fromBytes(cmyk), shadesOfGrey = *Picture::fromBytes(grey.data());
        QVERIFY(writePdfFile(at("jpeg.pdf"),
                             pages(2,
                                   [&](int, Canvas &canvas) -> Result<> {
                                       canvas.picture({0, 0, 3200, 800}, ink);
                                       canvas.picture({0, 1000, 2000, 1000}, shadesOfGrey);
                                       canvas.setMode(DrawMode::And);
                                       canvas.fill(QRect(0, 2000, 3200, 800), 0x00FFFF);
                                       canvas.picture({0, 2000, 3200, 800}, ink);
                                       return {};
                                   }),
                             fixedId()));
        run("pdfimages", {"-j", at("jpeg.pdf"), at("jpeg")});
        QCOMPARE(*readFile(at("jpeg-001.jpg")), grey.data());
        QVERIFY(readFile(at("jpeg.pdf"))->contains(cmyk));
        run("pdftoppm", {"-r", "60", "-f", "1", "-l", "1", "-png", at("jpeg.pdf"), at("jpeg")});
        const QImage page(at("jpeg-1.png"));
        const QColor left = page.pixelColor(50, 40), right = page.pixelColor(250, 40);
        QVERIFY(left.red() < 60 && left.blue() > 150);
        QVERIFY(right.red() > 240 && right.green() > 240 && right.blue() > 240);
        QCOMPARE(page.pixelColor(250, 240), QColor(255, 255, 0)); // white lets the ground through
    }

    // A phone writes them as it was held, and notes how.
    void photosStandUpright()
    {
        QImage lying(32, 16, QImage::Format_Grayscale8); // its quarters: black and grey, white below
        lying.fill(Qt::white);
        for (int y = 0; y < 8; ++y)
            for (int x = 0; x < 32; ++x)
                lying.setPixel(x, y, x < 16 ? 0xFF000000 : 0xFF808080);
        const auto quarters = [](const QImage &image, const QRect &box) {
            QString found;
            for (const QPoint at : {QPoint(1, 1), QPoint(3, 1), QPoint(1, 3), QPoint(3, 3)})
                found += "b?g?w"[qGray(image.pixel(box.x() + box.width() * at.x() / 4,
                                                   box.y() + box.height() * at.y() / 4)) /
                                 63];
            return found;
        };
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        lying.save(&buffer, "jpg");
        const QStringList expected{"bgww", "gbww", "wwgb", "wwbg", "bwgw", "wbwg", "wgwb", "gwbw"};
        for (int note = 1; note <= 8; ++note) {
            QByteArray bytes = buffer.data();
            bytes.insert(2, QByteArray::fromHex("ffe100224578696600004d4d002a0000000800010112000300000001000" +
                                                QByteArray::number(note) + "000000000000"));
            const Picture photo = *Picture::fromBytes(bytes);
            const QRect box({100, 100}, photo.size() * 10);
            QCOMPARE(photo.size(), note < 5 ? lying.size() : lying.size().transposed());
            QCOMPARE(quarters(photo.image(), photo.image().rect()), expected[note - 1]);
            const auto draw = [&](int, Canvas &canvas) -> Result<> {
                canvas.picture(box, photo);
                return {};
            };
            QVERIFY(writePdfFile(at("photo.pdf"), pages(1, draw), fixedId()));
            run("pdftoppm", {"-r", "600", "-png", "-singlefile", at("photo.pdf"), at("photo")});
            QCOMPARE(quarters(QImage(at("photo.png")), box), expected[note - 1]);
        }
    }

    void failuresEndCleanly_data()
    {
        QTest::addColumn<int>("threads");
        QTest::addColumn<bool>("parallel");
        QTest::newRow("one thread") << 1 << false;
        QTest::newRow("packing beside") << 4 << false;
        QTest::newRow("drawing beside") << 4 << true;
    }
    void failuresEndCleanly()
    {
        QFETCH(int, threads);
        QFETCH(bool, parallel);
        PdfOptions options;
        options.threads = threads;
        const QString path = at("kept.pdf");
        QVERIFY(replaceFile(path, QByteArray("old")));

        PdfSource source = pages(1000, [](int page, Canvas &canvas) -> Result<> {
            return page < 700 ? mixedPage(page, canvas) : Error{QStringLiteral("página %1").arg(page)};
        });
        source.parallel = parallel;
        auto done = writePdfFile(path, source, options);
        QVERIFY(!done);
        QVERIFY(done.error().text.startsWith(QStringLiteral("página")));

        QFile full(QStringLiteral("/dev/full"));
        QVERIFY(full.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        source.draw = mixedPage;
        done = writePdf(full, source, options);
        QVERIFY(!done);
        QVERIFY(!done.error().text.isEmpty());

        source.progress = [](int) { return false; };
        done = writePdfFile(path, source, options);
        QVERIFY(!done);
        QVERIFY(done.error().silent);
        QVERIFY(!writePdfFile(path, pages(0, mixedPage), options));
        QCOMPARE(*readFile(path), QByteArray("old"));
    }

private:
    QString at(const char *name) const { return home.filePath(QLatin1String(name)); }
    QByteArray run(const char *program, const QStringList &arguments)
    {
        const auto end = runProgram(QLatin1String(program), arguments);
        said = end ? end->output : end.error().text.toUtf8();
        return said;
    }

    QTemporaryDir home;
    QByteArray said;
};

QTEST_MAIN(PdfTest)
#include "pdf_test.moc"
