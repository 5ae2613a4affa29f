#include "platform/tempfolder.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

namespace {

constexpr int PatienceMs = 120000, AnswerDays = 31;

const QString LockName = QStringLiteral("/em_uso"), CommandName = QStringLiteral("/comando.cnf");

// A command has many lines, an answer one; only "OK" says all by itself.
QString answerIn(const QString &file)
{
    const auto text = readFile(file);
    const QStringList lines = text ? linesOf(fromAnsi(*text)) : QStringList();
    const QString first = lines.value(0).trimmed();
    return lines.size() == 1 || first == QLatin1String("OK") ? first : QString();
}

} // namespace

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

bool TempFolder::isUnanswered() const
{
    return QFileInfo::exists(commandFile()) && answerIn(commandFile()).isEmpty();
}

// A note names the folder, and may have been written by anybody.
static QString leftFolder(const QString &name)
{
    if (isPlainFileName(name) && name.startsWith(QLatin1String("LV_")))
        if (const QString left = GetTempWorkFolder() + u'/' + name; QFileInfo(left).isDir())
            return left;
    return {};
}

QString TempFolder::lastAnswer(const QString &name, const std::function<bool()> &givenUp)
{
    const QString path = leftFolder(name);
    if (!QFileInfo(path).isDir())
        return {};
    (void)waitFor(PatienceMs, [&] { return !LockFile::isHeld(path + LockName) || givenUp(); });
    return answerIn(path + CommandName);
}

void TempFolder::forgetAnswer(const QString &name)
{
    const QFileInfo folder(leftFolder(name));
    if (folder.isDir() && !folder.isSymLink())
        QDir(folder.filePath()).removeRecursively();
}

void TempFolder::removeLeft(const QString &path)
{
    if (!QFileInfo::exists(path + LockName)) { // its owner is about to lock it, or was killed just then
        if (QFileInfo(path).lastModified().daysTo(QDateTime::currentDateTime()) > 0)
            QDir(path).removeRecursively();
        return;
    }
    const auto lock = LockFile::take(path + LockName);
    if (!lock)
        return;
    const QString command = path + CommandName;
    if (answerIn(command).isEmpty() ||
        QFileInfo(command).lastModified().daysTo(QDateTime::currentDateTime()) > AnswerDays) {
        QDir(path).removeRecursively();
        return;
    }
    for (const QFileInfo &file : QDir(path).entryInfoList(QDir::Files | QDir::Hidden))
        if (file.filePath() != command && file.filePath() != path + LockName)
            QFile::remove(file.filePath());
}
