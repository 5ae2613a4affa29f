#pragma once

#include "output/printjob.h"

class TPrinter;

// The jobs of a run that are ready, on their way to paper.
class JobQueue
{
public:
    JobQueue(TPrinter &printer, const JobRecord &job, PrintAccount *account);

    void add(const std::vector<int> &pages); // of a job that has ended, from 0
    Result<> letGo();

private:
    TPrinter &printer;
    const JobRecord &job;
    PrintAccount *const account;
    std::vector<int> pages;   // of all jobs, from 1
    std::vector<size_t> ends; // of each job among them
    size_t noted = 0;
};
