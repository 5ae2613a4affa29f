#include "folders.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "store/columns.h"
#include "store/layoutindex.h"
#include "store/printer.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QtTest>

#ifndef Q_OS_WIN
#include <csignal>
#include <sys/resource.h>
#endif

#define VERIFY_DONE(call)                                                                                              \
    do {                                                                                                               \
        const auto outcome = (call);                                                                                   \
        QVERIFY2(outcome, qPrintable(outcome ? QString() : outcome.error().text));                                     \
    } while (false)

class ProjectSessionTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void newProjectIsSavedAndOpened();
    void otherPaper();
    void compiledArchives();
    void savingRenumbersObjects();
    void namesOfArchives_data();
    void namesOfArchives();
    void versions_data();
    void versions();
    void failedSaveLosesNothing();
    void archivesAreReplacedTogether();
    void typedDocumentsAreKept();
    void changedBySomebodyElse();
    void passwordOfTheInstallation();
    void refusedArchives_data();
    void refusedArchives();
    void workedOutColumns();
    void rowsAndBack();
    void damagedNumbers();
    void textAndBack();

private:
    QString file(const char *name) const { return folder->filePath(QLatin1String(name)); }
    static QStringList workFolders()
    {
        return QDir(inProgramFolder("TEMP")).entryList({"DIRTEMP*"}, QDir::Dirs | QDir::NoDotAndDotDot);
    }

    std::unique_ptr<QTemporaryDir> home, folder;
};

static const QString Sample = QStringLiteral(SOURCE_FOLDER "/tests/core/store/sample");

void ProjectSessionTest::init()
{
    home = std::make_unique<QTemporaryDir>();
    folder = std::make_unique<QTemporaryDir>();
    setProgramFolder(home->path());
}

void ProjectSessionTest::newProjectIsSavedAndOpened()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(session.CreateProjectTables());
    VERIFY_DONE(session.OpenProjectTables());
    ProjectRecord project;
    project.description = "NOVO";
    VERIFY_DONE(session.addFirstRows(project));
    QCOMPARE(session.Page.text(PAGE::DESCRIPTION), "PAGE1");
    QCOMPARE(session.Page.integer(PAGE::FORMWIDTH), project.width - project.leftMin - project.rightMin);
    QCOMPARE(session.Project.text(PROJECT::USERNAME), "2@S@G@V@0@V@@@J");
    QVERIFY(session.Modified);

    session.Objects.append(); // takes the page from the master
    const auto numbers = session.PageCounters.NextObjectNumbers(1, ObjectKind::Label);
    session.Objects.set(OBJECTS::CODOBJECT, numbers->code);
    session.Objects.set(OBJECTS::ORDER, numbers->order);
    session.Objects.set(OBJECTS::TYPE, int(ObjectKind::Label));
    session.Objects.set(OBJECTS::TEXT, "Olá");
    VERIFY_DONE(session.Objects.post());

    VERIFY_DONE(session.SaveProject(file("novo.lvd")));
    QCOMPARE(session.OpenProjectFile, file("novo.lvd"));
    QCOMPARE(session.Objects.text(OBJECTS::TEXT), "Olá"); // still open
    session.CloseWorkFolder();
    QCOMPARE(workFolders(), QStringList());

    VERIFY_DONE(session.UnpackProject(file("novo.lvd")));
    VERIFY_DONE(session.OpenProjectTables());
    QCOMPARE(session.Objects.text(OBJECTS::TEXT), "Olá");
    QCOMPARE(session.PageCounters.NextObjectNumbers(1, ObjectKind::Box)->code, 2);
}

