#pragma once

#include "folders.h"
#include "platform/paths.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

// A program folder of the test's own, with the reference tables as they are delivered.
class ProgramFolder
{
public:
    ProgramFolder()
    {
        const QDir tables(QStringLiteral(BUILD_FOLDER "/bin/TABLES"));
        QDir(folder.path()).mkdir(QStringLiteral("TABLES"));
        for (const QString &name : tables.entryList(QDir::Files))
            QFile::copy(tables.filePath(name), at(QStringLiteral("TABLES/") + name));
        setProgramFolder(folder.path());
    }
    QString at(const QString &name) const { return folder.filePath(name); }

private:
    QTemporaryDir folder;
};
