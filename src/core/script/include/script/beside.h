#pragma once

#include "host/host.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>

// The thread that waits for a piece of work, as the work sees it. It owns the windows.
class Caller
{
public:
    bool gaveUp() const { return stopped.load(std::memory_order_relaxed); } // cheap enough for every row
    // Set a moment later, for what can't end by itself at the right place: a loop that asks nobody.
    const std::atomic_bool &lostPatience() const { return overdue; }

    // Done by the caller's thread while this one waits. False when it was not: the work was given up.
    bool ask(const std::function<void(Host &)> &question);

    void showProgress(const Progress &progress); // from now on the window follows progressTo
    void progressTo(qint64 position) { place.store(position, std::memory_order_relaxed); }

private:
    friend bool runBeside(Host &host, std::function<void(Caller &)> work);
    bool serve(Host &host);
    void answer(Host &host, std::unique_lock<std::mutex> &lock);
    void end();

    std::atomic_bool stopped = false, overdue = false;
    std::atomic<qint64> place = 0;

    std::mutex guard;
    std::condition_variable changed;
    const std::function<void(Host &)> *question = nullptr;
    bool ended = false;
    Progress shown; // only the caller's thread uses these two
    bool hasWindow = false;
    Host *alone = nullptr; // there is no other thread
};

// Runs work that may not come to an end: a loop of a script, a database that doesn't answer. It has a thread of its
// own, while the calling one shows the progress and asks host.cancelRequested() some thirty times a second; whoever
// owns the run answers true there to end it. A call that doesn't return then is left behind on its thread after half a
// second, so the work must own all that it uses, and what it finds later reaches nobody. Answers false for such work.
bool runBeside(Host &host, std::function<void(Caller &)> work);
