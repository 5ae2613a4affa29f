#include "sqlwork.h"

#include <QThread>

static const Progress asking{
    .caption = "Script", .title = "Aguarde, acessando Banco de Dados ...", .maximum = 1, .cancellable = true};

Result<QStringList> firstColumn(QWidget *owner, const SqlLogin &login, const QString &command,
                                const QStringList &ExtParLines)
{
    return askDatabase<QStringList>(owner, login, [=](SqlSession &session) -> Result<QStringList> {
        if (const auto opened = session.PrepareSqlCommand(command, ExtParLines); !opened)
            return opened.error();
        QStringList first;
        for (;;) {
            const auto more = session.mainRows()->next();
            if (!more)
                return more.error();
            if (!*more)
                return first;
            first += session.mainRows()->text(0);
        }
    });
}

struct OpenDatabase::Worker
{
    std::mutex guard;
    std::condition_variable changed;
    std::function<void(SqlSession &)> work;
    bool ended = false;

    void serve()
    {
        SqlSession session; // its connections belong to this thread
        std::unique_lock lock(guard);
        for (;;) {
            changed.wait(lock, [this] { return ended || work; });
            if (ended)
                return;
            const auto now = work;
            lock.unlock();
            now(session);
            lock.lock();
            work = nullptr;
            changed.notify_all();
        }
    }
    void end()
    {
        const std::lock_guard lock(guard);
        ended = true;
        changed.notify_all();
    }
};

OpenDatabase::OpenDatabase() : worker(std::make_shared<Worker>())
{
    QThread *const thread = QThread::create([worker = worker] { worker->serve(); });
    QObject::connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    thread->start();
}

OpenDatabase::~OpenDatabase()
{
    worker->end();
}

bool OpenDatabase::run(QWidget *owner, const std::function<void(SqlSession &)> &work)
{
    DialogHost host(owner);
    const auto done = std::make_shared<std::atomic_bool>(false);
    (void)runBeside(host, [worker = worker, work, done](Caller &caller) {
        using namespace std::chrono_literals;
        const auto isDone = [&worker] { return worker->ended || !worker->work; };
        std::unique_lock lock(worker->guard);
        if (worker->ended)
            return;
        worker->work = work;
        worker->changed.notify_all();
        // Most answers come at once and need no window.
        if (!worker->changed.wait_for(lock, 300ms, isDone)) {
            lock.unlock();
            caller.showProgress(asking);
            lock.lock();
            while (!worker->changed.wait_for(lock, 50ms, isDone) && !caller.gaveUp()) {}
        }
        *done = !worker->work;
    });
    host.hideProgress();
    if (!*done)
        worker->end();
    return *done;
}
