#include "script/sqlsession.h"

#include "platform/dates.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "script/scriptfile.h"
#include "sql/command.h"
#include "sql/connection.h"
#include "sql/scanner.h"
#include "sql/tablefiles.h"
#include "sql/values.h"

#include <QFileInfo>
#include <QSqlDriver>

#include <array>
#include <utility>

static const Error notConnected{QStringLiteral("String de conexão não foi informada")};

struct SqlSession::Connections
{
    SqlTarget target;
    TableFiles files;
    std::unique_ptr<SqlConnection> first, second; // of table files there is only one, which holds them
    // The queries go before their connections.
    std::unique_ptr<SqlCommand> main;
    QString mainText;
    struct Detail
    {
        QString command;
        std::unique_ptr<SqlCommand> query;
        bool open = false;
    };
    std::array<Detail, 5> details;

    // A query that goes before its connection reads all rows that nobody took, which can be millions.
    ~Connections()
    {
        if (main && main->hasMore())
            first->database().close();
    }

    bool ofFiles() const { return target.driver.isEmpty(); }

    Result<SqlConnection *> beside()
    {
        if (ofFiles())
            return first.get();
        if (!second) {
            auto opened = target.open();
            if (!opened)
                return opened.error();
            second = *std::move(opened);
        }
        return second.get();
    }

    Result<std::unique_ptr<SqlCommand>> prepare(const QString &command, bool streamed)
    {
        const auto connection = streamed ? Result<SqlConnection *>(first.get()) : beside();
        if (!connection)
            return connection.error();
        QString text = command;
        if (!target.tableFile.isEmpty()) {
            const QString name = quotedSqlName(QFileInfo(target.tableFile).fileName());
            text.replace(u"\"$FILEDB\""_qs, name, Qt::CaseInsensitive);
            text.replace(u"$FILEDB"_qs, name, Qt::CaseInsensitive);
        }
        if (ofFiles()) {
            const auto loaded = files.load(text, (*connection)->database());
            if (!loaded)
                return loaded.error();
            text = *loaded;
        }
        auto query = std::make_unique<SqlCommand>((*connection)->database(),
                                                  (streamed ? SqlCommand::Streamed : SqlCommand::Plain) |
                                                      (ofFiles() ? SqlCommand::OfTableFiles : SqlCommand::Plain));
        if (const auto prepared = query->prepare(text); !prepared)
            return prepared.error();
        return query;
    }
};

SqlSession::SqlSession() = default;
SqlSession::~SqlSession() = default;

void SqlSession::disconnect()
{
    connections.reset();
}

bool SqlSession::isLost()
{
    const auto connection = connections ? connections->beside() : notConnected;
    return !connection || !(*connection)->answers();
}

QString SqlSession::refusedAttach()
{
    const auto connection = connections ? connections->beside() : notConnected;
    return connection ? std::exchange((*connection)->refusal, {}) : QString();
}

QList<SqlSession::Source> SqlSession::sources(ScriptKind kind)
{
    return sqlSources(kind);
}

Result<> SqlSession::ConnectDatabase(const QString &User, const QString &Password, const QString &ConnString)
{
    disconnect();
    auto target = SqlTarget::from(User, Password, ConnString);
    if (!target)
        return target.error();
    auto opening = std::make_unique<Connections>();
    opening->target = *target;

    const bool oneFile = target->driver.isEmpty() && target->folder.isEmpty();
    if (!oneFile) {
        SqlInputFile.clear();
    } else if (!QFileInfo(SqlInputFile).isFile()) {
        const QString named = target->tableFile.isEmpty() ? QString() : absoluteName(target->tableFile);
        SqlInputFile = QFileInfo(named).isFile() ? named : AskTableFile ? AskTableFile() : QString();
    }
    if (opening->ofFiles()) {
        opening->target.tableFile = SqlInputFile;
        SqlTarget memory;
        memory.driver = QStringLiteral("QSQLITE");
        memory.database = QStringLiteral(":memory:");
        auto opened = memory.open();
        if (!opened)
            return opened.error();
        opening->first = *std::move(opened);
        opening->files.begin(oneFile ? QFileInfo(SqlInputFile).path() : absoluteName(target->folder),
                             opening->first->database());
    } else {
        auto opened = target->open();
        if (!opened)
            return opened.error();
        opening->first = *std::move(opened);
    }
    connections = std::move(opening);
    return {};
}

