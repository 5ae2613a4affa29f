#include "controls/colorsection.h"
#include "sampleforms.h"

#include "platform/messages.h"

#include <QTest>

// The controls that dialogs share.
class ControlsTest : public QObject
{
    Q_OBJECT

private slots:
    void lengths_data()
    {
        QTest::addColumn<int>("unit");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<int>("pixels");
        QTest::addColumn<QString>("shown");

        using namespace MeasureUnit;
        QTest::newRow("pixels") << int(Pixels) << "120" << 120 << "120";
        QTest::newRow("rounds up to what is stored") << int(Inches) << "0.999" << 96 << "1.000";
        QTest::newRow("a comma") << int(Inches) << "1,5" << 144 << "1.500";
        QTest::newRow("a point") << int(Centimetres) << "5.08" << 192 << "5.080";
        QTest::newRow("too much") << int(Centimetres) << "99" << 400 << "10.583";
        QTest::newRow("less than nothing") << int(Pixels) << "-3" << 0 << "0";
        QTest::newRow("nothing typed") << int(Inches) << "" << 96 << "1.000";
    }
    void lengths()
    {
        QFETCH(int, unit);
        QFETCH(QString, typed);
        QFETCH(QString, shown);
        LengthBox box;
        box.setLimits(0, 400);
        box.setPixels(96);
        box.setUnit(unit);
        box.show();
        QVERIFY(QTest::qWaitForWindowActive(&box));
        QTest::mouseClick(box.findChild<QLineEdit *>(), Qt::LeftButton); // selects all
        QTest::keyClick(&box, Qt::Key_Delete);
        QTest::keyClicks(&box, typed);
        QTest::keyClick(&box, Qt::Key_Return);
        QTEST(box.pixels(), "pixels");
        QCOMPARE(box.cleanText(), shown);
    }

    void colorGrid()
    {
        TImpColorGrid grid;
        grid.resize(170, 130);
        grid.show();
        QCOMPARE(grid.size(), QSize(168, 128));
        grid.choose(0xC80000);
        QCOMPARE(grid.Monocromatico(), 2);
        QCOMPARE(grid.ForegroundIndex(), 3); // two cells have this colour

        int clicks = 0;
        connect(&grid, &TImpColorGrid::clicked, [&] { ++clicks; });
        QTest::mouseClick(&grid, Qt::LeftButton, {}, {50, 70}); // the second column, the third row
        QCOMPARE(grid.ForegroundIndex(), 9);
        QTest::mouseClick(&grid, Qt::RightButton, {}, {5, 5});
        QCOMPARE(grid.ForegroundIndex(), 9);
        QCOMPARE(grid.BackgroundIndex(), 0);
        const struct
        {
            int from;
            Qt::Key key;
            int to;
        } moves[] = {{15, Qt::Key_Right, 0}, {2, Qt::Key_Up, 13},   {13, Qt::Key_Down, 2},
                     {0, Qt::Key_Up, 15},    {15, Qt::Key_Down, 0}, {0, Qt::Key_Left, 15}};
        for (const auto &[from, key, to] : moves) {
            grid.SetSelection(from);
            QTest::keyClick(&grid, key);
            QCOMPARE(grid.Selection(), to);
        }
        QTest::keyClick(&grid, Qt::Key_F);
        QCOMPARE(grid.ForegroundIndex(), 15);
        QCOMPARE(clicks, 2);
    }

    void aColorOfNoPaletteStays()
    {
        Color color = 0x123456;
        TFrmCor form(color);
        form.show();
        QCOMPARE(form.findChild<QSpinBox *>("Red")->value(), 0x56);
        form.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(color, 0x123456);

        TFrmCor changed(color);
        changed.show();
        changed.findChild<QSpinBox *>("Blue")->setValue(255);
        QCOMPARE(color, 0xFF3456);
        changed.reject();
        QCOMPARE(color, 0x123456);
    }

    void aNumberMayBeMissing()
    {
        Dataset pages(pageTable());
        class Range : public Form
        {
        public:
            explicit Range(Dataset &pages) : Form("Intervalo")
            {
                optional("RANGEMIN", "Mínimo", {pages, {"VIAS"}}, 2);
                confirmRow("btnconfirma", "Con&firma", pages);
            }
        } form(pages);
        form.show();
        auto *least = form.findChild<QLineEdit *>("RANGEMIN");
        QCOMPARE(least->text(), "1,00");
        least->clear();
        QVERIFY(pages.isNull({"VIAS"}));
        QTest::keyClicks(least, "-7,x0");
        QCOMPARE(least->text(), "-7,0"); // not rewritten while it is typed in
        form.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(least->text(), "-7,00");
        QCOMPARE(pages.integer({"VIAS"}), -7);
        least->selectAll();
        QTest::keyClicks(least, "5.000"); // as people write thousands
        QCOMPARE(pages.integer({"VIAS"}), 5000);
    }

    void gridAndRowAreOne()
    {
        Dataset pages(pageTable());
        RowsView grid(pages, {{{"DESCRIPTION"}, "Nome"}});
        grid.show();
        pages.last();
        QCOMPARE(grid.currentIndex().row(), 1);
        grid.setCurrentIndex(grid.model()->index(0, 0));
        QCOMPARE(pages.text({"DESCRIPTION"}), "ETIQ");
        pages.set({"DESCRIPTION"}, "NOVA");
        QVERIFY(pages.post());
        QCOMPARE(grid.model()->index(0, 0).data().toString(), "NOVA");

        auto *told = new ScriptedMessages;
        const auto before = installMessages(std::unique_ptr<Messages>(told));
        pages.set({"DESCRIPTION"}, "OUTRA");
        grid.setCurrentIndex(grid.model()->index(1, 0));
        QTRY_COMPARE(told->said, QStringList("Alterações Pendentes"));
        QCOMPARE(grid.currentIndex().row(), 0);
        QCOMPARE(pages.state(), Dataset::State::Edit);
        grid.leaveRow = [&] { return bool(pages.post()); };
        grid.setCurrentIndex(grid.model()->index(1, 0));
        QCOMPARE(pages.text({"DESCRIPTION"}), "FICHA");
        QCOMPARE(grid.model()->index(0, 0).data().toString(), "OUTRA");
        installMessages(nullptr);
    }
};

QTEST_MAIN(ControlsTest)
#include "controls_test.moc"
