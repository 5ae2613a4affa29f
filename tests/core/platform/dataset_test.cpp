#include "platform/dataset.h"

#include <QDate>
#include <QSignalSpy>
#include <QTest>

using State = Dataset::State;

namespace {

namespace OBJECTS {
constexpr Column PAGE{"CODPAGE"}, CODE{"CODOBJECT"}, NAME{"DESCRIPTION"}, ORDER{"OBJECTORDER"}, LEFT{"OBJECTLEFT"},
    MINIMUM{"RANGEMIN"}, TEXT{"TEXT"}, TITLE{"title"};
}

TablePointer pages()
{
    auto table = std::make_shared<Table>(
        Schema{QStringLiteral("Page"),
               {{QStringLiteral("CODPAGE"), ColumnType::Long}, {QStringLiteral("DESCRIPTION"), ColumnType::Text, 20}},
               1,
               {}});
    for (int page = 1; page <= 3; ++page)
        (void)table->appendRow({page, QStringLiteral("PAGE%1").arg(page)});
    return table;
}

// Three objects on page 1, two on page 2, none on page 3. Their drawing order runs against their codes.
TablePointer objects()
{
    auto table = std::make_shared<Table>(
        Schema{QStringLiteral("Objects"),
               {{QStringLiteral("CODPAGE"), ColumnType::Long},
                {QStringLiteral("CODOBJECT"), ColumnType::Long},
                {QStringLiteral("DESCRIPTION"), ColumnType::Text, 8},
                {QStringLiteral("OBJECTORDER"), ColumnType::Long},
                {QStringLiteral("OBJECTLEFT"), ColumnType::Long},
                {QStringLiteral("RANGEMIN"), ColumnType::Number},
                {QStringLiteral("TEXT"), ColumnType::Memo, 10}},
               2,
               {{QStringLiteral("IE1OBJECTS"), {QStringLiteral("CODPAGE"), QStringLiteral("OBJECTORDER")}}}});
    const auto add = [&](int page, int code, const char *name, int order) {
        (void)table->appendRow({page, code, QString::fromLatin1(name), order, QVariant(), QVariant(), QVariant()});
    };
    add(2, 1, "Box1", 20);
    add(1, 2, "Label2", 20);
    add(1, 1, "label1", 30);
    add(1, 3, "Line3", 10);
    add(2, 2, "Edit2", 10);
    return table;
}

QString codes(Dataset &dataset)
{
    QStringList found;
    for (bool more = dataset.first(); more; more = dataset.next())
        found += QString::number(dataset.integer(OBJECTS::PAGE) * 10 + dataset.integer(OBJECTS::CODE));
    return found.join(u' ');
}

} // namespace

class DatasetTest : public QObject
{
    Q_OBJECT
private slots:
    void walksInItsOrder_data();
    void walksInItsOrder();
    void filters();
    void tellsOfEveryChangedRow();
    void keepsNullApartFromZero();
    void fitsValuesIntoTheirColumns();
    void editsAndCancels();
    void leavesARefusedRowPending();
    void followsItsMaster();
    void findsOrStaysWhereItWas();
    void standsOnTheNeighbourAfterRemoving();
    void seesWhatOthersPost();
    void visitsEachRowOnceWhileItsOrderChanges();
    void worksOutCalculatedColumns();
    void holdsItsSignals();
    void survivesHandlersThatCloseIt();
};

void DatasetTest::walksInItsOrder_data()
{
    QTest::addColumn<QString>("order");
    QTest::addColumn<QString>("expected");
    QTest::newRow("the key") << ""
                             << "11 12 13 21 22";
    QTest::newRow("columns") << "codpage;objectorder"
                             << "13 12 11 22 21";
    QTest::newRow("an index") << "IE1OBJECTS"
                              << "13 12 11 22 21";
    QTest::newRow("the key's index") << "Objects"
                                     << "11 12 13 21 22";
    QTest::newRow("text in any letter case") << "DESCRIPTION"
                                             << "21 22 11 12 13";
    QTest::newRow("equal values by the key") << "OBJECTORDER"
                                             << "13 22 12 21 11";
}

