#pragma once

#include "output/printjob.h"

class TPrinter;

// The jobs of a run that are ready, on their way to paper.
class JobQueue
{
public:
    JobQueue(TPrinter &printer, const JobRecord &job, PrintAccount *account);

    void add(int number, const std::vector<int> &pages); // of a job that has ended, from 0
    struct Ready
    {
        int number;
        size_t end; // of its pages, among all
    };
    std::vector<Ready> leaving() const; // that letGo is about to let go
    Result<> letGo();
    int pagesGone(const std::vector<int> &takenBack) const; // without those of jobs that were cancelled after all

private:
    TPrinter &printer;
    const JobRecord &job;
    PrintAccount *const account;
    std::vector<int> pages; // of all jobs, from 1
    std::vector<Ready> ready;
    size_t gone = 0; // of the pages
};
