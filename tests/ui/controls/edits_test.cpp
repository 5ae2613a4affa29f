#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "controls/progress.h"
#include "controls/textrule.h"
#include "platform/messages.h"

#include <QClipboard>
#include <QPushButton>
#include <QTest>

// The numeric and the date edit as an operator uses them, and the progress window.
class EditsTest : public QObject
{
    Q_OBJECT

    // An edit with the focus beside another one to go to.
    template <class Edit> struct Form : QWidget
    {
        Edit edit{this};
        QLineEdit other{this};

        Form()
        {
            edit.setGeometry(0, 0, 120, 24);
            other.setGeometry(0, 30, 120, 24);
            show();
            activateWindow();
            if (!QTest::qWaitForWindowActive(this))
                QWARN("The window did not become active.");
            other.setFocus();
        }
        void enter() { edit.setFocus(Qt::TabFocusReason); }
        void leave() { other.setFocus(Qt::TabFocusReason); }
    };

private slots:
    void typedNumbers_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<int>("caret");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("result");
        QTest::addColumn<double>("value");

        const auto row = [](const char *name, const char *text, int caret, const char *keys, const char *result,
                            double value) { QTest::newRow(name) << text << caret << keys << result << value; };
        row("the point of the number keys", "88", 2, ".5", "88.5", 88.5);
        row("thousands and decimals", "", 0, "1.234,56", "1.234,56", 1234.56);
        row("thousands alone", "", 0, "1.234", "1.234", 1234);
        row("decimals that have no room stay", "1,25", 4, "7", "1,257", 1.25);
        row("full decimals are overwritten from the right", "1,25", 2, "7", "1,72", 1.72);
        row("the whole part always has room", "1,25", 1, "7", "17,25", 17.25);
        row("a comma before the comma leads to the decimals", "1,25", 0, ",9", "1,92", 1.92);
        row("a point just before it does, too", "1,25", 1, ".9", "1,92", 1.92);
        row("a second comma behind it stays", "1,2", 3, ",3", "1,2,3", 1.2);
        row("minus changes the sign", "5,00", 4, "-", "-5,00", -5);
        row("and back", "5,00", 4, "--", "5,00", 5);
        row("nothing stands before a minus", "-5,00", 0, "7", "-5,00", -5);
        row("letters are refused", "5,00", 0, "x", "5,00", 5);
    }
    void typedNumbers()
    {
        QFETCH(QString, text);
        QFETCH(int, caret);
        QFETCH(QString, keys);
        QFETCH(QString, result);
        QFETCH(double, value);
        Form<TNumEdit> form;
        form.enter();
        form.edit.setText(text);
        form.edit.setCursorPosition(caret);
        QTest::keyClicks(&form.edit, keys);
        QCOMPARE(form.edit.text(), result);
        QCOMPARE(form.edit.Value(), value);
    }

    void numberKeepsItsFormat()
    {
        Form<TNumEdit> form;
        form.edit.SetValue(1234.5);
        QCOMPARE(form.edit.text(), "1234,50");
        form.enter();
        QCOMPARE(form.edit.selectedText(), "1234,50");
        QTest::keyClicks(&form.edit, "-7");
        QCOMPARE(form.edit.Value(), -7.0);
        form.leave();
        QCOMPARE(form.edit.text(), "-7,00");
        form.edit.SetDecimals(0);
        form.enter();
        QTest::keyClicks(&form.edit, "12,5");
        form.leave();
        QCOMPARE(form.edit.text(), "12,5"); // its form tells
        QCOMPARE(form.edit.Value(), 12.0);
    }

    void clickedLetter()
    {
        Form<LineBox> form;
        form.edit.setMaxLength(1);
        form.edit.setText(";");
        for (const char letter : {',', '.'}) {
            QTest::mouseClick(&form.edit, Qt::LeftButton);
            QTest::keyClick(&form.edit, letter);
        }
        QCOMPARE(form.edit.text(), ".");
    }

    void mouse_data()
    {
        QTest::addColumn<QString>("steps"); // "c" clicks in front, "d" twice, "w" goes to another window and back
        QTest::addColumn<QString>("result");
        QTest::newRow("the first click selects all") << "c7"
                                                     << "7";
        QTest::newRow("also where the tab key was before") << "\tc7"
                                                           << "7";
        QTest::newRow("the next one sets the caret") << "cc7"
                                                     << "75,00";
        QTest::newRow("so do the others") << "cc7c8"
                                          << "875,00";
        QTest::newRow("so does a click behind a key") << "\t12c7"
                                                      << "712";
        QTest::newRow("two clicks select all, three too") << "cdc7"
                                                          << "7";
        QTest::newRow("who comes back with a copy replaces") << "cwc7"
                                                             << "7";
        QTest::newRow("who had set the caret sets it again") << "ccwc7"
                                                             << "75,00";
        QTest::newRow("who comes back goes on") << "c1w2"
                                                << "12";
        QTest::newRow("with a click, too") << "c1wc2"
                                           << "21";
    }
    void mouse()
    {
        QFETCH(QString, steps);
        Form<TNumEdit> form;
        QWidget elsewhere;
        form.edit.SetValue(5);
        for (const QChar step : steps) {
            if (step == u'c') {
                QTest::mouseClick(&form.edit, Qt::LeftButton, {}, {4, 12});
            } else if (step == u'd') {
                QTest::mouseDClick(&form.edit, Qt::LeftButton, {}, {4, 12});
            } else if (step == u'\t') {
                form.enter();
            } else if (step == u'w') {
                elsewhere.show();
                elsewhere.activateWindow();
                QVERIFY(QTest::qWaitForWindowActive(&elsewhere));
                form.activateWindow();
                QVERIFY(QTest::qWaitForWindowActive(&form));
            } else {
                QTest::keyClick(&form.edit, step.toLatin1());
            }
        }
        QTEST(form.edit.text(), "result");
    }

    // Files with tabs are read by it.
    void pastedTab()
    {
        LineBox separator;
        separator.setMaxLength(1);
        separator.setValidator(new TextRule(&separator));
        separator.setText(";");
        separator.selectAll();
        QApplication::clipboard()->setText("\t");
        QTest::keyClick(&separator, Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(separator.text(), "\t");
    }

    void pasted()
    {
        auto *told = new ScriptedMessages;
        const auto before = installMessages(std::unique_ptr<Messages>(told));
        const auto paste = [](QWidget &edit, const char *text) {
            QApplication::clipboard()->setText(text);
            QTest::keyClick(&edit, Qt::Key_V, Qt::ControlModifier);
        };
        Form<TNumEdit> form;
        form.enter();
        paste(form.edit, "R$ 1.234,50");
        QCOMPARE(form.edit.text(), "1.234,50");
        form.edit.selectAll();
        paste(form.edit, "1\t300");
        QCOMPARE(form.edit.Value(), 1234.5);
        QCOMPARE(told->said.size(), 1);

        Form<TDateEdit> other;
        const std::pair<const char *, const char *> dates[] = {{"2010-12-31", "31/12/2010"},
                                                               {" 1-2-2024 10:30\n", "01/02/2024"},
                                                               {"5 de março de 2024", "01/02/2024"},
                                                               {"5/3/2024\t6/3/2024", "01/02/2024"}};
        for (const auto &[text, date] : dates) {
            other.enter();
            paste(other.edit, text);
            QCOMPARE(other.edit.DateText(), date);
            other.leave();
        }
        QCOMPARE(told->said.size(), 3);
    }

    void completedDates_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<bool>("century");
        QTest::addColumn<QString>("date");

        QTest::newRow("only the day") << "7//" << true << "07/03/2024";
        QTest::newRow("a day too many") << "31/02/2023" << true << "28/02/2023";
        QTest::newRow("a leap year") << "31/02/2000" << true << "29/02/2000";
        QTest::newRow("a month too many, a short year") << "5/13/24" << true << "05/12/2024";
        QTest::newRow("no month") << "5/00/2024" << true << "05/03/2024";
        QTest::newRow("one digit of the year") << "1/1/7" << false << "01/01/27";
        QTest::newRow("the year first") << "20/10/1231" << true << "31/12/2010";
        QTest::newRow("untouched") << "  /  /    " << true << "";
    }
    void completedDates()
    {
        QFETCH(QString, typed);
        QFETCH(bool, century);
        QFETCH(QString, date);
        TDateEdit edit;
        edit.today = [] { return QDate(2024, 3, 15); };
        edit.SetCentury(century);
        QCOMPARE(edit.NormalizeDateText(typed), date);
    }

    void typedDate()
    {
        Form<TDateEdit> form;
        form.edit.today = [] { return QDate(2024, 3, 15); };
        form.edit.SetDateValue(45000.6);
        QCOMPARE(form.edit.DateValue(), 45001.0);
        QCOMPARE(form.edit.DateText(), "16/03/2023");
        form.enter();
        QTest::keyClicks(&form.edit, "01/2/");
        QCOMPARE(form.edit.DateText(), "01/02/2024");
        form.leave();
        QCOMPARE(form.edit.text(), "01/02/2024");
        QCOMPARE(form.edit.DateValue(), 45323.0);
        form.edit.clear();
        QCOMPARE(form.edit.DateValue(), 0.0);
        const auto clickBehind = [&form] {
            QTest::mouseClick(&form.edit, Qt::LeftButton, {}, {form.edit.width() - 3, 12});
        };
        clickBehind();
        QTest::keyClicks(&form.edit, "01122024");
        QCOMPARE(form.edit.DateText(), "01/12/2024");
        form.leave();
        clickBehind();
        clickBehind(); // sets the caret
        QTest::keyClick(&form.edit, Qt::Key_Backspace);
        QTest::keyClick(&form.edit, '5');
        QCOMPARE(form.edit.DateText(), "01/12/2025");
    }

    void refusedDateKeepsTheFocus()
    {
        auto *said = new ScriptedMessages;
        const auto before = installMessages(std::unique_ptr<Messages>(said));
        Form<TDateEdit> form;
        int errors = 0;
        connect(&form.edit, &TDateEdit::dateError, [&] { ++errors; });
        form.enter();
        QTest::keyClicks(&form.edit, "31022100");
        form.leave();
        QCOMPARE(form.edit.DateText(), "28/02/2100"); // no leap year
        QCOMPARE(said->said, QStringList());
        form.enter();
        form.edit.selectAll();
        QTest::keyClicks(&form.edit, "01010000");
        form.leave();
        QTRY_VERIFY(form.edit.hasFocus());
        QCOMPARE(said->said, QStringList("A data 01/01/0000 não existe"));

        form.edit.SetAssumeDefault(false);
        form.edit.selectAll();
        QTest::keyClicks(&form.edit, "01132024");
        form.leave();
        QTRY_VERIFY(form.edit.hasFocus());
        QCOMPARE(errors, 1);
        QCOMPARE(form.edit.DateText(), "01/13/2024");
    }

    void progressWindow()
    {
        showProgressWindow(nullptr,
                           {.caption = "Script", .title = "Aguarde", .maximum = 1LL << 40, .cancellable = true});
        QVERIFY(FrmProgress && FrmProgress->isVisible());
        QVERIFY(!progressCancelled());
        QTest::keyClick(FrmProgress, Qt::Key_Escape);
        QVERIFY(progressCancelled());
        hideProgressWindow();
        QVERIFY(!FrmProgress);
        showProgressWindow(nullptr, {});
        QVERIFY(!progressCancelled());
        hideProgressWindow();
    }
};

QTEST_MAIN(EditsTest)
#include "edits_test.moc"
