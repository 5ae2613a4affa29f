#pragma once

#include "platform/lockfile.h"

#include <QStringList>

#include <vector>

// A data file that goes when its run is over. Several runs may work from it side by side, whoever started them: it goes
// with the last one, and stays when one of them failed, or was stopped. Who only reads the file notices nothing.
class DataFileTurn
{
public:
    ~DataFileTurn() { end(); }

    // What is printed from it is printed once: an error while another run prints the same, or where one has done so and
    // the file is there for others alone, who failed or aren't ready. Work without a name is done by as many as like
    // to.
    Result<> take(const QString &dataFile, const QString &work = {});
    // All that this run was asked for has come out. The file is moved aside where somebody may need it again.
    void finish(const QString &dataFile, bool isNeededAgain = false);
    void end();

private:
    // Each run has a file beside that of the lock: its work, and once that is done what it has left behind.
    struct Run
    {
        QString file;
        bool isUnderWay;
        QStringList lines;
    };
    std::vector<Run> others() const;
    bool enter(); // those who come and go do so one by one
    void leave();

    QString gateFile, file, done;
    LockFile gate, lock;
    bool lacksSome = false; // others, whose runs failed
    QStringList ended;      // before this one began
};