void DatasetTest::walksInItsOrder()
{
    QFETCH(QString, order);
    Dataset dataset(objects());
    QVERIFY(dataset.setOrder(order));
    QTEST(codes(dataset), "expected");
    QCOMPARE(dataset.position(), 5);
    QVERIFY(dataset.last() && dataset.previous());
    QCOMPARE(dataset.position(), 4);
    QVERIFY(!dataset.setOrder(QStringLiteral("CODPAGE;NOWHERE")));
    QCOMPARE(dataset.order(), order);
}

void DatasetTest::filters()
{
    Dataset dataset(objects());
    QVERIFY(dataset.setFilter([](const Row &row) { return row.integer(OBJECTS::CODE) == 2; }));
    QCOMPARE(codes(dataset), QStringLiteral("12 22"));
    QCOMPARE(dataset.count(), dataset.position());
    dataset.set(OBJECTS::CODE, 4);
    QVERIFY(dataset.post()); // leaves the rows shown
    QCOMPARE(codes(dataset), QStringLiteral("12"));
    QVERIFY(dataset.setFilter({}));
    QCOMPARE(dataset.count(), 5);
}

void DatasetTest::tellsOfEveryChangedRow()
{
    const TablePointer table = objects();
    Dataset dataset(table), other(table);
    QVERIFY(dataset.setFilter([](const Row &row) { return row.integer(OBJECTS::PAGE) == 1; }));
    QSignalSpy spy(&dataset, &Dataset::rowsChanged);
    const auto told = [&] { return spy.isEmpty() ? QList<qint64>() : spy.takeLast()[0].value<QList<qint64>>(); };

    QVERIFY(other.find({2, 1}));
    const qint64 changed = other.bookmark();
    other.set(OBJECTS::LEFT, 7);
    QCOMPARE(dataset.row(changed).integer(OBJECTS::LEFT), 0); // as it was posted
    QVERIFY(other.post());
    QCOMPARE(told(), QList<qint64>({changed}));
    QCOMPARE(dataset.row(changed).integer(OBJECTS::LEFT), 7);
    QCOMPARE(dataset.integer(OBJECTS::CODE), 1); // the cursor didn't move
    QVERIFY(other.remove());
    QCOMPARE(told(), QList<qint64>({changed}));
    QVERIFY(!dataset.exists(changed));
    QVERIFY(dataset.row(changed).text(OBJECTS::NAME).isEmpty());

    dataset.holdControls();
    QCOMPARE(other.removeAll(), 4);
    QVERIFY(spy.isEmpty());
    dataset.releaseControls();
    QCOMPARE(told().size(), 4);
    QCOMPARE(dataset.bookmarkAt(1), -1);
}

void DatasetTest::keepsNullApartFromZero()
{
    Dataset dataset(objects());
    QVERIFY(dataset.isNull(OBJECTS::LEFT) && dataset.isNull(OBJECTS::MINIMUM));
    QCOMPARE(dataset.integer(OBJECTS::LEFT), 0);
    QVERIFY(!dataset.value(OBJECTS::LEFT).isValid());
    dataset.set(OBJECTS::LEFT, 0);
    dataset.set(OBJECTS::MINIMUM, -0.0);
    QVERIFY(dataset.post());
    QVERIFY(!dataset.isNull(OBJECTS::LEFT) && !dataset.isNull(OBJECTS::MINIMUM));
    QCOMPARE(dataset.value(OBJECTS::MINIMUM), QVariant(0.0));
    dataset.set(OBJECTS::LEFT, QVariant());
    dataset.set(OBJECTS::MINIMUM, QString()); // an edit field that was emptied
    QVERIFY(dataset.post());
    QVERIFY(dataset.isNull(OBJECTS::LEFT) && dataset.isNull(OBJECTS::MINIMUM));
}

