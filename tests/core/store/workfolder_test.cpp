#include "platform/files.h"
#include "platform/paths.h"
#include "store/unsaveddata.h"
#include "store/unsavedproject.h"
#include "store/workfolder.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QtTest>

#include <set>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

// Another program of the family that has a project open until it is killed.
class Neighbour : public QProcess
{
public:
    Neighbour() { QProcess::start(QCoreApplication::applicationFilePath(), {QStringLiteral("hold"), programFolder()}); }
    QString folder()
    {
        while (!canReadLine() && waitForReadyRead(10000))
            ;
        return QString::fromUtf8(readLine().trimmed());
    }
    ~Neighbour() override { end(); }
    void end()
    {
        kill();
        waitForFinished();
    }
};

class WorkFolderTest : public QObject
{
    Q_OBJECT
private slots:
    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        setProgramFolder(home->path());
    }
    void programsNeverMeet();
    void killedProgramBlocksNobody();
    void twentyAtMost();
    void sweepLeavesWhatIsHeld();
    void linksToElsewhere();
    void colleagues();
    void typedDataOutliveAKill();
    void ownFolderStaysInside();

private:
    std::unique_ptr<QTemporaryDir> home;
};

void WorkFolderTest::programsNeverMeet()
{
    std::array<Neighbour, 6> neighbours; // all at once
    std::set<QString> folders;
    for (Neighbour &neighbour : neighbours)
        folders.insert(neighbour.folder());
    QCOMPARE(folders.size(), neighbours.size());
    QVERIFY(!folders.contains(QString()));
}

void WorkFolderTest::killedProgramBlocksNobody()
{
    Neighbour neighbour;
    const QString held = neighbour.folder();
    QVERIFY(QFileInfo::exists(held + "/Project.db"));
    {
        const auto mine = WorkFolder::take();
        QVERIFY(mine);
        QVERIFY(mine->path() != held);
    }
    neighbour.end();
    const auto mine = WorkFolder::take();
    QCOMPARE(mine->path(), held);
    QVERIFY(QDir(held).isEmpty()); // nothing of the other's project
}

void WorkFolderTest::twentyAtMost()
{
    std::vector<WorkFolder> taken;
    for (int i = 0; i < 20; ++i) {
        auto one = WorkFolder::take();
        QVERIFY(one);
        taken.push_back(std::move(*one));
    }
    QVERIFY(!WorkFolder::take());
    const QString first = taken.front().path();
    taken.erase(taken.begin());
    QVERIFY(!QFileInfo::exists(first));
    QVERIFY(WorkFolder::take());
}

void WorkFolderTest::sweepLeavesWhatIsHeld()
{
    QDir(home->path()).mkpath("TEMP/DIRTEMP07");
    const auto mine = WorkFolder::take();
    WorkFolder::sweep();
    QVERIFY(QFileInfo::exists(mine->path()));
    QVERIFY(!QFileInfo::exists(home->filePath("TEMP/DIRTEMP07")));
}

// A link is removed and leads nobody anywhere.
void WorkFolderTest::linksToElsewhere()
{
    const QDir temp(home->filePath("TEMP")), documents(home->filePath("documentos"));
    QVERIFY(temp.mkpath(".") && documents.mkpath("contratos"));
    const auto isWhole = [&] { return QFileInfo::exists(documents.filePath("contratos")); };
    const auto link = [&](const QString &name) { return QFile::link(documents.path(), temp.filePath(name)); };
    QVERIFY(link("DIRTEMP01") && link("DIRTEMP09"));
    {
        const auto taken = WorkFolder::take();
        QCOMPARE(taken->path(), temp.filePath("DIRTEMP01"));
        QCOMPARE(QFile::permissions(taken->path()) & (QFile::ReadGroup | QFile::ExeOther), QFile::Permissions());
        QVERIFY(!QFileInfo(taken->path()).isSymLink() && isWhole());
        WorkFolder::sweep();
        QVERIFY(!QFileInfo(temp.filePath("DIRTEMP09")).isSymLink() && isWhole());
        QVERIFY(QDir(taken->path()).removeRecursively() && link("DIRTEMP01"));
    }
    QVERIFY(isWhole());
}

