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
#include <sys/xattr.h>
#include <unistd.h>

// Several users of one installation. Root alone can take their places.
class TrustTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void cleanup() { (void)!::setresuid(0, 0, 0); }

    void whereMyFolderIs_data();
    void whereMyFolderIs();
    void settingsOfAll_data();
    void settingsOfAll();
    void putAside();
    void commonFiles_data();
    void commonFiles();
    void foldersOfOne_data();
    void foldersOfOne();
    void programsBehindLink();
    void replacedFiles();
    void filesOfColleagues_data();
    void filesOfColleagues();
    void afterRoot();
    void afterRootAtHome();
    void rootInTheHomeOfAnother();
    void withoutHome();
    void links_data();
    void links();
    void linksInTheWay();
    void pipes();
    void programsOfOthers();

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
        qputenv("HOME", native(QStringLiteral("home/%1").arg(user)));
        setProgramFolder(base->path()); // as for a program that starts anew
        (void)userFolder();
        setProgramFolder(at("programas"));
    }
    void make(const QString &folder, uint owner, uint group, mode_t mode) const
    {
        QVERIFY(QDir().mkpath(at(folder)));
        QCOMPARE(::chown(native(folder).constData(), owner, group), 0);
        QCOMPARE(::chmod(native(folder).constData(), mode), 0);
    }
    std::unique_ptr<QTemporaryDir> base;
};

void TrustTest::init()
{
    if (::geteuid() != 0)
        QSKIP("only root can be several people");
    base = std::make_unique<QTemporaryDir>();
    make(".", 0, 0, 0755);
    for (const uint user : {0u, Ana, Bia})
        make(QStringLiteral("home/%1").arg(user), user, user, 0755);
    QVERIFY(replaceFile(at("segredo"), "dela"));
    QVERIFY(QFile::rename(at("segredo"), at("home/54321/segredo")));
    QCOMPARE(::chown(native("home/54321/segredo").constData(), Ana, Ana), 0);
}

void TrustTest::whereMyFolderIs_data()
{
    QTest::addColumn<uint>("owner");
    QTest::addColumn<uint>("group");
    QTest::addColumn<int>("mode");
    QTest::addColumn<int>("temp");
    QTest::addColumn<bool>("isListed"); // somebody else may write by a list of rights
    QTest::addColumn<bool>("isThere");
    QTest::newRow("hers alone") << Ana << Ana << 0755 << 0755 << false << true;
    QTest::newRow("open to a group") << Ana << Group << 0775 << 0 << false << false;
    QTest::newRow("open to all") << Ana << Ana << 0777 << 0 << false << false;
    QTest::newRow("open to somebody") << Ana << Ana << 0755 << 0 << true << false;
    QTest::newRow("of root") << 0u << 0u << 0755 << 0 << false << false;
    QTest::newRow("TEMP is open") << Ana << Ana << 0755 << 01777 << false << false;
}