// ---- The main command

Result<> SqlSession::PrepareSqlCommand(const QString &Command, const QStringList &ExtVars)
{
    if (!connections)
        return notConnected;
    connections->main.reset();
    const auto open = [this](const BoundCommand &command, bool streamed) -> Result<std::unique_ptr<SqlCommand>> {
        auto query = connections->prepare(command.text, streamed);
        if (!query)
            return query;
        if (const auto opened = (*query)->open(command.values); !opened)
            return opened.error();
        return query;
    };
    const QString prefix = QStringLiteral("Erro de Execução do SQL Command\r\n\r\n");

    if (Command.trimmed() == scriptKindName(ScriptKind::Dozoruvoror)) {
        const auto select =
            generatedSelect(ExtVars, [&open](const BoundCommand &command) -> Result<std::unique_ptr<SqlRows>> {
                auto query = open(command, false);
                if (!query)
                    return query.error();
                return std::unique_ptr<SqlRows>(*std::move(query));
            });
        if (!select)
            return select.error();
        auto query = open(*select, true);
        if (!query)
            return Error{prefix + query.error().text};
        const auto some = (*query)->hasRows();
        if (!some || !*some)
            return Error{QStringLiteral("Erro de Execução SQL Vazio")};
        connections->mainText = select->text;
        connections->main = *std::move(query);
        return {};
    }

    auto query = connections->prepare(Command, true);
    if (!query)
        return Error{prefix + query.error().text};
    QString missing;
    const auto opened = (*query)->open([&](const QString &name) -> Result<QVariant> {
        const QString value = valueNamed(ExtVars, name);
        if (!value.isEmpty())
            return externalValue(ExternalParameter::fromValue(name, value));
        missing = "Variável Externa " + upper(name) + " não foi definida";
        return Error{missing};
    });
    if (!opened)
        return Error{missing.isEmpty() ? prefix + opened.error().text : missing};
    connections->mainText = Command;
    connections->main = *std::move(query);
    return {};
}

SqlRows *SqlSession::mainRows()
{
    return connections ? connections->main.get() : nullptr;
}

Result<qint64> SqlSession::countRows()
{
    if (!mainRows())
        return notConnected;
    QString command = connections->mainText.trimmed();
    while (command.endsWith(u';'))
        command = command.chopped(1).trimmed();
    auto query = connections->prepare("select count(*) from (" + command + "\n) linhas", false);
    if (!query)
        return query.error();
    if (const auto opened = (*query)->open(connections->main->boundValues()); !opened)
        return opened.error();
    const auto has = (*query)->next();
    return has && *has ? (*query)->value(0).toLongLong() : 0;
}

// ---- Details and single commands

Result<> SqlSession::PrepareDetail(int number, const QString &Command, const QStringList &ExtVars,
                                   const QVariantList *mainRow)
{
    if (!mainRows())
        return notConnected;
    const QVariantList &values = mainRow ? *mainRow : mainRows()->values();
    Connections::Detail &detail = connections->details[size_t(number)];
    detail.open = false;
    const QString prefix =
        "Erro de Execução do DETAIL" + (number == 0 ? QString() : QString::number(number)) + " command\r\n\r\n";
    if (!detail.query || detail.command != Command) {
        auto query = connections->prepare(Command, false);
        if (!query)
            return Error{prefix + query.error().text};
        detail.query = *std::move(query);
        detail.command = Command;
    }
    const auto opened = detail.query->open([&](const QString &given) -> Result<QVariant> {
        // A column of the main row may be called with or without the prefix that it has in the script.
        const QString name = upper(given), bare = name.startsWith(u"SQL_") ? name.mid(4) : name;
        const std::vector<SqlRows::Column> &columns = connections->main->columns();
        for (size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].varName == name || columns[i].varName == bare)
                return values.value(qsizetype(i));
        }
        const QString value = valueNamed(ExtVars, name);
        if (value.isEmpty())
            return Error{"O parâmetro " + name + " não tem valor"};
        return externalValue(ExternalParameter::fromValue(name, value));
    });
    if (!opened)
        return Error{prefix + opened.error().text};
    detail.open = true;
    return {};
}

