#include "platform/files.h"
#include "platform/paths.h"
#include "store/datafileturn.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <map>

// Several runs work from one data file, and the last one settles it.
class DataFileTurnTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(home.path()); }
    void stories_data();
    void stories();

private:
    QTemporaryDir home;
};

// A letter is what a run prints; x is the first half of z by -J, v and w are its second one with -J and without, o and
// p its odd and even pages from the dialog; m and n are mails. A capital is the same without -KS. "a+" starts it,
// "a." ends it well, "a?" with pages that have to be looked at, "a!" when some are missing, "a~" when nothing has come
// out, and "a^" when nobody wants it; "a-" is a start that is refused or finds no data. "new" are the next data, added
// to the file, "write" are others in its place, "right" corrects them, "copy" puts the same there again with their
// time, "tomorrow" and "late" are one and six days later, and "update" finds a list of the version before.
void DataFileTurnTest::stories_data()
{
    QTest::addColumn<QString>("story");
    QTest::addColumn<QString>("left");
    const auto add = [](const char *story, const char *left) {
        QTest::newRow(story) << QString(story) << QString(left);
    };
    add("a+ a.", "");
    add("a+ a~", "dados.txt");
    add("a+ a~ a+ a.", "");
    add("a+ a!", "ANT");
    add("a+ a?", "ANT");
    add("a+ a- a.", "");
    add("a+ b+ a.", "dados.txt");
    add("a+ b+ a. b.", "");
    add("a+ b+ b. a.", "");
    add("a+ b+ a~ b.", "ANT"); // whoever starts both again would have b twice
    add("a+ b+ a. b~", "ANT");
    add("a+ b+ a~ b~", "dados.txt");
    add("a+ b+ a. a- b.", ""); // it has come out once
    add("a+ b+ a~ a+ a. b.", "");
    add("a+ a~ b+ b. a+ a.", ""); // from where it lies aside
    add("a+ a? a-", "ANT");       // it has come out
    add("a+ a? right a+ a.", "");
    add("a+ b+ a? b? right a+ b+ a. b.", "");
    add("a+ a? copy a+ a?", "ANT ANT");
    add("a+ b+ a. b^", "");
    add("x+ x.", "dados.txt");
    add("x+ x. x-", "dados.txt");
    add("x+ x. w+ w.", "");
    add("x+ x. v+ v.", "");
    add("v+ v.", "dados.txt");
    add("v+ v. x+ x.", "");
    add("X+ X. v+ v.", ""); // the last one alone has -KS
    add("x+ v+ v. x.", "");
    add("a+ v+ v! x+ x. a.", "ANT");
    add("x+ x. a+ a.", "dados.txt"); // labels have nothing to do with its second half
    add("x+ x! w+ w.", "ANT");
    add("x+ x! w+ w. x+ x.", "");
    add("w+ w.", ""); // nobody wants the cover page
    add("a+ w+ w^ a.", "");
    add("z+ z! x+ x.", "ANT");
    add("z+ z! x+ x. w+ w.", "");
    add("o+ o.", "dados.txt");
    add("o+ o. p+ p.", "");
    add("o+ o. p+ p^", "dados.txt"); // cancelled
    add("m+ m!", "ANT");
    add("m+ n+ m. n~", "dados.txt"); // nobody has his twice
    add("a+ m+ a. m~ a- m+ m.", "");
    add("a+ m+ a? m~", "dados.txt");
    add("a+ m+ a~ m.", "ANT");
    add("M+ M. a+ a.", "");
    add("M+ M! a+ a.", "ANT");
    add("M+ M! a+ a. m+ m.", "");
    add("M+ M.", "dados.txt");
    add("M+ M! x+ x.", "dados.txt"); // the second half is still to come
    add("M+ M! x+ x. w+ w.", "ANT");
    add("a+ M+ a. M.", "");
    add("m+ m~ M+ M.", "dados.txt"); // who sends the rest without -KS keeps the data
    add("M+ M~ a+ a. M+ M.", "");    // the other one had finished, and wanted it deleted
    add("m+ m! M+ M.", "ANT");       // from where it lies aside
    add("a+ M+ a! M.", "ANT");
    add("M+ M~ late a+ a.", "ANT"); // who gives the mails up isn't stuck with the file
    add("m+ m~ late m+ m~", "ANT");
    add("x+ x. late a+ a.", "ANT");
    add("x+ x. late w+ w.", "");
    add("m+ m~ tomorrow n+ n.", "ANT"); // its number may be another one each day
    add("m+ m~ tomorrow m+ m~ n+ n.", "dados.txt");
    add("m+ m~ n+ n~ tomorrow n+ n. m+ m.", "");
    add("m+ m~ tomorrow a+ a.", "dados.txt");
    add("m+ m~ update m+ m.", "ANT"); // somebody looks whether all is done
    add("A+ A. a+ a.", "");           // was to try it
    add("A+ A. b+ b.", "");
    add("A+ A~ b+ b.", "ANT");
    add("A+ A! b+ b.", "ANT");
    add("A+ A! A+ A. b+ b.", "");
    add("A+ b+ b. A.", "");
    add("a+ A+ A! a.", "");
    add("A+ A~", "dados.txt");
    add("a+ new a.", "dados.txt");
    add("a+ a~ new b+ b.", "");
    add("a+ b+ a. b~ write a+ a.", "ANT");
    add("a+ b+ a. b~ write a+ b+ a. b~", "ANT ANT"); // of each night
}

