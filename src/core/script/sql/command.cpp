#include "sql/command.h"

#include "platform/dates.h"
#include "platform/log.h"
#include "script/scriptfile.h"
#include "sql/connection.h"
#include "sql/scanner.h"
#include "sql/values.h"

#include <QLibrary>
#include <QSqlDriver>
#include <QSqlError>
#include <QSqlField>
#include <QSqlRecord>
#include <QSqlResult>

#include <sqlite3.h> // the library that Qt's driver uses

#include <charconv>
#include <cmath>

SqlRows::~SqlRows() = default;

QString SqlRows::text(int column) const
{
    return sqlValue(value(column), SqlType::String).toText();
}

Error SqlCommand::failure() const
{
    const QSqlError error = query.lastError();
    if (query.driver()->dbmsType() == QSqlDriver::SQLite && error.nativeErrorCode() == u"23") // of mayAttach
        return {AttachLimits};
    return {maskSecrets(error.text())};
}

static SqlDialect dialectOf(const QSqlDriver *driver)
{
    switch (driver->dbmsType()) {
    case QSqlDriver::PostgreSQL:
        return SqlDialect::Postgres;
    case QSqlDriver::MSSqlServer:
    case QSqlDriver::Sybase:
        return SqlDialect::Transact;
    default:
        return SqlDialect::Standard;
    }
}

Result<> SqlCommand::prepare(const QString &command)
{
    const SqlScan scan = scanSql(command, dialectOf(query.driver()));
    if (scan.isSeveral)
        return Error{QStringLiteral("Só é permitido um comando SQL de cada vez.")};
    std::vector<SqlChange> changes;
    for (const SqlScan::Piece &piece : scan.comments) { // Qt would look for parameters and texts in them
        const QStringView comment = QStringView(command).mid(piece.start, piece.length);
        if (!scan.parameters.empty() &&
            std::any_of(comment.begin(), comment.end(), [](QChar c) { return QStringView(u"?:'\"").contains(c); }))
            changes.push_back({piece, QStringLiteral(" ")});
    }
    for (const SqlScan::Piece &piece : scan.parameters) {
        parameters += piece.name;
        changes.push_back({piece, QStringLiteral("?")});
    }
    text = changedSql(command, std::move(changes));
    query.setForwardOnly(streamed);
    if (!parameters.isEmpty() && !query.prepare(text))
        return failure();
    return {};
}

Result<> SqlCommand::open(const Lookup &lookup)
{
    QVariantList values;
    for (const QString &name : std::as_const(parameters)) {
        auto value = lookup(name);
        if (!value)
            return value.error();
        values += *value;
    }
    return open(values);
}

Result<> SqlCommand::open(const QVariantList &values)
{
    bound = values;
    return execute();
}

Result<> SqlCommand::execute()
{
    held.clear();
    place = 0;
    ended = false;
    if (text.trimmed().isEmpty())
        return Error{QStringLiteral("A consulta SQL está vazia")}; // the database module would write to stderr
    for (int i = 0; i < bound.size(); ++i) {
        // Those without a zone are UTC, see current(). The server would look for another hour.
        const bool isPlain = query.driver()->inherits("QPSQLDriver") &&
                             bound[i].metaType().id() == QMetaType::QDateTime &&
                             bound[i].toDateTime().timeSpec() == Qt::UTC;
        query.bindValue(i, isPlain ? bound[i].toDateTime().toString(u"yyyy-MM-dd HH:mm:ss.zzz") : bound[i]);
    }
    if (!(parameters.isEmpty() ? query.exec(text) : query.exec()))
        return failure();
    if (names.empty())
        describe();
    untouched = true;
    if (streamed)
        return {};
    while (query.next())
        held.push_back(current());
    const bool broken = query.lastError().isValid();
    const Error error = broken ? failure() : Error();
    query.finish();
    if (broken)
        return error;
    return {};
}

// What the column of a SQLite table was declared as: its driver knows few types, and answers text for the others.
static QMetaType declaredType(const QSqlQuery &query, int column)
{
    const QVariant handle = query.result()->handle();
    const char *const declared =
        sqlite3_column_decltype(*static_cast<sqlite3_stmt *const *>(handle.constData()), column);
    const QByteArray name = QByteArray(declared).split('(')[0].trimmed().toLower();
    static const std::pair<QMetaType::Type, QByteArrayList> types[] = {
        {QMetaType::Int, {"int", "integer", "smallint", "tinyint", "mediumint", "int2", "int4"}},
        {QMetaType::LongLong, {"bigint", "int8"}},
        {QMetaType::Double, {"decimal", "dec", "money", "number", "float", "double", "double precision", "real"}},
        {QMetaType::QDate, {"date"}},
        {QMetaType::QTime, {"time"}},
        {QMetaType::QDateTime, {"datetime", "timestamp"}}};
    const auto type = std::ranges::find_if(types, [&](const auto &each) { return each.second.contains(name); });
    return QMetaType(type == std::end(types) ? QMetaType::QString : type->first);
}