void DatasetTest::fitsValuesIntoTheirColumns()
{
    Dataset dataset(objects());
    dataset.set(OBJECTS::NAME, QStringLiteral("Seção única"));
    dataset.set(OBJECTS::LEFT, QStringLiteral(" -12 "));
    dataset.set(OBJECTS::TEXT, QString(3000, u'€'));
    QVERIFY(dataset.post());
    QCOMPARE(dataset.text(OBJECTS::NAME), QStringLiteral("Seção ún"));
    QCOMPARE(dataset.value(OBJECTS::LEFT), QVariant(-12));
    QCOMPARE(dataset.text(OBJECTS::TEXT), QString(3000, u'€'));
    QCOMPARE(dataset.bytes(OBJECTS::TEXT), QByteArray(3000, '\x80'));
    dataset.set(OBJECTS::LEFT, 2.5);
    QCOMPARE(dataset.integer(OBJECTS::LEFT), 2);
}

void DatasetTest::editsAndCancels()
{
    Dataset dataset(objects());
    QSignalSpy states(&dataset, &Dataset::stateChanged), cells(&dataset, &Dataset::cellChanged);
    QCOMPARE(dataset.state(), State::Browse);
    dataset.set(OBJECTS::LEFT, 5);
    QCOMPARE(dataset.state(), State::Edit);
    QCOMPARE(states.count(), 1);
    QCOMPARE(cells.value(0).value(0).toString(), QStringLiteral("OBJECTLEFT"));
    dataset.cancel();
    QVERIFY(dataset.isNull(OBJECTS::LEFT));
    const quint64 changes = dataset.table()->changes();
    dataset.set(OBJECTS::CODE, 1); // the value that it had
    QVERIFY(dataset.post());
    QCOMPARE(dataset.table()->changes(), changes);

    QVERIFY(dataset.locate(QStringLiteral("CODOBJECT"), {3}));
    QVERIFY(dataset.append());
    QCOMPARE(dataset.state(), State::Insert);
    QVERIFY(!dataset.isEmpty() && dataset.isNull(OBJECTS::PAGE));
    dataset.set(OBJECTS::PAGE, 9);
    dataset.cancel();
    QCOMPARE(dataset.count(), 5);
    QCOMPARE(dataset.integer(OBJECTS::CODE), 3); // where it was

    dataset.append();
    QVERIFY(dataset.first()); // nothing was typed: the row is not kept
    QCOMPARE(dataset.count(), 5);
    dataset.append();
    dataset.set(OBJECTS::PAGE, 0);
    QVERIFY(dataset.last()); // moving on keeps what was typed
    QCOMPARE(dataset.count(), 6);
}

void DatasetTest::leavesARefusedRowPending()
{
    Dataset dataset(objects());
    QVERIFY(dataset.last());
    dataset.set(OBJECTS::CODE, 1);
    QVERIFY(!dataset.post());
    QCOMPARE(dataset.state(), State::Edit);
    QCOMPARE(dataset.integer(OBJECTS::CODE), 1);
    QVERIFY(!dataset.first() && !dataset.next() && !dataset.append() && !dataset.find({1, 1}));
    QCOMPARE(dataset.state(), State::Edit);
    dataset.set(OBJECTS::CODE, 7);
    QVERIFY(dataset.post());
    QCOMPARE(codes(dataset), QStringLiteral("11 12 13 21 27"));
}

