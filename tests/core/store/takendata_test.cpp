#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/trust.h"
#include "store/takendata.h"
#include "store/undonework.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <map>

#include <unistd.h>

// What becomes of a data file, and of what the runs leave to do.
class TakenDataTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(home.path()); }
    void stories_data();
    void stories();
    void daysOfWaiting();
    void daysToCorrect();
    void notMovable();
    void table();
    void sentFromWindow();
    void fromDatabase();
    void documents_data();
    void documents();
    void journalsOfOthers();

private:
    QTemporaryDir home;
};

// A letter is what a run prints, by its project; m and n are mails. x is for the first half of the pages, and y for the
// second one. A capital is the same without -KS. "a+" starts it, "a@" with the data in ANT, "a-" is a start that is
// refused, "a0" one that finds no data; "a." ends it well, "a~" when nothing has come out, "a!" when something lacks,
// "m>" when the next delivery brings the rest, and "a#" is killed. "m*" takes up what waits, and has noted nothing yet.
// "new" are the next data.
void TakenDataTest::stories_data()
{
    QTest::addColumn<QString>("story");
    QTest::addColumn<QString>("left"); // how many files, in their place and in ANT, and how many mails wait there
    const auto add = [](const char *story, const char *left) { QTest::newRow(story) << QString(story) << left; };
    add("a+ a.", "0 0 0");
    add("a+ a~", "1 0 0");
    add("a+ new a~", "1 1 0");
    add("a+ a!", "0 1 0");
    add("a+ a- a.", "0 0 0"); // it would come out twice
    add("a+ new b+ a. b.", "0 0 0");
    add("a+ b+ a. b!", "0 1 0"); // each has a file of its own
    add("a+ a! b0", "0 1 0");    // of an earlier night
    add("A+ a+ a. A.", "0 0 0");
    add("A+ A! b+ b.", "0 1 0");
    add("A+ A! A+ A. b+ b.", "0 0 0");
    add("A+ A! a+ a.", "0 0 0");
    add("a+ a# a+ a.", "0 0 0");
    add("a+ a# b0", "0 1 0");
    add("a+ a# new b+ b.", "0 1 0");
    add("x+ x~ y+ y.", "0 1 0");
    add("x+ x. y0 y@ y.", "0 1 0"); // a part may have been forgotten
    add("x+ y+ y. x.", "0 2 0");
    add("x+ x. a@ a.", "0 0 0");
    add("x+ x. A@ A.", "0 1 0");
    add("x+ x# X+ X.", "0 1 0");
    add("m+ m! a@ a.", "0 1 0"); // somebody still lacks his mail
    add("a+ a! m@ m.", "0 0 0");
    add("m+ m~", "1 0 0");
    add("m+ m>", "0 1 1");
    add("m+ m#", "0 1 1");
    add("m+ m!", "0 1 0");
    add("M+ M> n+ n.", "0 1 1"); // it gets a file of its own
    add("M+ M> m+ m.", "0 0 0"); // it has gone on
    add("m+ n+ m> n>", "0 2 2");
    add("m+ n+ m. n> n* m0", "0 1 0"); // m has been sent
}

