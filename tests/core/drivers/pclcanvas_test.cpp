#include "drivers/pcljob.h"
#include "ghostpcl.h"
#include "platform/imagecanvas.h"

#include <QBuffer>
#include <QTest>

namespace {

constexpr PclSheet A4{.tenths = {2100, 2970}};

int differentDots(const QImage &a, const QImage &b)
{
    int count = 0;
    const QSize size = a.size().boundedTo(b.size()); // a printer's sheet may be a dot shorter
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            count += qGray(a.pixel(x, y)) != qGray(b.pixel(x, y));
    return count;
}

// What a canvas of dots shows of the same drawing, on the whole sheet.
QImage expectedPage(const PclSheet &sheet, int dpi, const std::function<void(Canvas &)> &draw)
{
    const QRect area = sheet.area(dpi);
    QImage dots = blankDots(area.size());
    ImageCanvas canvas(dots, dpi);
    draw(canvas);
    QImage whole = blankDots({area.width() + 2 * area.x(), area.height()});
    ImageCanvas(whole, dpi).picture(area, Picture(dots.convertToFormat(QImage::Format_RGB32)));
    return whole;
}

} // namespace

class PclCanvasTest : public QObject
{
    Q_OBJECT

private slots:
    void printsWhatOtherCanvasesShow_data()
    {
        QTest::addColumn<int>("dpi");
        QTest::newRow("300 dpi") << 300;
        QTest::newRow("600 dpi") << 600;
    }
    void printsWhatOtherCanvasesShow()
    {
        QFETCH(int, dpi);
        const auto at = [dpi](int tenths) { return tenths * dpi / 254; };
        const auto font = [dpi](int points, bool bold = false) {
            return &SizedFont::get(QStringLiteral("Arial"), points, dpi, bold);
        };
        const auto draw = [&](Canvas &canvas) {
            canvas.setTextStyle({.font = font(12)});
            canvas.text({at(100), at(100)}, u"Plain text, \x201Cquoted\x201D \x2013 ação €");
            canvas.text({at(100), at(200)}, u"spread over more", 0, at(1200));
            canvas.text({at(1200), at(100)}, QStringLiteral("data with\x1B"
                                                            "E commands\f and\n ends"));
            canvas.text({at(1500), at(300)}, u"upside down", 180);
            canvas.text({at(1700), at(300)}, u"downwards", 90);
            canvas.text({at(100), at(300)}, u"cut below", 0, -1, QRect(0, 0, at(2000), at(330)));
            canvas.setTextStyle({.font = font(14, true), .underline = true, .strikeOut = true});
            canvas.text({at(100), at(400)}, u"under and through");

            canvas.fill(QRect(at(100), at(500), at(1500), at(200)), Black);
            canvas.setTextStyle({.font = font(20, true), .color = White});
            canvas.text({at(150), at(540)}, u"white on black");
            canvas.setTextStyle({.font = font(20, true), .color = 0x2DAEF6});
            canvas.text({at(1000), at(540)}, u"amber");
            canvas.text({at(1000), at(740)}, u"amber");

            canvas.setBrush({0xC0C0C0, BrushStyle::Solid});
            canvas.ellipse({at(100), at(900), at(400), at(300)});
            canvas.setBrush({0x404040, BrushStyle::Solid});
            canvas.rectangle({at(300), at(1000), at(400), at(300)});
            canvas.setTextStyle({.font = font(10)});
            canvas.text({at(150), at(1000)}, u"on a shade");
            canvas.setBrush({White, BrushStyle::Solid});
            canvas.roundedRectangle({at(400), at(1050), at(200), at(100)}, at(30), at(30));
            canvas.setBrush({Black, BrushStyle::DiagonalCross});
            canvas.rectangle({at(900), at(900), at(400), at(300)});
            canvas.fill(QRect(at(1400), at(900), at(200), at(300)), 0x808080);
            canvas.fill(QRect(at(1250), at(1000), at(250), at(100)), 0xC0C0C0);
            canvas.setPen({0xC0C0C0, 40, PenStyle::Solid});
            canvas.line({at(300), at(1700)}, {at(1500), at(1700)});
            canvas.setTextStyle({.font = font(8)});
            canvas.text({at(400), at(1690)}, u"on a thick line");
            canvas.setPen({Black, 5, PenStyle::Dash});
            canvas.line({at(100), at(1400)}, {at(1800), at(1500)});
        };
        PclSource source;
        source.sheet = [](int page, PclSheet &sheet) {
            sheet = A4;
            return page == 0;
        };
        source.draw = [&](int, Canvas &canvas) -> Result<> {
            draw(canvas);
            return {};
        };
        QBuffer job;
        job.open(QIODevice::WriteOnly);
        QVERIFY(writePcl(job, source, {}, {.dpi = dpi}));
        const QList<QImage> pages = printedPcl(job.data(), dpi);
        QCOMPARE(pages.size(), 1);
        QCOMPARE(differentDots(pages[0], expectedPage(A4, dpi, draw)), 0);
    }
};

QTEST_MAIN(PclCanvasTest)
#include "pclcanvas_test.moc"
