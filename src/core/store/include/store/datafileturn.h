#pragma once

#include "platform/lockfile.h"

#include <QStringList>

#include <vector>

// A data file that goes when everybody has his pages from it. Several runs may work from it, side by side or one after
// the other, whoever started them, and the last one at work settles what becomes of it: it stays where no run has
// finished, it is deleted where all pages have come out, and else it is moved aside for those that are missing. So who
// adds tomorrow's data to the file doesn't print today's again, and who replaces it destroys nothing. From there nobody
// prints but by that name: somebody may have helped himself meanwhile, and a command of every night would repeat it.
// Deliveries know who has his: they alone leave the file in its place, and find it aside.
class DataFileTurn
{
public:
    ~DataFileTurn() { end(); }

    struct Work
    {
        QString what;
        int firstPage = 1, lastPage = 0; // 0: a delivery, and to the end
        bool isOnce = false;             // sheets of paper that nobody wants twice
    };
    // An error while another run prints the same once, or where one has done so and the file is there for others alone.
    Result<> take(const QString &dataFile, const Work &work);
    static QStringList places(const QString &dataFile); // where there are data, its own one first
    // Data that lie aside take their old place for a delivery that hasn't reached everybody.
    static bool bringBack(const QString &dataFile, const Work &delivery);
    // All that this run was asked for has come out. The file is moved aside, too, where somebody may need it again.
    void finish(bool isNeededAgain = false, bool isToTheEnd = false);
    void withdraw(); // nobody misses what this run would have made
    void end();      // a run that hasn't finished lacks its pages

private:
    // Each run has a file beside that of the lock.
    struct Run
    {
        QString file;
        bool isUnderWay;
        QStringList lines; // its work, first and last page, and the time of the data; then what it left behind
    };
    static std::vector<Run> runsAt(const QString &gate, const QString &except = {});
    bool enter(); // those who come and go do so one by one
    void leave();
    void settle();
    QString placeAside(bool lacksPages) const;

    QString dataFile, gateFile, file;
    QStringList own, outcome; // lines of its file
    LockFile gate, lock;
};