void TakenDataTest::stories()
{
    using Left = TakenData::Left;
    QFETCH(QString, story);
    QFETCH(QString, left);
    const QString data = home.filePath("dados.txt"), aside = home.filePath("ANT");
    QDir(aside).removeRecursively();
    QDir(folderNamed("TEMP/ENVIOS")).removeRecursively();
    QVERIFY(replaceFile(data, "x"));
    const auto commandOf = [](QChar run) {
        const QChar name = run.toLower();
        QStringList command{"EXPORT", QString("-P") + name, "-YS",
                            QString("mn").contains(name) ? "-TMAILTO:x" : "-Tx.pdf", run.isLower() ? "-KS" : "-KN"};
        if (name == 'x')
            command += "-J6";
        if (name == 'y')
            command += "-I7";
        return command;
    };
    const std::map<QChar, Left> ends{
        {'.', Left::Nothing}, {'~', Left::Everything}, {'>', Left::Deliveries}, {'!', Left::ToCorrect}};
    std::map<QChar, TakenData> runs;
    Journal takenUp;
    for (const QString &step : story.split(' ')) {
        const QChar run = step[0], what = step[1];
        if (step == "new") {
            QVERIFY(replaceFile(data, "y"));
        } else if (what == '+' || what == '0' || what == '@') {
            const QString given = what == '@' ? aside + '/' + filesIn(aside, "*-dados.txt").value(0) : data;
            const auto place = runs[run].take(given, commandOf(run));
            QVERIFY2(place, place ? "" : qPrintable(place.error().text));
            QCOMPARE(QFile::exists(*place), what != '0');
        } else if (what == '-') {
            QVERIFY(!TakenData().take(data, commandOf(run)));
        } else if (what == '*') {
            QVERIFY(takenUp.take(TakenData::journalOf(TakenData::waiting(data).value(0)), {}));
        } else if (what == '#') {
            runs.erase(run);
        } else {
            const bool isPart = what == '.' && (run.toLower() == 'x' || run == 'y');
            runs[run].end(isPart ? Left::OtherPages : ends.at(what));
        }
    }
    QCOMPARE(QString("%1 %2 %3")
                 .arg(int(QFile::exists(data)))
                 .arg(filesIn(aside, "*-dados.txt").size())
                 .arg(TakenData::waiting(data).size()),
             left);
}

// A server that takes some documents each day is waited for, and one that takes nothing isn't for ever.
void TakenDataTest::daysOfWaiting()
{
    for (const bool takesSome : {true, false}) {
        QDir(home.filePath("ANT")).removeRecursively();
        const QString data = home.filePath("dados.txt");
        const QStringList command{"EXPORT", "-TMAILTO:x", "-YS", "-KS"};
        QVERIFY(replaceFile(data, "x"));
        TakenData run;
        QVERIFY(run.take(data, command));
        run.end(TakenData::Left::Deliveries);
        const QString file = TakenData::waiting(data).value(0), journal = TakenData::journalOf(file);
        const auto today = QDate::currentDate();
        QVERIFY(replaceFile(journal, readFile(journal)->replace(today.toString(Qt::ISODate).toLatin1(),
                                                                today.addDays(-6).toString(Qt::ISODate).toLatin1())));
        QVERIFY(run.take(file, command));
        QVERIFY(Journal::isAtWork(journal) && !LockFile::isHeld(journal)); // on some shares nobody could write it
        if (takesSome)
            QVERIFY(Journal::begin(journal, {1, "815", "ana"}) && Journal::finish(journal, Journal::Sent));
        run.end(TakenData::Left::Deliveries);
        QCOMPARE(TakenData::waiting(data).size(), qsizetype(takesSome));
        QVERIFY(QFile::exists(file));
    }
}

// Whoever printed them may have forgotten the pages that lack.
void TakenDataTest::daysToCorrect()
{
    QDir(home.filePath("ANT")).removeRecursively();
    const QString data = home.filePath("dados.txt");
    TakenData run;
    QVERIFY(replaceFile(data, "x"));
    const auto file = run.take(data, {"PRINT", "-KS"});
    QVERIFY(file);
    run.end(TakenData::Left::ToCorrect);
    QFile journal(TakenData::journalOf(*file));
    const auto old = QDateTime::currentDateTime().addDays(-21);
    QVERIFY(journal.open(QIODevice::Append) && journal.setFileTime(old, QFileDevice::FileModificationTime));
    journal.close();
    QVERIFY(replaceFile(data, "y") && run.take(data, {"PRINT", "-KS"}));
    QVERIFY(!QFile::exists(*file) && LastErrorMessage().startsWith("Apagado"));
}

