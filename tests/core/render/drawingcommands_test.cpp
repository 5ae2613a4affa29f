#include "recordingcanvas.h"

#include "render/drawingcommands.h"
#include "render/renderers.h"

#include <QTest>

class DrawingCommandsTest : public QObject
{
    Q_OBJECT

    // Draws lines as they stand in a data file, for the first record of a page.
    RecordingCanvas drawn(const QStringList &lines, const CommandPlace &place = {}, int dpi = 96)
    {
        RenderState state;
        state.RenderDpiX = state.RenderDpiY = dpi;
        RecordingCanvas canvas(dpi);
        for (const QString &line : lines)
            DrawCommandLine(state, command, place, QStringLiteral("01") + line.mid(2), canvas);
        return canvas;
    }

    DrawCommandState command;

private slots:
    void init() { command = {}; }

    void texts()
    {
        const RecordingCanvas canvas = drawn({"@@T,1.5,2,1,Total: 1,234.00", "@@T,4,2,2,abc", "@@T,4,2,3,abc",
                                              "@@T,1,1", "@@t, 1.2345 ,0,7,x", "@@T,-0.5,0,1,y", "@@X,1,2"});
        const int width = MeasureText({}, command, u"abc").width();
        QCOMPARE(canvas.textsOnly(), QStringList({"Total: 1,234.00", "abc", "abc", "abc", "x", "y"}));
        QCOMPARE(canvas.texts[0].at, QPoint(144, 192));
        QCOMPARE(canvas.texts[1].at, QPoint(384 - width, 192));
        QCOMPARE(canvas.texts[2].at, QPoint(384 - width / 2, 192));
        QCOMPARE(canvas.texts[3].at, QPoint(96, 96));
        QCOMPARE(canvas.texts[4].at, QPoint(118, 0));
        QCOMPARE(canvas.texts[5].at, QPoint(-48, 0));
    }

    // An empty value must not bring back the text of the document before.
    void emptyTextIsNoOldText()
    {
        QCOMPARE(drawn({"@@T,1,1,1,Maria", "@@T,1,2,1,"}).textsOnly(), QStringList({"Maria"}));
    }

    void fonts()
    {
        drawn({"@@F,Courier New,0,000000255,12,S"});
        QCOMPARE(command.FontName, QStringLiteral("Courier New"));
        QCOMPARE(command.FontColor, 0xFF0000);
        QCOMPARE(command.FontSize, 12);
        QCOMPARE(command.Bold, 'S');
        drawn({"@@F,Times New Roman"});
        QCOMPARE(command.FontSize, 12);
        QCOMPARE(command.Bold, 'S');
        drawn({"@@F,,,,14", "@@T,1,1,1,x"});
        QCOMPARE(command.FontName, QStringLiteral("Arial"));
        QCOMPARE(command.FontSize, 10);
        QCOMPARE(command.Bold, 'N');
    }

    void emptySizeStaysReadable()
    {
        const int width = drawn({"@@T,1,1,1,abc"}).texts[0].width;
        QCOMPARE(drawn({"@@F,Arial,0,0,,N", "@@T,1,1,1,abc"}).texts[0].width, width);
    }

    // An index notes what each page finds, without drawing the pages before it.
    void followingLeavesWhatDrawingLeaves()
    {
        DrawCommandState followed;
        for (const char *line : {"@@T,1,1,1,um", "@@F,Courier New,0,255000000,8,N,S", "@@L,1,1,2,2",
                                 "@@T,1,1,1,dois, três", "@@F,,,,9", "@@T,2,2"}) {
            drawn({QString::fromUtf8(line)});
            FollowCommandLine(followed, QStringLiteral("01") + QString::fromUtf8(line).mid(2));
            QVERIFY(followed == command);
        }
    }

    void lines_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<QPoint>("from");
        QTest::addColumn<QPoint>("to");
        QTest::newRow("horizontal") << "@@L,1,1,5,1" << QPoint(96, 96) << QPoint(480, 96);
        QTest::newRow("vertical") << "@@L,1,1,1,2" << QPoint(96, 96) << QPoint(96, 192);
        QTest::newRow("rising") << "@@L,1,3,5,1" << QPoint(96, 288) << QPoint(480, 96);
        QTest::newRow("falling to the left") << "@@L,5,1,1,3" << QPoint(480, 96) << QPoint(96, 288);
    }
    void lines()
    {
        QFETCH(QString, command);
        const RecordingCanvas canvas = drawn({command, command + QStringLiteral(",99,255000000")});
        QTEST(canvas.lines[0].from, "from");
        QTEST(canvas.lines[0].to, "to");
        QCOMPARE(canvas.lines[1].pen.color, 0xFF);
        QCOMPARE(canvas.lines[1].pen.width, 6); // the thickest there is
    }

    void boxes()
    {
        RecordingCanvas canvas = drawn({"@@R,1,1,3,2"});
        QCOMPARE(canvas.lines.size(), 4);
        QCOMPARE(canvas.fills.size(), 0);
        canvas = drawn({"@@B,1,1,3,2", "@@B,3,2,1,1,1,0,200200200"});
        QCOMPARE(canvas.fills[0].color, Black);
        QCOMPARE(canvas.fills[0].box, QRect(96, 96, 192, 96));
        QCOMPARE(canvas.fills[1].color, 0xC8C8C8);
        QCOMPARE(canvas.fills[1].box, canvas.fills[0].box);
        canvas = drawn({"@@B,1,1,3,2,1,000000000,200200200,S,S,S,S,G"});
        QCOMPARE(canvas.shapes, 5); // the filled box and its four arcs
    }

    void pageTurned()
    {
        const CommandPlace place{100, 200, 10, 20, true, 4800, 6000};
        const RecordingCanvas canvas = drawn({"@@T,1,2,1,abc", "@@L,1,1,3,1"}, place, 600);
        QCOMPARE(canvas.texts[0].degrees, 180);
        // The text begins at its right end, as far from the page's other corner.
        QCOMPARE(canvas.texts[0].at, QPoint(4800 - (600 + 100 - 10) - 2 * 10, 6000 - (1200 + 200 - 20) - 2 * 20));
        QCOMPARE(canvas.lines[0].to.x() - canvas.lines[0].from.x(), 1200 - canvas.lines[0].pen.width);
    }

    void whateverADataFileSays()
    {
        drawn({"@@", "@@T", "@@T,", "@@F,", "@@F,Arial,99999999999,-1,-5", "@@T,99999999999,-9999999,3,z",
               "@@L,2147483647,-2147483648,5.x,.", "@@B,-100000,-100000,100000,100000,-4,x,y,S,s,S,S,Q", "@@R,,,,,,"},
              {}, 1200);
    }
};

QTEST_MAIN(DrawingCommandsTest)
#include "drawingcommands_test.moc"
