#pragma once

#include "platform/lockfile.h"

#include <QDateTime>

// The data file of a run with -KS. Several runs may work from it, side by side or one after the other, whoever started
// them. They share a list of the pages that were asked for and of what became of them, by which the last one at work
// settles the file: it goes when all have come out, it stays as long as the same commands bring the rest by themselves,
// and else it is put aside for somebody to look at, so that the next data can take its place.
class DataFileTurn
{
public:
    ~DataFileTurn() { end(); }

    // Nobody waits any longer for what is still to come: mail servers don't, either.
    static bool isOverdue(const QDateTime &lastThrough, const QDateTime &now);
    // Whether data are there for somebody's rest, which a run with -KS has left. For runs without it only some days:
    // they may send a letter each day to a list that stays.
    static bool isLeft(const QString &dataFile, bool deletes);

    // Earlier versions had another place for data that somebody has to look at.
    static void takeOver(const QString &dataFile);
    // Where they are then, and the name that they had before.
    static QString placeToLook(const QString &dataFile);
    static QString givenName(const QString &dataFile);

    struct Pages
    {
        int first = 1, last = 0; // 0: to the end
        bool odd = true, even = true;
    };
    struct Work
    {
        QString what;
        Pages pages{};
        enum Kind { Paper, Files, Repeatable } kind = Files; // nobody gets the last ones twice
        bool deletes = true;
        bool isByHand = false;  // pages are still to be chosen
        qint64 formWritten = 0; // what was doubtful may be right since
    };
    // An error while another run prints the same on paper, or when one has done so and the file is there for others.
    Result<> take(const QString &dataFile, const Work &work);
    // Some pages were chosen, and with -KS the others are to come.
    void waitForAll();

    enum PageFate : char {
        Asked = '+',  // the same command brings them, but somebody has to look once others have come out
        ToCome = '~', // the others wait for them, until nothing of the work has come out for days
        Others = '>', // the same for those of which nobody has told yet
        Out = '.',
        Doubtful = '?', // out, but somebody has to look at them
        Missing = '!',  // and they don't come by themselves
        Unwanted = '-',
    };
    struct Told
    {
        Pages pages;
        PageFate fate;
    };
    void tell(const std::vector<Told> &pages); // of the work, all at once: a run may be killed behind it
    void end();

private:
    void add(const QByteArray &lines);
    QByteArray lines() const;
    bool isOut() const;
    void settle();
    void tellNoSpace() const;

    QString dataFile, written, list, paperFile;
    Work work;
    QByteArray mark, version; // of the work, and of what it reads
    QByteArray unwritten;     // lines that the list lacks
    LockFile lock, paper;
};
