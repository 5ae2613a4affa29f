#pragma once

#include "dialoghost.h"
#include "script/beside.h"
#include "script/sqlsession.h"

struct SqlLogin
{
    QString user, password, connection;
    bool operator==(const SqlLogin &) const = default;
};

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