// Of those who share the folder of the programs nobody touches what another one has typed and not saved.
void WorkFolderTest::colleagues()
{
    if (::geteuid() != 0)
        QSKIP("only root can be several people");
    constexpr uint Ana = 54321, Bia = 54322, Group = 54323;
    const auto become = [](uint user, uint group) {
        return ::setresuid(0, 0, 0) == 0 && ::setresgid(group, group, 0) == 0 && ::setresuid(user, user, 0) == 0;
    };
    const auto restored = qScopeGuard([&] { (void)become(0, 0); });
    const QString archive = home->filePath("a.lvf");
    const QByteArray folder = QFile::encodeName(home->path());
    QVERIFY(replaceFile(archive, "x"));
    QVERIFY(::chown(folder.constData(), 0, Group) == 0 && ::chmod(folder.constData(), 02770) == 0);
    QVERIFY(become(Ana, Group));
    if (::fork() == 0) { // her program, which ends before she saves
        const auto typed = WorkFolder::take();
        (void)(replaceFile(typed->path() + "/default.txt", "digitado") &&
               UnsavedData::announce(typed->path(), {.archive = archive}));
        ::_exit(0);
    }
    ::wait(nullptr);
    QVERIFY(become(Bia, Group));
    WorkFolder::sweep();
    QVERIFY(UnsavedData::of(archive).isEmpty());
    QCOMPARE(WorkFolder::take()->path(), home->filePath("TEMP/DIRTEMP02"));
    QVERIFY(become(Ana, Group));
    WorkFolder::sweep();
    const auto found = UnsavedData::of(archive);
    QCOMPARE(found.size(), 1);
    QCOMPARE(*readFile(found[0].file), QByteArray("digitado"));
}

void WorkFolderTest::typedDataOutliveAKill()
{
    const QString archive = home->filePath("a.lvf");
    QVERIFY(replaceFile(archive, "x"));
    const auto type = [&](const QString &folder, const QByteArray &text) {
        return replaceFile(folder + "/default.txt", text) &&
               UnsavedData::announce(folder, {.archive = archive, .origin = {"servidor", "dados.txt"}});
    };
    Neighbour first, second;
    QVERIFY(type(first.folder(), "um") && type(second.folder(), "dois"));
    QVERIFY(UnsavedData::of(archive).isEmpty());                                    // they are still at it
    const QString drawn = UnsavedProject::beside(home->filePath("TEMP/DIRTEMP01")); // the designer's
    QVERIFY(replaceFile(drawn, "desenho"));
    first.end();
    const auto taken = WorkFolder::take(); // by the way of one who needs the folder
    QVERIFY(QDir(taken->path()).isEmpty());
    second.end();
    WorkFolder::sweep(); // and by the other way

    QVERIFY(!QFileInfo::exists(drawn));
    QCOMPARE(QDir(home->filePath("TEMP")).entryList({"DESENHO_DIRTEMP01_*.lvd"}).size(), 1);

    const auto found = UnsavedData::of(archive);
    QCOMPARE(found.size(), 2);
    QSet<QByteArray> texts;
    for (const UnsavedData &data : found) {
        texts += *readFile(data.file);
        for (const QString &file : {data.note, data.file})
            QCOMPARE(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
        QCOMPARE(data.origin, QStringList({"servidor", "dados.txt"}));
    }
    QCOMPARE(texts, QSet<QByteArray>({"um", "dois"}));
    QVERIFY(UnsavedData::of(home->filePath("b.lvf")).isEmpty());
    found[0].remove();
    QCOMPARE(UnsavedData::of(archive).size(), 1);

    // What was saved, or given up, is in nobody's way.
    QVERIFY(type(taken->path(), "tres"));
    UnsavedData::forget(taken->path());
    WorkFolder::sweep();
    QCOMPARE(UnsavedData::of(archive).size(), 1);
}

void WorkFolderTest::ownFolderStaysInside()
{
    QCOMPARE(WorkFolder::take("5")->path(), home->filePath("TEMP/_DIRTEMP5"));
    QVERIFY(!WorkFolder::take("/../../x"));
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.value(1) == "hold") {
        setProgramFolder(arguments.value(2));
        const auto folder = WorkFolder::take();
        QFile table(folder ? folder->path() + "/Project.db" : QString());
        (void)table.open(QIODevice::WriteOnly);
        std::puts(folder ? qPrintable(folder->path()) : "");
        std::fflush(stdout);
        QThread::sleep(60);
        return 0;
    }
    WorkFolderTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "workfolder_test.moc"
