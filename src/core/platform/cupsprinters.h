#pragma once

#include "platform/printers.h"

#include <functional>

// Some printers say "5-tray" where others say "tray-5"; a tray without a usual code has the number of its place.
inline constexpr QLatin1String OlderTrayEnd("-tray");
constexpr int FirstPlacedTray = 50;

// What kept the print service from answering.
struct ServiceOutage
{
    QString text;
    bool isNew = false; // nobody has looked yet what became of the jobs
};

// The printers of the system's print service. Without a running service there are none, and a job is refused.
class SpoolerPrinters : public PrintSystem
{
public:
    std::vector<PrinterDescription> printers() override;
    QString outage() const override { return trouble.text; }
    bool isThere() const { return wasReached; } // perhaps without an answer
    QString server() const override;
    Result<int> createJob(const PrintTicket &ticket) override;
    Result<> sendDocument(int job, const QString &pdfFile) override;
    Result<> sendRaw(int job, const QByteArray &data) override;
    Result<> sendBlocks(int job, const BlockAt &blockAt) override;
    Result<> release(int job) override;
    void cancel(int job) override;
    std::optional<std::vector<int>> cancelRun(const QString &printer, const QString &run, bool onlyHeld) override;
    std::vector<int> lostJobs(const QString &run) const override;

private:
    struct Queued
    {
        int number;
        QByteArray queue;
        QString run;
        bool wasLetGo = false;
        bool mayBeReleased = false; // the answer got lost
        bool isLost = false;        // the service broke down, and has forgotten it, or holds it again
    };
    Result<> findLost(const QString &run, const QByteArray &queue);
    Result<> send(int job, const char *format, const BlockAt &blockAt);
    Queued &queuedAs(int job);
    std::vector<Queued> queued;
    std::vector<PrinterDescription> known; // as last asked for
    ServiceOutage trouble;
    bool wasReached = false;
};