void DatasetTest::followsItsMaster()
{
    Dataset page(pages()), detail(objects());
    QVERIFY(detail.setOrder(QStringLiteral("CODPAGE;OBJECTORDER")));
    detail.setMaster(&page, QStringLiteral("CODPAGE"), QStringLiteral("CODPAGE"));
    QCOMPARE(codes(detail), QStringLiteral("13 12 11"));
    QSignalSpy moved(&detail, &Dataset::rowChanged);
    QVERIFY(page.next());
    QCOMPARE(moved.count(), 1);
    QCOMPARE(codes(detail), QStringLiteral("22 21"));
    QVERIFY(!detail.find({1, 10}) && detail.find({2, 20}));

    detail.append();
    QCOMPARE(detail.integer(OBJECTS::PAGE), 2);
    detail.set(OBJECTS::CODE, 5);
    QVERIFY(page.next()); // the detail's new row is posted before the master moves
    QVERIFY(detail.isEmpty());
    QVERIFY(page.previous());
    QCOMPARE(detail.count(), 3);

    page.append();
    QVERIFY(detail.isEmpty());
    page.set(OBJECTS::PAGE, 1);
    QCOMPARE(detail.count(), 3); // what the new row says counts at once
    page.cancel();
    QCOMPARE(detail.removeAll(), 3);
    detail.setMaster(nullptr, {}, {});
    QCOMPARE(codes(detail), QStringLiteral("13 12 11"));
}

void DatasetTest::findsOrStaysWhereItWas()
{
    Dataset dataset(objects());
    QVERIFY(dataset.find({2, 1}));
    QVERIFY(!dataset.find({2, 9}) && !dataset.find({2, 1, 1}) && !dataset.find({2, 1.5}));
    QCOMPARE(dataset.text(OBJECTS::NAME), QStringLiteral("Box1"));
    QVERIFY(dataset.find({1})); // the first of page 1
    QCOMPARE(dataset.integer(OBJECTS::CODE), 1);

    const QString name = QStringLiteral("DESCRIPTION");
    QVERIFY(dataset.locate(name, {QStringLiteral("Line3")}));
    QVERIFY(!dataset.locate(name, {QStringLiteral("LABEL2")}));
    QVERIFY(!dataset.locate(name, {QStringLiteral("Label2 and more")}));
    QCOMPARE(dataset.integer(OBJECTS::CODE), 3);
    QVERIFY(dataset.locate(name, {QStringLiteral("LABEL2")}, true));
    QVERIFY(dataset.setFilter([](const Row &row) { return row.integer(OBJECTS::PAGE) == 1; }));
    QVERIFY(!dataset.locate(QStringLiteral("CODOBJECT;CODPAGE"), {1, 2}));
    QVERIFY(dataset.locate(QStringLiteral("CODOBJECT;CODPAGE"), {3, 1}));
    QCOMPARE(dataset.position(), 3);
}

void DatasetTest::standsOnTheNeighbourAfterRemoving()
{
    Dataset dataset(objects());
    QVERIFY(dataset.find({1, 2}));
    const qint64 gone = dataset.bookmark();
    QVERIFY(dataset.remove());
    QCOMPARE(dataset.integer(OBJECTS::CODE), 3);
    QVERIFY(!dataset.goTo(gone));
    QVERIFY(dataset.last() && dataset.remove());
    QCOMPARE(dataset.integer(OBJECTS::PAGE), 2);
    dataset.append();
    dataset.set(OBJECTS::PAGE, 7);
    QVERIFY(dataset.post());
    QVERIFY(!dataset.goTo(gone)); // the new row is another one, wherever it is kept
    while (!dataset.isEmpty())
        QVERIFY(dataset.remove());
    QVERIFY(!dataset.remove());
}

void DatasetTest::seesWhatOthersPost()
{
    const TablePointer table = objects();
    Dataset a(table), b(table);
    QVERIFY(b.setOrder(QStringLiteral("CODPAGE;OBJECTORDER")));
    QVERIFY(a.find({1, 1}) && b.locate(QStringLiteral("CODOBJECT"), {1}));
    QSignalSpy told(&b, &Dataset::rowChanged);
    a.set(OBJECTS::ORDER, 5);
    QCOMPARE(b.integer(OBJECTS::ORDER), 30); // only posted rows
    b.set(OBJECTS::LEFT, 9);
    QVERIFY(a.post());
    QCOMPARE(told.count(), 1);
    QVERIFY(b.post()); // keeps the other's value
    QCOMPARE(a.integer(OBJECTS::ORDER) * 100 + a.integer(OBJECTS::LEFT), 509);
    QCOMPARE(b.position(), 1);

    b.set(OBJECTS::LEFT, 10);
    QVERIFY(a.remove());
    QVERIFY(!b.post()); // the row is gone, and no other one takes its values
    b.cancel();
    QCOMPARE(b.integer(OBJECTS::CODE), 3);
    QVERIFY(b.isNull(OBJECTS::LEFT));
    table->clear();
    QVERIFY(a.isEmpty() && b.isEmpty());
}

