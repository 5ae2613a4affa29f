/*
 * Works the print dialogs as a user would, through their widgets and keys, and compares the
 * settings or lists they leave behind. Shown holds what the tests of the main dialog share: a host
 * with job data, a project of two pages and a print system whose printers a test can change while
 * the dialog is open. The messages are caught in told, which also supplies the answers to
 * questions. The last test uses a CUPS service of its own instead and looks at the job that
 * arrives there.
 */
#include "folders.h"
#include "output/printjob.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "printing/paperdialogs.h"
#include "printing/printdialog.h"
#include "printing/traydialogs.h"
#include "store/projecttext.h"

#include <QListWidget>
#include <QScopeGuard>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QtTest>

class PrintDialogTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void cleanup() { installMessages(nullptr); }

    void choicesReachTheRun();
    void anotherPrinterKeepsThePages();
    void anotherPrinterIsCancelled();
    void printerThatGoesAway();
    void noPrinter();
    void refusedResolution();
    void lots();
    void masks();
    void traysOfCopies();
    void aNewTray();
    void customSize();
    void arrivesAtThePrinter();

private:
    ScriptedMessages *told = nullptr;
};

namespace {

PrinterDescription printer(const QString &name, const std::vector<TrayDescription> &trays, bool duplex)
{
    PrinterDescription can;
    can.name = can.driver = name;
    can.papers = standardPapers();
    can.trays = trays;
    can.duplex = duplex;
    return can;
}

class Printers : public RecordingPrintSystem
{
public:
    Printers() : RecordingPrintSystem({}) {}
    // Returns a copy of the list as it is at the moment of the call, so a printer that a test adds
    // or erases shows when the dialog asks again.
    std::vector<PrinterDescription> printers() override { return here; }
    std::vector<PrinterDescription> here{printer("Laser", {{1, "Superior", {}}, {2, "Inferior", {}}}, true),
                                         printer("Matricial", {{4, "Manual", {}}}, false)};
};

// Two pages, the second with two copies, made for the laser printer.
ProjectContent project()
{
    ProjectContent content;
    // The driver name matches the first printer, and 600 is what makes a later choice of 300 raise
    // a question.
    content.project.printerDriver = QStringLiteral("Laser");
    content.project.resolution = 600;
    for (int code = 1; code <= 2; ++code) {
        PageContent page;
        // Page 1 gets one copy and page 2 gets two, which makes three entries in the list of
        // trays.
        page.page.code = page.page.copies = code;
        page.page.description = QStringLiteral("P%1").arg(code);
        content.pages.push_back(page);
    }
    return content;
}

struct Shown
{
    Shown()
    {
        host.job.DocPageCount = 10;
        host.job.DocCurrentPage = 3;
    }
    void open()
    {
        // The new dialog is made before the old one is released. Host, document and system stay
        // the same, which lets a second open() propose what was chosen in the first.
        dialog = std::make_unique<TFrmPrinter>(host, document, system);
        dialog->show();
    }
    void choose(const char *name, const QString &item) const
    {
        auto *list = dialog->findChild<QComboBox *>(name);
        // A missing item leaves only this helper: the failure is recorded, but the calling test
        // goes on with the old choice.
        QVERIFY2(list->findText(item) >= 0, qPrintable(item));
        list->setCurrentIndex(list->findText(item));
    }
    void press(const char *name) const { dialog->findChild<QAbstractButton *>(name)->click(); }
    void type(const char *name, int value) const { dialog->findChild<QSpinBox *>(name)->setValue(value); }
    bool isEnabled(const char *name) const { return dialog->findChild<QWidget *>(name)->isEnabled(); }

    Host host;
    ProjectLayout document{project()};
    Printers system;
    // Declared last and so destroyed first, while the host, document and system it was given still
    // exist.
    std::unique_ptr<TFrmPrinter> dialog;
};

} // namespace

void PrintDialogTest::init()
{
    // Ownership passes to installMessages on the next line; told only looks on, and is good for
    // use until cleanup takes the messages out again.
    told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
}

