#include "platform/tabletext.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QDate>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr std::pair<const char *, ColumnType> TypeNames[] = {
    {"text", ColumnType::Text}, {"date", ColumnType::Date},       {"short", ColumnType::Short},
    {"long", ColumnType::Long}, {"number", ColumnType::Number},   {"logical", ColumnType::Logical},
    {"memo", ColumnType::Memo}, {"graphic", ColumnType::Graphic},
};

bool isText(ColumnType type)
{
    return type == ColumnType::Text || type == ColumnType::Memo;
}

bool hasSize(ColumnType type)
{
    return isText(type) || type == ColumnType::Graphic;
}

QString withoutQuotes(QStringView written)
{
    written = written.trimmed();
    if (written.size() >= 2 && written.front() == u'"' && written.back() == u'"')
        written = written.sliced(1, written.size() - 2);
    QString text = written.toString();
    static const QRegularExpression numbered(QStringLiteral("\\\\x([0-9A-Fa-f]{2})"));
    qsizetype from = 0;
    for (auto found = numbered.match(text); found.hasMatch(); found = numbered.match(text, from)) {
        text.replace(found.capturedStart(), 4, ansiCharacter(uchar(found.captured(1).toInt(nullptr, 16))));
        from = found.capturedStart() + 1;
    }
    return text;
}

class TextReader
{
public:
    explicit TextReader(const QString &path) : path(path) {}

    Result<TablePointer> read()
    {
        const auto content = readFile(path);
        if (!content)
            return content.error();
        const QString text = QString::fromUtf8(*content);
        if (!fitsAnsi(text))
            return Error{QStringLiteral("%1 tem caracteres que as tabelas não conhecem").arg(path)};
        schema.name = QFileInfo(path).completeBaseName();
        for (const QString &line : linesOf(text)) {
            ++lineNumber;
            const QStringView words = QStringView(line).trimmed();
            if (words.isEmpty() || words.startsWith(u'#'))
                continue;
            const bool understood = line[0].isSpace() ? readDetail(words) : readStart(words);
            if (!understood)
                return Error{QStringLiteral("%1, linha %2: %3").arg(path).arg(lineNumber).arg(problem)};
        }
        if (!finishRow())
            return Error{QStringLiteral("%1: %2").arg(path, problem)};
        if (!table)
            return Error{QStringLiteral("%1 não tem registros nem os nomes das colunas deles").arg(path)};
        return table;
    }

private:
    bool fail(const QString &text)
    {
        problem = text;
        return false;
    }

    bool readStart(QStringView words)
    {
        if (table)
            return finishRow() && startRow(words);
        if (rowsBegin)
            return readHeading(words);
        if (words == QLatin1String("columns"))
            return true;
        if (words.startsWith(QLatin1String("index "))) {
            const qsizetype sign = words.indexOf(u'=');
            QStringList columns = words.sliced(sign + 1).toString().split(u';');
            for (QString &column : columns)
                column = column.trimmed();
            schema.indexes.push_back({words.sliced(6, std::max<qsizetype>(0, sign - 6)).trimmed().toString(), columns});
            return sign > 6 || fail(QStringLiteral("o índice não tem colunas"));
        }
        rowsBegin = words == QLatin1String("rows");
        return rowsBegin || fail(QStringLiteral("esperado \"columns\", \"index\" ou \"rows\""));
    }

    bool readHeading(QStringView words)
    {
        for (const QStringView name : words.split(u'|')) {
            cells.push_back(schema.position(name.trimmed()));
            if (cells.back() < 0)
                return fail(QStringLiteral("a coluna %1 não existe").arg(name.trimmed()));
        }
        table = std::make_shared<Table>(schema);
        return true;
    }

    bool readDetail(QStringView words)
    {
        if (!table)
            return readColumn(words);
        if (!rowOpen)
            return fail(QStringLiteral("o valor não pertence a nenhum registro"));
        if (words.startsWith(u'|')) {
            if (lastValue < 0 || !isText(schema.columns[size_t(lastValue)].type))
                return fail(QStringLiteral("não há texto que esta linha continue"));
            row[lastValue] = row[lastValue].toString() + QLatin1String("\r\n") + withoutQuotes(words.sliced(1));
            return true;
        }
        const qsizetype sign = words.indexOf(u'=');
        lastValue = schema.position(words.first(std::max<qsizetype>(0, sign)).trimmed());
        if (lastValue < 0)
            return fail(QStringLiteral("esperado \"COLUNA = valor\""));
        return readValue(lastValue, words.sliced(sign + 1), row[lastValue]);
    }

