#include "store/patientprinting.h"

#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"

#include <QDeadlineTimer>

namespace {

constexpr int ServicePatienceMs = 5 * 60 * 1000, QueuePatienceMs = 60 * 60 * 1000, TryEveryMs = 500;

} // namespace

void PrintWait::lasts(const QString &reason, bool isUnusual)
{
    if (reason != current) {
        current = reason;
        since.start();
        isTold = false;
        if (show)
            show(reason);
    }
    if (isTold || (!isUnusual && !since.hasExpired(patienceMs)))
        return;
    WriteErrorLog(programName(), reason + QStringLiteral(". A impressão aguarda"));
    isTold = true;
    if (!isUnusual)
        patienceMs *= 10;
}

void PrintWait::end()
{
    if (current.isEmpty())
        return;
    if (std::exchange(isTold, false))
        WriteErrorLog(programName(), QStringLiteral("A impressão continua"));
    current.clear();
    if (show)
        show({});
}

Result<> whenServed(PrintSystem &system, const std::function<bool()> &givenUp, const std::function<Result<>()> &work,
                    PrintWait &wait)
{
    const auto isAway = [&system](const Result<> &done) {
        return !done && !done.error().text.isEmpty() && done.error().text == system.outage();
    };
    Result<> done = work();
    const bool wasAway = isAway(done);
    for (const QDeadlineTimer end(ServicePatienceMs); isAway(done) && !end.hasExpired(); done = work()) {
        wait.lasts(done.error().text, true);
        if (waitFor(TryEveryMs, givenUp))
            return Error::givenUp();
    }
    if (wasAway && !isAway(done))
        wait.end();
    return done;
}

PatientPrintSystem::PatientPrintSystem(PrintSystem &system, std::function<bool()> givenUp)
    : system(system), givenUp(std::move(givenUp))
{
}

Result<int> PatientPrintSystem::createJob(const PrintTicket &ticket)
{
    const auto job = create(ticket);
    if (job)
        wait.end();
    return job;
}

Result<int> PatientPrintSystem::create(const PrintTicket &ticket)
{
    const QString isFull = QStringLiteral("A fila de impressão está cheia");
    for (const QDeadlineTimer end(QueuePatienceMs);;) {
        int job = 0;
        const auto created = whenServed(
            system, givenUp,
            [&]() -> Result<> {
                const auto asked = system.createJob(ticket);
                job = asked ? *asked : 0;
                return asked ? Result<>() : asked.error();
            },
            wait);
        if (job > 0) {
            last = ticket;
            hasBegun = true;
            return job;
        }
        // Who has printed sheets already waits for a printer that takes no more of them.
        if (!created && (!hasBegun || created.error().silent || created.error().text == system.outage()))
            return created.error();
        if (end.hasExpired())
            return created ? Error{isFull} : created.error();
        wait.lasts(ticket.printer + QLatin1String(": ") + (created ? isFull : created.error().text));
        if (auto made = makeRoom ? makeRoom() : Result<>(); !made)
            return made.error();
        if (waitFor(TryEveryMs, givenUp))
            return Error::givenUp();
    }
}

Result<> PatientPrintSystem::send(int job, const std::function<Result<>(int job)> &document)
{
    bool isBroken = false;
    return whenServed(
        system, givenUp,
        [&]() -> Result<> {
            if (isBroken) {
                cancel(job);
                const auto again = create(last); // the wait goes on until the document has arrived
                if (!again)
                    return again.error();
                replacement[job] = *again;
            }
            isBroken = true;
            return document(replacement.value(job, job));
        },
        wait);
}

Result<> PatientPrintSystem::sendDocument(int job, const QString &pdfFile)
{
    return send(job, [&](int number) { return system.sendDocument(number, pdfFile); });
}

Result<> PatientPrintSystem::sendRaw(int job, const QByteArray &data)
{
    return send(job, [&](int number) { return system.sendRaw(number, data); });
}

Result<> PatientPrintSystem::sendBlocks(int job, const BlockAt &blockAt)
{
    return send(job, [&](int number) { return system.sendBlocks(number, blockAt); });
}

Result<> PatientPrintSystem::release(int job)
{
    return whenServed(
        system, givenUp, [&] { return system.release(replacement.value(job, job)); }, wait);
}

void PatientPrintSystem::cancel(int job)
{
    system.cancel(replacement.value(job, job));
}

std::optional<std::vector<int>> PatientPrintSystem::cancelRun(const QString &printer, const QString &run, bool onlyHeld)
{
    const auto jobs = system.cancelRun(printer, run, onlyHeld);
    return jobs ? std::optional(asCreated(*jobs)) : std::nullopt;
}

std::vector<int> PatientPrintSystem::lostJobs(const QString &run) const
{
    return asCreated(system.lostJobs(run));
}

std::vector<int> PatientPrintSystem::asCreated(std::vector<int> jobs) const
{
    for (int &job : jobs)
        job = replacement.key(job, job);
    return jobs;
}
