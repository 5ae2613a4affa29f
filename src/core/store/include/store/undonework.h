#pragma once

#include "store/journal.h"

// What runs have left undone that read their data in place; a later command with -KS, which takes the data, keeps them
// for it. All journals lie in the user's own folder: others may write beside the data, and many shares keep no secret.
namespace UndoneWork {

QString journalFor(const QString &dataVersion, const RunCommand &command);
QStringList journalsOf(const QString &dataVersion); // at which nobody works
void forgetOldJournals();

// Of a delivery. It goes on with an earlier start when people say so, or when that one was broken off today. A query
// names other people each time, so there it is for all of them.
Result<> open(Journal &journal, const QString &dataFile, const RunCommand &command);

} // namespace UndoneWork
