#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/settings.h"
#include "platform/trust.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

// Several users of one installation. Root alone can take their places.
class TrustTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void cleanup();

    void foldersOfUsers();
    void settingsOfAll();
    void sharedFolders_data();
    void sharedFolders();
    void replacedFiles_data();
    void replacedFiles();
    void ownLinks();
    void programsOfAll();

private:
    static constexpr uint Ana = 54321, Bia = 54322, Group = 54323;

    QString at(const QString &name) const { return base->filePath(name); }
    QByteArray native(const QString &name) const { return QFile::encodeName(at(name)); }
    void become(uint user) const
    {
        QCOMPARE(::setresuid(0, 0, 0), 0);
        const gid_t groups[] = {Group};
        QCOMPARE(::setgroups(user != 0, groups), 0);
        QCOMPARE(::setresgid(user, user, 0), 0);
        QCOMPARE(::setresuid(user, user, 0), 0);
    }
    void make(const QString &folder, uint owner, uint group, mode_t mode) const
    {
        QVERIFY(QDir().mkpath(at(folder)));
        QCOMPARE(::chown(native(folder).constData(), owner, group), 0);
        QCOMPARE(::chmod(native(folder).constData(), mode), 0);
    }
    void useFolder(const QByteArray &mark) const;
    std::unique_ptr<QTemporaryDir> base;
};

void TrustTest::init()
{
    if (::geteuid() != 0)
        QSKIP("only root can be several people");
    ::umask(022);
    base = std::make_unique<QTemporaryDir>();
    make(".", 0, 0, 0755);
    for (const uint user : {0u, Ana, Bia})
        make(QStringLiteral("home/%1").arg(user), user, user, 0755);
}

void TrustTest::cleanup()
{
    (void)!::setresuid(0, 0, 0);
    setProgramFile({});
}