void PrintDialogTest::choicesReachTheRun()
{
    Shown shown;
    shown.open();
    shown.choose("tipobin", "2 - Inferior");
    shown.press("duplex1");
    shown.press("paginas2");
    // The start is already 4 when the end is set to 2, so the end has to be lifted to 4.
    shown.type("paginaini", 4);
    shown.type("paginafim", 2);
    shown.type("copias", 3);
    shown.press("BtnConfirma");
    QVERIFY(!shown.dialog->isVisible());
    QCOMPARE(told->said, QStringList());
    const PrintSettings &settings = shown.dialog->settings;
    QCOMPARE(settings.mode.tray, 2);
    QCOMPARE(settings.mode.duplex, 2);
    QCOMPARE(settings.mode.copies, 3);
    QCOMPARE(settings.firstPage, 4);
    QCOMPARE(settings.lastPage, 4); // a range never ends before it begins
    shown.open();                   // proposes what was chosen last
    QCOMPARE(shown.dialog->findChild<QComboBox *>("tipobin")->currentText(), "2 - Inferior");
    QCOMPARE(shown.dialog->findChild<QSpinBox *>("paginaini")->value(), 4);
}

void PrintDialogTest::anotherPrinterKeepsThePages()
{
    Shown shown;
    shown.open();
    // Selects the current page, which Shown sets to 3. The change of printer renews trays and
    // duplex but must keep this page.
    shown.press("paginas1");
    shown.choose("impressoras", "Matricial");
    QCOMPARE(shown.dialog->findChild<QComboBox *>("tipobin")->currentText(), "4 - Manual");
    QVERIFY(!shown.isEnabled("duplex"));
    QCOMPARE(shown.dialog->settings.firstPage, 3);
    shown.press("odd"); // page 3 is odd
    shown.press("BtnConfirma");
    // With no page left to print, the dialog stays open for another choice.
    QVERIFY(shown.dialog->isVisible());
    QCOMPARE(told->said, QStringList("Nenhuma página foi selecionada para Impressão"));
}

void PrintDialogTest::anotherPrinterIsCancelled()
{
    Shown shown;
    // A printer without trays leaves nothing to offer in that list, and the dialog must still
    // close on cancel.
    shown.system.here.push_back(printer("Sem bandejas", {}, false));
    shown.open();
    shown.choose("impressoras", "Sem bandejas");
    shown.press("BtnCancela");
    QVERIFY(!shown.dialog->isVisible());
}

void PrintDialogTest::printerThatGoesAway()
{
    Shown shown;
    shown.open();
    // Laser was chosen when the dialog opened and vanishes only now, so the loss is noticed on
    // confirming.
    shown.system.here.erase(shown.system.here.begin());
    shown.press("BtnConfirma");
    QVERIFY(shown.dialog->isVisible());
    QCOMPARE(told->said, QStringList("Impressora Laser não foi localizada"));
    // Confirming stays off until a printer that still exists is chosen.
    QVERIFY(!shown.isEnabled("BtnConfirma"));
    shown.choose("impressoras", "Matricial");
    shown.press("BtnConfirma");
    QVERIFY(!shown.dialog->isVisible());
    QCOMPARE(shown.dialog->settings.printer.name, "Matricial");
}

void PrintDialogTest::noPrinter()
{
    Shown shown;
    shown.system.here.clear();
    shown.open();
    QCOMPARE(told->said.size(), 1);
    QVERIFY(!shown.isEnabled("BtnConfirma"));
    QVERIFY(!shown.isEnabled("tipobin"));
    shown.press("BtnCancela");
    QVERIFY(!shown.dialog->isVisible());
}

void PrintDialogTest::refusedResolution()
{
    Shown shown;
    shown.open();
    shown.choose("resolucao", "300/300");
    // Used in order, one for each confirmation: No leaves the dialog open, Yes closes it and keeps
    // the 300.
    told->answers = {Answer::No, Answer::Yes};
    shown.press("BtnConfirma");
    QVERIFY(shown.dialog->isVisible());
    shown.press("BtnConfirma");
    QVERIFY(!shown.dialog->isVisible());
    QCOMPARE(shown.dialog->settings.mode.resolution, 300);
}

