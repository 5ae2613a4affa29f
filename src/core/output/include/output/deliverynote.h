#pragma once

#include "host/host.h"
#include "output/deliveryhistory.h"
#include "platform/lockfile.h"

// The note of a start that delivers, in TEMP/ENVIOS: there later ones find what went out. Whoever delivers holds its
// lock.
class DeliveryNote
{
public:
    DeliveryNote() = default;
    ~DeliveryNote();
    DeliveryNote(const DeliveryNote &) = delete;

    // What earlier starts tell of the documents.
    struct Earlier
    {
        QDateTime firstMail{}; // invalid when there were none
        bool goesOn = false;   // by the rule; else everybody gets theirs, unless somebody wants it otherwise
        bool isSameCommand = false;
        DeliveryHistory::Memories known{};
        QHash<quint64, DeliveryHistory::Turn> turns{}; // of people, in the last letters
    };
    // Refused while somebody else sends the same. answers: the folder where the answer about a document under way will
    // be, below that for temporary files.
    Result<Earlier> open(Host &host, const DeliveryRequest &asked, const QString &answers);
    bool isOpen() const { return lock.held(); }
    QString letter() const { return request.letter(); } // for the list of the data file
    // Before the first document: how many are due, and whether those who have theirs are left out.
    Result<> begin(int due, bool leavesOut);

    Result<> write(const DocumentMark &document, DocumentFate fate);
    void tellEnd(DeliveryHistory::End end);
    // A mail of its own that has arrived at once is nothing to go on with, and some programs send thousands of them.
    void forget() { isEmpty = isEmpty || request.since == request.time; }

private:
    Result<> create();
    Result<> findLastAnswers(Host &host, const std::vector<DeliveryHistory::Unanswered> &unanswered);

    DeliveryRequest request;
    QDateTime since, lastThrough; // of the delivery with which it can go on
    QString file, answers;
    LockFile lock;
    bool isKnown = false, isEmpty = true;
    int underWay = 0; // the page of the document that the note ends with
};
