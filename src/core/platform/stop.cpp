#include "platform/stop.h"

#include <atomic>
#include <csignal>
#include <initializer_list>

namespace {

std::atomic<bool> requested = false;
static_assert(std::atomic<bool>::is_always_lock_free); // else a signal handler must not touch it

} // namespace

bool stopRequested() noexcept
{
    return requested;
}

void requestStop() noexcept
{
    requested = true;
}

void stopOnSignals()
{
    for (const int signal : {
             SIGINT,
             SIGTERM,
#ifdef SIGHUP
             SIGHUP,
#endif
         })
        if (std::signal(signal, [](int) { requestStop(); }) == SIG_IGN)
            std::signal(signal, SIG_IGN);
#ifdef SIGPIPE
    std::signal(SIGPIPE, SIG_IGN); // a pipe that nobody reads any more is an error of the write
#endif
}
