#include "host/host.h"
#include "platform/files.h"
#include "platform/paths.h"

#include <QTemporaryDir>
#include <QtTest>

class Program : public Host
{
public:
    void closeProgram() override { ++closed; }
    int closed = 0;
};

class HostTest : public QObject
{
    Q_OBJECT
private slots:
    void unattendedRunsAskNobody();
    void endOfRun();
};

void HostTest::unattendedRunsAskNobody()
{
    const QTemporaryDir home;
    setProgramFolder(home.path());
    auto asked = std::make_unique<ScriptedMessages>();
    ScriptedMessages &window = *asked;
    window.answers = {Answer::Yes};
    const auto before = installMessages(std::move(asked));

    Program program;
    program.run.ProjectFile = "C:\\P\\vendas.lvr";
    program.report(MessageKind::Error, "Não há páginas");
    QCOMPARE(window.said, QStringList("Não há páginas"));
    QCOMPARE(program.ask({.text = "Continuar?"}), Answer::Yes);

    program.run.ShowMessages = 0;
    program.report(MessageKind::Error, "Não há páginas", "Nao ha paginas");
    QCOMPARE(window.said.size(), 2); // the two of before
    QVERIFY(readFile(home.filePath("lvrun.log"))->contains("Nao ha paginas"));
    QCOMPARE(program.ask({.text = "Continuar?"}), Answer::No);
}

void HostTest::endOfRun()
{
    const QTemporaryDir folder;
    Program program;
    program.run.DoneFile = folder.filePath("fim");
    QVERIFY(replaceFile(program.run.DoneFile, "x"));
    program.run.StepMode = true;
    program.endRun();
    QVERIFY(!QFileInfo::exists(program.run.DoneFile));
    QVERIFY(!program.run.StepMode);
    QCOMPARE(program.closed, 0); // a step ended, the program goes on
    program.endRun();
    QCOMPARE(program.closed, 1);
}

QTEST_GUILESS_MAIN(HostTest)
#include "host_test.moc"
