#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

// A copy of an archive with one more entry, which is open, or with that in place of the one of its name. The others are
// copied as they are packed, so that a document of a gigabyte needs neither its password nor the memory for it.
Result<> copyArchiveWith(const QString &from, const QString &to, const QString &name, const QByteArray &content);

// Whether an entry of an archive is the same as a file.
bool isSameEntry(const QString &archive, const QString &name, const QString &file);
