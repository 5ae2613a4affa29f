#include "script/beside.h"

#include <QElapsedTimer>
#include <QThread>

static constexpr std::chrono::milliseconds Tick(30);
static constexpr int OverdueMs = 100, LeftBehindMs = 500;
static constexpr uint StackSize = 16 << 20; // whatever the calling program's threads have

bool Caller::ask(const std::function<void(Host &)> &work)
{
    if (alone) {
        work(*alone);
        return true;
    }
    std::unique_lock lock(guard);
    if (gaveUp())
        return false;
    question = &work;
    changed.notify_all();
    changed.wait(lock, [&] { return question != &work; });
    return true;
}

void Caller::showProgress(const Progress &progress)
{
    place = progress.position;
    ask([&](Host &host) {
        shown = progress;
        hasWindow = true;
        host.showProgress(shown);
    });
}

void Caller::end()
{
    const std::lock_guard lock(guard);
    ended = true;
    changed.notify_all();
}

// The work can't have gone while it waits for an answer.
void Caller::answer(Host &host, std::unique_lock<std::mutex> &lock)
{
    lock.unlock();
    (*question)(host);
    if (host.cancelRequested())
        stopped = true;
    lock.lock();
    question = nullptr;
    changed.notify_all();
}

bool Caller::serve(Host &host)
{
    QElapsedTimer sinceStopped;
    std::unique_lock lock(guard);
    while (!ended) {
        if (question) {
            answer(host, lock);
            continue;
        }
        if (changed.wait_for(lock, Tick, [this] { return ended || question; }))
            continue;
        if (!gaveUp()) {
            lock.unlock();
            if (hasWindow && shown.position != place) {
                shown.position = place;
                host.showProgress(shown);
            }
            stopped = host.cancelRequested();
            lock.lock();
        } else if (!sinceStopped.isValid()) {
            sinceStopped.start();
        } else if (sinceStopped.elapsed() > LeftBehindMs) {
            return false;
        } else {
            overdue = sinceStopped.elapsed() > OverdueMs;
        }
    }
    return true;
}

bool runBeside(Host &host, std::function<void(Caller &)> work)
{
    const auto caller = std::make_shared<Caller>();
    QThread *const thread = QThread::create([caller, work]() mutable {
        work(*caller);
        work = {}; // what it owns belongs to this thread
        caller->end();
    });
    thread->setStackSize(StackSize);
    thread->start();
    if (!thread->isRunning() && !thread->isFinished()) { // the system has no thread left to give
        delete thread;
        caller->alone = &host;
        work(*caller);
        return true;
    }
    if (!caller->serve(host))
        return false; // the thread's object stays as long as the program: nobody could tell when to delete it
    thread->wait();
    delete thread;
    return true;
}
