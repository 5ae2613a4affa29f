#include "output/deliveryhistory.h"

#include <QSet>
#include <QTest>

#include <list>

namespace {

struct Document
{
    QString recipient, data;
};
using Documents = QList<Document>;

// "bill 3" and so on, each for a person of his own; some amounts can be new.
Documents people(int count, const QString &lot = {}, int changed = 0)
{
    Documents all;
    for (int i = 0; i < count; ++i)
        all += Document{QString("person %1").arg(i),
                        QString("bill %1%2%3").arg(i).arg(lot, i < changed ? QString(" new") : QString())};
    return all;
}

Documents without(int place, Documents documents) // its address
{
    documents[place].recipient.clear();
    return documents;
}

struct Start
{
    int day; // from Christmas on
    Documents documents;
    int mails; // that have to go out
    struct Special
    {
        int stoppedAfter = -1;       // it was killed behind so many documents
        bool isDoubtful = false;     // with the next one on its way
        int heldBack = 0;            // the first ones can't be drawn
        int quota = -1;              // the server takes so many, and puts off the others
        QString refused{}, putOff{}; // recipients, by the server
        bool stops = false;          // at whom it refuses or puts off
        QString project{"as it was"};
        QString subject{"bills"};
        QString pages{};
        Documents whole{}; // those of all pages, when some were chosen
        QString dataFile{};
        QString input{};          // the same although the documents differ
        bool isOld = false;       // its note is of the version before
        bool isRewritten = false; // the data, while it sends
    } special{};
};

const QDate Christmas(2026, 12, 25);

quint64 number(const QString &text)
{
    return text.isEmpty() ? 0 : qHash(text, 7);
}

// Sends as a run does, with notes that are nothing but their lines.
class Sender
{
public:
    int start(const Start &start)
    {
        const Start::Special &special = start.special;
        DeliveryRequest request{.time = QDateTime(Christmas.addDays(start.day), QTime(2, 30)),
                                .projectFile = 1,
                                .project = number(special.project),
                                .input = number(special.input.isEmpty() ? QString::number(++inputs) : special.input),
                                .pages = special.pages,
                                .dataFile = special.dataFile};
        request.ask({special.subject});
        request.documents = marksOf(start.documents);
        DeliveryRequest whole = request;
        if (!special.whole.isEmpty())
            whole.documents = marksOf(special.whole);
        QSet<quint64> unfit;
        for (const DocumentMark &document : request.documents)
            if (document.page <= special.heldBack)
                unfit += document.data;
        const auto isMended = [&unfit](const DocumentMark &document) { return !unfit.contains(document.data); };
        QByteArray *note = nullptr;
        QList<QByteArray *> others;
        DeliveryHistory::Memories known(request.documents.size());
        for (QByteArray &each : notes) {
            const DeliveryHistory history = DeliveryHistory::of(each);
            if (auto memories = history.goOn(request, isMended)) {
                note = &each;
                known = *std::move(memories);
            } else if (history.pages() != special.pages ? bool(history.recallSameLetter(whole, isMended))
                                                        : history.mayLack(request)) {
                others += &each;
            }
        }
        if (!note)
            note = &notes.emplace_back();
        const QByteArray line = DeliveryHistory::startLine(request, {});
        *note += special.isOld ? line.first(line.lastIndexOf(';') + 1) + '\n' : line;

        std::vector<size_t> left;
        for (size_t i = 0; i < known.size(); ++i)
            if (known[i].fate != Fate::Sent)
                left.push_back(i);
        std::ranges::stable_sort(left, {}, [&known](size_t i) { return known[i].line; });
        const auto untried = std::ranges::count(left, 0, [&known](size_t i) { return known[i].line; });
        const auto tellLastTurn = [&] { *note += DeliveryHistory::lastTurnLine(request.time); };
        if (untried == 0)
            tellLastTurn();
        int sent = 0, tried = 0;
        for (const size_t i : left) {
            const DocumentMark &document = request.documents[i];
            if (tried++ == special.stoppedAfter) {
                if (special.isDoubtful)
                    *note += DeliveryHistory::documentLine(document, Fate::UnderWay);
                return sent;
            }
            if (tried == untried)
                tellLastTurn();
            const QString &recipient = start.documents[qsizetype(i)].recipient;
            const Fate fate = !isMended(document)                                    ? Fate::HeldBack
                              : recipient.isEmpty() || recipient == special.refused  ? Fate::Failed
                              : sent == special.quota || recipient == special.putOff ? Fate::PutOff
                                                                                     : Fate::Sent;
            if (fate == Fate::HeldBack || recipient.isEmpty())
                *note += DeliveryHistory::documentLine(document, fate);
            else
                *note += DeliveryHistory::documentLine(document, Fate::UnderWay) +
                         DeliveryHistory::resultLine(document.page, fate);
            sent += fate == Fate::Sent;
            if (special.stops && fate != Fate::Sent) {
                if (tried >= untried) {
                    tellLastTurn();
                    *note += DeliveryHistory::endLine();
                }
                return sent;
            }
            for (QByteArray *other : fate == Fate::Sent || fate == Fate::PutOff ? others : QList<QByteArray *>())
                *other += DeliveryHistory::documentLine(document, fate);
        }
        if (tried != special.stoppedAfter) {
            tellLastTurn();
            if (!special.isRewritten)
                *note += DeliveryHistory::endLine();
        }
        return sent;
    }

private:
    static std::vector<DocumentMark> marksOf(const Documents &documents)
    {
        std::vector<DocumentMark> marks;
        for (const Document &document : documents)
            marks.push_back({int(marks.size()) + 1, number(document.recipient), number(document.data)});
        return marks;
    }

