#include "window/pagecanvas.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollArea>
#include <QTest>

namespace {

struct Log
{
    QStringList steps;
    int composed = 0, dpi = 0;
};

class Drag : public Gesture
{
public:
    Drag(Log &log, const Pointer &at) : log(log) { note("press", at); }
    void move(const Pointer &at) override { note("move", at); }
    void release(const Pointer &at) override { note("release", at); }
    void cancel() override { log.steps += "cancel"; }
    void paint(QPainter &painter) override { painter.fillRect(QRect(0, 0, 10, 10), Qt::blue); }

private:
    void note(const char *step, const Pointer &at)
    {
        log.steps += QStringLiteral("%1 %2,%3").arg(step).arg(at.at.x()).arg(at.at.y());
    }
    Log &log;
};

} // namespace

class PageCanvasTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void gestures();
    void scales();

private:
    std::unique_ptr<PageCanvas> canvas;
    Log log;
};

void PageCanvasTest::init()
{
    log = {};
    canvas = std::make_unique<PageCanvas>();
    canvas->setPage({200, 100}, [this](Canvas &page) {
        ++log.composed;
        log.dpi = page.dpiX();
        page.fill(QRect({}, page.size() / 2), 0x0000FF); // red in the first quarter
    });
    canvas->chooseGesture = [this](const Pointer &at) -> std::unique_ptr<Gesture> {
        return at.button == Qt::LeftButton ? std::make_unique<Drag>(log, at) : nullptr;
    };
    canvas->show();
    QVERIFY(QTest::qWaitForWindowExposed(canvas.get()));
}

void PageCanvasTest::gestures()
{
    const auto at = [this](int x, int y) { return canvas->toWidget(QPointF(x, y)).toPoint(); };
    QTest::mousePress(canvas.get(), Qt::RightButton, {}, at(1, 1));
    QVERIFY(!canvas->hasGesture());
    QTest::mousePress(canvas.get(), Qt::LeftButton, {}, at(20, 30));
    QTest::mouseMove(canvas.get(), at(25, 30));
    QCOMPARE(canvas->grab().toImage().pixelColor(at(5, 5)), QColor(Qt::blue));
    QTest::mouseRelease(canvas.get(), Qt::LeftButton, {}, at(300, -4));
    QTest::mousePress(canvas.get(), Qt::LeftButton, {}, at(0, 0));
    QTest::keyClick(canvas.get(), Qt::Key_Escape);
    QTest::mouseRelease(canvas.get(), Qt::LeftButton, {}, at(9, 9));
    QCOMPARE(log.steps, QStringList({"press 20,30", "move 25,30", "release 300,-4", "press 0,0", "cancel"}));

    // The other buttons: a right press gives up, and only the button that began it ends a gesture.
    int menus = 0;
    canvas->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(canvas.get(), &QWidget::customContextMenuRequested, [&menus] { ++menus; });
    const auto ask = [&] {
        QContextMenuEvent event(QContextMenuEvent::Mouse, at(1, 1), canvas->mapToGlobal(at(1, 1)));
        QCoreApplication::sendEvent(canvas.get(), &event);
    };
    log.steps.clear();
    QTest::mousePress(canvas.get(), Qt::LeftButton, {}, at(1, 1));
    QTest::mouseClick(canvas.get(), Qt::MiddleButton, {}, at(2, 2));
    QVERIFY(canvas->hasGesture());
    QTest::mousePress(canvas.get(), Qt::RightButton, {}, at(3, 3));
    ask();
    QTest::mouseRelease(canvas.get(), Qt::RightButton, {}, at(3, 3));
    QTest::mouseRelease(canvas.get(), Qt::LeftButton, {}, at(4, 4));
    QCOMPARE(log.steps, QStringList({"press 1,1", "cancel"}));
    QCOMPARE(menus, 0);
    QTest::mouseClick(canvas.get(), Qt::RightButton, {}, at(1, 1));
    ask();
    QCOMPARE(menus, 1);

    // Another window has got the release.
    QTest::mousePress(canvas.get(), Qt::LeftButton, {}, at(1, 1));
    QMouseEvent moved(QEvent::MouseMove, at(2, 2), canvas->mapToGlobal(at(2, 2)), Qt::NoButton, Qt::NoButton, {});
    QCoreApplication::sendEvent(canvas.get(), &moved);
    QVERIFY(!canvas->hasGesture());
    QCOMPARE(canvas->grab().toImage().pixelColor(at(5, 5)), QColor(Qt::red));
    QCOMPARE(log.composed, 1); // dragging never composes
}

void PageCanvasTest::scales()
{
    struct
    {
        double scale;
        int dpi;
        QSize shown;
    } const cases[] = {{0.25, 96, {50, 25}}, {1.25, 192, {250, 125}}, {0.5, 96, {100, 50}}};
    for (const auto &want : cases) {
        canvas->setScale(want.scale);
        QCOMPARE(canvas->picture().size(), want.shown);
        QCOMPARE(log.dpi, want.dpi);
        const QPointF corner = canvas->toWidget(QPointF(99, 49));
        QCOMPARE(canvas->toPage(corner), QPoint(99, 49));
        QCOMPARE(canvas->picture().pixelColor(want.shown.width() / 4, want.shown.height() / 4), QColor(Qt::red));
        QCOMPARE(canvas->picture().pixelColor(want.shown.width() * 3 / 4, 1), QColor(Qt::white));
    }
}

QTEST_MAIN(PageCanvasTest)
#include "pagecanvas_test.moc"
