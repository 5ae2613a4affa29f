#include "dialogs/preferences.h"
#include "dialogs/styles.h"
#include "finding.h"
#include "platform/messages.h"
#include "programfolder.h"
#include "store/columns.h"
#include "store/referencetables.h"

#include <QRadioButton>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

// How objects look: lines, boxes, texts, and what new objects begin with.
class StyleDialogsTest : public QObject
{
    Q_OBJECT

    static void inNextDialog(const std::function<void(QWidget &)> &work)
    {
        QTimer::singleShot(0, [work] { work(*QApplication::activeModalWidget()); });
    }

private slots:
    void cleanupTestCase() { installMessages(nullptr); }

    void onlySolidLinesHaveAThickness()
    {
        LineRecord line{.color = 0x123456, .style = 0, .height = 8};
        TFrmCorLine dialog(line);
        dialog.show();
        auto *thickness = find<QSpinBox>(dialog, "LINEHEIGHT");
        thickness->selectAll();
        QTest::keyClicks(thickness, "40");
        find<QComboBox>(dialog, "LINESTYLE")->setCurrentIndex(0);
        QTest::keyClick(thickness, Qt::Key_Return);
        QCOMPARE(line.height, 16);

        LineRecord dotted{.color = 0, .style = 0, .height = 8};
        TFrmCorLine second(dotted);
        second.show();
        find<QComboBox>(second, "LINESTYLE")->setCurrentIndex(2);
        find<QComboBox>(second, "LINESTYLE")->setCurrentIndex(0);
        find(second, "btnconfirma")->click();
        QCOMPARE(dotted.height, 1);
        QCOMPARE(line.color, 0x123456); // no palette has it
    }

    void textStylesThatFitEachOther_data()
    {
        QTest::addColumn<int>("mode");
        QTest::addColumn<QString>("given"); // border, word wrap, size by the text, border format
        QTest::addColumn<QString>("answered");

        QTest::newRow("title of a box") << 1 << "SXS3"
                                        << "SNN0";
        QTest::newRow("memo") << 2 << "SXN3"
                              << "SXN0";
        QTest::newRow("no border, no format") << 3 << "NSN3"
                                              << "NSN0";
        QTest::newRow("a cell for each letter") << 3 << "SSN1"
                                                << "SNN1";
        QTest::newRow("sized by the text") << 3 << "SXS0"
                                           << "SNS0";
        QTest::newRow("all fits") << 3 << "XXN0"
                                  << "XXN0";
    }
    void textStylesThatFitEachOther()
    {
        QFETCH(int, mode);
        QFETCH(QString, given);
        QFETCH(QString, answered);
        TextObjectStyle style{.border = given[0].toLatin1(),
                              .wordWrap = given[1].toLatin1(),
                              .formatBorder = given[3].digitValue(),
                              .autoSize = given[2].toLatin1(),
                              .spacing = {}};
        Tfrmtextstyle dialog(style, TextClass(mode));
        dialog.show();
        find(dialog, "btnconfirma")->click();
        QCOMPARE(QString(QLatin1Char(style.border)) + QLatin1Char(style.wordWrap) + QLatin1Char(style.autoSize) +
                     QString::number(style.formatBorder),
                 answered);
    }

    void linesOfABox()
    {
        BoxStyle box{.roundLU = 'S', .lines = {}};
        box.lines[4].height = 7;
        TFrmBoxStyle dialog(box);
        dialog.show();
        find(dialog, "SE")->click();
        find(dialog, "ID")->click();
        inNextDialog([](QWidget &line) {
            find<QSpinBox>(line, "LINEHEIGHT")->setValue(5);
            find(line, "btnconfirma")->click();
        });
        find(dialog, "btntodas")->click();
        inNextDialog([](QWidget &line) {
            find<QSpinBox>(line, "LINEHEIGHT")->setValue(9);
            find(line, "btncancela")->click();
        });
        find(dialog, "btnsuperior")->click();
        QCOMPARE(box.lines[0].height, 5);
        QCOMPARE(box.lines[3].height, 5);
        QCOMPARE(box.lines[4].height, 7);
        QCOMPARE(box.roundLU, 'N');
        QCOMPARE(box.roundRD, 'S');
        find(dialog, "btncancela")->click();
        QCOMPARE(box.lines[0].height, 0);
        QCOMPARE(box.roundLU, 'S');
    }

    void preferences()
    {
        auto *told = new ScriptedMessages;
        installMessages(std::unique_ptr<Messages>(told));
        Dataset rows(*referenceTable("PrefObjects"));
        QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Memo)}));
        rows.remove(); // comes back with the usual values

        TFrmPrefObjects dialog;
        dialog.show();
        auto *tabs = dialog.findChild<QTabWidget *>();
        find<QComboBox>(dialog, "ALIGNMENT8")->setCurrentText("Centro");
        tabs->setCurrentIndex(1);
        QCOMPARE(tabs->currentIndex(), 0);
        QCOMPARE(told->said, QStringList("Alterações pendentes"));
        find(dialog, "btnconfirma8")->click();
        tabs->setCurrentIndex(1);

        // The letter that wraps a text is the size of a box's corners.
        inNextDialog([](QWidget &text) {
            find<QRadioButton>(text, "transparent0")->click();
            find(text, "btnconfirma")->click();
        });
        find(dialog, "btntext1")->click();
        find(dialog, "btnretorna1")->click();
        QVERIFY(!dialog.isVisible());

        QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Label)}));
        QCOMPARE(rows.integer(OBJECTS::ALIGNMENT), 3);
        QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Box)}));
        QCOMPARE(rows.integer(OBJECTS::ALIGNMENT), 1);
        QCOMPARE(rows.text(OBJECTS::FONTTRANSPARENT), "N");
        QCOMPARE(rows.text(OBJECTS::WORDWRAP), "G");
        QVERIFY(rows.locate("OBJECTTYPE", {int(ObjectKind::Memo)}));
        QCOMPARE(rows.text(OBJECTS::FONTNAME), "Arial");
    }

private:
    ProgramFolder folder;
};

QTEST_MAIN(StyleDialogsTest)
#include "styledialogs_test.moc"
