/*
 * Runs the built programs as separate processes and judges them by exit status and printed text.
 * Each test goes through start, which clears the display variables and then adds what the case
 * needs. The tests share one temporary folder as a home but keep no other state, so their order is
 * free.
 */
#include "folders.h"
#include "platform/processes.h"

#include <QTemporaryDir>
#include <QTest>

// The programs as an administrator meets them first: with a question, without a display, without a home.
class StartupTest : public QObject
{
    Q_OBJECT
private slots:
    void helpAndVersion_data();
    void helpAndVersion();
    void withoutDisplay();
    void withoutHome();

private:
    struct Outcome
    {
        // -1 when the program could not be run at all; said then holds the reason, which the
        // failing check prints.
        int status;
        QString said;
    };
    static Outcome start(const QString &program, const QStringList &arguments, const QStringList &variables = {})
    {
        // env handles its -u options before the assignments, so a test can still set DISPLAY again
        // through variables.
        const QStringList gone{"-u", "DISPLAY", "-u", "WAYLAND_DISPLAY", "-u", "QT_QPA_PLATFORM"};
        const auto end = runProgram("env", gone + variables + QStringList{BUILD_FOLDER "/bin/" + program} + arguments);
        return {end ? end->exitCode : -1, end ? QString::fromUtf8(end->output) : end.error().text};
    }
    const QTemporaryDir home;
};

void StartupTest::helpAndVersion_data()
{
    QTest::addColumn<QString>("program");
    for (const char *program : {"lvrun", "lvdesign", "lvfiller", "lvdriver", "lv_ftp", "lv_email"})
        QTest::newRow(program) << QString(program);
}

void StartupTest::helpAndVersion()
{
    QFETCH(QString, program);
    for (const char *question : {"--help", "-h"}) {
        const Outcome help = start(program, {question});
        // No display is set here, so the windowed programs too must answer before they need one.
        QVERIFY2(help.status == 0 && help.said.startsWith(program) && help.said.contains("responde 0"),
                 qPrintable(help.said));
    }
    const Outcome version = start(program, {"--version"});
    QCOMPARE(version.status, 0);
    QVERIFY2(version.said.startsWith(program + " 2."), qPrintable(version.said));
}

void StartupTest::withoutDisplay()
{
    const QString folder = "LUMIVARTA_HOME=" + home.path();
    for (const char *program : {"lvdesign", "lvfiller", "lvdriver"}) {
        const Outcome end = start(program, {}, {folder});
        QVERIFY2(end.status == 1 && end.said.contains("precisa de uma tela"), qPrintable(end.said));
        // Here a display is named but cannot be reached, a different path from having none; only
        // the status is compared.
        QCOMPARE(start(program, {}, {folder, "DISPLAY=:9999"}).status, 1);
    }
}

void StartupTest::withoutHome()
{
    // Nothing can be created under /proc, not even by root, so this home fails for every user.
    const Outcome end = start("lvrun", {"EXPORT", "-Pnota.lvr"}, {"LUMIVARTA_HOME=/proc/nada"});
    QVERIFY2(end.status == 1 && end.said.contains("/proc/nada: LUMIVARTA_HOME"), qPrintable(end.said));
    // The program is started by its full path, yet its message must begin with the bare name.
    QVERIFY2(start("lvrun", {"EXPORT"}, {"LUMIVARTA_HOME=" + home.path()}).said.startsWith("lvrun: "),
             "not as people start it");
}

// Without a GUI application the test itself needs no display.
QTEST_GUILESS_MAIN(StartupTest)
#include "startup_test.moc"
