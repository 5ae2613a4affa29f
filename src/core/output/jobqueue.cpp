#include "jobqueue.h"

#include "store/printer.h"

#include <algorithm>
#include <iterator>

PrintAccount::~PrintAccount() = default;

JobQueue::JobQueue(TPrinter &on, const JobRecord &of, PrintAccount *kept) : printer(on), job(of), account(kept) {}

void JobQueue::add(int number, const std::vector<int> &finished)
{
    for (const int page : finished)
        pages.push_back(page + 1);
    ready.push_back({number, pages.size()});
}

std::vector<JobQueue::Ready> JobQueue::leaving() const
{
    std::vector<Ready> jobs;
    std::ranges::copy_if(ready, std::back_inserter(jobs), [this](const Ready &job) { return job.end > gone; });
    return jobs;
}

Result<> JobQueue::letGo()
{
    if (pages.size() == gone)
        return {};
    if (account)
        if (auto prepared = account->prepare(job, pages); !prepared)
            return prepared;
    const auto released = printer.ReleaseJobs();
    if (!released) { // the jobs in front of it are on paper
        ready.resize(ready.size() - size_t(printer.waitingJobs()));
        pages.resize(ready.empty() ? 0 : ready.back().end);
        if (pages.size() <= gone)
            return released;
        if (account)
            if (auto prepared = account->prepare(job, pages); !prepared)
                return prepared;
    }
    gone = pages.size();
    const auto kept = account ? account->commit() : Result<>();
    return released ? kept : released;
}

int JobQueue::pagesGone(const std::vector<int> &takenBack) const
{
    size_t count = 0, start = 0;
    for (const auto &[number, end] : ready) {
        if (end <= gone && std::ranges::find(takenBack, number) == takenBack.end())
            count += end - start;
        start = end;
    }
    return int(count);
}
