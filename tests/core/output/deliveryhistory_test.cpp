#include "output/deliverynote.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

namespace {

struct Document
{
    QString recipient, data;
};
using Documents = QList<Document>;

// "bill 3" and so on, each for a person of his own; some amounts can be new.
Documents people(int count, int changed = 0)
{
    Documents all;
    for (int i = 0; i < count; ++i)
        all += Document{QString("person %1").arg(i),
                        QString("bill %1%2").arg(i).arg(i < changed ? QString(" new") : QString())};
    return all;
}

Documents without(int place, Documents documents) // its address
{
    documents[place].recipient.clear();
    return documents;
}

struct Start
{
    double day; // from Christmas on
    Documents documents;
    int mails; // that have to go out
    struct Special
    {
        int stoppedAfter = -1; // it was killed behind so many documents
        int quota = -1;        // the server takes so many
        QString putOff{};      // a recipient, by the server
        QString subject{"bills"};
        QString pages{};
        QString dataFile{};           // with -KS, or where it lies aside
        QString list{};               // a data file that stays
        quint64 field = 1;            // to whom it goes
        bool hasNewData = false;      // others have added to them meanwhile
        const char *oldEnd = nullptr; // its note is of an earlier version, and ends so
        int oldParts = 10;            // of the line that begins it
    } special{};
};

const QDateTime Christmas(QDate(2026, 12, 25), QTime(2, 30));

quint64 number(const QString &text)
{
    return text.isEmpty() ? 0 : qHash(text, 7);
}

} // namespace

class DeliveryHistoryTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(home.path()); }
    void sameLetter_data();
    void sameLetter();
    void everybodyGetsTheirs_data();
    void everybodyGetsTheirs();
    void lostLetters();
    void cutLines();

private:
    int send(const Start &start);

    QTemporaryDir home;
};

void DeliveryHistoryTest::sameLetter_data()
{
    QTest::addColumn<QStringList>("one");
    QTest::addColumn<QStringList>("other");
    QTest::addColumn<bool>("isSame");
    const auto add = [](const char *one, const char *other, bool isSame) {
        QTest::addRow("%s, %s", one, other) << QString(one).split('|') << QString(other).split('|') << isSame;
    };
    add("Conta de 01/12", "Conta de 31/12", true);
    add("5/12/2026", "28/12/2026", true);
    add("05.12.26", "28.12.26", true);
    add("05-12-2026", "28-12-2026", true);
    add("2026-12-05T09:05", "2026-12-28T10:30", true);
    add("20261205", "20261228", true);
    add("202612050230", "202612281045", true);
    add("20261205-023001", "20261228-104500", true);
    add("5 dez 2026", "28 dez 2026", true);
    add("5/12/26", "28/12/26", true);
    add("rel_2026_12_05.pdf", "rel_2026_12_28.pdf", true);
    add("DATA=05122026", "DATA=28122026", true);
    add("10/2026", "11/2026", true);
    add("5 de dezembro de 2026", "28 de dezembro de 2026", true);
    add("9h", "14h30", true);
    add("Lembrete 1", "Lembrete 2", false);
    add("Lembrete 1|10 dias", "Lembrete 2|10 dias", false);
    add("Filial 1/2", "Filial 2/2", false);
    add("FILIAL=1|28/12", "FILIAL=2|28/12", false);
    add("Nota 1437/2026", "Nota 1438/2026", false);
    add("Nota 00012345", "Nota 00012346", false);
    add("12.345.678/0001-90", "12.345.678/0002-71", false);
    add("01310-100", "01310-200", false);
    add("7 de Setembro", "15 de Novembro", false); // streets
    add("Loja 1 de Novo Hamburgo", "Loja 2 de Novo Hamburgo", false);
    add("CENTRO=1.1.10", "CENTRO=1.1.20", false);
}

void DeliveryHistoryTest::sameLetter()
{
    QFETCH(QStringList, one);
    QFETCH(QStringList, other);
    DeliveryRequest first, second;
    first.ask(one);
    second.ask(other);
    QTEST(first.undated == second.undated, "isSame");
}