void ProjectSessionTest::otherPaper()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    QVERIFY(session.Page.last());
    const ProjectRecord before = session.content().project;
    const QVariantList page = cellsOf(pageFrom(session.Page.row()));
    ProjectRecord project = before;
    project.copies = 3;
    VERIFY_DONE(session.changeProject(project));
    QCOMPARE(cellsOf(pageFrom(session.Page.row())), page);
    QCOMPARE(reducedAreaQuestion(before, project), "");

    PrinterDescription printer;
    printer.papers = standardPapers();
    PrinterMode mode;
    mode.paper = 11;
    setPaper(project, printer, mode);
    QVERIFY(reducedAreaQuestion(before, project).startsWith("A área util Horizontal e Vertical do Projeto foram red"));
    VERIFY_DONE(session.changeProject(project));
    const PageRecord fitted = pageFrom(session.Page.row()); // the page that was open still is
    QCOMPARE(fitted.code, page[0].toInt());
    QCOMPARE(fitted.formWidth, (project.width - fitted.leftMargin - fitted.rightMargin) / fitted.labelColumns);
    ProjectRecord lower = project;
    --lower.heightUtil;
    QVERIFY(reducedAreaQuestion(project, lower).startsWith("A área util Vertical do Projeto foi reduzida,"));
}

void ProjectSessionTest::compiledArchives()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample)); // data entry is allowed
    VERIFY_DONE(session.SaveProject(file("p.lvd")));

    const auto names = [&](const char *archive, ArchiveKind kind) {
        return Archive::open(file(archive), archivePassword(kind))->names();
    };
    const QStringList design = names("p.lvd", ArchiveKind::Design);
    for (const char *expected : {"Project.db", "Objects.db", "Objects.MB", "lvwdefault.idw", "script.sct"})
        QVERIFY2(design.contains(expected), expected);
    QCOMPARE(names("p.lvr", ArchiveKind::Run), design);
    QCOMPARE(names("p.lvf", ArchiveKind::Filler), design + QStringList("default.txt"));

    // The filler keeps the data, and the runtime's project still belongs to the design archive.
    VERIFY_DONE(session.UnpackProject(file("p.lvf"), ArchiveKind::Filler));
    QVERIFY(readFile(session.workFolder() + "/default.txt")->startsWith("@BEGIN_PAGE Nota\r\nMaria"));
    session.InstanceFolderSuffix = "3";
    for (int run = 0; run < 2; ++run)
        VERIFY_DONE(session.UnpackProject(file("p.lvr"), ArchiveKind::Run));
    QCOMPARE(session.OpenProjectFile, file("p.lvd"));

    VERIFY_DONE(session.OpenProjectTables());
    session.Project.set(PROJECT::XCOLLATE, 1);
    VERIFY_DONE(session.Project.post());
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    QVERIFY(!QFileInfo::exists(file("p.lvf")));
}

void ProjectSessionTest::savingRenumbersObjects()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    const auto order = [&](int code) {
        (void)session.Objects.locate("CODOBJECT", {code});
        return session.Objects.integer(OBJECTS::ORDER);
    };
    QVERIFY(session.Objects.locate("CODOBJECT", {1})); // to the front
    session.Objects.set(OBJECTS::ORDER, 16500);
    VERIFY_DONE(session.Objects.post());
    const int objects = session.Objects.count();

    for (const PageContent &page : session.content().pages)
        if (!page.objects.empty())
            session.Journal.save(UndoJournal::Moved, page.objects.front());
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    QCOMPARE(order(2), 16001);
    QCOMPARE(order(1), 16000 + objects);
    for (const int page : {1, 2}) // undo finds objects by their code
        QVERIFY(!session.Journal.isEmpty(page));
    QCOMPARE(session.PageCounters.NextObjectNumbers(1, ObjectKind::Box)->order, 16001 + objects);
}

void ProjectSessionTest::namesOfArchives_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("compiled");
    QTest::addColumn<QString>("backup");
    QTest::newRow("plain") << "a.lvd"
                           << "a.lvr"
                           << "a.bak";
    QTest::newRow("capitals, two points") << "MY.FORM.LVD"
                                          << "MY.FORM.lvr"
                                          << "MY.bak";
    QTest::newRow("the ending in a folder") << "x.lvd.old/a.lvd"
                                            << "x.lvd.old/a.lvr"
                                            << "x.lvd.old/a.bak";
    QTest::newRow("a folder named as in a web address") << "a%2Bb/a.lvd"
                                                        << "a%2Bb/a.lvr"
                                                        << "a%2Bb/a.bak";
}

