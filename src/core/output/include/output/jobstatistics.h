#pragma once

#include "host/host.h"

#include <QDateTime>

// What a job of a run did: printed or exported, when, how many pages, where to.
struct JobRecord
{
    int JobKind = 0;       // 0 print, 1 export
    int JobExportType = 0; // 0 for a print
    QDateTime JobStart = QDateTime::currentDateTime();
    int JobPagesDone = 0;
    QString JobTarget; // printer, or file without its folder
};

// Adds one record of fixed width to the statistics file of the run, when it has one. A file that can't be written never
// affects the job: the run goes on without statistics.
void WriteJobStatistics(Host &host, const QString &project, const JobRecord &job, bool cancelled);