// As a run does.
int DeliveryHistoryTest::send(const Start &start)
{
    const Start::Special &special = start.special;
    DeliveryRequest request{.time = Christmas.addSecs(qint64(start.day * 24 * 3600)),
                            .road = 1,
                            .projectFile = 1,
                            .recipient = special.field,
                            .pages = special.pages,
                            .dataFile = special.dataFile + special.list,
                            .isLeftover = !special.dataFile.isEmpty()};
    request.ask({special.subject});
    for (const Document &document : start.documents)
        request.documents.push_back(
            {int(request.documents.size()) + 1, number(document.recipient), number(document.data)});
    if (special.oldEnd) {
        request.since = request.lastThrough = request.time;
        request.due = int(request.documents.size());
        const QByteArrayList line = DeliveryHistory::startLine(request, {}).split(';');
        QByteArray note = line.first(special.oldParts).join(';') + (special.oldParts == 10 ? ";0\n" : "\n");
        for (int i = 0; i < start.mails; ++i)
            note += DeliveryHistory::documentLine(request.documents[size_t(i)], DocumentFate::Sent);
        (void)replaceFile(home.filePath("TEMP/ENVIOS/20261225_023000_000_1.txt"), note + special.oldEnd);
        return start.mails;
    }
    Host host;
    DeliveryNote note;
    const auto earlier = note.open(host, request, {});
    const auto due = [&](const DeliveryHistory::Memory &known) {
        return !earlier->goesOn || known.fate != DocumentFate::Sent;
    };
    if (!earlier || !note.begin(int(std::ranges::count_if(earlier->known, due)), earlier->goesOn))
        return -1;
    int sent = 0, tried = 0, lack = 0;
    for (size_t i = 0; i < request.documents.size(); ++i) {
        if (earlier->goesOn && earlier->known[i].fate == DocumentFate::Sent)
            continue;
        if (tried++ == special.stoppedAfter)
            return sent;
        const QString &recipient = start.documents[qsizetype(i)].recipient;
        const DocumentFate fate = recipient.isEmpty()           ? DocumentFate::Failed
                                  : sent == special.quota       ? DocumentFate::Untried
                                  : recipient == special.putOff ? DocumentFate::PutOff
                                                                : DocumentFate::Sent;
        sent += fate == DocumentFate::Sent;
        lack += fate != DocumentFate::Sent;
        if (!note.write(request.documents[i], DocumentFate::UnderWay) || !note.write(request.documents[i], fate))
            return -1;
    }
    note.tellEnd(special.hasNewData      ? DeliveryHistory::HasNewData
                 : sent == special.quota ? DeliveryHistory::SomeUntried
                 : lack > 0              ? DeliveryHistory::SomeLack
                                         : DeliveryHistory::AllSent);
    return sent;
}