SqlRows *SqlSession::detailRows(int number)
{
    if (!connections || !connections->details[size_t(number)].open)
        return nullptr;
    return connections->details[size_t(number)].query.get();
}

Result<std::unique_ptr<SqlRows>> SqlSession::open(const QString &command)
{
    if (!connections)
        return notConnected;
    auto query = connections->prepare(command, false);
    if (!query)
        return query.error();
    if (const auto opened = (*query)->open(QVariantList()); !opened)
        return opened.error();
    return std::unique_ptr<SqlRows>(*std::move(query));
}

Result<std::unique_ptr<SqlRows>> SqlSession::TestDetailCommand(const QString &SqlText, const QString &FieldList)
{
    if (!connections)
        return notConnected;
    const QString prefix = QStringLiteral("Erro de Execução do DETAIL Command\r\n\r\n");
    const QStringList fields = linesOf(FieldList);
    auto query = connections->prepare(SqlText, false);
    if (!query)
        return Error{prefix + query.error().text};
    QString missing;
    const auto opened = (*query)->open([&](const QString &name) -> Result<QVariant> {
        if (lineNamed(fields, name) < 0) {
            missing = "SQL Field Name \"" + upper(name) + "\" não foi localizado";
            return Error{missing};
        }
        switch (sqlTypeNamed(valueNamed(fields, name).trimmed())) {
        case SqlType::String:
            return QVariant(QString());
        case SqlType::Integer:
            return QVariant(0);
        case SqlType::Float:
            return QVariant(0.0);
        case SqlType::Date:
            return QVariant(DayZero);
        case SqlType::Time:
            return QVariant(QTime(0, 0));
        case SqlType::DateTime:
            return QVariant(QDateTime(DayZero, QTime(0, 0)));
        default:
            return QVariant();
        }
    });
    if (!opened)
        return Error{missing.isEmpty() ? prefix + opened.error().text : missing};
    return std::unique_ptr<SqlRows>(*std::move(query));
}

// ---- What the database has

// Whether the name in capitals, without quotes, means this table or column.
static bool capitalsFind(const QString &name, const QSqlDriver &driver)
{
    if (!isSqlName(name) || name[0].isDigit())
        return false;
    switch (driver.dbmsType()) {
    case QSqlDriver::PostgreSQL:
        return name == lower(name);
    case QSqlDriver::SQLite:
    case QSqlDriver::MSSqlServer:
        return true;
    default:
        return name == upper(name);
    }
}

Result<QList<SqlSession::Table>> SqlSession::tables()
{
    const auto connection = connections ? connections->beside() : notConnected;
    if (!connection)
        return connection.error();
    QList<Table> found;
    if (connections->ofFiles()) {
        for (const QString &file : connections->files.names())
            found += {upper(file), isSqlName(file) ? upper(file) : quotedSqlName(file), quotedSqlName(file)};
    } else {
        const QSqlDatabase &base = (*connection)->database();
        for (const QString &name : base.tables(QSql::Tables) + base.tables(QSql::Views)) {
            // "schema.table" where it isn't the usual schema
            const QString quoted = base.driver()->escapeIdentifier(name, QSqlDriver::TableName);
            found += {upper(name), capitalsFind(name, *base.driver()) ? upper(name) : quoted, quoted};
        }
    }
    std::sort(found.begin(), found.end(), [](const Table &a, const Table &b) { return a.shown < b.shown; });
    return found;
}

Result<QList<SqlSession::TableColumn>> SqlSession::columnsOf(const Table &table)
{
    const auto rows = open("select * from " + table.quoted + " where 1 = 0");
    if (!rows)
        return rows.error();
    const QSqlDriver &driver = *(*connections->beside())->database().driver();
    QList<TableColumn> found;
    for (const SqlRows::Column &column : (*rows)->columns())
        found += {column.varName, column.type,
                  capitalsFind(column.name, driver) ? upper(column.name)
                                                    : driver.escapeIdentifier(column.name, QSqlDriver::FieldName)};
    return found;
}

QString StripParamMarkers(const QString &SqlText)
{
    return QString(SqlText).replace(u"@$"_qs, u"  "_qs);
}