void ProjectSessionTest::namesOfArchives()
{
    QFETCH(QString, name);
    QFETCH(QString, compiled);
    QFETCH(QString, backup);
    QDir(folder->path()).mkpath(QFileInfo(name).path());
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    VERIFY_DONE(session.SaveProject(folder->filePath(name)));
    const QByteArray first = *readFile(folder->filePath(name));
    const QString ofKilled = folder->filePath(compiled) + ".salvando.407-6", ofUser = folder->filePath(name) + ".2024";
    VERIFY_DONE(replaceFile(ofKilled, "meio"));
    VERIFY_DONE(replaceFile(ofUser, "copia"));
    VERIFY_DONE(session.SaveProject(folder->filePath(name)));
    QVERIFY(QFileInfo::exists(folder->filePath(compiled)));
    QCOMPARE(*readFile(folder->filePath(backup)), first);
    QVERIFY(!QFileInfo::exists(ofKilled));
    QVERIFY(QFileInfo::exists(ofUser));
}

void ProjectSessionTest::versions_data()
{
    QTest::addColumn<int>("version");
    QTest::addColumn<bool>("opens");
    QTest::newRow("this line") << 25 << true;
    QTest::newRow("35") << 35 << true;
    QTest::newRow("older") << 18 << false;
    QTest::newRow("newer") << 30 << false;
}

void ProjectSessionTest::versions()
{
    QFETCH(int, version);
    QFETCH(bool, opens);
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    session.Project.set(PROJECT::VERSAO, version);
    VERIFY_DONE(session.Project.post());
    const auto opened = session.OpenProjectTables();
    QCOMPARE(bool(opened), opens);
    if (opens)
        QCOMPARE(session.Project.integer(PROJECT::VERSAO), 21);
    else
        QCOMPARE(opened.error().text, "Versão do Projeto incompatível");
}

void ProjectSessionTest::failedSaveLosesNothing()
{
#ifdef Q_OS_WIN
    QSKIP("needs a limit of file sizes");
#else
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    const QStringList files = QDir(folder->path()).entryList(QDir::Files);
    QList<QByteArray> before;
    for (const QString &name : files)
        before += *readFile(folder->filePath(name));
    session.Project.set(PROJECT::DESCRIPTION, "OUTRO");
    VERIFY_DONE(session.Project.post());

    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit little{2000, limit.rlim_max}; // as a full disk: the archive gets this far
    setrlimit(RLIMIT_FSIZE, &little);
    const auto saved = session.SaveProject(file("p.lvd"));
    setrlimit(RLIMIT_FSIZE, &limit);

    QVERIFY(!saved);
    QVERIFY(!session.Saving);
    QCOMPARE(QDir(folder->path()).entryList(QDir::Files), files);
    for (int i = 0; i < files.size(); ++i)
        QCOMPARE(*readFile(folder->filePath(files[i])), before[i]);
    QCOMPARE(session.Project.text(PROJECT::DESCRIPTION), "OUTRO");
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
#endif
}

