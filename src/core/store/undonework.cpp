#include "store/undonework.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QDir>

namespace {

QString journalFolder()
{
    return folderNamed(QStringLiteral("TEMP/") + InTemp::Journals) + u'/';
}

QString markOf(const QString &text)
{
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex().left(16));
}

// A start that was killed has told nobody who lacks his.
void tellLacking(const Journal::Content &journal)
{
    if (const int lacking = journal.lacking(); journal.isKilled() && lacking > 0)
        WriteErrorLog(journal.command.dataFile.isEmpty() ? programName() : journal.command.dataFile,
                      QStringLiteral("Envio de %1 interrompido. Documentos que nao sairam: %2")
                          .arg(journal.since.toString(QStringLiteral("dd/MM HH:mm")))
                          .arg(lacking));
}

} // namespace

void UndoneWork::forgetOldJournals()
{
    for (const QFileInfo &file : QDir(journalFolder()).entryInfoList(QDir::Files)) {
        const Journal::Content journal = Journal::read(file.filePath());
        const bool isOfTaken = file.fileName().endsWith(markOf({})); // data, whatever was asked; see TakenData
        const int hours = isOfTaken || journal.command.deletes ? Journal::DaysToKeep * 24 : Journal::HoursToGoOn;
        if (!journal.isOlder(hours) || Journal::isAtWork(file.filePath()))
            continue;
        tellLacking(journal);
        QFile::remove(file.filePath());
    }
}

QString UndoneWork::journalFor(const QString &dataVersion, const RunCommand &command)
{
    return journalFolder() + markOf(dataVersion) + u'-' + markOf(command.work);
}

QStringList UndoneWork::journalsOf(const QString &dataVersion)
{
    const QString name = dataVersion.section(u'|', 0, -2); // for people, see open()
    const QStringList names{markOf(dataVersion) + QLatin1String("-*"), markOf(name) + QLatin1String("-*")};
    QStringList paths;
    for (const QFileInfo &file : QDir(journalFolder()).entryInfoList(names, QDir::Files)) {
        const bool isOfOlderData = file.lastModified().toMSecsSinceEpoch() < dataVersion.section(u'|', -1).toLongLong();
        if (!isOfOlderData && !Journal::isAtWork(file.filePath()))
            paths += file.filePath();
    }
    return paths;
}

Result<> UndoneWork::open(Journal &journal, const QString &dataFile, const RunCommand &command)
{
    forgetOldJournals();
    const bool isAsked = !command.words.contains(QLatin1String("-YS")); // also where the data were corrected since
    const QString path = journalFor(isAsked ? dataFile : writtenFile(dataFile), command);
    const Journal::Content earlier = Journal::read(path);
    const bool isNew = !isAsked && (dataFile.isEmpty() || (!command.deletes && !earlier.isOpen()));
    const auto taken = journal.take(path, command, isNew);
    if (taken && isNew)
        tellLacking(earlier);
    return taken;
}