void TrustTest::foldersOfUsers()
{
    const auto restored = qScopeGuard([home = qgetenv("HOME")] { qputenv("HOME", home); });
    qunsetenv("LUMIVARTA_HOME");
    const auto folderOf = [this](uint user, const QString &home) {
        become(user);
        qputenv("HOME", QFile::encodeName(home));
        setProgramFolder({});
        return programFolder();
    };
    for (const uint user : {Ana, Bia}) {
        const QString home = at(QStringLiteral("home/%1").arg(user)), folder = folderOf(user, home);
        QCOMPARE(folder, home + "/.local/share/Lumivarta");
        QVERIFY(QFileInfo(folder + "/TABLES").isDir());
        QCOMPARE(QFile::permissions(folder) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    }
    // Root by sudo, and as a service, leaves nothing in theirs.
    for (const QString &home : {at("home/54321"), QString()})
        QVERIFY(folderOf(0, home).startsWith(::getpwuid(0)->pw_dir + QStringLiteral("/.local")));
    // Services may have no home. A folder that a stranger has made for one isn't used.
    const auto sameTemp =
        qScopeGuard([temp = qgetenv("TMPDIR")] { temp.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", temp); });
    make("tmp", 0, 0, 01777);
    make("tmp/lumivarta_54322", Ana, Ana, 0777);
    qputenv("TMPDIR", native("tmp"));
    QCOMPARE(folderOf(Ana, "/nada"), at("tmp/lumivarta_54321"));
    become(0);
    QCOMPARE(folderOf(Bia, "/nada"), "/nada/.local/share/Lumivarta");
}

void TrustTest::settingsOfAll()
{
    make("programas/TABLES", 0, 0, 0755);
    make("dela", Ana, Ana, 0755);
    const QByteArray written = "[A]\nB=1\nC=2\n";
    for (const char *name : {"programas/lumivarta.ini", "programas/emailsilence.txt", "programas/TABLES/none.bmp"})
        QVERIFY(replaceFile(at(name), written));
    setProgramFile(at("programas/lvrun"));
    setProgramFolder(at("dela"));
    become(Ana);
    QCOMPARE(fileNamed("TABLES/none.bmp"), at("programas/TABLES/none.bmp"));
    QCOMPARE(fileNamed("emailsilence.txt"), at("programas/emailsilence.txt"));
    for (const QString value : {"3", "4"}) {
        Settings::setText("A/C", value);
        QCOMPARE(Settings::text("A/B") + Settings::text("A/C"), '1' + value);
    }
    Settings::remove("A/C");
    QCOMPARE(Settings::text("A/B") + Settings::text("A/C"), "1");
    QCOMPARE(*readFile(at("programas/lumivarta.ini")), written);
}

void TrustTest::sharedFolders_data()
{
    QTest::addColumn<uint>("owner");
    QTest::addColumn<int>("mode");
    QTest::addColumn<int>("umask");
    QTest::addColumn<QList<uint>>("users"); // one after the other
    QTest::newRow("by a group") << 0u << 02770 << 022 << QList<uint>{Ana, Bia, 0, Ana};
    QTest::newRow("without setgid") << 0u << 0770 << 027 << QList<uint>{Ana, Bia, 0, Ana};
    QTest::newRow("by everybody") << 0u << 0777 << 022 << QList<uint>{Ana, Bia, 0, Ana};
    QTest::newRow("by people who close their files") << Ana << 02770 << 077 << QList<uint>{0, Bia, Ana};
    QTest::newRow("hers, where root has tried something") << Ana << 0755 << 022 << QList<uint>{0, Ana};
    QTest::newRow("and he closes his files") << Ana << 0700 << 077 << QList<uint>{0, Ana, 0, Ana};
}

// What each run does there, and the next one has to find.
void TrustTest::useFolder(const QByteArray &mark) const
{
    QVERIFY(WriteErrorLog("a.lvr", mark) && readFile(at("comum/lvrun.log"))->contains(mark));
    const QString note = folderNamed("TEMP/ENVIOS") + "/nota.txt";
    QVERIFY(LockFile::take(note) && appendToDisk(note, mark + '\n'));
    Settings::setText("A/B", mark);
    QCOMPARE(Settings::text("A/B"), QString(mark));
    for (const char *name : {"pdffiles.inc", "TABLES/a.db"})
        QVERIFY(replaceFile(at("comum/") + name, mark));
    QFile own(MakeTempFileName(".txt"));
    QVERIFY2(own.open(QIODevice::WriteOnly), qPrintable(own.fileName()));
    QCOMPARE(QFile::permissions(GetTempWorkFolder()) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
}

void TrustTest::sharedFolders()
{
    QFETCH(uint, owner);
    QFETCH(int, mode);
    QFETCH(int, umask);
    QFETCH(QList<uint>, users);
    make("comum", owner, mode & 02 ? 0 : mode & 020 ? Group : Ana, mode_t(mode));
    setProgramFolder(at("comum"));
    ::umask(mode_t(umask));
    for (const uint user : users) {
        become(user);
        (void)folderNamed("TABLES");
        useFolder("de " + QByteArray::number(user));
        if (QTest::currentTestFailed())
            return;
    }
    QCOMPARE(readFile(at("comum/TEMP/ENVIOS/nota.txt"))->count('\n'), users.size());
}

void TrustTest::replacedFiles_data()
{
    QTest::addColumn<uint>("maker");
    QTest::addColumn<int>("folder");
    QTest::addColumn<int>("mode");
    QTest::addColumn<bool>("isReplaced");
    QTest::newRow("a colleague's") << Ana << 02775 << 0640 << true;
    QTest::newRow("left by root") << 0u << 0775 << 0600 << true;
    QTest::newRow("protected") << Ana << 02775 << 0444 << false;
    QTest::newRow("each his own files") << Ana << 01777 << 0644 << false;
    QTest::newRow("closed to others") << Ana << 0755 << 0644 << false;
}

// Documents keep their group and their rights, and their owner when root has replaced them.
void TrustTest::replacedFiles()
{
    QFETCH(uint, maker);
    QFETCH(int, folder);
    QFETCH(int, mode);
    QFETCH(bool, isReplaced);
    const QString file = at("comum/a.pdf"), made = at("home/54322/novo");
    const std::function<Result<>()> writers[] = {[&] { return replaceFile(file, "novo"); },
                                                 [&] { return moveOver(made, file); }};
    for (const auto &write : writers) {
        become(0);
        make("comum", Ana, Group, 0755);
        QVERIFY(replaceFile(file, "velho"));
        QCOMPARE(::chown(QFile::encodeName(file).constData(), maker, Group), 0);
        QCOMPARE(::chmod(QFile::encodeName(file).constData(), mode_t(mode)), 0);
        make("comum", Ana, Group, mode_t(folder));
        become(Bia);
        QVERIFY(replaceFile(made, "novo"));
        QCOMPARE(bool(write()), isReplaced);
        become(0);
        QCOMPARE(*readFile(file), QByteArray(isReplaced ? "novo" : "velho"));
        struct stat now;
        QCOMPARE(::stat(QFile::encodeName(file).constData(), &now), 0);
        QCOMPARE(int(now.st_mode & 0777), mode);
        QVERIFY(replaceFile(file, "de root")); // whom nothing stops
        QCOMPARE(QFileInfo(file).ownerId(), isReplaced ? Bia : maker);
        QCOMPARE(QFileInfo(file).groupId(), Group);
        QVERIFY(QFile::remove(file));
    }
}

void TrustTest::ownLinks()
{
    make("dela", Ana, Ana, 0755);
    become(Ana);
    QVERIFY(QFile::link(at("dela/pasta"), at("dela/atalho")) && QDir().mkdir(at("dela/pasta")));
    QVERIFY(QFile::link("pasta/b.txt", at("dela/a.txt"))); // which isn't there yet
    for (const QString &name : {at("dela/a.txt"), at("dela/atalho/b.txt")}) {
        QVERIFY(replaceFile(name, "novo") && appendLocked(name, " e mais", true));
        QCOMPARE(*readFile(at("dela/pasta/b.txt")), QByteArray("novo e mais"));
    }
    QVERIFY(QFileInfo(at("dela/a.txt")).isSymLink());
}

// Whoever looks after them owns the folder, and root may have put them there.
void TrustTest::programsOfAll()
{
    make("opt", Ana, Group, 0755);
    const QString sender = at("opt/lv_email");
    QVERIFY(replaceFile(sender, "#!/bin/sh\n"));
    QCOMPARE(::chown(QFile::encodeName(sender).constData(), 0, 0), 0);
    QCOMPARE(::chmod(QFile::encodeName(sender).constData(), 0755), 0);
    setProgramFile(at("opt/lvrun"));
    become(Bia);
    setProgramFolder(at("home/54322"));
    QCOMPARE(findProgram("lv_email.exe"), sender);
}

QTEST_GUILESS_MAIN(TrustTest)
#include "trust_test.moc"
