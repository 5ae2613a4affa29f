#include "sql/tablefiles.h"

#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/text.h"

#include <QDate>
#include <QDir>
#include <QFileInfo>
#include <QSqlDriver>
#include <QSqlError>
#include <QSqlQuery>

#include <sqlite3.h> // the library that Qt's driver uses

namespace {

// Dates are kept as ISO texts, which compare like dates. The type of their column tells them from other texts in a
// result.
QString sqlType(ColumnType type)
{
    switch (type) {
    case ColumnType::Date:
        return QStringLiteral("BLOB");
    case ColumnType::Short:
    case ColumnType::Long:
        return QStringLiteral("INTEGER");
    case ColumnType::Number:
        return QStringLiteral("DOUBLE");
    case ColumnType::Logical:
        return QStringLiteral("BOOLEAN");
    case ColumnType::Graphic:
        return QStringLiteral("GRAPHIC");
    default:
        return QStringLiteral("TEXT");
    }
}

Result<> fill(const QString &name, const Table &table, QSqlDatabase &base)
{
    QStringList columns, places;
    for (const ColumnDefinition &column : table.schema().columns) {
        columns += quotedSqlName(column.name) + u' ' + sqlType(column.type);
        places += QStringLiteral("?");
    }
    const QString target = quotedSqlName(name);
    QSqlQuery query(base);
    const auto failure = [&] { return Error{query.lastError().text()}; };
    if (!query.exec("create table " + target + " (" + columns.join(u", ") + ")"))
        return failure();
    if (!query.prepare("insert into " + target + " values (" + places.join(u", ") + ")"))
        return failure();
    for (int row = 0; row < table.rowCount(); ++row) {
        for (int column = 0; column < columns.size(); ++column) {
            const QVariant value = table.cell(row, column);
            query.bindValue(column, value.metaType().id() == QMetaType::QDate
                                        ? QVariant(value.toDate().toString(Qt::ISODate))
                                        : value);
        }
        if (!query.exec())
            return failure();
    }
    return {};
}

// Commands for table files write dates as month/day/year, and a year of two digits lies in the last century.
QString isoDate(const QString &text)
{
    const QStringList parts = text.split(u'/');
    const int year = intOr(parts.value(2), 0);
    const QDate date(parts.value(2).size() == 2 ? 1900 + year : year, intOr(parts[0], 0), intOr(parts.value(1), 0));
    return parts.size() == 3 && date.isValid() ? date.toString(Qt::ISODate) : QString();
}

template <QString (*change)(QStringView)> void changeCase(sqlite3_context *context, int, sqlite3_value **values)
{
    const void *const text = sqlite3_value_text16(values[0]);
    if (!text) // null
        return;
    const qsizetype length = sqlite3_value_bytes16(values[0]) / 2;
    const QString changed = change(QStringView(static_cast<const char16_t *>(text), length));
    sqlite3_result_text16(context, changed.utf16(), int(changed.size() * 2), SQLITE_TRANSIENT);
}

} // namespace

void TableFiles::begin(const QString &path, QSqlDatabase &base)
{
    folder = path;
    loaded.clear();
    hasDates = false;
    const QVariant handle = base.driver()->handle();
    sqlite3 *const memory = *static_cast<sqlite3 *const *>(handle.constData());
    sqlite3_limit(memory, SQLITE_LIMIT_ATTACHED, 0); // there are no others, and files of other programs are no tables
    for (const auto &[name, function] :
         {std::pair("upper", &changeCase<upper>), std::pair("lower", &changeCase<lower>)})
        sqlite3_create_function(memory, name, 1, SQLITE_UTF16 | SQLITE_DETERMINISTIC, nullptr, function, nullptr,
                                nullptr);
}

// A whole path is used as it stands; any other name can't lead out of the folder.
QString TableFiles::fileOf(const QString &name) const
{
    const bool whole = QFileInfo(QDir::fromNativeSeparators(name)).isAbsolute();
    if (!whole && !isPlainFileName(name))
        return {};
    for (const char *extension : {"", ".db", ".dbf"}) {
        const QString file = name + QLatin1String(extension);
        const QString path = whole ? absoluteName(file) : storedPath(folder, file);
        const QString suffix = lower(QFileInfo(path).suffix());
        if ((suffix == u"db" || suffix == u"dbf") && QFileInfo(path).isFile())
            return path;
    }
    return {};
}

QStringList TableFiles::names() const
{
    QStringList names;
    for (const QString &file : filesIn(folder, QStringLiteral("*.db")) + filesIn(folder, QStringLiteral("*.dbf")))
        names += QFileInfo(file).completeBaseName();
    names.removeDuplicates();
    return names;
}

Result<QString> TableFiles::tableOf(const QString &name, QSqlDatabase &base)
{
    const QString file = fileOf(name);
    if (file.isEmpty() || loaded.contains(file))
        return loaded.value(file);
    const bool dbase = lower(QFileInfo(file).suffix()) == u"dbf";
    const auto table = dbase ? readDbase(file) : readTable(file);
    if (!table)
        return table.error();
    // Columns are called "clientes.nome" whether the command names the table clientes or clientes.dbf.
    QString own = QFileInfo(file).completeBaseName();
    for (const QString &taken : std::as_const(loaded)) {
        if (sameText(taken, own))
            own = QFileInfo(file).fileName();
    }
    if (const auto filled = fill(own, **table, base); !filled)
        return filled.error();
    loaded.insert(file, own);
    for (const ColumnDefinition &column : (*table)->schema().columns)
        hasDates |= column.type == ColumnType::Date;
    return own;
}

Result<QString> TableFiles::load(const QString &command, QSqlDatabase &base)
{
    const SqlScan scan = scanSql(command);
    std::vector<SqlChange> changes;
    QHash<QString, QString> renamed;
    for (const SqlScan::Piece &piece : scan.tables) {
        const auto table = tableOf(piece.name, base);
        if (!table)
            return table.error();
        if (table->isEmpty())
            continue;
        changes.push_back({piece, quotedSqlName(*table)});
        renamed.insert(piece.name, *table);
    }
    for (const SqlScan::Piece &piece : scan.commas)
        changes.push_back({piece, QStringLiteral(",")});
    for (const SqlScan::Piece &piece : scan.quoted) { // "clientes.dbf"."nome"
        if (renamed.contains(piece.name))
            changes.push_back({piece, quotedSqlName(renamed.value(piece.name))});
    }
    for (const auto *pieces : {&scan.quoted, &scan.texts}) {
        for (const SqlScan::Piece &piece : *pieces) {
            if (const QString date = hasDates ? isoDate(piece.name) : QString(); !date.isEmpty())
                changes.push_back({piece, u'\'' + date + u'\''});
        }
    }
    return changedSql(command, std::move(changes));
}
