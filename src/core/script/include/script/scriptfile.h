#pragma once

#include "platform/result.h"

#include <QStringList>

#include <array>

// The script file ("script.sct") of a project: the script with its kind, the reading settings of a text input, the SQL
// connection with its commands and columns, and the external parameters.
struct ScriptFile
{
    QStringList typePar;
    QStringList intPar;
    QStringList sql; // see SqlSection
    QStringList extPar;
    QStringList script;
    QStringList others; // sections that only other programs know, with their marker lines
};

// Runs have always left out the last line of the file; an editor must not lose it.
enum class LastLine { Counts, IsLeftOut };
Result<ScriptFile> readScriptFile(const QString &path, LastLine last = LastLine::Counts);

// Whole or not at all, with every section that holds something. What would read back as something else is refused: a
// line that is a marker of the file (see markerIn), a line break within a line, letters outside the code page.
Result<> writeScriptFile(const QString &path, const ScriptFile &file);
qsizetype markerIn(const QStringList &lines); // the first line that would begin or end a section, from 0; -1 for none

// What the SQL section says.
struct SqlSection
{
    struct Command
    {
        QStringList lines;
        QStringList columns; // NAME=Type

        // What a database tells of the command. The script counts on the types of the columns that it has already.
        QStringList withKnownTypes(QStringList told) const;
    };
    static constexpr size_t Commands = 6; // the main one, DETAIL, DETAIL1 to DETAIL4
    static QString name(size_t command);  // "SQL", "DETAIL", "DETAIL1": how scripts call the rows

    QString user, password, connection;
    std::array<Command, Commands> commands;

    static SqlSection fromLines(const QStringList &lines);
    QStringList lines() const;
};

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
    bool upperCase() const;   // of a STRING
    bool hasPickList() const; // of a STRING: its value is the query of a list that a dialog offers
    QString text() const;     // the value of a STRING as the script and the queries see it
    int integer() const;      // 0 when the value is no integer
    double number() const;    // 0 when the value is no number
};
