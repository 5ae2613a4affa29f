#include "output/runtime.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopeGuard>

// The FTP program reads its command from a file, and answers with the local file or with an error in the first line.
QString FetchDataFileByFtp(const QString &address, const QString &localFile)
{
    static const QString failed = QStringLiteral("ERRO");
    // User and password count as typed; servers know the rest in lower case.
    static const QRegularExpression form(
        QStringLiteral("ftp://([^:@]+):([^@]+)@([^:/]+):(\\d+)/([^;]+)(?:;type=([A-Za-z]))?"),
        QRegularExpression::CaseInsensitiveOption);
    const auto parts = form.match(address);
    if (!parts.hasMatch() || parts.captured(4).toInt() == 0)
        return failed;
    const QString type = parts.captured(6).isEmpty() ? QStringLiteral("A") : lower(parts.captured(6));
    const QStringList lines{
        QStringLiteral("GET"),    parts.captured(1), parts.captured(2),   lower(parts.captured(3)), parts.captured(4),
        lower(parts.captured(5)), localFile,         QStringLiteral("N"), QStringLiteral("20"),     type};
    const QString command = inProgramFolder(QStringLiteral("ftppar.cnf"));
    const auto removed = qScopeGuard([&command] { QFile::remove(command); }); // it holds the password
    if (!replaceFile(command, toAnsi(lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n")), Readable::ByOwner))
        return failed;
    QFile::remove(localFile);
    // Callers know "GET", the first line of the command, as the answer of a program that isn't there.
    const QString program = findProgram(QStringLiteral("lv_ftp.exe"));
    if (program.isEmpty())
        WriteErrorLog(programName(), QStringLiteral("O programa lv_ftp não foi localizado"));
    else if (const auto ended = runProgram(program, {command}, programFolder()); !ended)
        WriteErrorLog(programName(), ended.error().text);
    if (QFile::exists(localFile))
        return QStringLiteral("OK");
    const auto answer = readFile(command);
    const QString first = answer ? linesOf(fromAnsi(*answer)).value(0) : QString();
    return first.isEmpty() ? failed : first;
}
