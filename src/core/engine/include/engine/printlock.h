#pragma once

#include "platform/lockfile.h"

// Held while a job is handed to a printer, so that programs of the family do not mix their jobs. The wait is bounded:
// who does not get it in time goes on without it. Requests of one program nest.
class PrintLock
{
public:
    explicit PrintLock(int patienceMs = 5000);
    ~PrintLock();
    PrintLock(const PrintLock &) = delete;
};