void PrintDialogTest::lots()
{
    Shown shown;
    JobSettings &job = shown.host.job;
    job.LotPrinting = true;
    job.LotName = QStringLiteral("Lote 001");
    // The lot runs from page 4 to page 8 and both ends are clipped to it: 1 becomes 4 and 10
    // becomes 8. The next page, 6, doesn't limit the start.
    job.LotFirstPage = 4;
    job.LotNextPage = 6;
    job.LotLastPage = 8;
    shown.open();
    QCOMPARE(shown.dialog->windowTitle(), "Impressão do Lote 001");
    QVERIFY(!shown.isEnabled("paginas") && !shown.isEnabled("odd"));
    shown.type("paginaini", 1);
    shown.type("paginafim", 10);
    QCOMPARE(shown.dialog->settings.firstPage, 4);
    QCOMPARE(shown.dialog->settings.lastPage, 8);
}

void PrintDialogTest::masks()
{
    Shown shown;
    shown.open();
    auto *tabs = shown.dialog->findChild<QTabWidget *>("PageControl1");
    auto *pages = shown.dialog->findChild<QListWidget *>("vtpagesel");
    tabs->setCurrentIndex(1);
    QCOMPARE(pages->count(), 2);
    // With no row chosen the button takes out the first page, so P2 moves up; a second press
    // empties the list, and confirming is refused.
    shown.press("btnexppage"); // the first one
    QCOMPARE(pages->item(0)->text(), "P2");
    shown.press("btnexppage");
    shown.press("BtnConfirma");
    QCOMPARE(told->said, QStringList("Nenhuma página foi selecionada para Impressão de Máscara"));
    // Brings both pages back. After row 0 is taken out again only P2 is left, and it is stored as
    // its index 1, not as its code 2.
    shown.press("btnallpage");
    pages->setCurrentRow(0);
    shown.press("btnexppage");
    shown.press("vtvias");
    shown.press("BtnConfirma");
    QVERIFY(!shown.dialog->isVisible());
    QVERIFY(shown.dialog->settings.masks && !shown.dialog->settings.allCopies);
    QCOMPARE(shown.dialog->settings.MaskPages, std::vector<int>{1});
}

void PrintDialogTest::traysOfCopies()
{
    std::vector<PageRecord> pages;
    for (const PageContent &page : project().pages)
        pages.push_back(page.page);
    const std::vector<TrayDescription> trays{{1, "Superior", {}}, {15, "Inferior", {}}};
    // A line holds two digits for the page, two for the copy, four for the tray and then an
    // optional command: 0202=0015&l1T is page 2, copy 2, tray 15 with &l1T. Copy 0201 is left out
    // here and must still appear, with tray 0000.
    QString list = QStringLiteral("0202=0015&l1T\r\n0101=0099\r\n");
    TFrmBandejas dialog(list, pages, trays);
    dialog.show();
    auto *copies = dialog.findChild<QListWidget *>("ListBox1");
    QCOMPARE(copies->count(), 3);
    QCOMPARE(copies->item(0)->text(), "P1.01 = 0000"); // the driver has no tray 99
    QCOMPARE(copies->item(2)->text(), "P2.02 = 0015 &l1T");
    // The first copy is the current one at the start, so tray 15 and the typed command go to
    // P1.01; the space in front is dropped from the result.
    dialog.findChild<QComboBox *>("tipobin")->setCurrentIndex(1);
    QTest::keyClicks(dialog.findChild<QLineEdit *>("vtfc"), " &l2T");
    copies->setCurrentRow(2);
    QCOMPARE(dialog.findChild<QLineEdit *>("vtfc")->text(), "&l1T");
    // Clears only the tray of the current copy: 0015 becomes 0000, while &l1T stays.
    dialog.findChild<QAbstractButton *>("btnlimpar")->click();
    dialog.findChild<QAbstractButton *>("Button1")->click();
    // The lines come back in order of page and copy, whatever their order was before.
    QCOMPARE(list, "0101=0015&l2T\r\n0201=0000\r\n0202=0000&l1T\r\n");
}