void DeliveryHistoryTest::everybodyGetsTheirs_data()
{
    QTest::addColumn<QList<Start>>("starts");
    const Documents all = people(10), oneLacks = without(7, all);
    const auto add = [](const char *story, const QList<Start> &starts) { QTest::newRow(story) << starts; };
    const auto subject = [](const QString &text) { return Start::Special{.subject = text}; };

    // Data that are there for each start.
    add("a daily letter, one without an address", {{0, oneLacks, 9}, {1, oneLacks, 9}, {2, oneLacks, 9}});
    add("with its date", {{0, oneLacks, 9, subject("25/12")}, {1, oneLacks, 9, subject("26/12")}});
    add("started by hand at noon, too", {{0, oneLacks, 9}, {0.4, oneLacks, 0}, {1, oneLacks, 9}});
    add("corrected within the day", {{0, oneLacks, 9}, {0.2, all, 1}, {0.3, all, 0}});
    add("corrected the next day", {{0, oneLacks, 9}, {1, all, 10}});
    add("exported anew, five other amounts and the address", {{0, oneLacks, 9}, {0.1, people(10, 5), 6}});
    add("killed", {{0, all, 4, {.stoppedAfter = 4}}, {0.1, all, 6}, {0.2, all, 0}});
    add("everybody has it, and once more", {{0, all, 10}, {0.1, all, 10}});
    add("another subject", {{0, oneLacks, 9}, {0.1, oneLacks, 9, subject("reminder")}});
    add("another letter", {{0, oneLacks, 9}, {0.1, oneLacks, 9, {.field = 2}}});
    add("two equal documents",
        {{0, all.first(1) + all.first(1), 1, {.stoppedAfter = 1}}, {0.1, all.first(1) + all.first(1), 1}});
    add("a script takes new numbers each time",
        {{0, all, 4, {.stoppedAfter = 4, .list = "a"}}, {0.1, people(10, 10), 6, {.list = "a"}}});
    add("chosen pages are sent each time, and the others know of them", {{0, oneLacks, 9},
                                                                         {0.1, all.sliced(7, 1), 1, {.pages = "8-8"}},
                                                                         {0.1, all.sliced(7, 1), 1, {.pages = "8-8"}},
                                                                         {0.2, all, 0}});
    add("a clock that was a year ahead", {{365, oneLacks, 9}, {0, oneLacks, 9}});

    // Some had no turn.
    QList<Start> nights;
    for (int night = 0; night < 6; ++night)
        nights +=
            Start{double(night), people(40), 5, {.quota = 5, .subject = QString("bills of %1/12").arg(night + 10)}};
    nights[5].special.quota = 50;
    nights[5].mails = 15;
    add("five mails a day", nights);
    nights = {};
    for (const double day : {0., 1., 2.})
        for (const char *subject : {"reminder 1", "reminder 2"})
            nights += Start{day, all, day == 2 ? 2 : 4, {.quota = day == 2 ? -1 : 4, .subject = subject}};
    add("two reminders each night", nights);
    add("killed, and the next night", {{0, all, 4, {.stoppedAfter = 4, .subject = "01/12"}},
                                       {1, all, 6, {.subject = "02/12"}},
                                       {2, all, 10, {.subject = "03/12"}}});
    add("a file of its own each day", {{0, all, 3, {.quota = 3, .subject = "01/12", .list = "1.txt|1"}},
                                       {1, all, 10, {.subject = "02/12", .list = "2.txt|2"}},
                                       {1.1, all, 7, {.subject = "01/12", .list = "1.txt|1"}}});
    add("two groups, each with its own rest", {{0, all, 4, {.quota = 4, .subject = "group 1"}},
                                               {0.1, people(10, 10), 4, {.quota = 4, .subject = "group 2"}},
                                               {1, all, 6, {.subject = "group 1"}},
                                               {1.1, people(10, 10), 6, {.subject = "group 2"}}});
    add("reminders to the same people", {{0, all, 4, {.quota = 4, .subject = "reminder 1", .list = "data.txt|1"}},
                                         {0.1, all, 10, {.subject = "reminder 2", .list = "data.txt|1"}},
                                         {0.2, all, 6, {.subject = "reminder 1", .list = "data.txt|1"}}});
    const auto waiting = [](int quota, const char *data) { return Start::Special{.quota = quota, .dataFile = data}; };
    add("the rest of a letter, after the next one", {{0, all, 4, waiting(4, "data.txt|1")},
                                                     {7, people(10, 10), 10, {.list = "data.txt|2"}},
                                                     {7.1, all, 6, waiting(-1, "data.txt|1")}});
    add("the rest of the second letter from the same data", {{0, all, 10, {.list = "data.txt|1"}},
                                                             {1, all, 4, {.quota = 4, .list = "data.txt|1"}},
                                                             {2, all, 6, waiting(-1, "data.txt|1")}});
    add("a number that counts up", {{0, all, 4, {.quota = 4, .subject = "lot 7", .list = "data.txt|1"}},
                                    {1, all, 4, {.quota = 4, .subject = "lot 8", .dataFile = "data.txt|1"}},
                                    {2, all, 6, {.subject = "lot 9", .dataFile = "data.txt|1"}}});
    add("killed at the last one, who holds up nobody's next letter",
        {{0, all, 9, {.stoppedAfter = 9, .subject = "01/12"}}, {1, all, 10, {.subject = "02/12"}}});
    nights = {{0, all, 4, {.quota = 4}}};
    for (int night = 1; night < 5; ++night)
        nights += Start{double(night), all, 0, {.quota = 0}};
    add("the server is down for four days", nights + QList<Start>{{4.5, all, 6}});
    add("and for longer", nights + QList<Start>{{5.5, all, 10}});
    add("others add to the data during the run, and a week later",
        {{0, people(8), 8, {.hasNewData = true}}, {7, all, 2, {.hasNewData = true}}, {7.1, all, 0}, {7.2, all, 10}});
    add("and the next letter",
        {{0, people(8), 8, {.subject = "01/12", .hasNewData = true}}, {1, all, 10, {.subject = "02/12"}}});
    add("the same data are written anew during the run", {{0, all, 10, {.hasNewData = true}}, {1, all, 10}});
    add("a full mailbox", {{0, all, 9, {.putOff = "person 3"}}, {1, all, 10}});

    // A data file that lies there as it was left.
    const Start::Special left{.subject = "25/12", .dataFile = "data.txt|1"},
        later{.subject = "23/02", .dataFile = "data.txt|1"}, next{.subject = "26/12", .dataFile = "data.txt|2"};
    add("left behind, and corrected where it lies aside",
        {{0, oneLacks, 9, left}, {15, oneLacks, 0, later}, {16, all, 1, later}});
    add("a spreadsheet has saved it in another form", {{0, oneLacks, 9, left}, {1, people(10, 10), 1, later}});
    add("the next data", {{0, oneLacks, 9, left}, {1, oneLacks, 9, next}});
    add("another text", {{0, oneLacks, 9, left}, {1, oneLacks, 9, {.subject = "late", .dataFile = "data.txt|1"}}});
    add("the first half again", {{0, all.first(5), 3, {.stoppedAfter = 3, .pages = "1-5", .dataFile = "data.txt|1"}},
                                 {1, all.first(5), 2, {.pages = "1-5", .dataFile = "data.txt|1"}},
                                 {1, all, 5, {.dataFile = "data.txt|1"}}});
    add("begun without -KS",
        {{0, all, 4, {.stoppedAfter = 4, .subject = "25/12", .list = "data.txt|1"}}, {1, all, 6, later}});
    add("begun by the version before",
        {{0, all, 1, {.subject = "25/12", .dataFile = "data.txt|1", .oldEnd = ""}}, {1, all, 9, later}});
    add("killed in the version before", {{0, all, 4, {.oldEnd = ""}}, {1, all, 6}, {2, all, 10}});
    const auto before = [](const char *subject) {
        return Start::Special{.subject = subject, .list = "data.txt|1", .oldEnd = "", .oldParts = 13};
    };
    add("killed before the update, with another date since",
        {{0, all, 4, before("25/12, group 1")}, {1, all, 6, {.subject = "26/12, group 1", .list = "data.txt|1"}}});
    add("ended in the version before",
        {{0, all, 10, {.oldEnd = "\nTODOS 2026-12-25T02:31:00 .\n\nFIM\n"}}, {1, all, 10}});
}