void SqlCommand::describe()
{
    const bool isSqlite = query.driver()->dbmsType() == QSqlDriver::SQLite && !files;
    const QSqlRecord record = query.record();
    int FieldNameCounter = 1;
    for (int i = 0; i < record.count(); ++i) {
        QString name = record.fieldName(i);
        if (query.driver()->dbmsType() == QSqlDriver::Interbase)
            name = QString::fromUtf8(name.toLatin1()); // the driver takes its letters for Latin-1
        // SQLite can't tell the type of an expression before its first value.
        const QMetaType told = record.field(i).metaType(), type = told.isValid() ? told : QMetaType(QMetaType::QString);
        const bool date = files && type.id() == QMetaType::QByteArray; // see TableFiles
        const QString read = FieldTypeName(date ? QMetaType(QMetaType::QDate) : type);
        names.push_back({name, ColumnToVarName(name, FieldNameCounter),
                         isSqlite && type.id() == QMetaType::QString ? FieldTypeName(declaredType(query, i)) : read});
        // The numbers of the binary types: Firebird's FLOAT, MySQL's FLOAT and DOUBLE, ODBC's FLOAT, REAL and DOUBLE.
        const QSqlField field = record.field(i);
        const int code = field.typeID(), decimals = field.precision();
        const bool approximate = (query.driver()->inherits("QODBCDriver") && code >= 6 && code <= 8) ||
                                 (query.driver()->inherits("QMYSQLDriver") && decimals == 31) ||
                                 (query.driver()->inherits("QIBaseDriver") && decimals == 0 && field.length() == 4);
        readings.push_back({read == u"Float", approximate});
    }
}

// Qt calls both kinds of PostgreSQL's timestamps the same.
static bool hasTimeZone(const QSqlQuery &query, int column)
{
    using TypeOf = unsigned (*)(const void *result, int column);
    static const auto typeOf = TypeOf(QLibrary::resolve(QStringLiteral("pq"), 5, "PQftype")); // of Qt's driver
    const QVariant handle = query.result()->handle();
    return typeOf && typeOf(*static_cast<void *const *>(handle.constData()), column) == 1184;
}

QVariantList SqlCommand::current() const
{
    QVariantList values;
    values.reserve(qsizetype(names.size()));
    const bool isFirebird = query.driver()->dbmsType() == QSqlDriver::Interbase,
               isMySql = query.driver()->inherits("QMYSQLDriver"), isPostgres = query.driver()->inherits("QPSQLDriver");
    for (int i = 0; i < int(names.size()); ++i) {
        QVariant value = query.value(i);
        const int type = value.isNull() ? QMetaType::UnknownType : value.metaType().id();
        if ((isFirebird || isMySql) && type == QMetaType::QByteArray &&
            QUtf8StringView(value.toByteArray()).isValidUtf8()) {
            value = QString::fromUtf8(value.toByteArray()); // a BLOB of text; JSON and utf8_bin of MySQL
        } else if (type == QMetaType::QDateTime) {
            const QDateTime time = value.toDateTime(); // Qt 6.8 leaves it in the server's zone
            value =
                isPostgres && hasTimeZone(query, i) ? time.toLocalTime() : QDateTime(time.date(), time.time(), Qt::UTC);
        } else if (isFirebird && type == QMetaType::Double) {
            // The driver gives 0.35000000000000003, and 0.3499999940395355 for a FLOAT.
            char digits[32] = "";
            if (readings[size_t(i)].approximate)
                std::to_chars(digits, std::end(digits), value.toFloat());
            else
                std::to_chars(digits, std::end(digits), value.toDouble(), std::chars_format::general, 15);
            value = QByteArray(digits).toDouble();
        } else if (isFirebird && type == QMetaType::QString) {
            QString text = value.toString();
            while (text.endsWith(u' ')) // the driver gives a CHAR(2) eight letters
                text.chop(1);
            value = text;
        }
        const Reading &reading = readings[size_t(i)];
        if (value.metaType().id() != QMetaType::QString)
            values += value;
        else if (files && names[size_t(i)].type == u"Date")
            values += QDate::fromString(value.toString(), Qt::ISODate);
        else
            values += reading.isNumber ? numberFromText(value.toString(), reading.approximate) : value;
    }
    return values;
}

Result<bool> SqlCommand::hasRows()
{
    const auto more = next();
    waiting = more && *more;
    return more;
}

Result<bool> SqlCommand::next()
{
    if (waiting) {
        waiting = false;
        return true;
    }
    untouched = false;
    if (!streamed) {
        if (place < held.size())
            row = held[place];
        return place < held.size() ? (++place, true) : false;
    }
    if (!query.next()) {
        ended = true;
        if (query.lastError().isValid())
            return failure();
        return false;
    }
    row = current();
    return true;
}

Result<> SqlCommand::restart()
{
    place = 0;
    if (!streamed || untouched || waiting)
        return {};
    query.finish();
    return execute();
}

QVariant externalValue(const ExternalParameter &parameter)
{
    if (parameter.type == u"STRING")
        return parameter.text();
    if (parameter.type == u"INTEGER")
        return parameter.integer();
    if (parameter.type == u"NUMERIC")
        return std::trunc(parameter.number());
    if (parameter.type == u"FLOAT")
        return parameter.number();
    if (parameter.type != u"DATE")
        return {};
    const double days = std::floor(parameter.number());
    const QDate date = DayZero.addDays(qint64(days));
    const int time = int((parameter.number() - days) * 86400000);
    return time == 0 ? QVariant(date) : QVariant(QDateTime(date, QTime::fromMSecsSinceStartOfDay(time)));
}
