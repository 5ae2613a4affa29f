#include "platform/dataset.h"
#include "platform/tablefile.h"

#include <QProcess>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

namespace {

constexpr Column CODE{"CODE"}, NAME{"NAME"}, NOTE{"NOTE"};

// What another program does: the rows from a number on, each with a post of its own.
int postRows(const QString &path, int from, int count)
{
    const auto table = openSharedTable(path);
    if (!table)
        return 1;
    Dataset rows(*table);
    for (int code = from; code < from + count; ++code) {
        rows.append();
        rows.set(CODE, code);
        rows.set(NOTE, QString(code, u'n'));
        if (!rows.post())
            return 2;
    }
    return 0;
}

} // namespace

class TableSharedTest : public QObject
{
    Q_OBJECT
private slots:
    void init();
    void writesEveryPost();
    void seesThePostsOfOthers();
    void takesBackWhatCannotBeWritten();
    void losesNoPostOfManyPrograms();

private:
    void otherProgramSets(int code, const QString &name);
    std::unique_ptr<QTemporaryDir> folder;
    QString path;
};

void TableSharedTest::init()
{
    folder = std::make_unique<QTemporaryDir>();
    path = folder->filePath(QStringLiteral("Drivers.db"));
    Table table({QStringLiteral("Drivers"),
                 {{QStringLiteral("CODE"), ColumnType::Long},
                  {QStringLiteral("NAME"), ColumnType::Text, 10},
                  {QStringLiteral("NOTE"), ColumnType::Memo, 10}},
                 1,
                 {}});
    for (const int code : {10, 20, 30})
        QVERIFY(table.appendRow({code, QStringLiteral("first"), QVariant()}));
    QVERIFY(writeTable(table, folder->path()));
}

void TableSharedTest::otherProgramSets(int code, const QString &name)
{
    const TablePointer table = *readTable(path);
    Dataset other(table);
    if (!other.find({code})) {
        other.append();
        other.set(CODE, code);
    }
    other.set(NAME, name);
    QVERIFY(other.post());
    QVERIFY(writeTable(*table, folder->path()));
}

void TableSharedTest::writesEveryPost()
{
    const auto table = openSharedTable(path);
    QVERIFY(table);
    QCOMPARE(*openSharedTable(folder->filePath(QStringLiteral("DRIVERS.DB"))), *table);
    Dataset rows(*table);
    rows.set(NOTE, QString(500, u'x'));
    QVERIFY(rows.post());
    QVERIFY(rows.last() && rows.remove());
    const TablePointer written = *readTable(path);
    QCOMPARE(written->rowCount(), 2);
    QCOMPARE(written->cell(0, 2).toString().size(), 500);
}

void TableSharedTest::seesThePostsOfOthers()
{
    const TablePointer table = *openSharedTable(path);
    Dataset rows(table);
    QVERIFY(rows.find({20}));
    rows.set(NOTE, QStringLiteral("mine"));
    QSignalSpy told(&rows, &Dataset::rowChanged);
    otherProgramSets(20, QStringLiteral("theirs"));
    otherProgramSets(15, QStringLiteral("new"));
    QCOMPARE(rows.count(), 4);
    QVERIFY(told.wait(1000));
    QVERIFY(rows.post());
    const TablePointer written = *readTable(path);
    QCOMPARE(written->cell(2, 1).toString() + written->cell(2, 2).toString(), QStringLiteral("theirsmine"));
    QCOMPARE(rows.integer(CODE), 20);
    otherProgramSets(25, QStringLiteral("later"));
    QCOMPARE(Dataset(table).count(), 5);
}

void TableSharedTest::takesBackWhatCannotBeWritten()
{
    Dataset rows(*openSharedTable(path));
    QVERIFY(rows.first());
    // A folder in the place of the new file: nothing can be written there, whoever asks.
    const QString obstacle = folder->filePath(QStringLiteral("Drivers.db.new"));
    QVERIFY(QDir().mkpath(obstacle));
    rows.set(NAME, QStringLiteral("lost"));
    QVERIFY(!rows.post());
    QCOMPARE(rows.state(), Dataset::State::Edit);
    QCOMPARE((*openSharedTable(path))->cell(0, 1).toString(), QStringLiteral("first"));
    QVERIFY(QDir().rmdir(obstacle));
    QVERIFY(rows.post());
    QCOMPARE((*readTable(path))->cell(0, 1).toString(), QStringLiteral("lost"));
}

void TableSharedTest::losesNoPostOfManyPrograms()
{
    QProcess programs[3];
    for (int i = 0; i < 3; ++i)
        programs[i].start(QCoreApplication::applicationFilePath(),
                          {QStringLiteral("post"), path, QString::number(100 * (i + 1))});
    QCOMPARE(postRows(path, 1000, 20), 0);
    for (QProcess &program : programs) {
        QVERIFY(program.waitForFinished());
        QCOMPARE(program.exitCode(), 0);
    }
    const auto table = readTable(path);
    QVERIFY(table);
    QCOMPARE((*table)->rowCount(), 3 + 4 * 20);
    for (int row = 3; row < 83; ++row)
        QCOMPARE((*table)->cell(row, 2).toString().size(), (*table)->cell(row, 0).toInt());
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc == 4 && qstrcmp(argv[1], "post") == 0)
        return postRows(QString::fromLocal8Bit(argv[2]), QByteArray(argv[3]).toInt(), 20);
    TableSharedTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "tableshared_test.moc"
