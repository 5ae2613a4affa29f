#pragma once

#include "platform/result.h"

#include <QStringList>

// The script file ("script.sct") of a project: the script with its kind, the reading settings of a text input, the SQL
// connection with its commands and columns, and the external parameters.
struct ScriptFile
{
    QStringList typePar;
    QStringList intPar;
    QStringList sql;
    QStringList extPar;
    QStringList script;
    QList<int> scriptLines; // their numbers in the file, from 1

    int lineAt(int position) const; // the file's line that holds a position of the script, from 1; 0 when none does
};

// As every reader of these files has always done, the last line of the file is left out.
Result<ScriptFile> readScriptFile(const QString &path);

enum class ScriptKind { Text, Sql, Dozoruvoror };
QString scriptKindName(ScriptKind kind); // "TEXTO", "SQL", "DOZORUVOROR"
Result<ScriptKind> ReadScriptKind(const QString &path);

// Writes the skeleton of a new script of the kind over the file.
Result<> CreateScript(const QString &path, ScriptKind kind);

// Lists of NAME=value lines. Names are found without regard to letter case; a value is everything after the first "=".
qsizetype lineNamed(const QStringList &lines, QStringView name); // -1 when there is none
QString valueNamed(const QStringList &lines, QStringView name);

// One line of the external parameters: NAME=@TYPE,size,decimals,caption,default.
struct ExternalParameter
{
    QString name;
    QChar marker = u'@'; // "@" is asked in the parameter dialog, "$" is fixed
    QString type;        // STRING, INTEGER, NUMERIC, FLOAT or DATE
    QString size;
    QString decimals;
    QString caption;
    QString value; // everything after the fourth comma

    static ExternalParameter fromLine(const QString &line);
    static ExternalParameter fromValue(const QString &name, const QString &value);
    QString line() const;

    bool asked() const { return marker == u'@'; }
    bool upperCase() const; // of a STRING
    QString text() const;   // the value of a STRING as the script and the queries see it
    int integer() const;    // 0 when the value is no integer
    double number() const;  // 0 when the value is no number
};
