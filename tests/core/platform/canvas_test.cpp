#include "platform/imagecanvas.h"

#include <QTest>

#include <functional>
#include <thread>

using Drawing = std::function<void(Canvas &)>;
Q_DECLARE_METATYPE(Drawing)

namespace {

QImage blank(int width, int height, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(width, height, format);
    image.fill(format == QImage::Format_Mono ? 1 : 0xFFFFFFFF);
    return image;
}

QImage drawn(QSize size, const Drawing &drawing, int dpi = 96, QImage::Format format = QImage::Format_RGB32)
{
    QImage image = blank(size.width(), size.height(), format);
    ImageCanvas canvas(image, dpi);
    drawing(canvas);
    return image;
}

QString art(const QImage &image)
{
    QString text;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            text += qGray(image.pixel(x, y)) < 128 ? u'#' : u'.';
        text += u'\n';
    }
    return text;
}

// The smallest box that holds all ink.
QRect inkOf(const QImage &image)
{
    QRegion ink;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (qGray(image.pixel(x, y)) < 128)
                ink += QRect(x, y, 1, 1);
    return ink.boundingRect();
}

int darkDots(const QImage &image)
{
    return int(art(image).count(u'#'));
}

void useFont(Canvas &canvas, const char *name = "Arial", int points = 10, bool bold = false, bool italic = false)
{
    canvas.setTextStyle({&SizedFont::get(QLatin1String(name), points, canvas.dpiY(), bold, italic)});
}

const Drawing Zigzag = [](Canvas &canvas) {
    const QPoint points[] = {{3, 3}, {50, 30}, {3, 30}, {50, 3}, {20, 38}};
    canvas.polyline(points);
};

} // namespace

