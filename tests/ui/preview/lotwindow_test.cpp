#include "documentarchive.h"
#include "lvrun/mainwindow.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "preview/lotforms.h"
#include "preview/previewwindow.h"

#include <QAction>
#include <QApplication>
#include <QListWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

// A document archive in the program that shows them, and its lots from the first window to the report.
class LotWindowTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void cleanupTestCase();
    void printedInTwoParts();
    void printedWithoutPreview();

private:
    // What the user does in the window of the lots.
    void open(const std::function<void(Tfrmprintprog &)> &work);
    // The dialogs that open next, by a box of theirs, are filled in and confirmed.
    void answer(const QList<std::pair<QString, QString>> &boxes) { answers = boxes; }
    void fillIn()
    {
        QTimer::singleShot(10, this, &LotWindowTest::fillIn); // one dialog opens another
        const QWidget *dialog = QApplication::activeModalWidget();
        QWidget *box = dialog && !answers.isEmpty() ? dialog->findChild<QWidget *>(answers.first().first) : nullptr;
        if (!box)
            return;
        const QString typed = answers.takeFirst().second;
        if (auto *number = qobject_cast<QSpinBox *>(box))
            number->setValue(typed.toInt());
        if (auto *text = qobject_cast<QLineEdit *>(box))
            text->setText(typed);
        dialog->findChild<QAbstractButton *>("Button1")->click();
    }
    static void press(QWidget &dialog, const char *button)
    {
        dialog.findChild<QAbstractButton *>(QLatin1String(button))->click();
    }

    QTemporaryDir home;
    QString document;
    ScriptedMessages *told = nullptr;
    RecordingPrintSystem *printer = nullptr;
    QList<std::pair<QString, QString>> answers;
    int lastPage = 0; // that the print dialog is answered with
};

void LotWindowTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    Settings::setText("Viewer/Program", "lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("nota"));
    QVERIFY(replaceFile(home.filePath("nota/project.txt"), "project Notas\n    paper = A4\npage NOTA\n"
                                                           "field NOME String 30\nEdit 10mm,10mm 80mmx6mm NOME\n"));
    document = home.filePath("notas.qdx");
    QVERIFY(writeDocument(document, home.filePath("nota"),
                          QByteArray("@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n").repeated(10)));
    PrinterDescription laser;
    laser.name = laser.driver = "Laser";
    laser.isDefault = true;
    laser.papers = standardPapers();
    auto system = std::make_unique<RecordingPrintSystem>(std::vector{laser});
    printer = system.get();
    installPrintSystem(std::move(system));
    auto messages = std::make_unique<ScriptedMessages>();
    told = messages.get();
    installMessages(std::move(messages));
    fillIn();
}

void LotWindowTest::cleanupTestCase()
{
    installPrintSystem(nullptr);
    installMessages(nullptr);
}

void LotWindowTest::open(const std::function<void(Tfrmprintprog &)> &work)
{
    lvrun::RunHost host;
    bool isShown = false;
    const auto preview = [&](DocumentRun &run, ProjectSession &session) {
        TFrmPreview window(run, session, host);
        window.askPrintSettings = [this](Host &asked, const ProjectLayout &layout, PrintSystem &on) {
            auto settings = proposedPrintSettings(asked, layout.project, on.printers().front());
            settings.lastPage = lastPage;
            return std::optional(settings);
        };
        if (!window.StartRun())
            return false;
        QTimer::singleShot(0, [&] {
            auto *lots = dynamic_cast<Tfrmprintprog *>(QApplication::activeModalWidget());
            isShown = lots;
            work(*lots);
            lots->close();
        });
        window.commands->action("Item1_12")->trigger();
        return true;
    };
    QCOMPARE(runWithWindows({"PREVIEW", "-P" + document}, {.host = host, .preview = preview}), RunResult::Complete);
    QVERIFY(isShown);
}

void LotWindowTest::printedInTwoParts()
{
    open([this](Tfrmprintprog &window) {
        const auto *lots = window.findChild<QListWidget *>("ListBox1");
        answer({{"paglote", "6"}});
        press(window, "Button2");
        QCOMPARE(lots->count(), 2);
        QCOMPARE(lots->item(1)->text(), "Lote 002       7      10  EM ABERTO");
        lastPage = 4;
        press(window, "Button3");
        QCOMPARE(lots->currentRow(), 0);
    });
    QVERIFY2(told->said.isEmpty(), qPrintable(told->said.join('\n')));
    QCOMPARE(int(printer->releases.size()), 1);
    open([this](Tfrmprintprog &window) {
        const auto *lots = window.findChild<QListWidget *>("ListBox1");
        auto *runs = window.findChild<QListWidget *>("ListBox2");
        QVERIFY(runs->item(0)->text().startsWith("     1       4  "));
        lastPage = 6;
        press(window, "Button3");
        QCOMPARE(lots->item(0)->text(), "Lote 001       1       6  FINALIZADO");
        QCOMPARE(lots->currentRow(), 1);

        // Printed again only when the user says so.
        window.findChild<QListWidget *>("ListBox1")->setCurrentRow(0);
        QVERIFY(runs->item(1)->text().startsWith("     5       6  "));
        press(window, "Button3");
        QVERIFY(told->said.last().contains("Deseja reimprimir"));
        QCOMPARE(runs->count(), 2);

        // The history is given up for who knows the project's name, in any letter case.
        answer({{"paglote", "5"}, {"Edit1", "NADA"}, {"paglote", "5"}, {"Edit1", "notas"}});
        press(window, "Button2");
        QCOMPARE(told->said.last(), "Senha para Reinicialização da Programação de Lotes inválida");
        QCOMPARE(lots->item(0)->text(), "Lote 001       1       5  EM ABERTO");
        QCOMPARE(runs->count(), 0);
    });
}

// Who can see the print dialog is asked there too.
void LotWindowTest::printedWithoutPreview()
{
    printer->jobs.clear();
    lvrun::RunHost host;
    int asked = 0;
    const auto giveUp = [&asked](Host &, const ProjectLayout &, PrintSystem &) {
        ++asked;
        return std::optional<PrintSettings>();
    };
    QCOMPARE(runWithWindows({"PRINT", "-P" + document}, {.host = host, .preview = {}, .askPrintSettings = giveUp}),
             RunResult::Incomplete);
    QVERIFY(asked == 1 && printer->jobs.empty());
}

QTEST_MAIN(LotWindowTest)
#include "lotwindow_test.moc"
