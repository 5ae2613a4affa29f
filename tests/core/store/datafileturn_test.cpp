#include "platform/files.h"
#include "platform/paths.h"
#include "store/datafileturn.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <map>

// Several runs print from one data file, which goes with the last of them.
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

// A letter is what a run prints; x is the first half of z, y the second one, m and n are mails. "a+" starts it, "a."
// ends it well, "a?" with pages that have to be looked at, and "a!" badly; "a-" is a start that is refused or finds no
// data, and "a~" one that is given up. "new" are the next data, added to the file, and
// "back" gives them their name again.
void DataFileTurnTest::stories_data()
{
    QTest::addColumn<QString>("story");
    QTest::addColumn<QString>("left"); // in place of the data file
    const auto add = [](const char *story, const char *left) {
        QTest::newRow(story) << QString(story) << QString(left);
    };
    add("a+ a.", "");
    add("a+ a!", "dados.txt");
    add("a+ a- a.", "");
    add("a+ b+ a.", "dados.txt");
    add("a+ b+ a. b.", "");
    add("a+ b+ b. a.", "");
    add("a+ b+ a! b.", "dados.txt.1.ant");
    add("a+ b+ a. b!", "dados.txt.1.ant");
    add("a+ b+ a. a- b.", "");                   // it has come out once
    add("a+ b+ a! a+ a. b.", "");                // what failed was done again
    add("a+ b+ a! c+ b. c.", "dados.txt.1.ant"); // c never saw a
    add("a+ a! b+ b.", "dados.txt.1.ant");
    add("a+ a! b+ b. b- a+ a.", "");
    add("x+ x! y+ y! x+ x.", "dados.txt.1.ant");
    add("x+ x! y+ y! x+ x. y+ y.", "");
    add("x+ x! z+ z.", "");
    add("z+ z! y+ y.", ""); // the rest
    add("z+ z! x+ x.", "dados.txt.1.ant");
    add("x+ x.", "dados.txt.ant");
    add("x+ x. x- y+ y.", ""); // the second half began late
    add("y+ y.", "");          // nobody wants the cover page
    add("a+ a~ b+ b.", "");
    add("a+ b+ a. b~", "");
    add("a+ a! new b+ b.", "");
    add("a+ b+ a. b! new a+ a.", "dados.txt.1.ant");
    add("a+ b+ a. b! new a+ b+ a. b!", "dados.txt.1.ant dados.txt.2.ant"); // of each night
    add("a+ b+ a! b. b- a+ a.", ""); // whoever starts both again, in any order, prints what is missing
    add("a+ b+ a. b! a- b+ b.", "");
    add("a+ a?", "dados.txt.ant");
    add("a+ a? a-", "dados.txt.ant"); // programs that take any file don't print it for ever
    add("a+ a? back a+ a.", "");
    add("a+ b+ a? b.", "dados.txt.ant");
    add("a+ b+ a? b!", "dados.txt.1.ant");
    add("m+ n+ m. n!", "dados.txt");
    add("a+ m+ a. m!", "dados.txt.1.ant");
    add("a+ m+ a. m! m+ a- m!", "dados.txt.1.ant"); // the same delivery finds them again
    add("a+ m+ a. m! m+ m.", "");
}

void DataFileTurnTest::stories()
{
    QFETCH(QString, story);
    QFETCH(QString, left);
    const QString data = home.filePath("dados.txt");
    for (const QString &old : filesIn(home.path(), "dados*"))
        QFile::remove(home.filePath(old));
    QVERIFY(replaceFile(data, "x"));
    std::map<QChar, DataFileTurn> runs;
    const auto workOf = [&story](QChar run) -> DataFileTurn::Work {
        const bool isHalf = run == 'x' || run == 'y';
        const bool isMail = run == 'm' || run == 'n';
        return {(isHalf ? 'z' : run) + story, isMail ? 0 : run == 'y' ? 7 : 1, run == 'x' ? 6 : 0, !isMail};
    };
    for (const QString &step : story.split(' ')) {
        const QChar run = step[0], what = step[1];
        if (what == '+' && !QFile::exists(data) && workOf(run).firstPage == 0)
            QVERIFY(DataFileTurn::bringBack(data, workOf(run)));
        const QString place = DataFileTurn::places(data).value(0); // people name the file that lies aside
        if (step == "back") {
            QVERIFY(QFile::rename(data + ".ant", data));
        } else if (step == "new") {
            QTest::qWait(5); // the file's time tells
            QFile file(data);
            QVERIFY(file.open(QIODevice::Append) && file.write("y") == 1);
        } else if (what == '-') {
            QVERIFY(place.isEmpty() || !DataFileTurn().take(place, workOf(run)));
        } else if (what == '+') {
            QVERIFY(!place.isEmpty() && runs[run].take(place, workOf(run)));
        } else {
            if (what == '~')
                runs[run].withdraw();
            else if (what != '!')
                runs[run].finish(what == '?');
            runs.erase(run);
        }
    }
    QCOMPARE(filesIn(home.path(), "dados*").join(' '), left);
}

QTEST_GUILESS_MAIN(DataFileTurnTest)
#include "datafileturn_test.moc"