void ProjectSessionTest::archivesAreReplacedTogether()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    const auto save = [&](const char *description) {
        session.Project.set(PROJECT::DESCRIPTION, description);
        return session.Project.post() ? session.SaveProject(file("p.lvd")) : Error{"post"};
    };
    const auto content = [&](const char *name) { return *readFile(file(name)); };
    VERIFY_DONE(save("UM"));
    const QByteArray one = content("p.lvd"), oneRun = content("p.lvr"), oneFiller = content("p.lvf");

    // The last but one can't be replaced.
    QVERIFY(QDir(folder->path()).mkpath("p.bak/x"));
    QVERIFY(!save("DOIS"));
    QVERIFY(content("p.lvd") == one && content("p.lvr") == oneRun && content("p.lvf") == oneFiller);
    QCOMPARE(QDir(folder->path()).entryList(QDir::Files), QStringList({"p.lvd", "p.lvf", "p.lvr"}));
    QVERIFY(QDir(file("p.bak")).removeRecursively());

    // Killed when one had taken its place.
    VERIFY_DONE(save("DOIS"));
    const QByteArray two = content("p.lvd"), twoRun = content("p.lvr");
    VERIFY_DONE(replaceFile(file("p.lvd"), one));
    VERIFY_DONE(replaceFile(file("p.lvr"), oneRun));
    VERIFY_DONE(replaceFile(file("p.lvr.salvando"), twoRun));
    VERIFY_DONE(replaceFile(file("p.lvd.salvo"), two));
    VERIFY_DONE(session.UnpackProject(file("p.lvd")));
    QCOMPARE(session.content().project.description, "DOIS");
    QVERIFY(content("p.lvd") == two && content("p.lvr") == twoRun);
    QCOMPARE(QDir(folder->path()).entryList(QDir::Files), QStringList({"p.bak", "p.lvd", "p.lvf", "p.lvr"}));
}

void ProjectSessionTest::typedDocumentsAreKept()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    session.Fields.set(FIELDS::FIELDVALUE, "Outro"); // other sample data are no typed documents
    VERIFY_DONE(session.Fields.post());
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    QVERIFY(!QFileInfo::exists(file("p_1.lvf")));

    VERIFY_DONE(session.UnpackProject(file("p.lvf"), ArchiveKind::Filler));
    VERIFY_DONE(replaceFile(session.workFolder() + "/default.txt", "@BEGIN_PAGE Nota\r\nAna\r\n@END_PAGE\r\n"));
    VERIFY_DONE(session.packWorkFolder(file("p.lvf"), ArchiveKind::Filler));
    const QByteArray typed = *readFile(file("p.lvf"));
    VERIFY_DONE(session.UnpackProject(file("p.lvd")));
    VERIFY_DONE(session.OpenProjectTables());
    auto script = std::make_unique<ScriptedMessages>();
    const QStringList &said = script->said;
    installMessages(std::move(script));
    const auto saved = session.SaveProject(file("p.lvd"));
    const QStringList told = said;
    installMessages(nullptr);
    VERIFY_DONE(saved);
    QCOMPARE(told, QStringList("Os documentos digitados em p.lvf foram guardados em p_1.lvf"));
    QCOMPARE(*readFile(file("p_1.lvf")), typed);
    QVERIFY(*readFile(file("p.lvf")) != typed);
}

// Two designers on one project: nobody's work goes unasked.
void ProjectSessionTest::changedBySomebodyElse()
{
    Host host, otherHost;
    ProjectSession session(host), other(otherHost);
    VERIFY_DONE(openProjectText(session, Sample));
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    VERIFY_DONE(session.SaveProject(file("p.lvd"))); // its own last save is no change
    VERIFY_DONE(other.UnpackProject(file("p.lvd")));
    VERIFY_DONE(other.OpenProjectTables());
    VERIFY_DONE(other.SaveProject(file("p.lvd")));
    const QByteArray theirs = *readFile(file("p.lvd"));

    auto script = std::make_unique<ScriptedMessages>();
    ScriptedMessages &told = *script;
    installMessages(std::move(script));
    const auto uninstalled = qScopeGuard([] { installMessages(nullptr); });
    QVERIFY(!session.mayReplaceUnasked() && !session.mayReplaceUnasked());
    QCOMPARE(told.said.size(), 1);
    told.answers = {Answer::No};
    const auto refused = session.SaveProject(file("p.lvd"));
    QVERIFY(!refused && refused.error().silent);
    QVERIFY(*readFile(file("p.lvd")) == theirs);
    VERIFY_DONE(session.SaveProject(file("outro.lvd"))); // nobody has that one open
    VERIFY_DONE(other.SaveProject(file("p.lvd")));
    QCOMPARE(told.said.size(), 2);

    VERIFY_DONE(session.UnpackProject(file("p.lvd")));
    VERIFY_DONE(session.OpenProjectTables());
    VERIFY_DONE(other.SaveProject(file("p.lvd")));
    const QByteArray theirLast = *readFile(file("p.lvd"));
    told.answers = {Answer::Yes};
    VERIFY_DONE(session.SaveProject(file("p.lvd")));
    QVERIFY(session.mayReplaceUnasked());
    QCOMPARE(told.said.size(), 4);
    QVERIFY(*readFile(file("p_1.lvd")) == theirLast);
}

