#include "objectsheet.h"
#include "recordingcanvas.h"

#include "platform/imagecanvas.h"
#include "platform/pdf.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <QTransform>

namespace {

QImage cellImage(const SheetObject &object, int rotation, int dpi)
{
    QImage image(SheetCell * dpi / 96, SheetCell * dpi / 96, QImage::Format_RGB32);
    image.fill(Qt::white);
    ImageCanvas canvas(image, dpi);
    drawSheetObject(object, rotation, dpi, canvas);
    return image;
}

QRect inkOf(const QImage &image)
{
    QRect ink;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (qGray(image.pixel(x, y)) < 160)
                ink |= QRect(x, y, 1, 1);
    return ink;
}

// The darkest spot of the difference, when both are looked at from some distance.
int difference(const QImage &a, const QImage &b)
{
    const QSize far = a.size() / 10;
    const QImage x = a.scaled(far, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const QImage y = b.scaled(far, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    int most = 0;
    for (int row = 0; row < far.height(); ++row)
        for (int column = 0; column < far.width(); ++column)
            most = qMax(most, qAbs(qGray(x.pixel(column, row)) - qGray(y.pixel(column, row))));
    return most;
}

RenderState stateAt(int dpi)
{
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = dpi;
    return state;
}

TobBox boxOf(int width, int height)
{
    TobBox box;
    box.FontName = QStringLiteral("Arial");
    box.Width = width;
    box.Height = height;
    return box;
}

} // namespace

class ObjectsTest : public QObject
{
    Q_OBJECT

private slots:
    void everyObject_data()
    {
        QTest::addColumn<int>("index");
        for (int i = 0; i < sheetObjects().size(); ++i)
            QTest::newRow(sheetObjects()[i].name) << i;
    }

    // Turning an object is turning its picture, whatever its kind.
    void everyObject()
    {
        QFETCH(int, index);
        const SheetObject &object = sheetObjects()[index];
        const QImage upright = cellImage(object, 0, 300);
        for (const int rotation : {0, 90, 180, 270}) {
            const QImage fine = cellImage(object, rotation, 300);
            if (object.turns && rotation) {
                const int most = difference(fine, upright.transformed(QTransform().rotate(rotation)));

                QVERIFY2(most < 70, qPrintable(QStringLiteral("%1 degrees: %2").arg(rotation).arg(most)));
            }
            // A screen shows it where the printer puts it.
            const QRect printed = inkOf(fine), shown = inkOf(cellImage(object, rotation, 96));
            QVERIFY(!shown.isEmpty());
            const auto near = [](int pixel, int dot) { return qAbs(pixel - dot * 96 / 300.0) <= 2; };
            QVERIFY2(near(shown.left(), printed.left()) && near(shown.top(), printed.top()) &&
                         near(shown.right(), printed.right()) && near(shown.bottom(), printed.bottom()),
                     qPrintable(QStringLiteral("%1 degrees").arg(rotation)));
        }
    }

    // On screen and in a PDF a page is the same picture, and its text stays text.
    void sheetInPdf()
    {
        constexpr int Dpi = 200;
        const QTemporaryDir folder;
        const QString file = folder.filePath(QStringLiteral("sheet.pdf"));
        PdfSource source;
        source.sheet = [](int page, PdfPage &sheet) {
            sheet.dpiX = sheet.dpiY = Dpi;
            sheet.widthTenths = sheetSize(Dpi).width() * 254 / Dpi;
            sheet.heightTenths = sheetSize(Dpi).height() * 254 / Dpi;
            return page < sheetPages();
        };
        source.draw = [](int page, Canvas &canvas) -> Result<> {
            drawSheet(page, Dpi, canvas);
            return {};
        };
        QVERIFY(writePdfFile(file, source, {}));
        QCOMPARE(QProcess::execute(QStringLiteral("pdftoppm"),
                                   {"-r", QString::number(Dpi), "-png", file, folder.filePath(QStringLiteral("page"))}),
                 0);
        for (int page = 0; page < sheetPages(); ++page) {
            QImage shown(sheetSize(Dpi), QImage::Format_RGB32);
            shown.fill(Qt::white);
            ImageCanvas canvas(shown, Dpi);
            drawSheet(page, Dpi, canvas);
            const QImage printed(folder.filePath(QStringLiteral("page-%1.png").arg(page + 1)));
            QVERIFY(qAbs(printed.width() - shown.width()) <= 1 && qAbs(printed.height() - shown.height()) <= 1);
            const int most = difference(shown, printed.copy(shown.rect()));
            QVERIFY2(most < 70, qPrintable(QStringLiteral("page %1: %2").arg(page).arg(most)));
        }
        QProcess reader;
        reader.start(QStringLiteral("pdftotext"), {file, "-"});
        QVERIFY(reader.waitForFinished());
        QCOMPARE(QString::fromUtf8(reader.readAll()).count(QStringLiteral("é no dia 15. Após a data,")), 4);
    }

    void penWidths()
    {
        RecordingCanvas canvas;
        const auto widthAt = [&](int dpi, int style, int thickness) {
            return linePen(stateAt(dpi), Black, style, thickness).width;
        };
        QCOMPARE(widthAt(96, 0, 29), 10);
        QCOMPARE(widthAt(600, 0, 29), 62);
        QCOMPARE(widthAt(96, 0, 1), 1);
        QCOMPARE(widthAt(600, 2, 10), 6);
    }

    void grid()
    {
        RenderState state = stateAt(96);
        state.MeasureDpi = 96;
        TobBox box = boxOf(100, 20);
        const auto rows = [&] {
            RecordingCanvas canvas;
            DrawBox(state, box, canvas);
            QList<int> found;
            for (const auto &line : canvas.lines.first(canvas.lines.size() - 4))
                found += line.from.y();
            return found;
        };
        box.Lines = 3;
        QCOMPARE(rows(), QList<int>()); // too dense
        state.MeasureDpi = 600;         // what the printer has dots for is shown
        QCOMPARE(rows().size(), 2);
        state.MeasureDpi = 96;
        box.Height = 25;
        QCOMPARE(rows(), QList<int>({9, 17}));
        box.Lines = 0;
        QCOMPARE(rows(), QList<int>());
    }

    void roundedOnlyWhereThereIsRoom()
    {
        RenderState state = stateAt(96);
        TobBox box = boxOf(20, 20);
        box.RoundLU = box.RoundRU = box.RoundRD = box.RoundLD = 'S';
        RecordingCanvas canvas;
        DrawBox(state, box, canvas);
        QCOMPARE(canvas.shapes, 0);
        QCOMPARE(canvas.lines[0].from, QPoint(0, 0));
        box.Width = box.Height = 24;
        DrawBox(state, box, canvas);
        QCOMPARE(canvas.shapes, 4);
    }

    void groupMarks_data()
    {
        QTest::addColumn<QString>("marks");
        QTest::addColumn<bool>("single");
        QTest::addColumn<int>("filled");
        QTest::newRow("two") << "0,2" << false << 2;
        QTest::newRow("only the first counts") << "2,0" << true << 1;
        QTest::newRow("no numbers, no options") << "x,,123,7" << false << 0;
        QTest::newRow("more than there can be") << QStringLiteral("9,").repeated(256) + u'0' << false << 0;
    }
    void groupMarks()
    {
        QFETCH(QString, marks);
        QFETCH(bool, single);
        QFETCH(int, filled);
        RenderState state = stateAt(96);
        RecordingCanvas canvas;
        QList<GroupOption> places;
        DrawGroupBox(state, boxOf(300, 100), {{"a", "b", "c"}, marks, single, 0}, canvas, &places);
        QCOMPARE(canvas.shapes, 3 + filled); // a ring each, and the dots
        QCOMPARE(places.size(), 3);
        QCOMPARE(places[2].index, 2);
        QCOMPARE(places[0].bubble.x(), 16);
        QVERIFY(places[0].caption.left() > places[0].bubble.right());
    }

    void pictures_data()
    {
        QTest::addColumn<QSize>("frame");
        QTest::addColumn<int>("dpi");
        QTest::addColumn<char>("stretch");
        QTest::addColumn<bool>("turned");
        QTest::addColumn<QRect>("place");
        QTest::addColumn<QRect>("source");
        const QSize square(100, 100), large(300, 300), small(50, 50);
        QTest::newRow("stretched") << square << 96 << 'S' << false << QRect(0, 0, 100, 100) << QRect();
        QTest::newRow("made smaller") << square << 96 << 'A' << false << QRect(0, 0, 100, 50) << QRect();
        QTest::newRow("never larger") << large << 96 << 'A' << false << QRect(0, 0, 200, 100) << QRect(0, 0, 200, 100);
        QTest::newRow("cropped") << small << 96 << 'N' << false << QRect(0, 0, 50, 50) << QRect(0, 0, 50, 50);
        QTest::newRow("cropped, page turned")
            << small << 96 << 'N' << true << QRect(0, 0, 50, 50) << QRect(150, 50, 50, 50);
        QTest::newRow("page turned") << large << 96 << 'A' << true << QRect(100, 200, 200, 100)
                                     << QRect(0, 0, 200, 100);
        QTest::newRow("cropped in print")
            << QSize(313, 313) << 600 << 'N' << false << QRect(0, 0, 313, 313) << QRect(0, 0, 50, 50);
    }
    void pictures()
    {
        QFETCH(QSize, frame);
        QFETCH(int, dpi);
        QFETCH(char, stretch);
        QFETCH(bool, turned);
        QFETCH(QRect, place);
        QFETCH(QRect, source);
        TobImage image;
        image.Width = frame.width();
        image.Height = frame.height();
        image.Picture = Picture(QImage(200, 100, QImage::Format_RGB32));
        image.Stretch = stretch;
        RenderState state = stateAt(dpi);
        RecordingCanvas canvas(dpi);
        DrawImage(state, image, frame, turned, canvas);
        QCOMPARE(canvas.pictures.value(0), std::pair(place, source));
    }

    void quarterTurns()
    {
        QImage image(3, 2, QImage::Format_RGB32);
        image.fill(Qt::white);
        image.setPixel(0, 0, qRgb(0, 0, 0));
        const auto black = [&](int from, int to) {
            const QImage turned = RotateBitmap(from, to, Picture(image)).image();
            return std::pair(turned.size(), inkOf(turned).topLeft());
        };
        QCOMPARE(black(0, 90), std::pair(QSize(2, 3), QPoint(1, 0)));
        QCOMPARE(black(270, 0), std::pair(QSize(2, 3), QPoint(1, 0)));
        QCOMPARE(black(0, 180), std::pair(QSize(3, 2), QPoint(2, 1)));
        QCOMPARE(black(0, 45), std::pair(QSize(3, 2), QPoint(0, 0)));
    }
};

QTEST_MAIN(ObjectsTest)
#include "objects_test.moc"
