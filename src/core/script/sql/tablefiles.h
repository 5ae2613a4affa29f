#pragma once

#include "platform/table.h"
#include "sql/scanner.h"

#include <QHash>
#include <QSqlDatabase>

// Table files (".db" and ".dbf") of a folder as tables of an SQLite database in memory. A table is loaded when a
// command names it for the first time.
class TableFiles
{
public:
    // UPPER and LOWER of the database change accented letters from now on; its own leave "José" as it is.
    void begin(const QString &folder, QSqlDatabase &base);

    QStringList names() const; // without extension

    // The command with the names that its tables have in the database. A name without a file stays as it is, and the
    // database will say that there is no such table.
    Result<QString> load(const QString &command, QSqlDatabase &base);

private:
    QString fileOf(const QString &name) const; // empty when there is none
    Result<QString> tableOf(const QString &name, QSqlDatabase &base);

    QString folder;
    QHash<QString, QString> loaded; // file -> table
    bool hasDates = false;          // one of them has a column of dates
};
