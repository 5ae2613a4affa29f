#pragma once

#include "host/runparameters.h"
#include "platform/numberformat.h"
#include "store/runlog.h"

// A step of a run in its two logs, which exist only when somebody asked for them. Without a second text it is in the
// first alone.
inline void logStep(const RunParameters &run, const QString &text, const QString &creationText)
{
    if (run.StepLogLevel >= 0)
        WriteRunLog(run.StepLogLevel, text, creationText.isEmpty() ? -1 : run.JobNumber, creationText);
}

inline void logStep(const RunParameters &run, const char16_t *text, const char16_t *creationText)
{
    logStep(run, QString::fromUtf16(text), QString::fromUtf16(creationText));
}

inline void logEnd(const RunParameters &run)
{
    const QString line = QStringLiteral("---------- Fim    (%1) ----------").arg(logTime(QDateTime::currentDateTime()));
    logStep(run, line, line);
}
