#pragma once

#include "dialoghost.h"
#include "script/beside.h"
#include "script/sqlsession.h"
#include "scripted/sqllogin.h"

// Asks a database on a thread of its own, behind a window whose Cancel always works. A late answer reaches nobody, so
// the work owns all that it uses.
template <class T>
Result<T> askDatabase(QWidget *owner, const SqlLogin &login, const std::function<Result<T>(SqlSession &)> &work)
{
    const auto answer = std::make_shared<Result<T>>(Error::givenUp());
    DialogHost host(owner);
    const bool ended = runBeside(host, [=](Caller &caller) {
        caller.showProgress(
            {.caption = "Script", .title = "Aguarde, acessando Banco de Dados ...", .maximum = 1, .cancellable = true});
        SqlSession session;
        if (const auto connected = session.ConnectDatabase(login.user, login.password, login.connection); !connected)
            *answer = connected.error();
        else if (!caller.gaveUp())
            *answer = work(session);
    });
    host.hideProgress();
    if (!ended)
        return Error::givenUp();
    return *answer;
}

// The first column of all rows that a command answers.
Result<QStringList> firstColumn(QWidget *owner, const SqlLogin &login, const QString &command,
                                const QStringList &ExtParLines = {});

// A connection that stays open as long as its dialog, on a thread of its own. An answer that somebody no longer waits
// for ends it.
class OpenDatabase
{
public:
    OpenDatabase();
    ~OpenDatabase();

    template <class T> Result<T> ask(QWidget *owner, const std::function<Result<T>(SqlSession &)> &work)
    {
        const auto answer = std::make_shared<Result<T>>(Error::givenUp());
        if (!run(owner, [=](SqlSession &session) { *answer = work(session); }))
            return Error::givenUp();
        return *answer;
    }

private:
    struct Worker;
    bool run(QWidget *owner, const std::function<void(SqlSession &)> &work);
    const std::shared_ptr<Worker> worker;
};