void DeliveryHistoryTest::everybodyGetsTheirs()
{
    QFETCH(QList<Start>, starts);
    QDir(home.filePath("TEMP/ENVIOS")).removeRecursively();
    QVERIFY(QDir(home.path()).mkpath("TEMP/ENVIOS"));
    QList<int> mails, expected;
    for (const Start &start : std::as_const(starts)) {
        mails += send(start);
        expected += start.mails;
    }
    QCOMPARE(mails, expected);
}

// A power cut says nothing. Once others have written the next data, the log tells once who lacks his.
void DeliveryHistoryTest::lostLetters()
{
    const auto data = [](const char *file) { return Start::Special{.list = file}; };
    Start killed{0, people(10), 4, data("/a/data.txt|1")};
    killed.special.stoppedAfter = 4;
    QDir(home.filePath("TEMP/ENVIOS")).removeRecursively();
    const qsizetype before = toldErrors().size();
    for (const Start &start : {killed, Start{1, people(10, 10), 10, data("/a/data.txt|2")},
                               Start{2, people(10, 9), 10, data("/a/data.txt|3")}})
        QCOMPARE(send(start), start.mails);
    QCOMPARE(toldErrors().sliced(before),
             QStringList("/a/data.txt: Envio de 25/12 02:30 interrompido. Documentos que nao sairam: 6"));
}

// Wherever the power fails, whoever is noted has the mail, and what follows is read.
void DeliveryHistoryTest::cutLines()
{
    DeliveryRequest request{.time = Christmas, .since = Christmas, .dataFile = "a b;c"};
    for (int page = 1; page <= 12; ++page)
        request.documents.push_back({page, quint64(page) << 40, quint64(page) * 977});
    QByteArray note = DeliveryHistory::startLine(request, "LV_1");
    for (int page = 1; page < 12; ++page)
        note += DeliveryHistory::documentLine(request.documents[size_t(page) - 1], DocumentFate::UnderWay) +
                DeliveryHistory::resultLine(page, DocumentFate::Sent);
    const DocumentMark &last = request.documents.back();
    for (qsizetype length = 0; length <= note.size(); ++length) {
        const QByteArray cut = note.first(length) + DeliveryHistory::startLine(request, "LV_2") +
                               DeliveryHistory::documentLine(last, DocumentFate::UnderWay);
        const DeliveryHistory history = DeliveryHistory::of(cut);
        QVERIFY(history.isValid());
        QCOMPARE(history.start().dataFile, request.dataFile);
        const DeliveryHistory::Memories known = history.recall(request);
        for (int page = 1; page < 12; ++page) {
            const qsizetype sent = note.indexOf('\n' + QByteArray::number(page) + " +");
            QCOMPARE(known[size_t(page) - 1].fate == DocumentFate::Sent,
                     length >= sent + 3 + QByteArray::number(page).size());
        }
        const auto unanswered = history.unanswered();
        QCOMPARE(unanswered.back().document.page, 12);
        QCOMPARE(unanswered.back().folder, QString("LV_2"));
    }
    QVERIFY(!DeliveryHistory::of("\n40 1 80\n\n1 2 + 0123456789abcdef\n").isValid());
}

QTEST_GUILESS_MAIN(DeliveryHistoryTest)
#include "deliveryhistory_test.moc"
