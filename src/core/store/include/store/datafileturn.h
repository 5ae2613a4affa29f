#pragma once

#include "platform/lockfile.h"

#include <QStringList>

#include <vector>

// A data file that goes when everybody has his pages from it. Several runs may work from it, side by side or one after
// the other, whoever started them: it stays while one of them works, and after one that failed or was stopped until
// that is done again, or the data are new. Who only reads the file notices nothing.
class DataFileTurn
{
public:
    ~DataFileTurn() { end(); }

    struct Work
    {
        QString what;
        int firstPage = 1, lastPage = 0; // 0: to the end
        bool isOnce = false;             // sheets of paper that nobody wants twice
    };
    // An error while another run prints the same once, or where one has done so and the file is there for others alone.
    Result<> take(const QString &dataFile, const Work &work);
    // All that this run was asked for has come out. The file is moved aside where somebody may need it again.
    void finish(const QString &dataFile, bool isNeededAgain = false);
    void withdraw(); // nobody misses what this run would have made
    void end();

private:
    // Each run has a file beside that of the lock.
    struct Run
    {
        QString file;
        bool isUnderWay;
        QStringList lines; // its work, first and last page, and the time of the data; then what it left behind
    };
    std::vector<Run> others() const;
    bool enter(); // those who come and go do so one by one
    void leave();

    QString gateFile, file, done;
    LockFile gate, lock;
    bool isKept = false;
};
