#include "sql/connection.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "script/scriptfile.h"

#include <QFileInfo>
#include <QSqlDriver>
#include <QSqlError>
#include <QSqlQuery>
#include <QTimeZone>
#include <QUuid>

#include <sqlite3.h> // the library that Qt's driver uses

SqlConnection::SqlConnection(const QString &driver)
    : base(QSqlDatabase::addDatabase(driver, QUuid::createUuid().toString()))
{
}

SqlConnection::~SqlConnection()
{
    const QString name = base.connectionName();
    base.close();
    base = QSqlDatabase();
    QSqlDatabase::removeDatabase(name);
}

bool SqlConnection::answers() const
{
    if (!base.isOpen())
        return false;
    // Each system knows one of them; SQLite looks into its file for the first.
    for (const char *question : {"select count(*) from sqlite_master", "select 1", "select 1 from dual",
                                 "select 1 from rdb$database", "select 1 from systables where tabid = 1"}) {
        QSqlQuery query(base);
        if (query.exec(QString(question)) && query.next())
            return true;
        if (base.driverName() == u"QSQLITE")
            return false;
    }
    return false;
}

// ---- The settings file

static const QString Settings = QStringLiteral("conexoes.ini");

// The user's own one, then the one beside the programs.
static QStringList settingsFiles()
{
    QStringList files{inProgramFolder(Settings), storedPath(installedFolder(), Settings)};
    files.removeDuplicates();
    return files;
}

// A database file named without a folder lies beside the settings, whichever of them name it.
static QString besideSettings(const QString &name)
{
    return QFileInfo(name).isAbsolute() ? absoluteName(name) : fileNamed(name);
}

static bool isSection(const QString &line)
{
    return line.startsWith(u'[') && line.trimmed().endsWith(u']');
}

static QStringList settingsIn(const QString &file)
{
    const auto text = readFile(file);
    return text ? linesOf(isUtf8(*text) ? QString::fromUtf8(*text) : fromAnsi(*text)) : QStringList();
}

// Nothing when there is no such section. The user's own one comes first.
static std::optional<QStringList> sectionNamed(const QString &name)
{
    for (const QString &file : settingsFiles()) {
        std::optional<QStringList> section;
        for (const QString &line : settingsIn(file)) {
            if (isSection(line) && section)
                return section;
            if (isSection(line) && sameText(line.trimmed().mid(1).chopped(1), name))
                section.emplace();
            else if (section)
                section->append(line.trimmed());
        }
        if (section)
            return section;
    }
    return std::nullopt;
}

// ---- Drivers

namespace {

constexpr char TableFiles[] = "";

struct Driver
{
    const char *name;
    const char *driver;            // of Qt
    bool direct;                   // a script may name it in front of "@"
    const char *odbcDriver;        // the settings file may name another one as ODBC DRIVER
    const char *database, *server; // what they are called there
    int port = 0;                  // the usual one, which FreeTDS doesn't know
};
constexpr Driver drivers[] = {
    {"STANDARD", TableFiles, true, nullptr, nullptr, nullptr},
    {"FILEDB", TableFiles, true, nullptr, nullptr, nullptr},
    {"MSSQL", "QODBC", true, "FreeTDS", "DATABASE", "SERVER", 1433},
    {"SYBASE", "QODBC", true, "FreeTDS", "DATABASE", "SERVER", 5000},
    {"ORACLE", "QODBC", true, "Oracle", "DBQ", nullptr},
    {"INTRBASE", "QIBASE", true, nullptr, nullptr, nullptr}, // Firebird
    {"INFORMIX", "QODBC", true, "Informix", "DATABASE", "SERVER"},
    {"MSACCESS", "QODBC", true, "Microsoft Access Driver (*.mdb, *.accdb)", "DBQ", nullptr},
    {"POSTGRESQL", "QPSQL", false, nullptr, nullptr, nullptr},
    {"MYSQL", "QMYSQL", false, nullptr, nullptr, nullptr}, // over ODBC, MariaDB's driver cuts texts with an "Ú"
    {"SQLITE", "QSQLITE", false, nullptr, nullptr, nullptr},
    {"ODBC", "QODBC", false, nullptr, nullptr, nullptr},
};

const Driver *driverNamed(const QString &name)
{
    for (const Driver &driver : drivers) {
        if (name == driver.name)
            return &driver;
    }
    return nullptr;
}

// A value can't add settings of its own to the text that it stands in.
QString odbcValue(const QString &value)
{
    const bool plain = std::all_of(value.begin(), value.end(), [](QChar c) {
        return c.isLetterOrNumber() || QStringView(u"_.-/\\ :").contains(c);
    });
    return plain ? value : u'{' + QString(value).replace("}", "}}") + u'}';
}

QString odbcText(const Driver &driver, const SqlTarget &target)
{
    if (!driver.odbcDriver)
        return target.database; // a data source name or a whole connection text, from the settings file
    const QString named = valueNamed(sectionNamed(QString(driver.name)).value_or(QStringList()), u"ODBC DRIVER");
    QString text = "DRIVER={" + (named.isEmpty() ? QString(driver.odbcDriver) : named) + "};", host = target.server;
    if (driver.port && !host.contains(u',') && !host.contains(u'\\')) // no port yet, no instance
        host += u',' + QString::number(target.port > 0 ? target.port : driver.port);
    if (named.isEmpty() && driver.port == 1433)
        text += "TDS_Version=7.4;"; // else FreeTDS tries older ones too, and waits for ever for the last
    if (driver.server)
        text += QString(driver.server) + u'=' + odbcValue(host) + u';';
    return text + driver.database + u'=' + odbcValue(target.database);
}

// As the connection dialog names them.
constexpr struct
{
    const char *driver, *shown;
} internalDrivers[] = {{"FILEDB", "Paradox/DBF Driver"}, {"STANDARD", "Paradox/DBF Driver"},
                       {"INTRBASE", "InterBase Driver"}, {"ORACLE", "Oracle Driver"},
                       {"MSACCESS", "Access Driver"},    {"SYBASE", "SYBASE Driver"},
                       {"MSSQL", "MSSQL Driver"},        {"INFORMIX", "Informix Driver"}};

Error connectionError(const QString &why)
{
    return {"Erro de Conexão\r\n\r\n" + maskSecrets(why)};
}

} // namespace