// By keys alone, from the field that has them first.
void PrintDialogTest::aNewTray()
{
    std::vector<TrayDescription> trays{{1, "Superior", {}}};
    // Index 1 is one past the only tray, so the form adds a tray instead of changing one.
    TFrmAltBinSource form(trays, 1);
    form.show();
    // Until the window is active focusWidget() can be null, and the keys would have no receiver.
    QVERIFY(QTest::qWaitForWindowActive(&form));
    QTest::keyClicks(QApplication::focusWidget(), "30");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    QTest::keyClicks(QApplication::focusWidget(), "Envelopes");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QCOMPARE(trays.size(), 2u);
    QCOMPARE(trays[1].code, 30);
    QCOMPARE(trays[1].name, "Envelopes");
}

void PrintDialogTest::customSize()
{
    QSize size(400, 2970);
    TFrmCustom dialog(size, {{508, 508}, {2159, 3556}});
    dialog.show();
    auto *width = dialog.findChild<QLineEdit *>("tamx");
    // The given width of 400 lies below the least allowed and is shown raised to 508.
    QCOMPARE(width->text(), "508");
    width->selectAll();
    QTest::keyClicks(width, "6x000");
    dialog.findChild<QLineEdit *>("tamy")->clear();
    dialog.findChild<QAbstractButton *>("BtnConfirma")->click();
    // Despite the letter, the width typed is taken as too large and clipped to 2159; the empty
    // height becomes the least, 508.
    QCOMPARE(size, QSize(2159, 508));
}

// A document is opened, the dialog answered, and the queue told what was chosen.
void PrintDialogTest::arrivesAtThePrinter()
{
    const QTemporaryDir home;
    setProgramFolder(home.path());
    const auto service = [&home](const char *action) {
        return runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", action, home.filePath("cups")});
    };
    QVERIFY(service("start"));
    // Stops the service even when a check below leaves the function early, and before home,
    // declared earlier, is removed with its files.
    const auto stopped = qScopeGuard([&service] { (void)service("stop"); });
    // Points the CUPS library at the socket of this service, so it has to be set before the
    // printers are asked for.
    qputenv("CUPS_SERVER", QFile::encodeName(home.filePath("cups/cups.sock")));
    QVERIFY(QDir(home.path()).mkpath("nota"));
    QVERIFY(replaceFile(home.filePath("nota/project.txt"), "project NOTA\n    paper = A4\npage NOTA\n"
                                                           "field NOME String 30\nEdit 10mm,10mm 80mmx6mm NOME\n"));
    QVERIFY(replaceFile(home.filePath("dados.txt"), "@BEGIN_PAGE NOTA\r\nAna\r\n@END_PAGE\r\n"));

    Host host;
    host.run.DataFile = home.filePath("dados.txt");
    host.steps.StepLogLevel = host.steps.JobNumber = -1;
    ProjectSession session(host);
    QVERIFY(openProjectText(session, home.filePath("nota")));
    deriveJobSettings(host, session.content());
    DocumentRun document(session);
    QVERIFY(document.StartRun());
    // printDocument doesn't return until its dialog is answered, so the answer is queued
    // beforehand: the timer fires in the dialog's own event loop, when it is the active modal
    // widget.
    QTimer::singleShot(0, [] {
        const QWidget *dialog = QApplication::activeModalWidget();
        auto *tray = dialog->findChild<QComboBox *>("tipobin");
        tray->setCurrentIndex(tray->findText("2 - Lower"));
        dialog->findChild<QAbstractButton *>("duplex1")->click();
        dialog->findChild<QAbstractButton *>("BtnConfirma")->click();
    });
    told->answers = {Answer::Yes}; // about the resolution, where it isn't the project's
    QCOMPARE(printDocument(document, session, printSystem(), askPrintSettings), RunResult::Complete);
    const QDir jobs(home.filePath("cups/jobs"));
    // The job can arrive after printDocument has returned, hence the wait of up to 30 seconds.
    QTRY_COMPARE_WITH_TIMEOUT(jobs.entryList({"*.pdf"}).size(), 1, 30000);
    const QByteArray options = *readFile(jobs.filePath(jobs.entryList({"*.txt"}).value(0)));
    QVERIFY2(options.contains("InputSlot=Lower"), options.constData());
    // Both spellings ask for two-sided printing turned on the long edge, so either one will do.
    QVERIFY2(options.contains("DuplexNoTumble") || options.contains("two-sided-long-edge"), options.constData());
}

QTEST_MAIN(PrintDialogTest)
#include "printdialog_test.moc"
