#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

// What became of a document.
enum class Fate : char {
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

// What a start asks for. Numbers stand for what is only compared.
struct DeliveryRequest
{
    QDateTime time{};        // of the start
    quint64 road = 0;        // by mail, or to which server
    quint64 asked = 0;       // format, parameters of the script, subject, text
    quint64 parameters = 0;  // of the script, with their dates
    quint64 projectFile = 0; // its name,
    quint64 project = 0;     // and its content
    quint64 input = 0;       // all else that the documents were made from
    QString pages{};         // that were chosen; empty for all
    QString dataFile{};      // which goes as soon as everybody has theirs, with the time when it was written
    std::vector<DocumentMark> documents{};
    QStringList words{}; // what "asked" stands for

    void ask(const QStringList &texts);
};

// One delivery, from its first mail on, and the rule by which a later start goes on with it: whoever has this very
// document is left out then, and everybody else gets theirs. In doubt everybody gets theirs, since a second mail is
// bad, but none is worse.
class DeliveryHistory
{
public:
    static constexpr int DaysKept = 20, DaysAfterLastTurn = 5;

    // Read from the lines of its note. One that isn't valid is nothing to go on with.
    static DeliveryHistory of(const QByteArray &lines);
    bool isValid() const { return first.time.isValid(); }
    const QDateTime &firstMail() const { return first.time; }
    const QString &pages() const { return first.pages; }
    const QString &dataFile() const { return latest.dataFile; }
    // Whether it can have to do with a request at all, as its first line says.
    bool isLike(const DeliveryRequest &now) const;
    // Nobody goes on with it any more, or will ever ask about it: but for a data file that lies there as it was left.
    bool isDone(const QDateTime &now) const;
    bool isForgotten(const QDateTime &now) const;

    // What is known of a document: the line that told of it last is higher for what was tried later.
    struct Memory
    {
        Fate fate = Fate::Untried;
        int line = 0; // 0 when it was never tried
    };
    using Memories = std::vector<Memory>; // one for each document of a request

    // Tells for a document that was held back whether it could go now.
    using IsMended = std::function<bool(const DocumentMark &)>;
    // Nothing when the start is a delivery of its own.
    std::optional<Memories> goOn(const DeliveryRequest &now, const IsMended &isMended) const;
    // The same words with the same data, however long ago, and whatever pages: it has to know what is sent then.
    std::optional<Memories> recallSameLetter(const DeliveryRequest &now, const IsMended &isMended) const;
    // The same lot in whatever words.
    std::optional<Memories> recallLot(const DeliveryRequest &now) const;
    // While this one is under way, the request would send the same once more.
    bool isRepeatedBy(const DeliveryRequest &now) const;
    // Those who lack theirs may have been put into a data file of their own; where not all were tried, anybody may.
    bool mayLack(const DeliveryRequest &now) const;
    // Who has the very same data, for a start that doesn't go on with it: from this command, or from a delivery of the
    // project that didn't reach everybody.
    Memories recall(const DeliveryRequest &now) const;
    bool isSameCommand(const DeliveryRequest &now) const;
    // Of its own pages, when those of all are given.
    bool lacksSome(const DeliveryRequest &whole) const;
    // Another project's letter from the same data lacks somebody, also where they were corrected since its start.
    bool isLeftBehindBy(const DeliveryHistory &other) const;

    // The last document of a start that was killed, and the folder where the answer about it may be.
    struct Unanswered
    {
        DocumentMark document;
        QString folder;
    };
    std::vector<Unanswered> unanswered() const;

    // ---- The lines of a note. Each stands by itself: one that was cut by a power failure is left out.

    static QByteArray startLine(const DeliveryRequest &request, const QString &answerFolder);
    static QByteArray documentLine(const DocumentMark &document, Fate fate);
    static QByteArray resultLine(int page, Fate fate); // of the document whose own line came last for this page
    // The last one who wasn't tried yet is about to be, or has been.
    static QByteArray lastTurnLine(const QDateTime &time);
    static QByteArray endLine(); // of a start behind which everybody has had a turn

private:
    struct Entry
    {
        DocumentMark document;
        Fate fate;
        int start, line;          // 0 for what another delivery has sent
        bool wasHeldBack = false; // when this one tried it last
    };
    enum class By { Data, Page };

    void readStart(const QByteArray &line);
    void readLastTurn(const QByteArray &line);
    void readEnd();
    void readDocument(const QByteArray &line, int number);
    void remember(const DocumentMark &document, Fate fate, int line);
    void learn(const DocumentMark &document, Fate fate);
    static quint64 keyOf(const DocumentMark &document, By by);
    Memories recall(const std::vector<DocumentMark> &documents, By by) const;

    // ---- What the rule asks

    bool isLate(const QDateTime &now) const;
    bool isAskedBy(const DeliveryRequest &now) const;
    bool isLeftFile(const DeliveryRequest &now) const;
    bool isOfProject(const DeliveryRequest &now) const;
    bool isMadeFromTheSame(const DeliveryRequest &now) const;
    bool isSameLot(const Memories &memories) const;
    bool reachesAnother(const DeliveryRequest &now, const Memories &memories, const IsMended &isMended) const;
    bool wasMended(const DeliveryRequest &now, const IsMended &isMended) const;

    DeliveryRequest first, latest; // without documents
    QStringList dataFiles;         // of the starts
    std::vector<QString> folders;  // of the starts
    int tried = 0, putOff = 0;     // in the latest start
    QDateTime lastTurn;            // when everybody had had one
    QDateTime lastLeft;            // when a start found the data file as the one before had left it
    bool isWaiting = false;        // the server put off half of those whom a start tried
    bool reachedAll = false;       // at once
    bool isUnfinished = false;     // the latest start was killed, or its data were written anew meanwhile
    std::vector<Entry> entries;
    QHash<int, int> placeOfPage;     // among the entries, in the latest start
    QMultiHash<quint64, int> left;   // what the starts before it couldn't send, by its data
    QHash<quint64, int> latestPlace; // of several equal documents
};
