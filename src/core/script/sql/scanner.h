#pragma once

#include <QString>
#include <QStringList>

#include <vector>

// What a command of a script holds besides plain SQL: parameters (":NUMPED") and, for sources made of table files, the
// names after FROM and JOIN: clientes, clientes.dbf, "clientes.db", 'clientes.db'. Comments are passed over.
struct SqlScan
{
    struct Piece
    {
        qsizetype start, length; // in the command
        QString name;            // without colon and quotes
    };
    std::vector<Piece> parameters;
    std::vector<Piece> tables;
    std::vector<Piece> quoted; // every name between double quotes
    std::vector<Piece> texts;  // between single quotes
    std::vector<Piece> commas; // FROM and FOR in SUBSTRING(NOME FROM 1 FOR 5)
    std::vector<Piece> comments;
    bool isSeveral = false; // another statement follows the first one
};
// What a text ends with, and whether statements need a ";" between them, differs. An unseen second statement could
// come from a value that a script put into its command.
enum class SqlDialect { Standard, Postgres, Transact };
SqlScan scanSql(const QString &command, SqlDialect dialect = SqlDialect::Standard);

// The command with pieces replaced by other texts; the pieces stand in the order of the command.
struct SqlChange
{
    SqlScan::Piece piece;
    QString text;
};
QString changedSql(const QString &command, std::vector<SqlChange> changes);

QString quotedSqlName(const QString &name); // "clientes"
bool isSqlName(QStringView name);           // only letters, digits and "_"
