#pragma once

#include "script/scriptfile.h"

#include <QStringList>
#include <QVariant>

#include <functional>
#include <memory>

// The rows of one command.
class SqlRows
{
public:
    virtual ~SqlRows();

    virtual Result<bool> next() = 0; // false after the last row; that a row can't be had is an error
    virtual Result<> restart() = 0;  // the next row is the first one again
    QVariant value(int column) const { return column < row.size() ? row[column] : QVariant(); }
    QString text(int column) const;
    const QVariantList &values() const { return row; } // all of the current row

    struct Column
    {
        QString name;    // of the database
        QString varName; // as scripts call it
        QString type;    // "String", "Integer", "Float", "Date", "Time", "DateTime", or "Filler" for none of them
    };
    const std::vector<Column> &columns() const { return names; }

protected:
    std::vector<Column> names;
    QVariantList row;
};

// The connection of a script to its database, with its main command and the detail commands that belong to each of
// its rows. The main rows are read forwards on a connection of their own; everything else uses a second one.
class SqlSession
{
public:
    SqlSession();
    ~SqlSession();

    // The table file of a "FILEDB@" connection; the connection text may name another one, or somebody is asked.
    QString SqlInputFile;
    std::function<QString()> AskTableFile;

    // A connection by name, or a driver, "@", the database and "," the server.
    Result<> ConnectDatabase(const QString &User, const QString &Password, const QString &ConnString);
    void disconnect();
    bool isLost(); // after a failure: the database itself no longer answers
    // After a failure: that a command wanted to attach a database which no script may reach, and what allows it.
    QString refusedAttach();

    // What a script may name as its connection: the drivers, which take a database behind "@", and the connections of
    // the settings file. DOZORUVOROR scripts know only the latter.
    struct Source
    {
        QString name;
        QString type; // "Internal", "BDE Alias", "ODBC Alias"
        QString driver;
    };
    static QList<Source> sources(ScriptKind kind);

    struct Table
    {
        QString shown;    // in capitals
        QString inserted; // into a command: the same, or its own spelling in quotes where capitals wouldn't find it
        QString quoted;
    };
    Result<QList<Table>> tables(); // and views, by name
    struct TableColumn
    {
        QString shown, type;
        QString inserted; // as with tables
    };
    Result<QList<TableColumn>> columnsOf(const Table &table);

    // ExtVars: the lines of the external parameters, whose values the parameters of the command take by name.
    Result<> PrepareSqlCommand(const QString &Command, const QStringList &ExtVars);
    SqlRows *mainRows();        // nullptr before a command was opened
    Result<qint64> countRows(); // of the main command, by a query of its own

    // The rows that belong to a main row, the current one when none is given. number: 0 for DETAIL, 1 to 4 for DETAIL1
    // to DETAIL4.
    Result<> PrepareDetail(int number, const QString &Command, const QStringList &ExtVars,
                           const QVariantList *mainRow = nullptr);
    SqlRows *detailRows(int number); // nullptr when there is none

    // A command without parameters.
    Result<std::unique_ptr<SqlRows>> open(const QString &command);

    // Opens a detail command with empty values. FieldList: a line NAME=Type for each name it may refer to.
    Result<std::unique_ptr<SqlRows>> TestDetailCommand(const QString &SqlText, const QString &FieldList);

private:
    struct Connections;
    std::unique_ptr<Connections> connections;
};

// Blanks in place of each "@$".
QString StripParamMarkers(const QString &SqlText);