    bool readColumn(QStringView words)
    {
        const qsizetype sign = words.indexOf(u'=');
        QStringList parts = words.first(sign < 0 ? words.size() : sign).toString().simplified().split(u' ');
        ColumnDefinition column{parts.takeFirst()};
        const QString name = parts.isEmpty() ? QString() : parts.takeFirst();
        const auto *type = std::find_if(std::begin(TypeNames), std::end(TypeNames),
                                        [&](const auto &known) { return name == QLatin1String(known.first); });
        if (type == std::end(TypeNames))
            return fail(QStringLiteral("a coluna %1 não tem tipo").arg(column.name));
        column.type = type->second;
        if (hasSize(column.type) && !parts.isEmpty())
            column.size = intOr(parts.takeFirst(), 0);
        if (isText(column.type) && (column.size < 1 || column.size > 255))
            return fail(QStringLiteral("a coluna %1 não tem tamanho").arg(column.name));
        const bool key = parts.removeOne(QStringLiteral("key"));
        if (!parts.isEmpty())
            return fail(QStringLiteral("não entendido: %1").arg(parts.first()));
        if (key && schema.keyColumns++ != int(schema.columns.size()))
            return fail(QStringLiteral("as colunas da chave vêm primeiro"));
        schema.columns.push_back(column);
        defaults += QVariant();
        return sign < 0 || readValue(int(defaults.size()) - 1, words.sliced(sign + 1), defaults.last());
    }

    bool startRow(QStringView words)
    {
        row = defaults;
        rowOpen = true;
        lastValue = -1;
        const auto written = words.split(u'|');
        if (written.size() > qsizetype(cells.size()))
            return fail(QStringLiteral("há mais valores do que colunas"));
        for (size_t i = 0; i < cells.size(); ++i)
            if (!readValue(cells[i], qsizetype(i) < written.size() ? written[qsizetype(i)] : QStringView(),
                           row[cells[i]]))
                return false;
        return true;
    }

    bool readValue(int position, QStringView written, QVariant &value)
    {
        const ColumnDefinition &column = schema.columns[size_t(position)];
        const QString text = withoutQuotes(written);
        value = QVariant();
        bool understood = true;
        if (text.isEmpty())
            return true;
        switch (column.type) {
        case ColumnType::Text:
            understood = text.size() <= column.size;
            value = text;
            break;
        case ColumnType::Memo:
            value = text;
            break;
        case ColumnType::Date:
            value = QDate::fromString(text, Qt::ISODate);
            understood = value.toDate().isValid();
            break;
        case ColumnType::Short:
        case ColumnType::Long:
            value = text.toInt(&understood);
            break;
        case ColumnType::Number:
            value = text.toDouble(&understood);
            break;
        case ColumnType::Logical:
            value = text == QLatin1String("true");
            understood = value.toBool() || text == QLatin1String("false");
            break;
        case ColumnType::Graphic: {
            const auto picture = readFile(storedPath(QFileInfo(path).path(), text));
            if (!picture)
                return fail(picture.error().text);
            value = *picture;
            break;
        }
        }
        return understood || fail(QStringLiteral("%1 não aceita \"%2\"").arg(column.name, text));
    }

    bool finishRow()
    {
        if (!rowOpen)
            return true;
        rowOpen = false;
        const auto added = table->appendRow(row);
        return added || fail(added.error().text + QStringLiteral(" (no registro acima)"));
    }

    const QString path;
    Schema schema;
    TablePointer table;
    QVariantList defaults, row;
    std::vector<int> cells; // columns of a row's first line
    int lineNumber = 0, lastValue = -1;
    bool rowsBegin = false, rowOpen = false;
    QString problem;
};

} // namespace

Result<TablePointer> readTableText(const QString &path)
{
    return TextReader(path).read();
}