// Projects of the time before have the usual one.
void ProjectSessionTest::passwordOfTheInstallation()
{
    const QString setting = "Archives/DesignPassword", archive = file("p.lvd");
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    VERIFY_DONE(session.SaveProject(archive));
    Settings::setText(setting, "da casa");
    const auto restored = qScopeGuard([&] { Settings::remove(setting); });
    VERIFY_DONE(session.UnpackProject(archive));
    VERIFY_DONE(session.OpenProjectTables());
    VERIFY_DONE(session.SaveProject(archive));
    QVERIFY(Archive::open(archive, "da casa")->hasRightPassword());
    Settings::setText(setting, "de outra casa");
    QVERIFY(!session.UnpackProject(archive));
}

void ProjectSessionTest::refusedArchives_data()
{
    QTest::addColumn<QString>("fault");
    QTest::addColumn<QString>("expected");
    QTest::newRow("no archive") << "garbage"
                                << "não pode ser aberto";
    QTest::newRow("wrong password") << "password"
                                    << "senha";
    QTest::newRow("name that leaves the folder") << "outside"
                                                 << "sai da pasta";
    QTest::newRow("truncated table") << "truncated"
                                     << "Objects";
    QTest::newRow("missing table") << "missing"
                                   << "Page";
    QTest::newRow("33 pages") << "pages"
                              << "número máximo de páginas";
}

void ProjectSessionTest::refusedArchives()
{
    QFETCH(QString, fault);
    QFETCH(QString, expected);
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    for (int page = 4; fault == "pages" && page <= 33; ++page) {
        session.Page.append();
        session.Page.set(PAGE::CODPAGE, page);
        VERIFY_DONE(session.Page.post());
    }
    auto entries = *session.workFolderEntries();
    if (fault == "outside")
        entries.push_back({"AAAAAAAA.txt", "fora"});
    std::erase_if(entries, [&](const ArchiveEntry &entry) { return fault == "missing" && entry.name == "Page.db"; });
    for (ArchiveEntry &entry : entries)
        if (fault == "truncated" && entry.name == "Objects.db")
            entry.content.truncate(entry.content.size() / 2);
    const QString archive = file("p.lvd");
    VERIFY_DONE(Archive::write(archive, entries,
                               archivePassword(fault == "password" ? ArchiveKind::Run : ArchiveKind::Design)));
    QByteArray bytes = fault == "garbage" ? QByteArray("isto não é um projeto") : *readFile(archive);
    VERIFY_DONE(replaceFile(archive, bytes.replace("AAAAAAAA.txt", "../../ff.txt")));

    const QString before = session.workFolder();
    const auto unpacked = session.UnpackProject(archive);
    QVERIFY(!unpacked);
    QVERIFY2(unpacked.error().text.contains(expected), qPrintable(unpacked.error().text));
    QCOMPARE(session.workFolder(), before); // the open project stays
    QCOMPARE(workFolders().size(), 1);
    QVERIFY(!QFileInfo::exists(home->filePath("ff.txt")));
}

