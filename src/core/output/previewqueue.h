#pragma once

#include "host/host.h"
#include "platform/lockfile.h"

// Previews that are made as PDF files come one at a time, in the order in which they were asked for. Each process that
// waits holds a marker in TEMP/WDIRTEMP, "LV_number.TMP", and one that has its turn a second one, "LV_number.RUN".
class PreviewQueue
{
public:
    PreviewQueue();
    ~PreviewQueue(); // the next one has its turn
    PreviewQueue(const PreviewQueue &) = delete;

    // False when it was given up. Where somebody is there, they are asked once a minute whether to go on.
    bool waitForTurn(Host &host, const QString &fileName, bool isAttended);
    void leave();

    QString waiting, running; // the markers
    QString pdfFile;          // for a preview without a name of its own; kept for a quarter of an hour

private:
    void join();
    bool hasTurn() const;

    QString folder;
    LockFile lock;
};
