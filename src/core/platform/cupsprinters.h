#pragma once

#include "platform/printers.h"

#include <functional>

// The printers of the system's print service. Without a running service there are none, and a job is refused.
class SpoolerPrinters : public PrintSystem
{
public:
    std::vector<PrinterDescription> printers() override;
    Result<int> createJob(const PrintTicket &ticket) override;
    Result<> sendDocument(int job, const QString &pdfFile) override;
    Result<> sendRaw(int job, const QByteArray &data) override;
    Result<> sendBlocks(int job, const NextBlock &next) override;
    Result<> release(int job) override;
    void cancel(int job) override;
    bool cancelRun(const QString &printer, const QString &run, bool onlyHeld) override;

private:
    struct Queued
    {
        int number;
        QByteArray queue;
    };
    Result<> send(int job, const char *format, const NextBlock &nextBlock);
    QByteArray queueOf(int job) const;
    std::vector<Queued> queued;
    std::vector<PrinterDescription> known; // as last asked for
};
