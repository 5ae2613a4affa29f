#include "platform/tempfolder.h"

#include "platform/files.h"
#include "platform/paths.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

static const QString LockName = QStringLiteral("/em_uso"), CommandName = QStringLiteral("/comando.cnf");

TempFolder::TempFolder()
{
    const QString name =
        GetTempWorkFolder() + QStringLiteral("/LV_%1_XXXXXX").arg(QCoreApplication::applicationPid(), 0, 16);
    // A program that clears up may be quicker to lock a new folder, which is lost then.
    for (int tries = 0; !lock.held() && tries < 10; ++tries) {
        folder.emplace(name);
        if (!folder->isValid())
            return;
        if (auto taken = LockFile::take(folder->path() + LockName))
            lock = std::move(*taken);
    }
    lock.shareWithStartedPrograms();
}

TempFolder::~TempFolder()
{
    lock.release();
}

QString TempFolder::commandFile() const
{
    return folder->path() + CommandName;
}

// A command has many lines, an answer one; only "OK" says all by itself.
bool TempFolder::isUnanswered() const
{
    if (!QFileInfo::exists(commandFile()))
        return false;
    const QStringList lines = linesOfFile(commandFile());
    const QString first = lines.value(0).trimmed();
    return first.isEmpty() || (lines.size() > 1 && first != QLatin1String("OK"));
}

void TempFolder::removeLeft(const QString &path)
{
    if (!QFileInfo::exists(path + LockName)) { // its owner is about to lock it, or was killed just then
        if (QFileInfo(path).lastModified().daysTo(QDateTime::currentDateTime()) > 0)
            QDir(path).removeRecursively();
        return;
    }
    if (const auto lock = LockFile::take(path + LockName))
        QDir(path).removeRecursively();
}