// What can't leave its folder is deleted at the end. A mail that would come again each night isn't sent.
void TakenDataTest::notMovable()
{
    QDir(home.filePath("ANT")).removeRecursively();
    const QStringList print{"PRINT", "-KS"}, mail{"EXPORT", "-TMAILTO:x", "-YS", "-KS"};
    const QString data = home.filePath("dados.txt"), link = home.filePath("elo.txt");
    for (const bool isLink : {true, false}) {
        QVERIFY(replaceFile(data, "x") && (!isLink || QFile::link(data, link)));
        QVERIFY(isLink || replaceFile(home.filePath("ANT"), "")); // no folder can be there
        const QString given = isLink ? link : data;
        for (const QStringList &command : {mail, print})
            for (const bool hasAllPages : {false, true}) {
                TakenData run;
                const auto place = run.take(given, command);
                QCOMPARE(bool(place), isLink || command == print);
                if (!place)
                    continue;
                QCOMPARE(*place, given);
                run.end(hasAllPages ? TakenData::Left::Nothing : TakenData::Left::OtherPages);
                QCOMPARE(QFile::exists(given), !hasAllPages);
                QVERIFY(!isLink || !hasAllPages || QFile::link(data, link));
            }
    }
    QVERIFY(QFile::remove(home.filePath("ANT")) && QFile::remove(link));
}

// It is read beside others. Only one that somebody has to correct leaves them, if all of it is in one file.
void TakenDataTest::table()
{
    using Left = TakenData::Left;
    for (const auto &[name, left, files] : {std::tuple("a.dbf", Left::Nothing, 0),
                                            {"a.dbf", Left::Deliveries, 0},
                                            {"a.dbf", Left::ToCorrect, 1},
                                            {"a.db", Left::ToCorrect, 0}}) {
        QDir(home.filePath("ANT")).removeRecursively();
        const QString data = home.filePath(name);
        QVERIFY(replaceFile(data, "x"));
        TakenData run;
        const auto place = run.take(data, {"EXPORT", "-TMAILTO:x", "-YS", "-KS"});
        QVERIFY(place && *place == data);
        run.end(left);
        QCOMPARE(filesIn(home.filePath("ANT"), "*").size(), files);
        QCOMPARE(QFile::exists(data), left != Left::Nothing && files == 0);
    }
}

// There a delivery goes on with the one of yesterday, which was of other data under this name.
void TakenDataTest::sentFromWindow()
{
    const QString data = home.filePath("dados.txt"), yesterday = QDate::currentDate().addDays(-1).toString(Qt::ISODate);
    for (const QString end : {Journal::Out, Journal::ToCorrect}) {
        QDir(home.filePath("ANT")).removeRecursively();
        QVERIFY(replaceFile(data, "x"));
        Journal journal;
        QVERIFY(UndoneWork::open(journal, data, RunCommand({"EXPORT", "-TMAILTO:x", "-KS"})));
        const QString path = journal.path();
        journal.release();
        QVERIFY(replaceFile(path, "Desde " + yesterday.toLatin1() + "T09:00:00\nEXPORT\n-TMAILTO:x\n-KS\n"));
        QVERIFY(Journal::add(path, end));
        TakenData closed;
        QVERIFY(closed.take(data, {"PREVIEW", "-KS"}));
        closed.end(TakenData::Left::Nothing);
        QCOMPARE(filesIn(home.filePath("ANT"), "*-dados.txt").size(), qsizetype(end != Journal::Out));
        QVERIFY(!QFile::exists(path)); // nobody is asked about it for the next data
    }
}

// Each start has other rows, perhaps for the same people.
void TakenDataTest::fromDatabase()
{
    const QStringList command{"EXPORT", "-TMAILTO:x", "-YS", "-KS"};
    for (const bool isKilled : {true, false}) {
        TakenData run;
        QVERIFY(run.take({}, command) && Journal::begin(run.journalPath(), {1, "815", "ana"}) &&
                Journal::finish(run.journalPath(), Journal::Sent));
        if (!isKilled)
            run.end(TakenData::Left::Deliveries);
        run = TakenData();
        QVERIFY(run.take({}, command));
        QCOMPARE(Journal::read(run.journalPath()).lines, QStringList());
    }
}

