#include "platform/tablefile.h"

#include "platform/files.h"
#include "platform/text.h"

#include <QDate>
#include <QFileInfo>
#include <QtEndian>

namespace {

constexpr int ColumnList = 0x20, ColumnSize = 32;

struct DbaseColumn
{
    int offset = 0, width = 0;
    ColumnType type = ColumnType::Text;
};

// Whole numbers of up to nine digits fit into a long one.
ColumnType typeOf(char letter, int width, int decimals)
{
    switch (letter) {
    case 'N':
    case 'F':
        return decimals == 0 && width < 10 ? ColumnType::Long : ColumnType::Number;
    case 'D':
        return ColumnType::Date;
    case 'L':
        return ColumnType::Logical;
    default:
        return ColumnType::Text;
    }
}

QVariant valueOf(ColumnType type, const QString &text)
{
    bool ok = false;
    const double number = text.trimmed().toDouble(&ok);
    switch (type) {
    case ColumnType::Date: {
        const QDate date = QDate::fromString(text, QStringLiteral("yyyyMMdd"));
        return date.isValid() ? QVariant(date) : QVariant();
    }
    case ColumnType::Logical:
        return text == QLatin1String("?") ? QVariant() : QVariant(QStringLiteral("TtYyJjSs").contains(text));
    case ColumnType::Long:
    case ColumnType::Number:
        return ok && qIsFinite(number) ? QVariant(number) : QVariant();
    default:
        return text;
    }
}

} // namespace

Result<TablePointer> readDbase(const QString &path)
{
    const auto file = readFile(path);
    if (!file)
        return file.error();
    const QByteArray &bytes = *file;
    const Error damaged{QStringLiteral("O arquivo %1 está danificado ou não é uma tabela dBASE").arg(path)};
    if (bytes.size() < ColumnList + 1 || (bytes[0] & 7) != 3)
        return damaged;
    const quint32 rowCount = qFromLittleEndian<quint32>(bytes.constData() + 4);
    const int headerSize = qFromLittleEndian<quint16>(bytes.constData() + 8);
    const int rowLength = qFromLittleEndian<quint16>(bytes.constData() + 10);
    const int language = uchar(bytes[0x1D]);
    const bool pc = language == 0x01 || language == 0x02 || language == 0x1B;
    const auto textOf = [&](qsizetype offset, qsizetype length) {
        const QByteArrayView part = QByteArrayView(bytes).sliced(offset, length);
        return pc ? fromPc850(part) : fromAnsi(part);
    };

    Schema schema{QFileInfo(path).completeBaseName(), {}, 0, {}};
    std::vector<DbaseColumn> columns;
    int width = 1; // the deletion mark
    for (int at = ColumnList; at + ColumnSize <= headerSize && at + ColumnSize <= bytes.size() && bytes[at] != 0x0D;
         at += ColumnSize) {
        const DbaseColumn column{width, uchar(bytes[at + 16]),
                                 typeOf(bytes[at + 11], uchar(bytes[at + 16]), bytes[at + 17])};
        const qsizetype nameLength = qsizetype(qstrnlen(bytes.constData() + at, 11));
        schema.columns.push_back({textOf(at, nameLength).trimmed(), column.type, column.width});
        columns.push_back(column);
        width += column.width;
    }
    if (columns.empty() || width > rowLength)
        return damaged;

    auto table = std::make_shared<Table>(schema);
    for (quint32 row = 0; row < rowCount; ++row) {
        const qint64 start = headerSize + qint64(row) * rowLength;
        if (start + width > bytes.size())
            return damaged;
        if (bytes[start] == '*')
            continue;
        QVariantList cells;
        for (const DbaseColumn &column : columns) {
            QString text = textOf(start + column.offset, column.width);
            while (text.endsWith(u' ') || text.endsWith(QChar(0)))
                text.chop(1);
            cells += text.isEmpty() ? QVariant() : valueOf(column.type, text);
        }
        if (auto added = table->appendRow(cells); !added)
            return added.error();
    }
    return table;
}
