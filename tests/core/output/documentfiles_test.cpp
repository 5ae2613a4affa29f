#include "output/exportrun.h"
#include "output/printsettings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// A PDF for each document. Whoever exports a lot in parts gets the names that he would get at once: a name that begins
// anew would replace the file of another customer.
class DocumentFilesTest : public QObject
{
    Q_OBJECT
private slots:
    void namesOfParts();

private:
    QTemporaryDir home;
};

void DocumentFilesTest::namesOfParts()
{
    const QString project = home.filePath("notas"), target = home.filePath("saida");
    setProgramFolder(home.path());
    QVERIFY(QDir().mkpath(project) && QDir().mkpath(target));
    QVERIFY(replaceFile(project + "/project.txt", "project NOTAS\npage NOTA\nfield NUMERO String 10\n"
                                                  "    CONSISTFUNC = PK\nfield NOME String 10\n"));
    QByteArray data;
    for (const char *values : {"1\r\nANA", "2\r\nANA", "3\r\nBIA", "4\r\nAna"})
        data += QByteArray("@BEGIN_PAGE NOTA\r\n") + values + "\r\n@END_PAGE\r\n";
    QVERIFY(replaceFile(home.filePath("dados.txt"), data));

    const std::pair<int, QStringList> parts[] = {{4, {"Ana_3.PDF"}}, {2, {"ANA_2.PDF", "Ana_3.PDF", "BIA.PDF"}}};
    for (const auto &[first, names] : parts) {
        Host host;
        host.run.ShowMessages = false;
        host.run.RunMode = 2;
        host.run.ExportType = ExportFormat::Pdf;
        host.run.FirstPage = first;
        host.run.DataFile = home.filePath("dados.txt");
        host.steps.StepLogLevel = host.steps.JobNumber = -1;
        ProjectSession session(host);
        QVERIFY(openProjectText(session, project));
        deriveJobSettings(host, session.content());
        DocumentRun document(session);
        QVERIFY(document.StartRun());
        QCOMPARE(exportDocument(document, session, NamedDocuments{"[NOME]", {}, target}), RunResult::Complete);
        QCOMPARE(filesIn(target, "*"), names);
    }
}

QTEST_MAIN(DocumentFilesTest)
#include "documentfiles_test.moc"
