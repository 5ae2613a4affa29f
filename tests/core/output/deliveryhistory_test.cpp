#include "output/deliveryhistory.h"

#include <QSet>
#include <QTest>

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
    int day;
    Documents documents;
    int mails; // that have to go out
    struct Special
    {
        int stoppedAfter = -1; // it was killed behind so many documents
        int heldBack = 0;      // the first ones can't be drawn
        QString project{"as it was"};
        QString subject{"bills"};
        QString pages{};
        QString dataFile{};
        QString input{}; // the same although the documents differ
    } special{};
};

quint64 number(const QString &text)
{
    return qHash(text, 7);
}

// Sends as a run does, with notes that are nothing but their lines.
class Sender
{
public:
    int start(const Start &start)
    {
        const Start::Special &special = start.special;
        DeliveryRequest request{.time = QDateTime(QDate(2026, 3, 2).addDays(start.day), QTime(2, 30)),
                                .asked = number(special.subject),
                                .projectFile = 1,
                                .project = number(special.project),
                                .input = number(special.input.isEmpty() ? QString::number(++inputs) : special.input),
                                .pages = special.pages,
                                .dataFile = special.dataFile};
        QSet<quint64> unfit;
        for (const Document &document : start.documents) {
            const int page = int(request.documents.size()) + 1;
            request.documents.push_back({page, number(document.recipient), number(document.data)});
            if (page <= special.heldBack)
                unfit += number(document.data);
        }
        const auto isMended = [&unfit](const DocumentMark &document) { return !unfit.contains(document.data); };
        QByteArray *note = nullptr;
        std::optional<DeliveryHistory::Memories> known;
        for (QByteArray &each : notes)
            if (auto memories = DeliveryHistory::of(each).goOn(request, isMended)) {
                note = &each;
                known = std::move(memories);
            }
        if (!note)
            note = &notes.emplace_back();
        *note += DeliveryHistory::startLine(request, {});

        int sent = 0, tried = 0;
        const auto last = known ? std::ranges::count(*known, Fate::Sent, &DeliveryHistory::Memory::fate) : 0;
        for (size_t i = 0; i < request.documents.size(); ++i) {
            const DocumentMark &document = request.documents[i];
            if (known && (*known)[i].fate == Fate::Sent)
                continue;
            if (tried++ == special.stoppedAfter)
                return sent;
            if (tried + last == qsizetype(request.documents.size()))
                *note += DeliveryHistory::lastTurnLine(request.time);
            const bool hasAddress = !start.documents[qsizetype(i)].recipient.isEmpty();
            const Fate fate = !hasAddress ? Fate::Failed : isMended(document) ? Fate::Sent : Fate::HeldBack;
            if (fate == Fate::Sent)
                *note += DeliveryHistory::documentLine(document, Fate::UnderWay) +
                         DeliveryHistory::resultLine(document.page, fate);
            else
                *note += DeliveryHistory::documentLine(document, fate);
            sent += fate == Fate::Sent;
        }
        if (tried != special.stoppedAfter)
            *note += DeliveryHistory::lastTurnLine(request.time) + DeliveryHistory::endLine();
        return sent;
    }

private:
    std::vector<QByteArray> notes;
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
    const Special left{.subject = "2 March", .dataFile = "data.txt 1"},
        later{.subject = "1 May", .dataFile = "data.txt 1"};
    add("a data file that was left behind", {{0, oneLacks, 39, left}, {60, oneLacks, 0, later}, {61, all, 1, later}});
    add("the data file was written anew", {{0, oneLacks, 39, left}, {60, oneLacks, 39, {.dataFile = "data.txt 2"}}});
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
    DeliveryRequest request{.time = QDateTime(QDate(2026, 3, 2), QTime(2, 30)), .dataFile = "a b;c"};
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
    QVERIFY(!DeliveryHistory::of("\n40 1 80\n\n1 2 + 0123456789abcdef\n").isValid());
}

QTEST_GUILESS_MAIN(DeliveryHistoryTest)
#include "deliveryhistory_test.moc"
