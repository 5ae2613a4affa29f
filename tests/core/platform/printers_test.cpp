#include "folders.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/printers.h"
#include "platform/processes.h"

#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QTemporaryDir>
#include <QTest>

#include <memory>
#include <optional>
#include <thread>

// A print service of the test's own, with one printer that keeps what it receives.
class PrintersTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void cleanupTestCase();
    void describesWhatIsThere();
    void jobsWaitForTheirRelease();
    void pdfPrinter();
    void unansweredDocument();
    void refusals();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    QString service(const char *action)
    {
        const auto run = runProgram("bash", {SOURCE_FOLDER "/tests/support/cups.sh", action, at("cups")});
        return run ? QString::fromUtf8(run->output) : run.error().text;
    }
    QTemporaryDir home;
};

void PrintersTest::initTestCase()
{
    setProgramFolder(home.path());
    const QString said = service("start");
    qputenv("CUPS_SERVER", QFile::encodeName(at("cups/cups.sock")));
    QVERIFY2(printSystem().printers().size() > 1, qPrintable(said));
    QVERIFY(replaceFile(at("page.pdf"), *readFile(SOURCE_FOLDER "/tests/support/page.pdf")));
}

void PrintersTest::cleanupTestCase()
{
    service("stop");
}

void PrintersTest::describesWhatIsThere()
{
    QVERIFY(QDir(home.path()).mkpath("DRIVERS"));
    QVERIFY(replaceFile(at("DRIVERS/Matricial.printer"),
                        "driver = Matricial 80\nresolutions = 180\npaper = 300; Formulário; 2400 x 2794; 30 0 30 0\n"
                        "tray = 8; Trator\n"));
    QVERIFY(replaceFile(at("DRIVERS/Ruim.printer"), "paper = 9; A4; grande\n"));
    const auto printers = printSystem().printers();
    QCOMPARE(printers.size(), size_t(3));

    const PrinterDescription &laser = printers[0];
    QCOMPARE(laser.name, QStringLiteral("Laser"));
    QVERIFY(laser.isDefault && laser.duplex && !laser.color);
    QVERIFY(laser.driver.contains("Test Laser"));
    QCOMPARE(laser.resolutions, std::vector<int>({600, 300}));
    QVERIFY(laser.paper(9) && laser.paper(1) && laser.paper(11));
    QCOMPARE(laser.paper(9)->tenths, QSize(2100, 2970));
    QCOMPARE(laser.paper(9)->margins, QMargins(42, 42, 42, 42));
    QVERIFY(laser.paper(256));
    QCOMPARE(laser.smallestCustom, QSize(508, 508));
    QCOMPARE(laser.largestCustom, QSize(2159, 3556));
    const auto traysOf = [](const PrinterDescription &printer) {
        QStringList trays;
        for (const TrayDescription &tray : printer.trays)
            trays += QStringLiteral("%1 %2").arg(tray.code).arg(tray.name);
        return trays;
    };
    const QStringList trays{"1 Upper", "2 Lower", "24 Tray 4", "25 Cassette 5", "54 Cassette 1 à direita"};
    QCOMPARE(traysOf(laser), trays);
    // Projects know "5-tray" by its place, too, and no other numbered one.
    QCOMPARE(laser.tray(53), &laser.trays[3]);
    QVERIFY(!laser.tray(52) && !laser.tray(55));

    const PrinterDescription &described = printers[1];
    QCOMPARE(described.name, QStringLiteral("Matricial"));
    QCOMPARE(described.paper(300)->margins, QMargins(30, 0, 30, 0));
    QVERIFY(printers[2].isPdf && !printers[2].isDefault);

    // A service that has started again doesn't tell the names any more.
    QVERIFY(runProgram("/usr/sbin/lpadmin", {"-p", "Nova", "-v", "keep:/laser", "-P", at("cups/laser.ppd"), "-E"}));
    service("stop");
    service("start");
    const auto again = printSystem().printers();
    QCOMPARE(again[1].name, QStringLiteral("Nova"));
    QCOMPARE(traysOf(again[1]), trays);
}