void DataFileTurnTest::stories()
{
    QFETCH(QString, story);
    QFETCH(QString, left);
    const QString data = home.filePath("dados.txt"), aside = home.filePath("ANT");
    const auto lyingAside = [&aside] { return filesIn(aside, "*-dados.txt"); };
    QDir(aside).removeRecursively();
    QFile::remove(data);
    QVERIFY(replaceFile(data, "x"));
    std::map<QChar, DataFileTurn> runs;
    const qint64 written = QFileInfo(data).lastModified().toMSecsSinceEpoch();
    using Work = DataFileTurn::Work;
    const auto workOf = [&story](QChar run) -> Work {
        const bool isMail = QString("mn").contains(run.toLower()), isByHand = run == 'o' || run == 'p';
        return {.what = (QString("xvwop").contains(run.toLower()) ? 'z' : run.toLower()) + story,
                .pages = {.first = run == 'v' || run == 'w' ? 7 : 1,
                          .last = run.toLower() == 'x' ? 6
                                  : run == 'v'         ? 12
                                                       : 0},
                .kind = isMail ? Work::Repeatable : Work::Paper,
                .deletes = run.isLower(),
                .isByHand = isByHand};
    };
    for (const QString &step : story.split(' ')) {
        const QChar run = step[0], what = step[1];
        const Work work = workOf(run);
        const QString list = "/var/tmp/" + QFileInfo(commonLock("data", writtenFile(data).toUtf8())).fileName();
        const QString place = QFile::exists(data) ? data : aside + '/' + lyingAside().value(0); // people name it there
        if (step == "right" || step == "copy") {
            QTest::qWait(5);
            QFile file(step == "right" ? place : data);
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write("z") == 1 && file.flush());
            if (step == "copy")
                QVERIFY(file.setFileTime(QDateTime::fromMSecsSinceEpoch(written), QFile::FileModificationTime));
        } else if (step == "new" || step == "write") {
            QTest::qWait(5); // the file's time tells
            QFile file(data);
            QVERIFY(file.open(step == "new" ? QIODevice::Append : QIODevice::WriteOnly) && file.write("y") == 1);
        } else if (step == "update") {
            QVERIFY(replaceFile(list, readFile(list)->replace(": ", "= ")));
        } else if (step == "tomorrow" || step == "late") {
            const int days = step == "late" ? 6 : 1;
            QByteArray earlier;
            for (const QByteArray &line : readFile(list)->split('\n'))
                if (const qsizetype time = line.lastIndexOf(' ') + 1; time > 0)
                    earlier +=
                        line.first(time) + QByteArray::number(line.sliced(time).toLongLong() - days * 86400) + '\n';
                else
                    earlier += line + '\n';
            QVERIFY(replaceFile(list, earlier));
        } else if (what == '-') {
            QVERIFY(!DataFileTurn().take(place, work));
        } else if (what == '+') {
            QVERIFY(runs[run].take(place, work));
        } else {
            using PageFate = DataFileTurn::PageFate;
            const std::map<QChar, PageFate> fates{
                {'.', run == 'A' || run == 'X' ? PageFate::Unwanted : PageFate::Out}, // it may come out again
                {'?', PageFate::Doubtful},
                {'!', PageFate::Missing},
                {'~', work.kind == Work::Repeatable ? PageFate::ToCome : PageFate::Asked},
                {'^', PageFate::Unwanted}};
            DataFileTurn::Pages pages = work.pages;
            if (run == 'v')
                pages.last = 0; // its last page is that of the data
            if (work.isByHand) {
                pages.odd = run == 'o';
                pages.even = run == 'p';
                if (what == '.')
                    runs[run].waitForAll();
            }
            if (what != '^' || !work.isByHand)
                runs[run].tell({{pages, fates.at(what)}});
            runs.erase(run);
        }
    }
    QStringList files(lyingAside().size(), "ANT");
    if (QFile::exists(data))
        files.prepend("dados.txt");
    QCOMPARE(files.join(' '), left);
}

QTEST_GUILESS_MAIN(DataFileTurnTest)
#include "datafileturn_test.moc"