QList<SqlSession::Source> sqlSources(ScriptKind kind)
{
    QList<SqlSession::Source> sources;
    for (const auto &entry : internalDrivers) {
        if (kind != ScriptKind::Dozoruvoror)
            sources += {QString(entry.driver), QStringLiteral("Internal"), QString(entry.shown)};
    }
    QStringList names;
    for (const QString &file : settingsFiles())
        for (const QString &line : settingsIn(file))
            if (isSection(line))
                if (const QString name = line.trimmed().mid(1).chopped(1); !names.contains(name, Qt::CaseInsensitive))
                    names += name;
    for (const QString &name : names) {
        if (const Driver *const direct = driverNamed(upper(name)); name.isEmpty() || (direct && direct->direct))
            continue; // the settings of a driver
        const QString driver = upper(valueNamed(sectionNamed(name).value_or(QStringList()), u"DRIVER")).trimmed();
        sources += {name, driver == u"ODBC" ? QStringLiteral("ODBC Alias") : QStringLiteral("BDE Alias"), driver};
    }
    return sources;
}

Result<SqlTarget> SqlTarget::from(const QString &user, const QString &password, const QString &text)
{
    const QString connection = text.trimmed();
    if (connection.isEmpty())
        return Error{QStringLiteral("String de conexão não foi informada")};
    const qsizetype at = connection.indexOf(u'@');
    const QString name = at < 0 ? connection : connection.left(at);
    const QString rest = at < 0 ? QString() : connection.mid(at + 1);
    const qsizetype comma = rest.indexOf(u',');

    SqlTarget target;
    target.user = user;
    target.password = password;
    const Driver *driver = driverNamed(name);
    if (driver && driver->direct) {
        target.database = comma < 0 ? rest : rest.left(comma);
        target.server = comma < 0 ? QString() : rest.mid(comma + 1);
    } else {
        const auto settings = sectionNamed(name);
        if (!settings) {
            QStringList places = settingsFiles();
            for (QString &file : places)
                if (QFileInfo::exists(file) && !QFileInfo(file).isReadable())
                    file += " (sem permissão de leitura)";
            return connectionError(name + " não foi localizado em " + places.join(" nem em ") + '.');
        }
        driver = driverNamed(upper(valueNamed(*settings, u"DRIVER")));
        if (!driver)
            return connectionError(name + ": o driver da conexão não é conhecido.");
        target.database = valueNamed(*settings, u"DATABASE");
        target.server = valueNamed(*settings, u"SERVER NAME");
        target.options = valueNamed(*settings, u"OPTIONS");
        target.port = intOr(valueNamed(*settings, u"PORT"), -1);
        if (user.isEmpty())
            target.user = valueNamed(*settings, u"USER NAME");
        if (password.isEmpty())
            target.password = valueNamed(*settings, u"PASSWORD");
    }

    target.driver = QString(driver->driver);
    if (target.driver.isEmpty())
        (QString(driver->name) == u"FILEDB" ? target.tableFile : target.folder) = target.database;
    else if (target.driver == u"QODBC")
        target.database = odbcText(*driver, target);
    else if (target.driver == u"QSQLITE")
        target.database = besideSettings(target.database);
    return target;
}

namespace {

bool isNamedInSettings(const QString &file)
{
    for (const SqlSession::Source &source : sqlSources(ScriptKind::Sql)) {
        const QStringList settings = sectionNamed(source.name).value_or(QStringList());
        if (sameText(valueNamed(settings, u"DRIVER").trimmed(), u"SQLITE") &&
            realPath(besideSettings(valueNamed(settings, u"DATABASE"))) == file)
            return true;
    }
    return false;
}

} // namespace

