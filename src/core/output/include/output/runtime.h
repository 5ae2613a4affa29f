#pragma once

#include "output/pageoutput.h"

#include <atomic>

// One run of the runtime without a window, from its arguments to its end: opens the run archive, converts or reads the
// data file, and prints or exports the documents. What went wrong is in the log; the done file goes in every case.
RunResult runUnattended(const QStringList &arguments);

// Set when the program is asked to end: the run stops behind the page being drawn and clears up.
extern std::atomic<bool> stopRequested;

// Fetches a data file through the FTP program of the family. "OK", or why it failed.
QString FetchDataFileByFtp(const QString &address, const QString &localFile);
