#pragma once

#include "store/journal.h"

// The data file of a run. One with -KS takes it: the file moves into the folder ANT beside it, and the next data can
// come at once. When all pages are out, it is deleted there. What somebody still has to get, or to correct, stays. Each
// file in ANT belongs to one run, and has a journal. Another run that was started beside it gets a file of its own.
//
// Without -KS the data stay in their place, and what is left undone is noted elsewhere; see UndoneWork.
class TakenData
{
public:
    // Answers where the data are now, or the name itself when they are nowhere. The command begins the run anew.
    Result<QString> take(const QString &dataFile, const QStringList &command);
    const QString &journalPath() const { return journal.path(); } // of a delivery

    // What the run has left undone.
    enum class Left {
        Nothing,
        OtherPages, // perhaps; a forgotten part can still be had from ANT
        Everything, // the same command repeats it, from the same place
        Deliveries, // the next delivery brings them
        ToCorrect,
    };
    void end(Left left);

    // Data of deliveries that are to be finished, where runs put those of this file. The oldest come first.
    static QStringList waiting(const QString &dataFile);
    static QString journalOf(const QString &takenFile);

private:
    Result<QString> takeUp();
    Result<> moveAway();
    Result<QString> joinOthers();
    void endAside(Left left);

    RunCommand command;
    QString version;       // of the data that were there
    QString place;         // where they are
    bool hasMoved = false; // this run has taken them there
    Journal journal;
    QByteArray before; // what another start has noted there
};