// ATTACH reads and changes any other database, and VACUUM INTO, which attaches its target, writes any file. A script
// reaches by them what lies with its own database, and what the settings give to scripts.
int SqlConnection::mayAttach(void *connection, int action, const char *name, const char *, const char *, const char *)
{
    if (action != SQLITE_ATTACH)
        return SQLITE_OK;
    auto &self = *static_cast<SqlConnection *>(connection);
    if (!name || qstrncmp(name, "file:", 5) == 0) { // worked out in the command, or an address that hides its path
        self.refusal = AttachLimits;
        return SQLITE_DENY;
    }
    const QString database = QString::fromUtf8(name);
    if (database.isEmpty() || database == u":memory:")
        return SQLITE_OK;
    const QString path = QFileInfo(database).absoluteFilePath(), file = realPath(path), &own = self.ownFolder;
    const bool isBeside = !own.isEmpty() && file.startsWith(own + u'/');
    if (isBeside || isNamedInSettings(file))
        return SQLITE_OK;
    self.refusal =
        AttachLimits + QStringLiteral(". Para liberar %1, escreva em %2 as linhas [%3], DRIVER=SQLITE e DATABASE=%1")
                           .arg(path, settingsFiles().first(), upper(QFileInfo(path).completeBaseName()));
    return SQLITE_DENY;
}

void SqlConnection::limitAttached(const QString &file)
{
    ownFolder = file == u":memory:" ? QString() : realPath(file).section(u'/', 0, -2);
    const QVariant handle = base.driver()->handle();
    sqlite3_set_authorizer(*static_cast<sqlite3 *const *>(handle.constData()), &mayAttach, this);
}

Result<std::unique_ptr<SqlConnection>> SqlTarget::open() const
{
    if (!QSqlDatabase::isDriverAvailable(driver))
        return connectionError("O driver " + driver + " não está instalado.");
    if (driver == u"QSQLITE" && database != u":memory:" && !QFileInfo::exists(database))
        return connectionError("O arquivo " + database + " não existe.");
    auto connection = std::make_unique<SqlConnection>(driver);
    QSqlDatabase &base = connection->database();
    QString name = database;
    const bool isFreeTds = database.contains(u"{FreeTDS}"); // the ODBC driver for SQL Server and Sybase
    if (driver == u"QODBC") {
        const bool isSource = !name.contains(u"DRIVER=", Qt::CaseInsensitive) && // by its name, or by "DSN=name"
                              !name.contains(u".dsn", Qt::CaseInsensitive);
        if (isSource && !name.contains(u'='))
            name.prepend("DSN=");
        // The driver of Qt would put them into the text as they are.
        if (!user.isEmpty())
            name += ";UID=" + odbcValue(user);
        if (!password.isEmpty())
            name += ";PWD=" + odbcValue(password);
        if (isSource)
            name += ";DRIVER="; // means nothing behind a DSN, but without it, Qt 6.8 takes all of this for the name
        else if (isFreeTds)
            name += u';'; // else Qt's end sign becomes a part of the password
    } else {
        base.setHostName(server);
        base.setPort(port);
        base.setUserName(user);
        base.setPassword(password);
    }
    base.setDatabaseName(name);
    // A server that takes the connection and never answers would hold an unattended run for ever. That a notebook has
    // left the server's network, only PostgreSQL's driver can notice, after 180 seconds.
    const QLatin1String limits(driver == u"QPSQL"    ? "connect_timeout=30;tcp_user_timeout=180000;keepalives_idle=60;"
                                                       "keepalives_interval=30;"
                               : driver == u"QMYSQL" ? "MYSQL_OPT_CONNECT_TIMEOUT=30;"
                               : driver == u"QODBC"  ? "SQL_ATTR_LOGIN_TIMEOUT=30;"
                                                     : "");
    base.setConnectOptions(limits + options); // of two the last one counts
    if (!base.open()) {
        QString why = base.lastError().text();
        if (!password.isEmpty())
            why.replace(password, "***");
        return connectionError(why);
    }
    // As texts, SQL Server's numbers with many digits are lost, and 0.35 of Firebird is 0.35000000000000003.
    const auto kind = base.driver()->dbmsType();
    base.setNumericalPrecisionPolicy(isFreeTds || kind == QSqlDriver::MSSqlServer || kind == QSqlDriver::Interbase
                                         ? QSql::LowPrecisionDouble
                                         : QSql::HighPrecision);
    if (driver == u"QPSQL") {
        // Qt 6.8 asks for UTC: from 21:00 on, it would be tomorrow in Brasília.
        QSqlQuery(base).exec(QStringLiteral("set time zone default"));
        // Else the server would work on for a program that was ended. Older ones don't know the setting.
        QSqlQuery(base).exec(QStringLiteral("set client_connection_check_interval = 1000"));
    }
    if (driver == u"QIBASE") { // which doesn't know what Firebird 4 has for a sum and for current_timestamp
        for (const char *type : {"int128", "decfloat", "time zone"})
            QSqlQuery(base).exec("set bind of " + QString(type) + " to legacy");
        if (const QByteArray zone = QTimeZone::systemTimeZoneId(); !zone.endsWith("UTC")) // one of both may be in UTC
            QSqlQuery(base).exec("set time zone '" + zone + '\'');
    }
    if (driver == u"QSQLITE")
        connection->limitAttached(database);
    return connection;
}
