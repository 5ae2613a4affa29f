#pragma once

#include "conversion/run.h"
#include "script/sqlsession.h"
#include "sql/values.h"

#include <array>

// A conversion whose script reads the rows of SQL queries.
class SqlRun : public ConversionRun
{
public:
    using ConversionRun::ConversionRun;

    // ---- For the functions

    int readRow(int reader);
    void resetRows(int reader);
    // The rows of the command that a function was called with; nullptr when it is empty or fails.
    std::unique_ptr<SqlRows> openQuery(TArgList &args);
    // The value for the script. What it loses on the way is in the log, under the name of its place.
    ScriptValue take(const QVariant &value, SqlType type, const QString &place);

    int ImageCounter = 0; // of the last picture file

protected:
    Result<> prepare() override;
    void addFunctions(TFuncs &functions) override;
    void finish() override;

private:
    // A column of a command and the script variable that takes its value.
    struct Target
    {
        int column, count; // a memo of a DOZORUVOROR select comes in eight columns
        TDataItem *variable;
        SqlType type;
    };
    struct Reader
    {
        QString prefix;                  // "SQL_", "DETAIL_", "DETAIL1_"
        QStringList command;             // its lines
        QHash<QString, SqlType> columns; // the declared ones, with their prefix
        std::vector<Target> targets;
        std::vector<TDataItem *> variables; // all that begin with the prefix
        double counter = 0;
        bool bound = false; // targets and variables are known
        QString failure;    // why the rows of the current main row can't be had
        bool logged = false;
    };

    void readSqlSection();
    Result<> resolveReferences(QString &text);
    Result<> connectAndOpen();
    void bindColumns(Reader &reader, const SqlRows &rows);
    void prepareDetails();

    std::array<Reader, SqlSection::Commands> readers; // the main command, then the details
    QString user, password, connection;
    bool generated = false; // a DOZORUVOROR script
    bool failedQueryLogged = false;
    SqlSession session;
};