// Four documents were on their way, and one was held back. Since then the data may have changed. One without a key is
// told from others for the same person by its page.
void TakenDataTest::documents_data()
{
    QTest::addColumn<QString>("before"); // page, key and recipient; + sent, ! refused, ? on its way, - held back
    QTest::addColumn<QString>("now");
    const auto add = [](const char *name, const char *before, const char *now) {
        QTest::newRow(name) << QString(before) << QString(now);
    };
    const char *keys = "+1aAna +2bBia !3cAna ?4dCaio -5eDora", *none = "+1Ana -2Ana +3Ana ?4Ana +5Bia";
    add("unchanged", keys, "+1aAna +2bBia -3cAna ?4dCaio -5eDora");
    add("an address was corrected", keys, "+1aAna +2bBia -3cEva ?4dCaio -5eDora");
    add("one was taken out", keys, "+1bBia -2cAna ?3dCaio -4eDora");
    add("another order", keys, "-1cAna +2aAna -3eDora ?4dCaio +5bBia");
    add("one was added", keys, "-1fAna +2aAna +3bBia -4cAna ?5dCaio -6eDora");
    add("without keys", none, "+1Ana -2Ana +3Ana ?4Ana +5Bia");
    add("without keys, an address was corrected", "+1Ana -2 +3Ana", "+1Ana -2Ana +3Ana");
    add("without keys, one was taken out", "+1Bia +2Ana +3Ana -4Caio", "+1Ana +2Ana -3Caio");
}

void TakenDataTest::documents()
{
    QFETCH(QString, before);
    QFETCH(QString, now);
    const QString path = home.filePath("envio");
    QFile::remove(path);
    const auto document = [](const QString &text) {
        const qsizetype name = text.size() > 2 && text[2].isLower() ? 3 : 2;
        return SentDocument{text[1].digitValue(), text.mid(2, name - 2), text.sliced(name)};
    };
    const QStringList all = before.split(' ');
    Journal journal;
    QVERIFY(journal.take(path, RunCommand({"EXPORT", "-Tlinha 1\n100%"})) && Journal::start(path, all.size()));
    const std::map<QChar, QString> results{{'+', Journal::Sent}, {'!', "550 Não"}, {'?', ""}};
    for (const QString &text : all)
        if (const auto result = results.find(text[0]); result != results.end())
            QVERIFY(Journal::begin(path, document(text)) && Journal::finish(path, result->second));
    const Journal::Content content = Journal::read(path);
    QCOMPARE(content.command.words, QStringList({"EXPORT", "-Tlinha 1\n100%"}));
    QCOMPARE(content.lacking(), all.size() - before.count('+'));
    QVERIFY(content.isKilled());
    std::vector<SentDocument> documents;
    for (const QString &text : now.split(' '))
        documents.push_back(document(text));
    const auto arrivals = content.arrivalsOf(documents);
    QStringList found;
    for (const QString &text : now.split(' '))
        found += QString("--?+")[int(arrivals.value(document(text).page))] + text.sliced(1);
    QCOMPARE(found.join(' '), now);
}

// Who shares a folder with them starts none of their commands.
void TakenDataTest::journalsOfOthers()
{
    if (::geteuid() != 0)
        QSKIP("only root can make files of others");
    QTemporaryDir folder;
    const QString data = folder.filePath("dados.txt");
    const auto give = [](const QString &path) { return ::chown(QFile::encodeName(path).constData(), 54321, -1) == 0; };
    QVERIFY(replaceFile(data, "x"));
    TakenData run;
    const auto place = run.take(data, {"EXPORT", "-TMAILTO:x", "-KS"});
    QVERIFY(place && *place != data);
    run.end(TakenData::Left::Deliveries);
    QCOMPARE(TakenData::waiting(data), QStringList(*place));
    QVERIFY(give(TakenData::journalOf(*place)));
    QCOMPARE(TakenData::waiting(data), QStringList());
}

QTEST_GUILESS_MAIN(TakenDataTest)
#include "takendata_test.moc"
