#include "store/runlog.h"

#include "platform/files.h"
#include "platform/numberformat.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QDir>
#include <QFileInfo>

namespace {

constexpr int PatienceMs = 400;

QString runLogFile(int number)
{
    return inProgramFolder(QStringLiteral("lvrun_%1.log").arg(number));
}

// Empty when nobody wants creation logs: their folder is made by the administrator.
QString creationLogFile(int number)
{
    const QString folder = inProgramFolder(QStringLiteral("TEMP/CREALOG"));
    if (!QFileInfo::exists(folder))
        return {};
    const QString today = folder + u'/' + QDate::currentDate().toString(QStringLiteral("yyyyMMdd"));
    if (!QDir().mkpath(today))
        return {};
    return QStringLiteral("%1/%2.log").arg(today).arg(number, 5, 10, QChar(u'0'));
}

int jobNumber(const QString &argument)
{
    QString name = argument.mid(2).trimmed();
    name.chop(4);
    return intOr(QStringView(name).sliced(name.lastIndexOf(u'_') + 1), -1);
}

double daysSince1899(const QDateTime &time)
{
    return double(QDate(1899, 12, 30).daysTo(time.date())) + time.time().msecsSinceStartOfDay() / 86400000.0;
}

} // namespace

ProgramSwitches startProgramLogs(const QStringList &arguments)
{
    ProgramSwitches found;
    found.FormsEdition = sameText(programName(), QStringLiteral("lvformakit.exe")) ||
                         (arguments.size() > 1 && sameText(arguments[1], QStringLiteral("lvformakit")));
    if (!sameText(programName(), QStringLiteral("lv_printrun.exe"))) {
        for (const QString &argument : arguments) {
            if (argument.contains(QStringLiteral("-Q"), Qt::CaseInsensitive)) {
                found.RunLogSwitch = true;
                found.RunLogNumber = intOr(argument.mid(2, 1), -1);
            }
            if (argument.contains(QStringLiteral("-T"), Qt::CaseInsensitive))
                found.CreationLogNumber = jobNumber(argument);
        }
    }
    if (found.RunLogNumber != -1)
        (void)replaceFile(runLogFile(found.RunLogNumber), QByteArray());
    if (found.CreationLogNumber != -1) {
        const QString file = creationLogFile(found.CreationLogNumber);
        if (file.isEmpty())
            found.CreationLogNumber = -1;
        else
            (void)replaceFile(file, QByteArray());
    }

    const QString start =
        QStringLiteral("---------- Início (%1) ----------").arg(logTime(QDateTime::currentDateTime()));
    WriteRunLog(found.RunLogNumber, start, found.CreationLogNumber, start);
    const QString folder = upper(QDir::toNativeSeparators(programFolder()));
    WriteRunLog(found.RunLogNumber, QStringLiteral("P1 ") + folder, found.CreationLogNumber,
                QStringLiteral("P1   - DIRETÓRIO LVRUN: ") + folder);
    return found;
}

bool WriteRunLog(int runLogNumber, const QString &text, int creationLogNumber, const QString &creationText)
{
    if (runLogNumber == -1 || !QFileInfo::exists(runLogFile(runLogNumber)))
        return true;
    const QString time = fixedNumber(daysSince1899(QDateTime::currentDateTime()), 6);
    (void)appendLocked(runLogFile(runLogNumber), toAnsi(QStringLiteral("%1 <%2>\r\n").arg(text.trimmed(), time)), false,
                       PatienceMs);
    if (creationLogNumber != -1)
        if (const QString file = creationLogFile(creationLogNumber); !file.isEmpty())
            (void)appendLocked(file, toAnsi(creationText.trimmed() + QStringLiteral("\r\n")), false, PatienceMs);
    return true;
}
