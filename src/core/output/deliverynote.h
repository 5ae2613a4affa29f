#pragma once

#include "host/host.h"
#include "output/exportrun.h"
#include "platform/lockfile.h"
#include "platform/sourcefile.h"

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
        Failed = '-'
    };

    DeliveryNote() = default;
    ~DeliveryNote();
    DeliveryNote(const DeliveryNote &) = delete;

    // A delivery is named after what is sent and to whom. Each choice of its pages has a note of its own, which learns
    // what went out by the others. Refused while somebody else is at it.
    Result<> open(Host &host, const QString &delivery, const QString &pages, PageRange range, int documents);
    bool isOpen() const { return lock.held(); }
    // Of a document that has another recipient by now nothing is known.
    Fate fateOf(PageRange document, const QString &recipient) const;
    int lastTry(PageRange document) const; // a later one has a higher number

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
        bool isComplete() const;
    };
    static QByteArray lineOf(int first, const Entry &entry);
    QByteArray mark(const QString &recipient) const;
    Result<> findLastAnswer(Host &host);

    QString file, delivery;
    QStringList others; // notes of the same delivery
    Content content;
    LockFile lock;
};

// Stands for the content of a file without the addresses of its recipients: whoever corrects one there goes on with the
// same delivery.
QByteArray digestWithout(const QStringList &addresses, const SourceFile &source);
