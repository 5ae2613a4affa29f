#pragma once

#include "host/host.h"
#include "output/exportrun.h"
#include "platform/lockfile.h"
#include "platform/sourcefile.h"

#include <QFileInfo>
#include <QHash>

// What became of each document of a delivery. It is kept in TEMP/ENVIOS from the first document until the last one has
// arrived, for a month at most, and a run that is started once more goes on by it. Whoever delivers holds its lock.
class DeliveryNote
{
public:
    enum Fate : char {
        Untried = '.',
        UnderWay = '>', // nobody knows whether it has arrived
        Sent = '+',
        HeldBack = '!', // for what stands on it
        Failed = '-'
    };

    DeliveryNote() = default;
    ~DeliveryNote();
    DeliveryNote(const DeliveryNote &) = delete;

    // A delivery is named after the road it takes and the data it sends. Each choice of its pages has a note of its
    // own, which learns what went out by the others. Refused while somebody else is at it.
    Result<> open(Host &host, const QString &road, const QString &data, const QString &pages, PageRange range,
                  int documents);
    bool isOpen() const { return lock.held(); }
    // Of a document that has another recipient by now nothing is known.
    Fate fateOf(PageRange document, const QString &recipient) const { return entryOf(document, recipient).fate; }
    // 0 when there was none; a later one has a higher number.
    int lastTry(PageRange document, const QString &recipient) const { return entryOf(document, recipient).line; }
    // One that took the same road with other data: "25/12 às 16:10, com 20 de 300 enviados".
    const QString &unfinishedBefore() const { return unfinished; }

    // answer: the folder where the answer about a document under way will be, below that for temporary files.
    Result<> write(PageRange document, const QString &recipient, Fate fate, const QString &answer = {});
    Result<> startAgain(); // everybody gets their document once more

private:
    struct Entry
    {
        int last = 0;
        Fate fate = Untried;
        QByteArray recipient, answer;
        int line = 0;
    };
    struct Content
    {
        int documents = 0;
        PageRange range;
        int lines = 0;
        QHash<int, Entry> entries; // by their first page; also of other ranges

        static Content of(const QByteArray &lines);
        QByteArray head() const;
        int sent() const;
        bool isComplete() const { return sent() >= documents; }
    };
    static QByteArray lineOf(int first, const Entry &entry);
    Result<> append(int first, const Entry &entry) const;
    QByteArray mark(const QString &recipient) const;
    Entry entryOf(PageRange document, const QString &recipient) const;
    Result<> findLastAnswer(Host &host);
    static QString unfinishedOf(const QFileInfo &note, int documents);

    QString file, delivery, unfinished;
    QStringList others; // notes of the same delivery
    Content content;
    LockFile lock;
};

// Stands for the content of a file without the addresses of its recipients: whoever corrects one there, or adds one
// that was missing, goes on with the same delivery.
QByteArray digestWithout(const QStringList &addresses, const SourceFile &source);
