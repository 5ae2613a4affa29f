#pragma once

#include "platform/printers.h"

#include <QElapsedTimer>
#include <QHash>

#include <functional>

// Why a print stands still. A window shows it at once; the log has it when it lasts, and a line when the print goes on.
class PrintWait
{
public:
    std::function<void(const QString &reason)> show; // without a reason: the print goes on

    void lasts(const QString &reason, bool isUnusual = false); // which the log has at once
    void end();

private:
    QString current;
    QElapsedTimer since;
    int patienceMs = 5000; // longer each time, since a slow printer makes a run wait for every job
    bool isTold = false;
};

// Work for the print service, which restarts every day for its logs: while it is away, the work is tried again for some
// minutes, and the log says so. A silent error when the wait was given up.
Result<> whenServed(PrintSystem &system, const std::function<bool()> &givenUp, const std::function<Result<>()> &work,
                    PrintWait &wait);

// Prints on another system, and waits for that one: while it restarts, and while its queue is full, since a printer may
// first need paper. A document is sent again when nobody knows how much of it has arrived; its job is cancelled before.
class PatientPrintSystem : public PrintSystem
{
public:
    PatientPrintSystem(PrintSystem &system, std::function<bool()> givenUp);
    std::function<Result<>()> makeRoom; // in the queue, by letting jobs go that are ready
    PrintWait wait;

    std::vector<PrinterDescription> printers() override { return system.printers(); }
    QString outage() const override { return system.outage(); }
    QString server() const override { return system.server(); }
    Result<int> createJob(const PrintTicket &ticket) override;
    Result<> sendDocument(int job, const QString &pdfFile) override;
    Result<> sendRaw(int job, const QByteArray &data) override;
    Result<> sendBlocks(int job, const BlockAt &blockAt) override;
    Result<> release(int job) override;
    void cancel(int job) override;
    std::optional<std::vector<int>> cancelRun(const QString &printer, const QString &run, bool onlyHeld) override;
    std::vector<int> lostJobs(const QString &run) const override;
    int numberOf(int job) const { return replacement.value(job, job); } // that the print service has for it

private:
    std::vector<int> asCreated(std::vector<int> jobs) const;
    Result<int> create(const PrintTicket &ticket);
    Result<> send(int job, const std::function<Result<>(int job)> &document);

    PrintSystem &system;
    const std::function<bool()> givenUp;
    PrintTicket last;            // of the job that gets its document next
    QHash<int, int> replacement; // of a job whose sending broke off
    bool hasBegun = false;
};