void TrustTest::whereMyFolderIs()
{
    QFETCH(uint, owner);
    QFETCH(uint, group);
    QFETCH(int, mode);
    QFETCH(int, temp);
    QFETCH(bool, isListed);
    QFETCH(bool, isThere);
    make("programas", owner, group, mode_t(mode));
    if (temp != 0)
        make("programas/TEMP", Ana, Ana, mode_t(temp));
    if (isListed) {
        const struct
        {
            quint32 version = 2;
            struct
            {
                quint16 to, rights;
                uint id;
            } entries[5] = {{1, 7, ~0u}, {2, 7, Bia}, {4, 5, ~0u}, {16, 7, ~0u}, {32, 5, ~0u}};
        } list;
        if (::setxattr(native("programas").constData(), "system.posix_acl_access", &list, sizeof list, 0) != 0)
            QSKIP("no lists of rights here");
    }
    become(Ana);
    const QString folder = userFolder();
    QVERIFY2((folder == programFolder()) == isThere, qPrintable(folder));
    QVERIFY(GetTempWorkFolder().startsWith(folder + "/TEMP/") &&
            QFileInfo(at("programas/TEMP")).isDir() == (owner == Ana));
    if (isThere)
        return;
    QVERIFY(folder.startsWith(at("home/54321/.local/share/Lumivarta/")));
    QCOMPARE(QFile::permissions(folder) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    become(0);
    make("programas", Ana, Ana, 0755);
    make("testes/programas", 0, 0, 0755);
    become(Ana);
    QCOMPARE(userFolder(), folder); // it stays in use
    setProgramFolder(at("testes/programas"));
    QVERIFY(userFolder() != folder);
}

void TrustTest::settingsOfAll_data()
{
    QTest::addColumn<uint>("owner");
    QTest::newRow("root's programs") << 0u;
    QTest::newRow("hers, where root has written settings") << Ana;
}

void TrustTest::settingsOfAll()
{
    QFETCH(uint, owner);
    make("programas", owner, owner, 0755);
    const QByteArray written = "[A]\nB=1\nC=2\n";
    QFile ini(at("programas/lumivarta.ini"));
    QVERIFY(ini.open(QIODevice::WriteOnly) && ini.write(written) && ini.flush());
    become(Ana);
    for (const QString value : {"3", "4"}) {
        Settings::setText("A/C", value);
        QCOMPARE(Settings::text("A/B") + Settings::text("A/C"), '1' + value);
    }
    Settings::remove("A/C");
    QCOMPARE(Settings::text("A/B") + Settings::text("A/C"), "1");
    QCOMPARE(*readFile(ini.fileName()), written);
    become(Bia);
    QCOMPARE(Settings::text("A/C") + Settings::trustedText("A/C"), "22");
    become(0);
    QCOMPARE(::chown(native("programas/lumivarta.ini").constData(), Group, Group), 0); // a colleague's
    become(Bia);
    QString distrusted;
    QCOMPARE(Settings::text("A/C") + Settings::trustedText("A/C", &distrusted), "2");
    QCOMPARE(distrusted, ini.fileName());
}

// By older versions, in a folder of her own.
void TrustTest::putAside()
{
    make("programas", Ana, Ana, 0755);
    QVERIFY(replaceFile(at("programas/novo"), "[A]\nB=1\nC=2\n"));
    QVERIFY(QFile::rename(at("programas/novo"), at("programas/lumivarta.ini_0")));
    become(Ana);
    Settings::setText("A/C", "3");
    QCOMPARE(Settings::text("A/B") + Settings::text("A/C"), "13");
}

void TrustTest::commonFiles_data()
{
    QTest::addColumn<uint>("owner");
    QTest::addColumn<int>("mode");
    QTest::addColumn<bool>("isCommon");
    QTest::newRow("group") << 0u << 0775 << true;
    QTest::newRow("group with setgid") << 0u << 02775 << true;
    QTest::newRow("all") << 0u << 0777 << true;
    QTest::newRow("all, each his own files") << 0u << 01777 << true;
    QTest::newRow("nobody") << 0u << 0755 << false;
    QTest::newRow("a user whom root has helped") << Ana << 0755 << false;
}

// Who comes later goes on with what the first one, or root, has begun.
void TrustTest::commonFiles()
{
    QFETCH(uint, owner);
    QFETCH(int, mode);
    QFETCH(bool, isCommon);
    make("programas", owner, Group, mode_t(mode));
    const std::vector<uint> users = owner == Ana ? std::vector<uint>{0, Ana} : std::vector<uint>{Ana, Bia, 0, Ana};
    for (const uint user : users) {
        become(user);
        const QString note = commonFolder("TEMP/ENVIOS") + "/nota.txt";
        QVERIFY(WriteErrorLog("a.lvr", QString("de %1").arg(user)) && appendLocked(note, "x", true));
        QVERIFY(!filesNamed("pdffiles.inc").isEmpty() || replaceFile(commonFile("pdffiles.inc"), "x"));
        QCOMPARE(note.startsWith(programFolder()), isCommon || user == 0 || owner == Ana);
        QVERIFY(readFile(commonFile("lvrun.log"))->contains("de " + QByteArray::number(user)));
    }
    const auto log = readFile(at("programas/lvrun.log"));
    QCOMPARE(log && log->contains("de 54321"), isCommon || owner == Ana);
}

// Older versions made TEMP for one user alone, and so does root who tries a mail first.
void TrustTest::foldersOfOne_data()
{
    QTest::addColumn<uint>("maker");
    QTest::addColumn<int>("programs");
    QTest::addColumn<int>("temp");
    QTest::newRow("by an older version") << Ana << 0775 << 0755;
    QTest::newRow("by root, before TEMP was opened") << 0u << 0755 << 02775;
}

void TrustTest::foldersOfOne()
{
    QFETCH(uint, maker);
    QFETCH(int, programs);
    QFETCH(int, temp);
    make("programas", maker, Group, mode_t(programs));
    make("programas/TEMP", maker, temp == 0755 ? maker : Group, mode_t(temp));
    make("programas/TEMP/ENVIOS", maker, maker, 0755);
    const QString notes = at("programas/TEMP/ENVIOS");
    QVERIFY(QFile(notes + "/nota.txt").open(QIODevice::WriteOnly));
    QCOMPARE(::chown(native("programas/TEMP/ENVIOS/nota.txt").constData(), maker, maker), 0);
    for (const uint user : {Bia, maker, Bia, Ana}) {
        become(user);
        for (const char *made : {"programas/TEMP", "programas/TEMP/ENVIOS", "programas/TEMP/ENVIOS/nota.txt"})
            openAsFolderAbove(at(made));
        const bool isOpen = user == maker || QFileInfo(notes).isWritable();
        QCOMPARE(commonFolder("TEMP/ENVIOS") == notes, isOpen);
        QCOMPARE(bool(appendToDisk(notes + "/nota.txt", "x")), isOpen);
    }
    QCOMPARE(readFile(notes + "/nota.txt")->size(), 3); // all but the first time
    QCOMPARE(QFileInfo(at("programas")).permission(QFile::WriteGroup), bool(programs & 020));
    // Root has given it to her alone.
    become(0);
    make("dela", 0, 0, 0755);
    make("dela/TEMP", Ana, Ana, 0700);
    QVERIFY(!openAsFolderAbove(at("dela/TEMP")));
}

void TrustTest::programsBehindLink()
{
    make("programas", 0, Group, 0775);
    QVERIFY(QFile::link(at("programas"), at("atual")));
    become(Ana);
    const QString folder = userFolder();
    setProgramFolder(at("atual"));
    QCOMPARE(userFolder(), folder);
    QVERIFY(replaceFile(commonFile("lista.txt"), "x"));
    const QFileInfo file(at("programas/lista.txt"));
    QVERIFY(file.groupId() == Group && file.permission(QFile::WriteGroup));
}

// Who could open a project can do so after a colleague, or root, has saved it.
void TrustTest::replacedFiles()
{
    make("projetos", 0, Group, 0775);
    const QString file = at("projetos/a.lvd"), made = at("projetos/novo");
    QVERIFY(replaceFile(file, "x"));
    QCOMPARE(::chown(QFile::encodeName(file).constData(), Ana, Group), 0);
    QCOMPARE(::chmod(QFile::encodeName(file).constData(), 0660), 0);
    for (const uint user : {Bia, 0u}) {
        become(user);
        QVERIFY(replaceFile(file, "x"));
        QVERIFY(replaceFile(made, "x") && moveOver(made, file));
        QCOMPARE(QFileInfo(file).groupId(), Group);
        QCOMPARE(QFileInfo(file).ownerId(), Bia);
    }
    // What is made elsewhere has the group of the folder that it comes to: with umask 027 nobody else could read it.
    make("projetos", 0, Group, 02775);
    become(Ana);
    QVERIFY(replaceFile(at("home/54321/novo"), "x") && moveOver(at("home/54321/novo"), at("projetos/a.qdx")));
    QCOMPARE(QFileInfo(at("projetos/a.qdx")).groupId(), Group);
}

// Two people take turns at a daily command.
void TrustTest::filesOfColleagues_data()
{
    QTest::addColumn<int>("folder");
    QTest::addColumn<int>("mode");
    QTest::addColumn<bool>("isRenewed");
    QTest::newRow("as usual") << 02775 << 0644 << true;
    QTest::newRow("without setgid") << 0775 << 0644 << true;
    QTest::newRow("protected") << 02775 << 0444 << false;
    QTest::newRow("private") << 02775 << 0600 << false;
    QTest::newRow("each his own files") << 01777 << 0644 << false;
    QTest::newRow("closed to others") << 0755 << 0644 << false;
}

void TrustTest::filesOfColleagues()
{
    QFETCH(int, folder);
    QFETCH(int, mode);
    QFETCH(bool, isRenewed);
    make("comum", Ana, Group, mode_t(folder));
    const QString file = at("comum/a.pdf");
    const std::function<Result<>()> writers[] = {[&] { return replaceFile(file, "novo"); },
                                                 [&] { return appendLocked(file, "novo", true); },
                                                 [&] { return moveOver(at("home/54322/novo"), file); }};
    for (const auto &write : writers) {
        become(Ana);
        (void)QFile::remove(file);
        QVERIFY(replaceFile(file, "velho"));
        QCOMPARE(::chmod(QFile::encodeName(file).constData(), mode_t(mode)), 0);
        become(Bia);
        QVERIFY(replaceFile(at("home/54322/novo"), "novo"));
        QCOMPARE(bool(write()), isRenewed);
        become(Ana);
        QCOMPARE(readFile(file)->endsWith("novo"), isRenewed);
        QCOMPARE(bool(replaceFile(file, "x")), mode != 0444);
    }
    become(0);
    QVERIFY(replaceFile(file, "x")); // nothing stops root
}

// What older versions left there when root ran them once.
void TrustTest::afterRoot()
{
    make("programas", Ana, Ana, 0755);
    make("programas/TEMP", Ana, Ana, 0755);
    make("programas/TEMP/WDIRTEMP", 0, 0, 0700);
    for (const char *name : {"programas/lvrun.log", "programas/lumivarta.ini"})
        QVERIFY(QFile(at(name)).open(QIODevice::WriteOnly));
    become(Ana);
    QCOMPARE(userFolder(), programFolder());
    QVERIFY(QFile(MakeTempFileName(".txt")).open(QIODevice::WriteOnly));
    Settings::setText("A/B", "c");
    QCOMPARE(Settings::text("A/B"), "c");
    QVERIFY(WriteErrorLog("a.lvr", "mensagem") && readFile(at("programas/lvrun.log"))->contains("mensagem"));
}

// When he had her HOME.
void TrustTest::afterRootAtHome()
{
    make("programas", 0, 0, 0755);
    become(Ana);
    const QString own = userFolder();
    for (const QString &left : {own + "/TEMP", own}) {
        become(0);
        make(QDir(base->path()).relativeFilePath(left), 0, 0, 0755);
        become(Ana);
        QVERIFY(replaceFile(commonFolder("TEMP/ENVIOS") + "/nota.txt", "x"));
        QVERIFY(QFile(MakeTempFileName(".txt")).open(QIODevice::WriteOnly));
    }
}

void TrustTest::rootInTheHomeOfAnother()
{
    become(0);
    QCOMPARE(atHome(at("home/0/.config")), at("home/0/.config"));
    qputenv("HOME", native("home/54321"));
    QVERIFY(!atHome(at("home/54321/.config")).startsWith(base->path()));
    qunsetenv("HOME"); // as a service has none
    QCOMPARE(homeFolder(), ::getpwuid(0)->pw_dir + QStringLiteral("/.local/share/Lumivarta"));
}

// In a folder like /tmp somebody else may have taken the name.
void TrustTest::withoutHome()
{
    make("tmp", 0, 0, 01777);
    qputenv("TMPDIR", native("tmp"));
    const auto restored = qScopeGuard([] { qunsetenv("TMPDIR"); });
    become(Ana);
    qputenv("HOME", "/proc");
    const QString first = homeFolder();
    QVERIFY(first.startsWith(at("tmp/")));
    become(Bia);
    QVERIFY(QDir().mkdir(first, QFile::Permissions(0x7777)));
    become(Ana);
    qputenv("HOME", "/proc");
    setProgramFolder(QString());
    QVERIFY(userFolder().startsWith(at("tmp/")) && !userFolder().startsWith(first + '/'));
    QVERIFY(QDir(first).isEmpty());
}

void TrustTest::links_data()
{
    QTest::addColumn<uint>("maker");
    QTest::addColumn<QString>("target");
    QTest::addColumn<bool>("isFollowed");
    QTest::newRow("her own") << Ana << "home/54321/segredo" << true;
    QTest::newRow("of root") << 0u << "home/54321/segredo" << true;
    QTest::newRow("to what its maker can't write") << Bia << "home/54321/segredo" << false;
    QTest::newRow("to a new file there") << Bia << "home/54321/.bashrc" << false;
    QTest::newRow("to what its maker can write") << Bia << "todos/a.txt" << true;
    QTest::newRow("to what its maker can't reach") << Bia << "fechada/todos/a.txt" << false;
    QTest::newRow("by another link") << Bia << "ligada/segredo" << false;
}

void TrustTest::links()
{
    QFETCH(uint, maker);
    QFETCH(QString, target);
    QFETCH(bool, isFollowed);
    make("todos", 0, 0, 0777);
    make("fechada/todos", Ana, Ana, 0777);
    make("fechada", Ana, Ana, 0700);
    make("saida", 0, 0, 0777);
    QVERIFY(QFile::link(at("home/54321"), at("ligada")));
    const QString folder = QFileInfo(at(target)).path();
    for (const auto &[goal, name, link] :
         {std::tuple(at(target), at("saida/a.txt"), at("saida/a.txt")),
          std::tuple(folder, at("saida/pasta/") + QFileInfo(target).fileName(), at("saida/pasta"))}) {
        QVERIFY(QFile::link(goal, link));
        QCOMPARE(::lchown(QFile::encodeName(link).constData(), maker, maker), 0);
        become(Ana);
        const std::function<Result<>()> writers[] = {[&, to = name] { return replaceFile(to, "novo"); },
                                                     [&, to = name] { return appendLocked(to, "novo", true); },
                                                     [&, to = name] { return copyOver(at("home/54321/novo"), to); },
                                                     [&, to = name] { return moveOver(at("home/54321/novo"), to); }};
        for (const auto &write : writers) {
            QVERIFY(replaceFile(at("home/54321/novo"), "novo"));
            const auto written = write();
            QCOMPARE(bool(written), isFollowed);
            QVERIFY(written || written.error().text.contains(link));
        }
        become(0);
        QVERIFY(QFileInfo(link).isSymLink());
        QCOMPARE(readFile(at("home/54321/segredo"))->startsWith("novo"), isFollowed && target.endsWith("segredo"));
        QCOMPARE(QFileInfo::exists(at("home/54321/.bashrc")), false);
    }
}

// Where the programs have files of their own nobody else's link is of any use.
void TrustTest::linksInTheWay()
{
    make("programas", 0, 0, 0777);
    make("programas/TEMP", 0, 0, 0777);
    become(Bia);
    for (const char *name : {"lvrun.log", "x.lock", "lumivarta.ini", "TEMP/ENVIOS"})
        QVERIFY(QFile::link(at(name[0] == 'T' ? "home/54321" : "home/54321/segredo"), at("programas/") + name));
    become(Ana);
    QVERIFY(WriteErrorLog("a.lvr", "mensagem") && LockFile::take(at("programas/x.lock")));
    Settings::setText("A/B", "c");
    QVERIFY(replaceFile(commonFolder("TEMP/ENVIOS") + "/nota.txt", "x"));
    QCOMPARE(*readFile(at("home/54321/segredo")), QByteArray("dela"));
    QVERIFY(readFile(commonFile("lvrun.log"))->contains("mensagem") && !QFileInfo::exists(at("home/54321/nota.txt")));
    QCOMPARE(Settings::text("A/B"), QStringLiteral("c"));
}

// Nobody reads them.
void TrustTest::pipes()
{
    make("programas", 0, 0, 0777);
    for (const char *name : {"programas/lvrun.log", "programas/x.lock"})
        QVERIFY(::mkfifo(native(name).constData(), 0644) == 0 && ::chmod(native(name).constData(), 0644) == 0);
    become(Ana);
    QVERIFY(WriteErrorLog("a.lvr", "mensagem"));
    QVERIFY(LockFile::take(at("programas/x.lock")));
}

// People keep senders of their own beside the programs.
void TrustTest::programsOfOthers()
{
    make("programas", Bia, Bia, 0777);
    become(Ana);
    const QString sender = at("programas/lv_proprio");
    QVERIFY(replaceFile(sender, "#!/bin/sh\n") && QFile::setPermissions(sender, QFile::Permissions(0x5555)));
    for (const auto &[owner, isFound] : {std::pair(Ana, true), {0u, true}, {Bia, true}, {Group, false}}) {
        become(0);
        QCOMPARE(::chown(QFile::encodeName(sender).constData(), owner, owner), 0);
        become(Ana);
        QCOMPARE(findProgram("lv_proprio.exe"), isFound ? sender : QString());
    }
}

QTEST_GUILESS_MAIN(TrustTest)
#include "trust_test.moc"
