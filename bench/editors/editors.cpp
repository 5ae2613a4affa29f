#include "figure.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "postgres.h"
#include "scripted/scripteditor.h"
#include "scripted/scripttext.h"
#include "scripted/sqlviewer.h"
#include "scripted/viewtext.h"

#include <QApplication>
#include <QFile>
#include <QKeyEvent>
#include <QTemporaryDir>

namespace {

template <class T> void need(const T &done)
{
    if (!done)
        qFatal("%s", qPrintable(done.error().text));
}

void showScript(const QString &folder)
{
    constexpr int Lines = 100000;
    const QString file = folder + QStringLiteral("/script.sct");
    need(replaceFile(file, "@BEGIN_SCRIPT\r\n" +
                               QByteArray("   FATURA.REC1.NOME := GetString(S,1,0);\r\n").repeated(Lines) +
                               "@END_SCRIPT\r\n"));
    std::unique_ptr<ScriptEditor> editor;
    const double opened = shortestRun(3, [&] {
        auto made = newScriptEditor({.ScriptFile = file});
        need(made);
        editor = *std::move(made);
        editor->show();
        QCoreApplication::processEvents();
    });
    figureAtMost("a script of 4 million characters is open", opened, 0.7, "s");
    auto *text = editor->findChild<ScriptText *>(QStringLiteral("Memo1"));
    const double typed = shortestRun(20, [text] {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, QStringLiteral("x"));
        QCoreApplication::sendEvent(text, &key);
        QCoreApplication::processEvents();
    });
    figureAtMost("it takes a key", typed * 1000, 16, "ms");
}

void showText(const QString &folder)
{
    const QString name = folder + QStringLiteral("/dados.txt");
    QFile file(name);
    const QByteArray block = QByteArray("0001;Maria da Silva;25122026;150,00;Rua das Flores, 12\r\n").repeated(20000);
    if (!file.open(QIODevice::WriteOnly))
        qFatal("The text can't be written");
    while (file.size() < qint64(1) << 30)
        if (file.write(block) != block.size())
            qFatal("The text can't be written");
    file.close();
    const double shown = shortestRun(1, [&name] {
        TFrmViewText viewer;
        need(viewer.open(name));
        viewer.show();
        QCoreApplication::processEvents();
    });
    figureAtMost("a text of 1 GB is shown", shown, 2, "s");
    file.remove();
}

void showRows(const QString &folder)
{
    PostgresServer server;
    const QString host = server.start();
    if (host.isEmpty())
        qFatal("PostgreSQL doesn't start");
    need(replaceFile(folder + QStringLiteral("/conexoes.ini"),
                     "[TESTE]\r\nDRIVER=POSTGRESQL\r\nDATABASE=postgres\r\nSERVER NAME=" + host.toUtf8() + "\r\n"));
    const SqlLogin login{QLatin1String(PostgresServer::User), {}, QStringLiteral("TESTE")};
    SqlSession session;
    need(session.ConnectDatabase(login.user, login.password, login.connection));
    need(session.open(QStringLiteral("create table notas as select n as numero, 'cliente ' || n as nome "
                                     "from generate_series(1, 1000000) n")));
    SqlSection sql;
    sql.commands[0].lines = QStringList{QStringLiteral("select * from notas")};
    std::unique_ptr<TFrmSql> viewer;
    const double shown = shortestRun(3, [&] {
        viewer = std::make_unique<TFrmSql>(login, sql, QStringList(), 0);
        need(viewer->load());
        viewer->show();
        QCoreApplication::processEvents();
    });
    figureAtMost("a table of a million rows is shown", shown, 0.2, "s");
    figureAtMost("and closed", shortestRun(1, [&viewer] { viewer.reset(); }), 0.2, "s");
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication app(argc, argv);
    const QTemporaryDir folder;
    setProgramFolder(folder.path());
    showScript(folder.path());
    showText(folder.path());
    showRows(folder.path());
}
