#include "platform/tabletext.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QDate>
#include <QFileInfo>
#include <QMap>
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

QString withQuotes(const QString &text, bool inCells)
{
    QString written;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        const bool looksNumbered = c == u'\\' && i + 1 < text.size() && text[i + 1] == u'x';
        if (c.unicode() < 0x20 || looksNumbered || (inCells && c == u'|'))
            written += QStringLiteral("\\x%1").arg(int(ansiByte(c)), 2, 16, QLatin1Char('0'));
        else
            written += c;
    }
    const bool ambiguous = written != written.trimmed() || written.startsWith(u'"') || written.startsWith(u'#');
    return ambiguous ? u'"' + written + u'"' : written;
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

class TextWriter
{
public:
    TextWriter(const Table &table, const QString &path)
        : table(table), columns(table.schema().columns), path(path), rowCount(table.rowCount())
    {
    }

    Result<> write()
    {
        chooseCells();
        chooseDefaults();
        writeHead();
        for (int row = 0; row < rowCount; ++row)
            if (auto written = writeRow(row); !written)
                return written;
        return replaceFile(path, text.toUtf8());
    }

private:
    QString written(int row, size_t column, bool inCells) const
    {
        const QVariant value = table.cell(row, int(column));
        if (columns[column].type == ColumnType::Number && value.isValid())
            return QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
        if (columns[column].type == ColumnType::Date)
            return value.toDate().toString(Qt::ISODate);
        return withQuotes(value.toString(), inCells);
    }

    // The key, and what else fits into a line.
    void chooseCells()
    {
        int width = 0;
        for (size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].type == ColumnType::Memo || columns[i].type == ColumnType::Graphic)
                continue;
            qsizetype longest = columns[i].name.size();
            for (int row = 0; row < rowCount; ++row)
                longest = std::max(longest, written(row, i, true).size());
            if (int(i) >= table.schema().keyColumns && width + longest > 110)
                continue;
            width += int(longest) + 3;
            cells.push_back({i, longest});
        }
    }

    bool isCell(size_t column) const
    {
        return std::any_of(cells.begin(), cells.end(), [&](const Cell &cell) { return cell.column == column; });
    }

    // What most rows have need not be said in each.
    void chooseDefaults()
    {
        defaults.resize(columns.size());
        for (size_t i = 0; i < columns.size(); ++i) {
            if (isCell(i) || columns[i].type == ColumnType::Memo || columns[i].type == ColumnType::Graphic)
                continue;
            QMap<QString, int> uses;
            for (int row = 0; row < rowCount; ++row)
                ++uses[written(row, i, false)];
            for (auto use = uses.begin(); use != uses.end(); ++use)
                if (use.value() * 2 > rowCount && rowCount > 1)
                    defaults[i] = use.key();
        }
    }

    void writeHead()
    {
        qsizetype longest = 0;
        for (const ColumnDefinition &column : columns)
            longest = std::max(longest, column.name.size());
        text = QStringLiteral("columns\n");
        for (size_t i = 0; i < columns.size(); ++i) {
            const ColumnDefinition &column = columns[i];
            const auto *type = std::find_if(std::begin(TypeNames), std::end(TypeNames),
                                            [&](const auto &known) { return known.second == column.type; });
            text += QLatin1String("    ") + column.name.leftJustified(longest + 2) + QLatin1String(type->first);
            if (hasSize(column.type) && column.size > 0)
                text += u' ' + QString::number(column.size);
            if (int(i) < table.schema().keyColumns)
                text += QLatin1String("  key");
            if (!defaults[i].isEmpty())
                text += QLatin1String("  = ") + defaults[i];
            text += u'\n';
        }
        for (const IndexDefinition &index : table.schema().indexes)
            text += QStringLiteral("index %1 = %2\n").arg(index.name, index.columns.join(u';'));
        text += QLatin1String("\nrows\n");
        writeCells([&](size_t column) { return columns[column].name; });
    }

    template <class Value> void writeCells(Value value)
    {
        QString line;
        for (const Cell &cell : cells)
            line += value(cell.column).leftJustified(cell.width) + QLatin1String(" | ");
        line.chop(3);
        if (line.isEmpty() || line[0].isSpace())
            line.replace(0, 2, QStringLiteral("\"\""));
        while (line.back().isSpace())
            line.chop(1);
        text += line + u'\n';
    }

    Result<> writeRow(int row)
    {
        writeCells([&](size_t column) { return written(row, column, true); });
        for (size_t i = 0; i < columns.size(); ++i) {
            if (isCell(i))
                continue;
            const QString start = QLatin1String("    ") + columns[i].name + QLatin1String(" =");
            const QVariant value = table.cell(row, int(i));
            if (columns[i].type == ColumnType::Graphic && value.isValid()) {
                const QString picture = QStringLiteral("%1.%2.%3%4")
                                            .arg(QFileInfo(path).completeBaseName(), columns[i].name)
                                            .arg(row + 1)
                                            .arg(endingOf(value.toByteArray()));
                if (auto saved = replaceFile(QFileInfo(path).path() + u'/' + picture, value.toByteArray()); !saved)
                    return saved;
                addDetail(start, picture);
            } else if (columns[i].type == ColumnType::Memo && value.isValid()) {
                QStringList lines = value.toString().split(QStringLiteral("\r\n"));
                addDetail(start, withQuotes(lines.takeFirst(), false));
                for (const QString &line : lines)
                    addDetail(QStringLiteral("    |"), withQuotes(line, false));
            } else if (const QString cell = written(row, i, false); cell != defaults[qsizetype(i)]) {
                addDetail(start, cell);
            }
        }
        return {};
    }

    void addDetail(const QString &start, const QString &value)
    {
        text += (value.isEmpty() ? start : start + u' ' + value) + u'\n';
    }

    static QLatin1String endingOf(const QByteArray &picture)
    {
        constexpr std::pair<const char *, const char *> endings[] = {
            {"BM", ".bmp"}, {"GIF8", ".gif"}, {"\xFF\xD8", ".jpg"}, {"\x89PNG", ".png"}};
        for (const auto &[start, ending] : endings)
            if (picture.startsWith(start))
                return QLatin1String(ending);
        return QLatin1String(".bin");
    }

    struct Cell
    {
        size_t column;
        qsizetype width;
    };
    const Table &table;
    const std::vector<ColumnDefinition> &columns;
    const QString path;
    const int rowCount;
    std::vector<Cell> cells;
    QStringList defaults;
    QString text;
};

} // namespace

Result<TablePointer> readTableText(const QString &path)
{
    return TextReader(path).read();
}

Result<> writeTableText(const Table &table, const QString &path)
{
    return TextWriter(table, path).write();
}
