#include "platform/tablefile.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "tables/tableformat.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

// A set is replaced in two steps. The new files are written beside the old ones; then the table file itself gets the
// ending ".set", and from this moment the new set counts. Whoever finds a ".set" carries on with the renaming, so a
// program that ends in the middle leaves the old rows with the old texts or the new ones with the new.
const QLatin1String Written(".new"), Decided(".set");

// Files of an index or of value checks: they belong to one state of a table and are made anew with it.
bool belongsToOneState(const QString &fileName)
{
    static const QRegularExpression kinds(QStringLiteral("\\.(val|[xy](g[0-9a-f]|[0-9a-f]{2}))$"),
                                          QRegularExpression::CaseInsensitiveOption);
    return kinds.match(fileName).hasMatch();
}

void finishSet(const QString &folder, const QString &name)
{
    const QString table = storedPath(folder, name + QLatin1String(".db"));
    const QString decided = storedPath(folder, name + QLatin1String(".db") + Decided);
    if (!QFile::exists(decided))
        return;
    for (const QString &file : filesIn(folder, name + QLatin1String(".*") + Written))
        (void)moveOver(folder + u'/' + file, storedPath(folder, file.chopped(Written.size())));
    (void)moveOver(decided, table);
}

Result<> replaceSet(const QString &folder, const QString &name, const std::vector<TableFile> &files)
{
    for (const TableFile &file : files) {
        QFile beside(storedPath(folder, file.name + Written));
        (void)beside.remove(); // it may be a link
        if (beside.open(QIODevice::WriteOnly | QIODevice::NewOnly) &&
            beside.write(file.content) == file.content.size() && beside.flush())
            continue;
        const Error failure{QStringLiteral("Não foi possível gravar o arquivo %1: %2")
                                .arg(QDir::toNativeSeparators(folder + u'/' + file.name), beside.errorString())};
        for (const TableFile &written : files)
            QFile::remove(storedPath(folder, written.name + Written));
        return failure;
    }
    for (const QString &old : filesIn(folder, name + QLatin1String(".*"))) {
        const bool kept =
            std::any_of(files.begin(), files.end(), [&](const TableFile &file) { return sameText(file.name, old); });
        if (!kept && belongsToOneState(old))
            QFile::remove(folder + u'/' + old);
    }
    const QString table = name + QLatin1String(".db");
    if (auto decided = moveOver(storedPath(folder, table + Written), folder + u'/' + table + Decided); !decided)
        return decided;
    finishSet(folder, name);
    return {};
}

// The secondary indexes are never read, but they say which ones the next set must have.
std::vector<IndexDefinition> indexesOf(const QString &folder, const QString &name, const tablefiles::FileHead &head)
{
    std::vector<IndexDefinition> indexes;
    for (int number = 0; number < 16; ++number) {
        QFile file(storedPath(folder, name + QLatin1String(".XG") + QString::number(number, 16).toUpper()));
        if (!file.open(QIODevice::ReadOnly))
            break;
        const auto index = tablefiles::readHead(file.read(0x10000), file.fileName());
        if (!index || index->indexName.isEmpty())
            continue;
        // After its own columns an index repeats the key and names the block.
        const int own = int(index->columns.size()) - head.keyColumns - 1;
        IndexDefinition definition{index->indexName, {}};
        for (int i = 0; i < own; ++i)
            definition.columns += index->columns[size_t(i)].name;
        const auto known = [&](const QString &column) {
            return std::any_of(head.columns.begin(), head.columns.end(),
                               [&](const tablefiles::FileColumn &other) { return sameText(other.name, column); });
        };
        if (own > 0 && std::all_of(definition.columns.begin(), definition.columns.end(), known))
            indexes.push_back(definition);
    }
    return indexes;
}

} // namespace

Result<TablePointer> readTable(const QString &path, QStringList *damaged)
{
    const QString folder = QFileInfo(path).path(), name = QFileInfo(path).completeBaseName();
    finishSet(folder, name);
    const QString found = storedPath(folder, QFileInfo(path).fileName());
    const auto file = readFile(found);
    if (!file)
        return file.error();
    const auto head = tablefiles::readHead(*file, QFileInfo(found).fileName());
    if (!head)
        return head.error();
    QByteArray blobs;
    if (const QString beside = storedPath(folder, name + QLatin1String(".MB")); QFile::exists(beside)) {
        auto read = readFile(beside);
        if (!read)
            return read.error();
        blobs = *std::move(read);
    }
    return tablefiles::readRows(*file, *head, blobs, QFileInfo(found).completeBaseName(),
                                indexesOf(folder, name, *head), damaged);
}

Result<> writeTable(const Table &table, const QString &folder)
{
    const QString name = table.schema().name;
    if (!isPlainFileName(name))
        return Error{QStringLiteral("Nome de tabela inválido: %1").arg(name)};
    finishSet(folder, name);
    uchar count = 1;
    if (QFile old(storedPath(folder, name + QLatin1String(".db"))); old.open(QIODevice::ReadOnly))
        if (const QByteArray head = old.read(0x58); head.size() == 0x58)
            count = uchar(head[0x2D]) == 0xFF ? 1 : uchar(head[0x2D] + 1);
    const auto files = tableFiles(table, quint32(QDateTime::currentSecsSinceEpoch()), count);
    if (!files)
        return files.error();
    return replaceSet(folder, name, *files);
}