    std::list<QByteArray> notes;
    int inputs = 0;
};

} // namespace

class DeliveryHistoryTest : public QObject
{
    Q_OBJECT
private slots:
    void everybodyGetsTheirs_data();
    void everybodyGetsTheirs();
    void cutLines();
};

void DeliveryHistoryTest::everybodyGetsTheirs_data()
{
    QTest::addColumn<QList<Start>>("starts");
    const Documents all = people(40), oneLacks = without(7, all);
    const auto add = [](const char *story, const QList<Start> &starts) { QTest::newRow(story) << starts; };
    const auto reversed = [](Documents documents) {
        std::ranges::reverse(documents);
        return documents;
    };
    using Special = Start::Special;

    add("a monthly list, one without an address", {{0, oneLacks, 39}, {28, oneLacks, 39}, {59, oneLacks, 39}});
    add("the address comes after ten days; next month", {{0, oneLacks, 39}, {28, all, 40}});
    add("a weekly list, corrected on Monday", {{0, oneLacks, 39}, {3, all, 1}, {7, all, 40}});
    add("killed on Friday, Tuesday, Wednesday", {{0, all, 20, {.stoppedAfter = 20}}, {4, all, 20}, {5, all, 0}});
    add("killed before the holidays, corrected after them",
        {{0, oneLacks, 20, {.stoppedAfter = 21}}, {12, oneLacks, 19}, {13, all, 1}});
    Documents taken = oneLacks;
    taken.removeAt(7);
    add("a record is taken out", {{0, oneLacks, 39}, {1, taken, 0}});
    add("exported anew: five other amounts, the address", {{0, oneLacks, 39}, {1, people(40, {}, 5), 6}});
    add("a query in another order", {{0, all, 20, {.stoppedAfter = 20}}, {1, reversed(all), 20}});
    add("30 held back, the project is mended", {{0, all, 10, {.heldBack = 30}}, {1, all, 30, {.project = "new"}}});
    add("another circular two days later", {{0, oneLacks, 39}, {2, oneLacks, 39, {.project = "new"}}});
    add("another lot, partly the same", {{0, oneLacks, 39}, {0, all.first(7) + people(24, "b").first(23), 30}});
    add("one customer has lost his mail", {{0, oneLacks, 39}, {1, oneLacks.first(1), 1}});
    add("everybody has it, and once more", {{0, all, 40}, {1, all, 40}});
    add("two colleagues start the corrected list", {{0, oneLacks, 39}, {1, all, 1}, {1, all, 0}});
    add("two equal documents", {{0, all.first(1) + all.first(1), 2}});
    add("lots A, B, A", {{0, all, 20, {.stoppedAfter = 20}}, {0, people(40, "b"), 40}, {0, all, 20}});
    add("only the mended ones are exported", {{0, all, 30, {.heldBack = 10}}, {1, people(10, {}, 10), 10}});
    Documents three = oneLacks;
    three[8].recipient = three[9].recipient = QString();
    add("those who lacked theirs are sent from a file of their own, then all",
        {{0, three, 37}, {1, all.sliced(7, 3), 3}, {1, all, 0}});
    add("another lot, as small as what lacked, then the first one again",
        {{0, all, 2, {.heldBack = 38}}, {0, people(38, "b"), 38}, {0, all, 38}});
    add("all amounts were wrong", {{0, oneLacks, 39}, {1, people(40, {}, 40), 40}});
    add("weekly reminders, five have paid", {{0, oneLacks, 39}, {7, all.sliced(5), 35}});
    add("killed after the first mail", {{0, all, 1, {.stoppedAfter = 1}}, {0, all, 39}});

    add("killed behind the last mail", {{0, all, 40, {.stoppedAfter = 40}}, {0, all, 0}});
    add("one of two equal documents was sent",
        {{0, all.first(1) + all.first(1), 1, {.stoppedAfter = 1}}, {0, all.first(1) + all.first(1), 1}});
    add("another subject", {{0, oneLacks, 39}, {0, oneLacks, 39, {.subject = "reminder"}}});
    add("20 of 30 held back are mended at first, then the others", {{0, all, 10, {.heldBack = 30}},
                                                                    {1, all, 20, {.heldBack = 10, .project = "new"}},
                                                                    {2, all, 10, {.project = "newer"}}});
    add("a script takes new numbers each time",
        {{0, all, 20, {.stoppedAfter = 20, .input = "same"}}, {1, people(40, " number"), 20, {.input = "same"}}});
    add("new numbers, and another input", {{0, all, 20, {.stoppedAfter = 20}}, {1, people(40, " number"), 40}});
    add("chosen pages are sent each time", {{0, oneLacks, 39, {.pages = "1-"}}, {0, oneLacks, 39, {.pages = "1-"}}});
    add("chosen pages, killed", {{0, all, 20, {.stoppedAfter = 20, .pages = "1-"}}, {0, all, 20, {.pages = "1-"}}});
    add("chosen pages, killed behind the last one", {{0, all, 40, {.stoppedAfter = 40, .pages = "1-"}},
                                                     {0, all, 0, {.pages = "1-"}},
                                                     {0, all, 40, {.pages = "1-"}}});
    add("killed behind the last mail; next week", {{0, all, 40, {.stoppedAfter = 40}}, {7, all, 40}});
    const Special left{.subject = "bills of 25/12", .dataFile = "data.txt 1"},
        later{.subject = "bills of 23/02", .dataFile = "data.txt 1"},
        invitation{.subject = "invitation", .dataFile = "data.txt 1"};
    add("a data file that was left behind", {{0, oneLacks, 39, left}, {60, oneLacks, 0, later}});
    add("another letter from it", {{0, oneLacks, 39, left}, {2, oneLacks, 39, invitation}});
    add("another month from it", {{0, oneLacks, 39, left}, {30, without(7, people(40, " of January")), 39, later}});
    add("the data file was written anew", {{0, oneLacks, 39, left}, {60, oneLacks, 39, {.dataFile = "data.txt 2"}}});

    QList<Start> eachNight{{0, oneLacks, 39, left}};
    for (int night = 1; night < 25; ++night)
        eachNight += Start{night, oneLacks, 0, left};
    const Special written{.subject = left.subject, .dataFile = "data.txt 2"};
    add("corrected after it lay there for 25 nights", eachNight + QList<Start>{{25, all, 1, written}});
    add("everybody has theirs, and the data are left for another letter, which failed",
        {{0, all, 40, left}, {1, all, 0, left}, {1, all, 40, written}});
    add("the next month's data take its place", eachNight + QList<Start>{{25, oneLacks, 39, written}});

    add("a clock that was a year ahead; a weekly list", {{365, oneLacks, 39}, {0, oneLacks, 0}, {7, oneLacks, 39}});

    // Only the date of the start is another one.
    const auto subject = [](const QString &text) { return Special{.subject = text}; };
    add("the address is there the next night",
        {{0, oneLacks, 39, subject("bills of 25/12")}, {1, all, 1, subject("bills of 26/12")}});
    add("begun by the version before",
        {{0, oneLacks, 39, {.subject = "bills of 25/12", .isOld = true}}, {1, all, 1, subject("bills of 26/12")}});
    add("beside a date that stays",
        {{0, oneLacks, 39, subject("lot 25/12, sent on 25/12")}, {1, all, 1, subject("lot 25/12, sent on 26/12")}});
    add("killed, and the next night",
        {{0, all, 20, {.stoppedAfter = 20, .subject = "2026-12-25"}}, {1, all, 20, subject("2026-12-26")}});
    add("an amount is corrected while they go out, the next night, and once more",
        {{0, all, 40, {.subject = "bills of 25/12", .isRewritten = true}},
         {1, people(40, {}, 1), 1, subject("bills of 26/12")},
         {2, people(40, {}, 1), 40, subject("bills of 27/12")}});
    add("the project is mended, the next night", {{0, all, 39, {.heldBack = 1, .subject = "bills of 25/12"}},
                                                  {1, all, 39, {.heldBack = 1, .subject = "bills of 26/12"}},
                                                  {2, all, 1, {.project = "mended", .subject = "bills of 27/12"}}});
    add("the same words again after some days",
        {{0, all, 20, {.stoppedAfter = 20, .subject = "bills of 25/12"}}, {4, all, 20, subject("bills of 25/12")}});
    QList<Start> days, balances;
    for (int day = 0; day < 7; ++day) {
        const QString date = Christmas.addDays(day).toString("dd/MM");
        days += Start{day, oneLacks, 39, subject("rota of " + date)};
        Documents changed = oneLacks;
        for (int i = 8; i < 8 + day; ++i)
            changed[i].data += date;
        balances += Start{day, changed, 39, subject("balance of " + date)};
    }
    add("a list of each day", days);
    add("balances of each day, some are others", balances);
    const QStringList others{"lot 15|lot 16",        "reminder 1|reminder 2", "meeting 15/01|meeting 22/01",
                             "at 19:00|at 20:00",    "1.500,00|1.800,00",     "25/12/2025|25/12/2024",
                             "of 25/12-1|of 27/12-2"};
    for (const QString &pair : others)
        add(qPrintable(pair),
            {{0, oneLacks, 39, subject(pair.section('|', 0, 0))}, {2, oneLacks, 39, subject(pair.section('|', 1))}});

    add("a new month", {{5, oneLacks, 39, subject("bill 12/2026")}, {8, oneLacks, 39, subject("bill 01/2027")}});

    // The server refuses somebody, for good or for now.
    const QString first = all[0].recipient;
    add("the first one is refused, each refusal stops the run",
        {{0, all, 0, {.refused = first, .stops = true}}, {0, all, 39, {.refused = first, .stops = true}}, {1, all, 1}});
    add("the first one is refused, the others by their pages, then all",
        {{0, all, 0, {.refused = first, .stops = true}},
         {0, all.sliced(1), 39, {.pages = "2-", .whole = all}},
         {1, all, 1}});
    const auto killedAt = [&](int count, const QString &date) {
        return Special{.stoppedAfter = count, .refused = first, .subject = "bills of " + date};
    };
    add("killed behind the last one who can be reached, and the next nights",
        {{0, all, 39, killedAt(40, "25/12")}, {1, all, 0, killedAt(-1, "26/12")}, {2, all, 39, killedAt(-1, "27/12")}});
    add("killed with somebody in doubt, stopped by the last one, and the next nights",
        {{0, all, 5, {.stoppedAfter = 5, .isDoubtful = true, .subject = "bills of 25/12"}},
         {1, all, 33, {.refused = all[39].recipient, .stops = true, .subject = "bills of 26/12"}},
         {2, all, 1, {.refused = all[39].recipient, .stops = true, .subject = "bills of 27/12"}},
         {3, all, 39, {.refused = all[39].recipient, .stops = true, .subject = "bills of 28/12"}}});
    add("refused, then put off when his page is sent, and the next night",
        {{0, all, 39, {.refused = first, .subject = "bills of 25/12"}},
         {0, all.first(1), 0, {.putOff = first, .subject = "bills of 25/12", .pages = "1-1", .whole = all}},
         {1, all, 1, subject("bills of 26/12")}});
    const auto nights = [](int count, int people, int quota, bool stops = false) {
        QList<Start> starts;
        for (int night = 0; night < count; ++night)
            starts += Start{night, ::people(people), quota, {.quota = quota, .stops = stops}};
        return starts;
    };
    add("five mails a day", nights(8, 40, 5) + QList<Start>{{8, all, 0}, {12, all, 40}});
    add("two mails a day, for a month", nights(30, 60, 2) + QList<Start>{{30, people(60), 0}});
    add("five mails a day, where each start stops at the first who is put off",
        nights(25, 128, 5, true) + QList<Start>{{25, people(128), 3}});
    add("a full mailbox, emptied on Wednesday; a weekly list",
        {{0, all, 39, {.putOff = first}}, {3, all, 1}, {7, all, 40}});
    add("half of them are put off; next month", {{0, all, 20, {.quota = 20}}, {30, all, 40}});
    add("greylisted", {{0, all, 0, {.quota = 0}}, {0, all, 40}, {1, all, 0}, {7, all, 40}});
    add("the only one that was held back has his by his page, from a mended project",
        {{0, all, 39, {.heldBack = 1}},
         {1, all.first(1), 1, {.project = "new", .pages = "1-1", .whole = all}},
         {1, all, 0, {.project = "new"}}});
}

