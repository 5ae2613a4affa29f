#include "jobqueue.h"

#include "store/printer.h"

PrintAccount::~PrintAccount() = default;

JobQueue::JobQueue(TPrinter &on, const JobRecord &of, PrintAccount *kept) : printer(on), job(of), account(kept) {}

void JobQueue::add(const std::vector<int> &ready)
{
    for (const int page : ready)
        pages.push_back(page + 1);
    ends.push_back(pages.size());
}

Result<> JobQueue::letGo()
{
    if (!account)
        return printer.ReleaseJobs();
    if (pages.size() == noted)
        return {};
    if (auto prepared = account->prepare(job, pages); !prepared)
        return prepared;
    const auto released = printer.ReleaseJobs();
    if (!released) { // the jobs in front of it are on paper
        ends.resize(ends.size() - size_t(printer.waitingJobs()));
        pages.resize(ends.empty() ? 0 : ends.back());
        if (pages.size() <= noted)
            return released;
        if (auto prepared = account->prepare(job, pages); !prepared)
            return prepared;
    }
    noted = pages.size();
    const auto kept = account->commit();
    return released ? kept : released;
}
