#include "formats/contents.h"

#include "platform/text.h"

QStringList memoContent(QStringView typed, int lines, int width)
{
    QStringList content = linesOf(typed);
    content = content.first(qBound(qsizetype(0), qsizetype(lines), content.size()));
    for (QString &line : content)
        line.truncate(qMax(0, width));
    return content;
}

QStringList copyTexts(const QStringList &texts, int copies)
{
    QStringList result;
    for (int copy = 0; copy < copies; ++copy)
        result += texts.value(copy, QStringLiteral("")).left(LongestContent);
    return result;
}

QStringList groupItems(const QStringList &rows)
{
    QStringList items;
    for (const QString &row : rows.first(qMin<qsizetype>(rows.size(), MostGroupItems)))
        if (!row.trimmed().isEmpty())
            items += row.left(LongestContent);
    return items;
}