void DeliveryHistoryTest::everybodyGetsTheirs()
{
    QFETCH(QList<Start>, starts);
    Sender sender;
    QList<int> mails, expected;
    for (const Start &start : std::as_const(starts)) {
        mails += sender.start(start);
        expected += start.mails;
    }
    QCOMPARE(mails, expected);
}

// Wherever the power fails, whoever is noted has the mail, and what follows is read.
void DeliveryHistoryTest::cutLines()
{
    DeliveryRequest request{.time = QDateTime(Christmas, QTime(2, 30)), .dataFile = "a b;c"};
    for (int page = 1; page <= 12; ++page)
        request.documents.push_back({page, quint64(page) << 40, quint64(page) * 977});
    QByteArray note = DeliveryHistory::startLine(request, "LV_1");
    for (int page = 1; page < 12; ++page)
        note += DeliveryHistory::documentLine(request.documents[size_t(page) - 1], Fate::UnderWay) +
                DeliveryHistory::resultLine(page, Fate::Sent);
    const DocumentMark &last = request.documents.back();
    for (qsizetype length = 0; length <= note.size(); ++length) {
        const QByteArray cut = note.first(length) + DeliveryHistory::startLine(request, "LV_2") +
                               DeliveryHistory::documentLine(last, Fate::UnderWay);
        const DeliveryHistory history = DeliveryHistory::of(cut);
        QVERIFY(history.isValid());
        QCOMPARE(history.dataFile(), request.dataFile);
        const DeliveryHistory::Memories known = history.recall(request);
        for (int page = 1; page < 12; ++page) {
            const qsizetype sent = note.indexOf('\n' + QByteArray::number(page) + " +");
            QCOMPARE(known[size_t(page) - 1].fate == Fate::Sent, length >= sent + 3 + QByteArray::number(page).size());
        }
        const auto unanswered = history.unanswered();
        QCOMPARE(unanswered.back().document.page, 12);
        QCOMPARE(unanswered.back().folder, QString("LV_2"));
    }
    QCOMPARE(DeliveryHistory::startLine(request, "LV_1").count(';'), 10); // else earlier versions don't read it
    QVERIFY(!DeliveryHistory::of("\n40 1 80\n\n1 2 + 0123456789abcdef\n").isValid());
}

QTEST_GUILESS_MAIN(DeliveryHistoryTest)
#include "deliveryhistory_test.moc"
