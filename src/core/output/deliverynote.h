#pragma once

#include "host/host.h"
#include "output/deliveryhistory.h"
#include "platform/lockfile.h"

// The note of a delivery, in TEMP/ENVIOS: there a later start finds what went out, and goes on. Whoever delivers holds
// its lock.
class DeliveryNote
{
public:
    DeliveryNote() = default;
    ~DeliveryNote();
    DeliveryNote(const DeliveryNote &) = delete;

    // At the start of a program: the folder of the notes, where it was made for this user alone.
    static void openToColleagues();

    // What earlier deliveries tell of the documents.
    struct Earlier
    {
        QDateTime firstMail{};      // invalid when they tell nothing
        bool goesOn = false;        // by the rule; else everybody gets theirs, unless somebody wants it otherwise
        bool isSameCommand = false; // all that was asked for is as it was
        DeliveryHistory::Memories known{};
        // Where it goes on, how many get theirs although others have sent the same, and since when.
        int again = 0;
        QDateTime firstOfOthers{};
    };
    using AllDocuments = std::function<std::vector<DocumentMark>()>; // those of all pages
    // Refused while somebody else sends the same. answers: the folder where the answer about a document under way will
    // be, below that for temporary files.
    Result<Earlier> open(Host &host, const DeliveryRequest &request, const QString &answers,
                         const DeliveryHistory::IsMended &isMended, const AllDocuments &all);
    bool isOpen() const { return lock.held(); }
    bool isUnderWayElsewhere() const { return isElsewhere; }
    // One of these before the first document.
    Result<> goOn();
    Result<> beginAnew(const std::vector<DocumentMark> &leftOut); // by hand, since they have theirs

    Result<> write(const DocumentMark &document, Fate fate);
    Result<> tellLastTurn(); // the last one who wasn't tried yet is about to be
    void tellEnd();
    // This is a delivery of some pages, and in that of all pages, or of others, somebody still lacks his document.
    bool othersLackTheirs() const;
    // Another letter from the same data lacks somebody, which a lock no longer tells once the machine was off.
    bool leavesOneBehind() const;
    // Somebody lacks his document from a data file that lies there as it was left.
    static bool isLeft(const QString &writtenFile);
    // A mail of its own that has arrived at once is nothing to go on with, and some programs send thousands of them.
    void forget() { isEmpty = true; }

private:
    Result<Earlier> find(const DeliveryRequest &request, const DeliveryHistory::IsMended &isMended);
    const DeliveryRequest &forAllPages(const DeliveryRequest &request);
    Result<> take(const QString &path);
    Error alreadyUnderWay();
    Result<> create(const QByteArray &beginning);
    Result<bool> findLastAnswers(Host &host);

    QByteArray start; // the line of this one
    QString file;
    QStringList others;       // notes of the same documents, which learn what goes out
    QString ofAllPages;       // the latest one of them, when this is a delivery of some
    QStringList ofOtherPages; // that are to delete the data file, too
    AllDocuments allDocuments;
    std::optional<DeliveryRequest> whole; // the request as it would be for all pages
    LockFile lock;
    bool isNew = false, isEmpty = true, wasLastTurn = false, isElsewhere = false;
    int underWay = 0; // the page of the document that the note ends with
};
