#include "store/runlog.h"

#include "platform/dates.h"
#include "platform/files.h"
#include "platform/numberformat.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"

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
    const QString folder = fileNamed(QStringLiteral("TEMP/") + InTemp::CreationLogs);
    if (!QFileInfo::exists(folder))
        return {};
    const QString today = folder + u'/' + QDate::currentDate().toString(QStringLiteral("yyyyMMdd"));
    (void)makeFolder(today);
    return today + QStringLiteral("/%1.log").arg(number, 5, 10, QChar(u'0'));
}

void emptyLog(const QString &file)
{
    if (!isStream(file)) // a pipe would wait for its reader
        (void)replaceFile(file, QByteArray());
}

int jobNumber(const QString &argument)
{
    QString name = argument.mid(2).trimmed();
    name.chop(4);
    return intOr(QStringView(name).sliced(name.lastIndexOf(u'_') + 1), -1);
}

// A switch counts wherever it stands in an argument. In a path only at its start: folders have such names too.
bool holdsSwitch(const QString &argument, const QString &name)
{
    const qsizetype at = argument.indexOf(name, 0, Qt::CaseInsensitive);
    return at == 0 || (at > 0 && !argument.contains(u'/') && !argument.contains(u'\\'));
}

} // namespace

ProgramSwitches startProgramLogs(const QStringList &arguments)
{
    ProgramSwitches found;
    found.FormsEdition = sameText(programName(), QStringLiteral("lvformakit.exe")) ||
                         (arguments.size() > 1 && sameText(arguments[1], QStringLiteral("lvformakit")));
    if (!sameText(programName(), QStringLiteral("lv_printrun.exe"))) {
        for (const QString &argument : arguments) {
            if (holdsSwitch(argument, QStringLiteral("-Q"))) {
                found.RunLogSwitch = true;
                found.RunLogNumber = intOr(argument.mid(2, 1), -1);
            }
            if (holdsSwitch(argument, QStringLiteral("-T")))
                found.CreationLogNumber = jobNumber(argument);
        }
    }
    if (found.RunLogNumber != -1)
        emptyLog(runLogFile(found.RunLogNumber));
    if (found.CreationLogNumber != -1) {
        const QString file = creationLogFile(found.CreationLogNumber);
        if (file.isEmpty())
            found.CreationLogNumber = -1;
        else
            emptyLog(file);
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
    return WriteRunLog(runLogNumber, QStringList{text}, creationLogNumber, {creationText});
}

bool WriteRunLog(int runLogNumber, const QStringList &texts, int creationLogNumber, const QStringList &creationTexts)
{
    if (runLogNumber == -1 || !QFileInfo::exists(runLogFile(runLogNumber)))
        return true;
    const QString time = fixedNumber(serialOf(QDateTime::currentDateTime()), 6);
    QString lines;
    for (const QString &text : texts)
        lines += QStringLiteral("%1 <%2>\r\n").arg(text.trimmed(), time);
    (void)appendLocked(runLogFile(runLogNumber), toAnsi(lines), false, PatienceMs);
    const QString creationLog = creationLogNumber == -1 ? QString() : creationLogFile(creationLogNumber);
    if (creationLog.isEmpty())
        return true;
    lines.clear();
    for (const QString &text : creationTexts)
        lines += text.trimmed() + QLatin1String("\r\n");
    (void)appendLocked(creationLog, toAnsi(lines), false, PatienceMs);
    return true;
}

void logStep(const RunSteps &steps, const QString &text, const QString &creationText)
{
    if (steps.StepLogLevel >= 0)
        WriteRunLog(steps.StepLogLevel, text, creationText.isEmpty() ? -1 : steps.JobNumber, creationText);
}

void logStep(const RunSteps &steps, const char16_t *text, const char16_t *creationText)
{
    logStep(steps, QString::fromUtf16(text), QString::fromUtf16(creationText));
}

void logEnd(const RunSteps &steps)
{
    const QString line = QStringLiteral("---------- Fim    (%1) ----------").arg(logTime(QDateTime::currentDateTime()));
    logStep(steps, line, line);
}
