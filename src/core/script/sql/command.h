#pragma once

#include "script/sqlsession.h"

#include <QSqlQuery>

// A command with named parameters, prepared once and opened as often as needed. Values are always bound.
class SqlCommand : public SqlRows
{
public:
    // The value of a parameter, or why it has none.
    using Lookup = std::function<Result<QVariant>(const QString &name)>;

    // A streamed command reads its rows forwards and one at a time, and nothing else may use its connection.
    // Any other holds its rows in memory, so that commands can be open side by side.
    enum Trait { Plain = 0, Streamed = 1, OfTableFiles = 2 };
    SqlCommand(const QSqlDatabase &base, int traits)
        : query(base), streamed(traits & Streamed), files(traits & OfTableFiles)
    {
    }

    Result<> prepare(const QString &command);
    Result<> open(const Lookup &lookup);
    Result<> open(const QVariantList &values); // in the order of the parameters
    const QVariantList &boundValues() const { return bound; }

    bool hasMore() const { return streamed && !ended; }
    Result<bool> hasRows(); // leaves the first one to be read
    Result<bool> next() override;
    Result<> restart() override;

private:
    Result<> execute();
    void describe();
    QVariantList current() const;
    Error failure() const;

    QSqlQuery query;
    bool streamed, files;
    bool untouched = false; // open, and no row was read yet
    bool ended = false;     // all rows were read
    bool waiting = false;   // the first row was looked at ahead of its time
    QString text;
    QStringList parameters;
    QVariantList bound;
    struct Reading
    {
        bool isNumber, approximate; // the last: a binary number, whose last digits mean nothing
    };
    std::vector<Reading> readings; // of each column's texts
    std::vector<QVariantList> held;
    size_t place = 0;
};

// The value of an external parameter as a command gets it.
QVariant externalValue(const struct ExternalParameter &parameter);

// The select of a DOZORUVOROR script, made from its external parameters and the columns that the database lists. The
// values belong to the parameters in their order.
struct BoundCommand
{
    QString text;
    QVariantList values;
};
using SqlOpener = std::function<Result<std::unique_ptr<SqlRows>>(const BoundCommand &)>;
Result<BoundCommand> generatedSelect(const QStringList &extVars, const SqlOpener &open);
