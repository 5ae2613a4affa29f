#pragma once

#include "output/pageoutput.h"

// One run of the runtime without a window, from its arguments to its end: opens the run archive, converts or reads the
// data file, and prints or exports the documents. What went wrong is in the log; the done file goes in every case.
// A requested stop ends it behind the page being drawn.
RunResult runUnattended(const QStringList &arguments);

// Fetches a data file through the FTP program of the family. "OK", or why it failed.
QString FetchDataFileByFtp(const QString &address, const QString &localFile);
