#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QSet>
#include <QStringList>

#include <vector>

// What became of a document.
enum class DocumentFate : char {
    Untried = '.',
    UnderWay = '>', // nobody knows whether it has arrived
    Sent = '+',
    Failed = '-',
    HeldBack = '!', // for what stands on its pages
    PutOff = '~',   // the server wants it later
};

// A document as notes know it: by its first page, and by numbers that stand for its recipient and for its data.
struct DocumentMark
{
    int page = 0;
    quint64 recipient = 0; // 0 when there is none whom it could reach
    quint64 data = 0;
};

// Another date makes no other letter, another number does: "Lembrete 2", the second branch.
QString withoutDates(QString text);

// What a start asks for. Numbers stand for what is only compared.
struct DeliveryRequest
{
    QDateTime time{};                                 // of the start
    QDateTime since{};                                // of the first one, when it goes on with others
    QDateTime lastThrough{};                          // of the last one before in which somebody got his
    int due = 0;                                      // documents that it has to send
    quint64 road = 0, projectFile = 0, recipient = 0; // by which letters are for the same people
    quint64 undated = 0;    // what the command says but for dates: another number is another letter
    quint64 wordsAlone = 0; // without any number, as earlier versions knew letters
    quint64 words = 0;
    QString pages{};         // that were chosen; empty for all
    QString dataFile{};      // with the time when it was written
    bool isLeftover = false; // these data are there for who lacks his, and not for the next letter
    std::vector<DocumentMark> documents{};

    void ask(const QStringList &texts);
    QString letter() const;
    bool isForSamePeople(const DeliveryRequest &other) const;
    bool isSameLetter(const DeliveryRequest &other) const; // of those that are
};

// One delivery, as its notes tell it, and the rule by which a later start goes on with it: whoever has his document is
// left out then. Everybody else gets his, since a second mail is bad, but none is worse.
class DeliveryHistory
{
public:
    static constexpr int DaysKept = 20;

    // Read from the lines of one note, or of several ones in their order. One that isn't valid tells nothing.
    static DeliveryHistory of(const QByteArray &lines);
    bool isValid() const { return latest.time.isValid(); }
    const DeliveryRequest &start() const { return latest; }             // the latest one, without documents
    bool hasEnded() const { return end == AllSent || end == SomeLack; } // everybody had his turn
    bool hasToldEnd() const { return end != Killed; }
    bool hasLeftSome() const { return end == SomeUntried; }
    bool isForgotten(const QDateTime &now) const;
    // isLatest: no later start has gone on with this one, which is read as a whole then.
    bool goesOn(const DeliveryRequest &now, bool isLatest) const;
    bool isRepeatedBy(const DeliveryRequest &now) const; // which is refused while this one is under way
    bool isLost(const DeliveryRequest &now) const;       // its data are gone: nobody goes on with it any more
    QDateTime lastThrough() const;
    QSet<int> pagesTried() const;                   // the first ones of documents that had their turn
    int lacking(const QSet<int> &triedSince) const; // how many had no turn since this start, either

    struct Memory
    {
        DocumentFate fate = DocumentFate::Untried;
        int line = 0; // higher for what was tried later, 0 when it never was
    };
    using Memories = std::vector<Memory>; // one for each document of a request
    Memories recall(const DeliveryRequest &now) const;
    bool knowsSomeOf(const DeliveryRequest &now) const;
    // Of people, by their numbers: in which start they got something last, and how often they were put off since.
    // Refused counts as twice: some servers want each mail later.
    struct Turn
    {
        int lastMail = 0, refusals = 0;
        bool isRefused() const { return refusals > 1; }
    };
    void countTurns(QHash<quint64, Turn> &turns, int start) const;

    // The last document of a start that was killed, and the folder where the answer about it may be.
    struct Unanswered
    {
        DocumentMark document;
        QString folder;
    };
    std::vector<Unanswered> unanswered() const;

    // ---- The lines of a note. Each stands by itself: one that was cut by a power failure is left out.

    static QByteArray startLine(const DeliveryRequest &request, const QString &answerFolder);
    static QByteArray documentLine(const DocumentMark &document, DocumentFate fate);
    static QByteArray resultLine(int page, DocumentFate fate); // of the document whose own line came last for this page
    // How a start has ended. A killed one says nothing.
    enum End : char { Killed = 0, SomeUntried = '>', AllSent = '+', SomeLack = '-', HasNewData = '*' };
    static QByteArray endLine(End end);

private:
    struct Entry
    {
        DocumentMark document;
        DocumentFate fate;
        int start, line;
    };
    void readStart(const QByteArray &line);
    void readDocument(const QByteArray &line, int number);
    enum class By { Data, Page };
    Memories recall(const DeliveryRequest &now, By by) const;

    DeliveryRequest latest;
    End end = Killed;
    QStringList folders, dataFiles; // of the starts
    std::vector<Entry> entries;
    QHash<int, int> placeOfPage; // among the entries, in the latest start
};