void DatasetTest::visitsEachRowOnceWhileItsOrderChanges()
{
    Dataset dataset(objects());
    QVERIFY(dataset.setOrder(QStringLiteral("OBJECTORDER")));
    QVERIFY(dataset.last());
    int next = 100;
    QStringList visited;
    dataset.forEach([&](Dataset &row) {
        visited += row.text(OBJECTS::NAME);
        if (visited.last() == QLatin1String("Label2"))
            row.remove();
        else
            row.set(OBJECTS::ORDER, --next);
    });
    QCOMPARE(visited.join(u' '), QStringLiteral("Line3 Edit2 Label2 Box1 label1"));
    QCOMPARE(dataset.text(OBJECTS::NAME), QStringLiteral("label1"));
    QCOMPARE(codes(dataset), QStringLiteral("11 21 22 13"));
}

void DatasetTest::worksOutCalculatedColumns()
{
    Dataset dataset(objects());
    dataset.calculate(QStringLiteral("TITLE"), [](const Row &row) -> QVariant {
        return QString(row.text(OBJECTS::NAME) + QLatin1String(" (") + row.text(OBJECTS::ORDER) + u')');
    });
    QCOMPARE(dataset.text(OBJECTS::TITLE), QStringLiteral("label1 (30)"));
    dataset.set(OBJECTS::ORDER, 31);
    QCOMPARE(dataset.value(QStringLiteral("Title")).toString(), QStringLiteral("label1 (31)"));
}

void DatasetTest::holdsItsSignals()
{
    Dataset page(pages()), detail(objects());
    detail.setMaster(&page, QStringLiteral("CODPAGE"), QStringLiteral("CODPAGE"));
    QSignalSpy master(&page, &Dataset::rowChanged), follower(&detail, &Dataset::rowChanged);
    page.holdControls();
    page.holdControls();
    QVERIFY(page.next() && page.next());
    page.releaseControls();
    QCOMPARE(master.count() + follower.count(), 0);
    page.releaseControls();
    QCOMPARE(master.count(), 1);
    QCOMPARE(follower.count(), 1);

    // Windows that walk over the rows whenever these or their details change.
    QVERIFY(page.first() && detail.last());
    int drawn = 0;
    const auto draw = [&] { page.forEach([&](Dataset &) { drawn += detail.count(); }); };
    connect(&page, &Dataset::rowChanged, &page, draw);
    connect(&detail, &Dataset::rowChanged, &page, draw);
    QVERIFY(detail.previous());
    QCOMPARE(drawn, 5);
    QCOMPARE(detail.position(), 2);
    QVERIFY(page.last());
    QCOMPARE(drawn, 15); // both have changed
}

void DatasetTest::survivesHandlersThatCloseIt()
{
    const TablePointer table = objects();
    auto victim = std::make_unique<Dataset>(table);
    Dataset other(table);
    connect(&other, &Dataset::rowChanged, this, [&] { victim.reset(); });
    connect(victim.get(), &Dataset::stateChanged, this, [&] { victim->setTable({}); });
    victim->set(OBJECTS::LEFT, 1); // closes itself
    QCOMPARE(victim->state(), State::Closed);
    QVERIFY(victim->isEmpty() && victim->text(OBJECTS::NAME).isEmpty() && !victim->first());
    other.set(OBJECTS::LEFT, 1);
    QVERIFY(other.post());
    QVERIFY(!victim);
}

QTEST_GUILESS_MAIN(DatasetTest)
#include "dataset_test.moc"