void PrintersTest::jobsWaitForTheirRelease()
{
    PrintTicket ticket;
    ticket.printer = "laser";
    ticket.title = "Faturas de março";
    ticket.paper = 11;
    ticket.tray = 2;
    ticket.duplex = 2;
    ticket.copies = 3;
    ticket.resolution = 300;
    const auto job = printSystem().createJob(ticket);
    QVERIFY2(job, job ? "" : qPrintable(job.error().text));
    const auto sent = printSystem().sendDocument(*job, at("page.pdf"));
    QVERIFY2(sent, sent ? "" : qPrintable(sent.error().text));
    const QString received = at(QStringLiteral("cups/jobs/%1.pdf").arg(*job));
    QVERIFY(!waitFor(300, [&] { return QFile::exists(received); }));
    const auto released = printSystem().release(*job);
    QVERIFY2(released, released ? "" : qPrintable(released.error().text));
    QVERIFY(waitFor(20000, [&] { return QFile::exists(received); }));
    QVERIFY(readFile(received)->startsWith("%PDF"));

    const QByteArray told = *readFile(at(QStringLiteral("cups/jobs/%1.txt").arg(*job)));
    for (const char *part :
         {"title=Faturas de março", "InputSlot=Lower", "PageSize=A5", "two-sided-long-edge", " Resolution=300dpi"})
        QVERIFY2(told.contains(part), told.constData());
}

// A service that is shut down may take a document and hang up before it answers.
void PrintersTest::unansweredDocument()
{
    PrintTicket ticket;
    ticket.printer = "Laser";
    const auto job = printSystem().createJob(ticket);
    QVERIFY(job);
    service("stop");
    QLocalServer::removeServer(at("cups/cups.sock"));
    QLocalServer closing;
    QVERIFY(closing.listen(at("cups/cups.sock")));
    std::optional<Result<>> sent;
    std::thread sender([&] { sent = printSystem().sendDocument(*job, at("page.pdf")); });
    QByteArray taken;
    if (closing.waitForNewConnection(20000)) {
        const std::unique_ptr<QLocalSocket> client(closing.nextPendingConnection());
        while (!taken.endsWith("\r\n0\r\n\r\n") && client->waitForReadyRead(20000))
            taken += client->readAll();
    }
    closing.close();
    sender.join();
    QVERIFY(taken.contains("%PDF") && taken.endsWith("\r\n0\r\n\r\n"));
    QVERIFY(!*sent);
    QCOMPARE(sent->error().text, printSystem().outage()); // which is waited for, and the document sent again
    service("start");
}

void PrintersTest::refusals()
{
    PrintTicket ticket;
    ticket.printer = "Inexistente";
    QVERIFY(!printSystem().createJob(ticket));
    ticket.printer = "Laser";
    service("stop");
    QVERIFY(!printSystem().createJob(ticket));
    QCOMPARE(printSystem().printers().back().name, QString(PdfPrinterName)); // always there
}

void PrintersTest::pdfPrinter()
{
    PrintTicket ticket;
    ticket.printer = PdfPrinterName;
    ticket.title = "../Boleto: 12/2026";
    for (int copy = 0; copy < 2; ++copy) {
        const auto job = printSystem().createJob(ticket);
        QVERIFY(job && printSystem().sendDocument(*job, at("page.pdf")) && printSystem().release(*job));
    }
    QCOMPARE(filesIn(at("PDF"), "*.pdf"), QStringList({"documento (2).pdf", "documento.pdf"}));
    ticket.outputFile = at("saida.pdf");
    const auto job = printSystem().createJob(ticket);
    QVERIFY(job && printSystem().sendDocument(*job, at("page.pdf")));
    QCOMPARE(*readFile(at("saida.pdf")), *readFile(at("page.pdf")));
}

QTEST_GUILESS_MAIN(PrintersTest)
#include "printers_test.moc"
