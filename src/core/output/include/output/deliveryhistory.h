#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QString>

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
};

// A document as notes know it: by its first page, and by numbers that stand for its recipient and for its data.
struct DocumentMark
{
    int page = 0;
    quint64 recipient = 0, data = 0;
};

// What a start asks for. Numbers stand for what is only compared.
struct DeliveryRequest
{
    QDateTime time{};        // of the start
    quint64 road = 0;        // by mail, or to which server
    quint64 asked = 0;       // format, parameters of the script, subject, text
    quint64 projectFile = 0; // its name,
    quint64 project = 0;     // and its content
    quint64 input = 0;       // all that the documents were made from
    QString pages{};         // that were chosen; empty for all
    QString dataFile{};      // which goes as soon as everybody has theirs, with the time when it was written
    std::vector<DocumentMark> documents{};
};

// One delivery, from its first mail on, and the rule by which a later start goes on with it: whoever has this very
// document is left out then, and everybody else gets theirs. In doubt everybody gets theirs, since a second mail is
// bad, but none is worse.
class DeliveryHistory
{
public:
    static constexpr int DaysKept = 20, DaysAfterLastTurn = 5;

    // Read from the lines of its note. One that isn't valid, or that another version wrote, is nothing to go on with.
    static DeliveryHistory of(const QByteArray &lines);
    bool isValid() const { return first.time.isValid(); }
    const QDateTime &firstMail() const { return first.time; }
    const QString &pages() const { return first.pages; }
    const QString &dataFile() const { return latest.dataFile; }
    bool isOver(const QDateTime &now) const { return first.time.daysTo(now) >= DaysKept; }
    // Whether it can have to do with a request at all, as its first line says.
    bool isLike(const DeliveryRequest &now) const;

    // What is known of a document: the line that told of it last is higher for what was tried later.
    struct Memory
    {
        Fate fate = Fate::Untried;
        int line = 0;
    };
    using Memories = std::vector<Memory>; // one for each document of a request

    // Tells for a document that was held back whether it could go now.
    using IsMended = std::function<bool(const DocumentMark &)>;
    // Nothing when the start is a delivery of its own.
    std::optional<Memories> goOn(const DeliveryRequest &now, const IsMended &isMended) const;
    // Of the same documents, asked for in the same way, whether or not the start goes on with them.
    Memories recall(const DeliveryRequest &now) const;
    // While this one is under way, the request would send the same once more.
    bool isRepeatedBy(const DeliveryRequest &now) const;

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
    static QByteArray resultLine(int page, Fate fate);     // of the document whose own line came last for this page
    static QByteArray lastTurnLine(const QDateTime &time); // the last one who wasn't tried yet is about to be
    static QByteArray endLine();                           // of a start behind which everybody has had a turn

private:
    struct Entry
    {
        DocumentMark document;
        Fate fate;
        int start, line; // 0 for what another delivery has sent
    };
    enum class By { Data, Page };

    void readStart(const QByteArray &line);
    void readEnd();
    void readDocument(const QByteArray &line, int number);
    void remember(const DocumentMark &document, Fate fate, int line);
    void learn(const DocumentMark &document, Fate fate);
    static quint64 keyOf(const DocumentMark &document, By by);
    Memories recall(const std::vector<DocumentMark> &documents, By by) const;
    static int reachedIn(const Memories &memories);
    int reached() const; // who has theirs, or may have it
    bool wasMended(const DeliveryRequest &now, const IsMended &isMended) const;

    DeliveryRequest first, latest; // without documents
    std::vector<QString> folders;  // of the starts
    QDateTime lastTurn;
    bool hasEnded = false, reachedAll = false; // at once
    std::vector<Entry> entries;
    QHash<int, int> placeOfPage;     // among the entries, in the latest start
    QMultiHash<quint64, int> left;   // what the starts before it couldn't send, by its data
    QHash<quint64, int> latestPlace; // of several equal documents
};