class CanvasTest : public QObject
{
    Q_OBJECT

private slots:
    void shapesTouchTheDotsTheyShould_data()
    {
        QTest::addColumn<Drawing>("drawing");
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *name, const Drawing &drawing, const char *expected) {
            QTest::newRow(name) << drawing << QString::fromLatin1(expected);
        };
        row(
            "a line leaves out its last dot",
            [](Canvas &canvas) {
                canvas.line({1, 1}, {6, 1});
            },
            "........\n.#####..\n........\n........\n");
        row(
            "also backwards",
            [](Canvas &canvas) {
                canvas.line({6, 1}, {1, 1});
            },
            "........\n..#####.\n........\n........\n");
        row(
            "and across",
            [](Canvas &canvas) {
                canvas.line({0, 0}, {3, 3});
            },
            "#.......\n.#......\n..#.....\n........\n");
        row(
            "a pen of two dots lies before its coordinate",
            [](Canvas &canvas) {
                canvas.setPen({Black, 2});
                canvas.line({2, 2}, {6, 2});
            },
            "........\n.######.\n.######.\n........\n");
        row(
            "a box touches as many dots as it is wide",
            [](Canvas &canvas) {
                canvas.rectangle({1, 0, 6, 4});
            },
            ".######.\n.#....#.\n.#....#.\n.######.\n");
        row(
            "without a pen the brush fills all of it",
            [](Canvas &canvas) {
                canvas.setPen({Black, 1, PenStyle::Clear});
                canvas.setBrush({Black, BrushStyle::Solid});
                canvas.rectangle({1, 1, 6, 2});
            },
            "........\n.######.\n.######.\n........\n");
        row(
            "a frame stays inside",
            [](Canvas &canvas) {
                canvas.setPen({Black, 2, PenStyle::InsideFrame});
                canvas.rectangle({0, 0, 8, 4});
            },
            "########\n########\n########\n########\n");
        row(
            "clips nest",
            [](Canvas &canvas) {
                canvas.pushClip({0, 0, 5, 4});
                canvas.pushClip({3, 1, 5, 2});
                canvas.fill(QRect(0, 0, 8, 4), Black);
                canvas.popClip();
                canvas.fill(QRect(0, 3, 8, 1), Black);
            },
            "........\n...##...\n...##...\n#####...\n");
    }
    void shapesTouchTheDotsTheyShould()
    {
        QFETCH(Drawing, drawing);
        QFETCH(QString, expected);
        QCOMPARE(art(drawn({8, 4}, drawing)), expected);
        QCOMPARE(art(drawn({8, 4}, drawing, 96, QImage::Format_Mono)), expected);
    }

    void smallCirclesAreEvenOnAllSides()
    {
        for (const int size : {7, 10, 12}) {
            const QImage image = drawn({size, size}, [=](Canvas &canvas) { canvas.ellipse({0, 0, size, size}); });
            QVERIFY(inkOf(image) == image.rect());
            QCOMPARE(image.mirrored(true, false), image);
            QCOMPARE(image.mirrored(false, true), image);
        }
    }

    void dashesLookAlikeAtEveryResolution()
    {
        // One inch holds four dashes of 18/96 with 6/96 between them.
        for (const int dpi : {96, 300, 600}) {
            const QImage image = drawn(
                {dpi, 1},
                [&](Canvas &canvas) {
                    canvas.setPen({Black, 5, PenStyle::Dash});
                    canvas.line({0, 0}, {dpi, 0});
                },
                dpi);
            QCOMPARE(art(image).count(QStringLiteral("#.")), 4);
            QVERIFY(std::abs(darkDots(image) - dpi * 3 / 4) <= 2);
        }
    }

    void lightTextIsReadOnEveryGround()
    {
        const auto text = [](Color ground, Color color) {
            return darkDots(drawn(
                {200, 30},
                [=](Canvas &canvas) {
                    canvas.fill(QRect(0, 0, 200, 30), ground);
                    useFont(canvas, "Arial", 16);
                    canvas.setTextStyle({canvas.currentTextStyle().font, color});
                    canvas.text({10, 2}, u"Total a pagar");
                },
                96, QImage::Format_Mono));
        };
        constexpr int All = 200 * 30, Amber = 0x2DAEF6;
        const int ink = text(White, Black);
        QVERIFY(ink > 100);
        QCOMPARE(text(White, Amber), ink);
        QCOMPARE(text(Black, Amber), All - ink);
        QCOMPARE(text(Black, White), All - ink);
        QCOMPARE(text(White, White), 0);
    }

    void shadesOfOneBit()
    {
        const auto line = [](Color color, int width) {
            return darkDots(drawn(
                {64, 32},
                [=](Canvas &canvas) {
                    canvas.setPen({color, width});
                    canvas.line({-20, 16}, {84, 16});
                },
                96, QImage::Format_Mono));
        };
        QCOMPARE(line(0xC0C0C0, 7), 64 * 7);
        QCOMPARE(line(0xC0C0C0, 16), 64 * 16 / 8);
        QCOMPARE(line(White, 16), 0);
        const auto fill = [](Color color) {
            return darkDots(drawn(
                {64, 32}, [=](Canvas &canvas) { canvas.fill(QRect(0, 0, 64, 32), color); }, 96, QImage::Format_Mono));
        };
        QVERIFY(fill(0xFDFDFD) > 0);
        QCOMPARE(fill(White), 0);
    }

    void invertingTwiceRestores_data()
    {
        QTest::addColumn<Drawing>("drawing");
        QTest::newRow("handle") << Drawing([](Canvas &canvas) {
            canvas.setPen({Black, 5});
            canvas.line({10, 10}, {11, 10});
            canvas.rectangle({5, 5, 30, 20});
        });
        QTest::newRow("dotted band") << Drawing([](Canvas &canvas) {
            canvas.setPen({Black, 1, PenStyle::Dot});
            canvas.rectangle({5, 5, 40, 30});
        });
        QTest::newRow("line that crosses itself") << Zigzag;
        QTest::newRow("coloured region") << Drawing([](Canvas &canvas) {
            const QRect boxes[] = {{5, 5, 20, 20}, {15, 15, 20, 20}};
            canvas.fill(boxes, 0xFF0000);
        });
        QTest::newRow("text") << Drawing([](Canvas &canvas) {
            useFont(canvas);
            canvas.text({5, 5}, u"Wave");
        });
    }
    void invertingTwiceRestores()
    {
        QFETCH(Drawing, drawing);
        for (const auto format : {QImage::Format_RGB32, QImage::Format_Mono}) {
            const QImage before = drawn(
                {60, 40},
                [](Canvas &canvas) {
                    canvas.fill(QRect(10, 0, 20, 40), 0x00C0FF);
                    canvas.fill(QRect(20, 0, 20, 20), Black);
                },
                96, format);
            QImage image = before;
            ImageCanvas canvas(image, 96);
            canvas.setMode(DrawMode::Invert);
            drawing(canvas);
            QVERIFY(image != before);
            drawing(canvas);
            QCOMPARE(image, before);
        }
    }

    void andLeavesWhatLiesUnderWhite()
    {
        QImage half = blank(2, 1);
        half.setPixel(0, 0, qRgb(255, 0, 0));
        const QImage image = drawn({4, 2}, [&](Canvas &canvas) {
            canvas.fill(QRect(0, 0, 4, 2), 0xFF0000);
            canvas.setMode(DrawMode::And);
            canvas.picture({0, 0, 4, 2}, Picture(half));
        });
        QCOMPARE(image.pixel(0, 0), qRgb(0, 0, 0)); // red and blue have nothing in common
        QCOMPARE(image.pixel(3, 1), qRgb(0, 0, 255));
    }

    void widthsAreWholeDotsOfTheFont()
    {
        const SizedFont &font = SizedFont::get(QStringLiteral("Arial"), 10, 600);
        QCOMPARE(font.em, 83);
        QCOMPARE(font.width(u'0'), 46); // 1139 of 2048 units
        QCOMPARE(font.width(u"AV0€\u0001"),
                 font.width(u'A') + font.width(u'V') + font.width(u'0') + font.width(u'€') + font.width(u' '));
        QCOMPARE(SizedFont::get(QStringLiteral("Courier New"), 10, 300).width(u"iW"), 2 * 25);
        QCOMPARE(&SizedFont::get(QStringLiteral("Arial"), 10, 600), &font);
        // A family that this machine lacks is as wide as the one that stands for it.
        QCOMPARE(SizedFont::get(QStringLiteral("No Such Times"), 12, 600).width(u"Wave"),
                 SizedFont::get(QStringLiteral("Times New Roman"), 12, 600).width(u"Wave"));
    }

    void textFillsItsWidth()
    {
        for (const int width : {60, 100, 173, 240}) {
            const QRect ink = inkOf(drawn({260, 60}, [&](Canvas &canvas) {
                useFont(canvas, "Arial", 24);
                canvas.text({5, 5}, u"HHHHH", 0, width);
            }));
            const int margin = ink.left() - 5;
            QVERIFY(std::abs(ink.right() + 1 + margin - (5 + width)) <= 1);
        }
    }

    void turnedTextIsTheSameText()
    {
        const auto inkAt = [](int degrees) {
            return inkOf(drawn(
                             {200, 200},
                             [&](Canvas &canvas) {
                                 useFont(canvas, "Arial", 20);
                                 canvas.text({100, 100}, u"Fa", degrees);
                             },
                             96, QImage::Format_Mono))
                .translated(-100, -100);
        };
        const QRect flat = inkAt(0);
        QVERIFY(flat.left() >= 0 && flat.top() > 0);
        for (const int degrees : {90, 180, 270}) {
            const QRect turned = QTransform().rotate(degrees).mapRect(QRectF(flat)).toAlignedRect();
            const QRect ink = inkAt(degrees);
            QVERIFY((ink.topLeft() - turned.topLeft()).manhattanLength() <= 2);
            QVERIFY((ink.bottomRight() - turned.bottomRight()).manhattanLength() <= 2);
        }
    }

    void textIsCutToItsClip()
    {
        const QRect clip(10, 10, 30, 8);
        const QImage image = drawn({100, 40}, [&](Canvas &canvas) {
            useFont(canvas, "Arial", 14);
            canvas.text({5, 5}, u"MMMMMMM", 0, -1, clip);
        });
        QVERIFY(!inkOf(image).isEmpty());
        QVERIFY(clip.contains(inkOf(image)));
    }

    void missingStylesAreMade()
    {
        const auto textIn = [](bool bold, bool italic) {
            return drawn({200, 60}, [=](Canvas &canvas) {
                useFont(canvas, "Noto Sans Mono", 30, bold, italic);
                canvas.text({5, 5}, u"TTT", 0);
            });
        };
        const QImage plain = textIn(false, false);
        QVERIFY(darkDots(textIn(true, false)) > darkDots(plain) * 11 / 10);
        QVERIFY(inkOf(textIn(false, true)).right() > inkOf(plain).right());
    }

    void aRunLeavesNoTrace()
    {
        QImage image = blank(10, 10);
        ImageCanvas canvas(image, 96);
        canvas.setPen({0x0000FF, 3});
        QVERIFY(canvas.beginRun({1}));
        QCOMPARE(canvas.currentPen(), Pen());
        canvas.setPen({0xFF0000, 2});
        canvas.endRun();
        QCOMPARE(canvas.currentPen(), (Pen{0x0000FF, 3}));
    }

    void threadsDrawTheSame()
    {
        const auto page = [] {
            return drawn({300, 200}, [](Canvas &canvas) {
                int y = 0;
                for (const char *name : {"Arial", "Times New Roman", "DejaVu Sans", "Courier New"})
                    for (int points = 6; points < 11; ++points) {
                        useFont(canvas, name, points, points % 2, points % 3);
                        canvas.text({3, y += 9}, u"Ação e reação");
                    }
            });
        };
        std::vector<QImage> images(8);
        std::vector<std::thread> threads;
        for (QImage &image : images)
            threads.emplace_back([&] { image = page(); });
        for (std::thread &thread : threads)
            thread.join();
        for (const QImage &image : images)
            QCOMPARE(image, page());
    }
};

QTEST_MAIN(CanvasTest)
#include "canvas_test.moc"
