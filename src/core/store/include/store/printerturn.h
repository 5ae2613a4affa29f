#pragma once

#include "platform/tempfolder.h"
#include "store/patientprinting.h"

#include <functional>

// Keeps the sheets of a run together: it has its turn at a printer from before its first job until the last one is let
// go, and other runs, whoever started them, wait that long. What is on hold when the turn ends is cancelled; when its
// program was killed, the next run does so.
class PrinterTurn
{
public:
    explicit PrinterTurn(PatientPrintSystem &system);
    ~PrinterTurn();
    PrinterTurn(const PrinterTurn &) = delete;

    // A silent error when the wait was given up.
    Result<> take(const QString &printer, const std::function<bool()> &givenUp);
    void end();                                 // before a message: others wait until somebody has read it
    const QString &run() const { return mark; } // for the run's tickets

    std::vector<int> takeBack(); // also the jobs that were let go and aren't printed yet; answers them

    // Jobs that are about to be let go, in order. Should the program be killed, whoever clears up behind it tells what
    // the last one that went has left, and how to print the rest while its data file is the same.
    struct Leaving
    {
        int job;
        QString printed, rest;
    };
    void note(const QString &project, const QString &dataFile, const std::vector<Leaving> &jobs);

    static void clearUp(PrintSystem &system); // cancels the jobs of programs that were killed

private:
    PatientPrintSystem &system;
    QString printer, mark, file;
    LockFile lock, turn;
};

// A file that a run makes for itself, such as the document of a job on its way to the print system. Goes with the
// object, or at the next start after a kill.
class JobDocument
{
public:
    explicit JobDocument(const QString &extension = QStringLiteral(".pdf"));

    const TempFolder folder;
    const QString path;
};
