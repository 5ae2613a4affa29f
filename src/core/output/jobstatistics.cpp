#include "output/jobstatistics.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/text.h"

#include <QFile>
#include <QFileInfo>

#include <cmath>

namespace {

QString column(const QString &text)
{
    return text.left(20).leftJustified(20);
}

QString digits(qint64 number, int width)
{
    return QStringLiteral("%1").arg(number, width, 10, QChar(u'0'));
}

QString stamp(const QDateTime &time)
{
    return time.toString(QStringLiteral("ddMMyyyyhhmmss"));
}

// By the time of day alone: what ends after midnight counts as 0.
QString milliseconds(const QDateTime &from, const QDateTime &to)
{
    return digits(qMax(0, to.time().msecsSinceStartOfDay() - from.time().msecsSinceStartOfDay()), 8);
}

} // namespace

void WriteJobStatistics(Host &host, const QString &project, const JobRecord &job, bool cancelled)
{
    RunSteps &steps = host.steps;
    const QString path = host.run.LogFileName.trimmed();
    if (path.isEmpty())
        return;
    const QDateTime now = QDateTime::currentDateTime();
    QString record = column(project) + digits(job.JobKind, 1) + digits(job.JobExportType, 1);
    if (steps.StepLogOn) {
        steps.TimeRunEnd = now;
        record += stamp(steps.TimeRunStart) + stamp(now) + digits(job.JobPagesDone, 5) +
                  milliseconds(steps.TimeRunStart, now) + milliseconds(steps.TimeUnpackStart, steps.TimeUnpackEnd) +
                  milliseconds(steps.TimeTablesStart, steps.TimeTablesEnd) +
                  milliseconds(steps.TimeDataStart, steps.TimeDataEnd) + milliseconds(job.JobStart, now);
    } else {
        // Readers of this record expect a day of 83,333 seconds.
        const double days = double(job.JobStart.msecsTo(now)) / 86400000;
        record += stamp(job.JobStart) + stamp(now) + digits(job.JobPagesDone, 5) +
                  digits(qint64(std::ceil(days / 0.000012)), 8);
    }
    record += column(job.JobTarget) + (cancelled ? u'C' : u'N') + QLatin1String("\r\n");

    // The file keeps its time, so that only its reader's own changes show.
    const QFileInfo before(path);
    const QDateTime time = before.exists() ? before.lastModified() : QDateTime();
    if (const auto written = appendLocked(path, toAnsi(record), true, 5000); !written) {
        WriteErrorLog(host.run.ProjectFile, QStringLiteral("Esta execucao falta no log -G. ") + written.error().text);
        host.run.LogFileName.clear();
        return;
    }
    QFile file(path);
    if (time.isValid() && file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        file.setFileTime(time, QFileDevice::FileModificationTime);
}