void ProjectSessionTest::workedOutColumns()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    QCOMPARE(session.Page.integer(PAGE::XWIDTH), 794);
    session.Page.set(PAGE::ROTATION, 90);
    QCOMPARE(session.Page.integer(PAGE::XWIDTH), 1123); // also while it is edited
    session.Page.cancel();

    QVERIFY(session.Fields.locate("DESCRIPTION", {"PAIS"}));
    QCOMPARE(session.Fields.text(FIELDS::descimagelist), "BANDEIRAS");
    QCOMPARE(session.Fields.text(FIELDS::descimageitem), "BRASIL");
    QVERIFY(session.Fields.locate("DESCRIPTION", {"VALOR"}));
    QCOMPARE(session.Fields.text(FIELDS::QDXKEY), "PK");
    QCOMPARE(session.Fields.text(FIELDS::formatopreenche), "9999.99");
    QVERIFY(session.ObjectsNames.locate("CODOBJECT", {2}));
    QCOMPARE(session.ObjectsNames.text(OBJECTSNAMES::orderdesc), "Edit1 (Cliente)");
    QVERIFY(session.Page.next()); // the details follow
    QCOMPARE(session.Fields.text(FIELDS::DESCRIPTION), "NOME");
}

void ProjectSessionTest::rowsAndBack()
{
    Host host;
    ProjectSession session(host);
    VERIFY_DONE(openProjectText(session, Sample));
    const ProjectContent content = session.content();
    const PageRecord page = pageFrom(session.Page.row(), projectFrom(session.Project.row()));
    QCOMPARE(page.x, content.pages[0].page.x);
    QCOMPARE(cellsOf(page), cellsOf(content.pages[0].page));

    // An old row has columns without a value, which stay so.
    session.Objects.set(OBJECTS::FONTSIZE, QVariant());
    VERIFY_DONE(session.Objects.post());
    ObjectRecord object = objectFrom(session.Objects.row());
    setRow(session.Objects, object);
    QCOMPARE(session.Objects.state(), Dataset::State::Browse);
    object.left += 5;
    object.description = "Preço";
    setRow(session.Objects, object);
    VERIFY_DONE(session.Objects.post());
    QVERIFY(session.Objects.isNull(OBJECTS::FONTSIZE));
    QCOMPARE(cellsOf(objectFrom(session.Objects.row())), cellsOf(object));

    // A copy needs a number of its own only.
    QVERIFY(session.Objects.append());
    object.code = 99;
    setRow(session.Objects, object);
    VERIFY_DONE(session.Objects.post());
    QCOMPARE(cellsOf(objectFrom(session.Objects.row())), cellsOf(object));
}

// Whatever number a file holds, a project is read, counted and saved, and no page grows without end.
void ProjectSessionTest::damagedNumbers()
{
    Host host;
    ProjectSession session(host);
    for (const int number : {std::numeric_limits<int>::min() + 1, 0, std::numeric_limits<int>::max()}) {
        VERIFY_DONE(openProjectText(session, Sample));
        for (const ProjectTable table : {ProjectTable::Project, ProjectTable::Page, ProjectTable::Fields,
                                         ProjectTable::Objects, ProjectTable::ImageItem}) {
            Dataset rows(session.tables()[table]);
            for (const ColumnDefinition &column : schemaOf(table).columns)
                if (column.type == ColumnType::Long && column.name != PROJECT::VERSAO.name)
                    rows.set(column.name, number);
            VERIFY_DONE(rows.post());
        }
        VERIFY_DONE(session.OpenProjectTables());
        const ProjectContent content = session.content();
        QVERIFY(content.pages[0].page.cells() <= 24 * 24);
        QVERIFY(sampleDataFile(content).size() < 1 << 20);
        QVERIFY(pageFrom(session.Page.row(), projectFrom(session.Project.row())).x.width > 0);
        VERIFY_DONE(session.SaveProject(file("numeros.lvd")));
    }
}

void ProjectSessionTest::textAndBack()
{
    VERIFY_DONE(packProjectText(Sample, file("p.lvd")));
    VERIFY_DONE(unpackProjectText(file("p.lvr"), file("texto")));
    VERIFY_DONE(packProjectText(file("texto"), file("q.lvd")));
    VERIFY_DONE(unpackProjectText(file("q.lvd"), file("outro")));
    QCOMPARE(*readFile(file("outro/project.txt")), *readFile(file("texto/project.txt")));
    QCOMPARE(*readFile(file("outro/files/script.sct")), *readFile(Sample + "/files/script.sct"));
}

QTEST_MAIN(ProjectSessionTest)
#include "projectsession_test.moc"
