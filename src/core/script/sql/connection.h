#pragma once

#include "script/sqlsession.h"

#include <QSqlDatabase>
#include <QStringList>

#include <memory>

inline const QString AttachLimits =
    QStringLiteral("ATTACH e VACUUM INTO só alcançam a pasta do próprio banco e os bancos de conexoes.ini");

// A connection of its own to a database, closed and forgotten with the object.
class SqlConnection
{
public:
    explicit SqlConnection(const QString &driver);
    ~SqlConnection();
    SqlConnection(const SqlConnection &) = delete;
    SqlConnection &operator=(const SqlConnection &) = delete;

    QSqlDatabase &database() { return base; }
    bool answers() const;                    // false for one that is lost
    void limitAttached(const QString &file); // to the databases that belong to this one, or are named in the settings
    QString refusal;                         // why a script couldn't attach the last of all others, and what allows it

private:
    static int mayAttach(void *connection, int action, const char *name, const char *, const char *, const char *);
    QString ownFolder; // of a SQLite database
    QSqlDatabase base;
};

// What a connection text means: a connection named in the settings file, or a driver, "@", a database and "," a server.
struct SqlTarget
{
    QString driver;    // of Qt; empty for table files
    QString folder;    // of the table files
    QString tableFile; // of a "FILEDB@" connection
    QString database, server, user, password, options;
    int port = -1;

    static Result<SqlTarget> from(const QString &user, const QString &password, const QString &text);
    Result<std::unique_ptr<SqlConnection>> open() const;
};

// The connections of the settings file "conexoes.ini", the user's own one or the one beside the programs:
//     [VENDAS]
//     DRIVER=POSTGRESQL            or SQLITE, ODBC, STANDARD (a folder of table files) or a driver of scripts
//     DATABASE=vendas
//     SERVER NAME=servidor
//     PORT=5432
//     USER NAME=faturamento
//     PASSWORD=...
//     OPTIONS=connect_timeout=10
QList<SqlSession::Source> sqlSources(ScriptKind kind);
