#include "conversion/references.h"

#include "platform/text.h"

static bool isNameCharacter(QChar c)
{
    return (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_';
}

static qsizetype nameEnd(const QString &text, qsizetype from)
{
    while (from < text.size() && isNameCharacter(text[from]))
        ++from;
    return from;
}

std::optional<qsizetype> resolveColumns(QString &text, const QString &prefix, const IsName &isColumn)
{
    const QString copy = upper(text), name = prefix.chopped(1) + u'_';
    for (qsizetype at = copy.indexOf(prefix); at >= 0; at = copy.indexOf(prefix, at + 1)) {
        const qsizetype dot = at + prefix.size() - 1, end = nameEnd(copy, dot + 1);
        if (end == dot + 1)
            continue;
        if (!isColumn(name + copy.mid(dot + 1, end - dot - 1)))
            return at + 2; // the place after the first character of the prefix, counted from 1
        text[dot] = u'_';
    }
    return {};
}

std::optional<qsizetype> resolveFields(QString &text, const QSet<QString> &pages, const QSet<QString> &fields)
{
    qsizetype longest = 0;
    for (const QString &page : pages)
        longest = std::max(longest, page.size());
    QString copy = upper(text);
    for (qsizetype dot = copy.indexOf(u'.'); dot >= 0; dot = copy.indexOf(u'.', dot + 1)) {
        copy[dot] = u'_';
        qsizetype start = dot, end = dot + 1, lastDot = -1;
        // No further than a page can reach: a comment may hold thousands of dots, which count as parts of a name here.
        while (start > 0 && dot - start <= longest && isNameCharacter(copy[start - 1]))
            --start;
        const QString page = copy.mid(start, dot - start);
        if (!pages.contains(page))
            continue;
        for (; end < copy.size() && (isNameCharacter(copy[end]) || copy[end] == u'.'); ++end) {
            if (copy[end] == u'.')
                lastDot = end;
        }
        const QString rest = copy.mid(dot + 1, end - dot - 1).replace(u'.', u'_');
        if (page.isEmpty() || rest.isEmpty())
            continue;
        if (!fields.contains(page + u'_' + rest))
            return dot + 2;
        text[dot] = u'_';
        if (lastDot >= 0) {
            text[lastDot] = u'_';
            copy[lastDot] = u'_';
        }
    }
    return {};
}

QStringList readLineVariables(const QString &text)
{
    const QString copy = upper(text), word = QStringLiteral("READLN");
    QStringList names;
    for (qsizetype at = copy.indexOf(word); at >= 0; at = copy.indexOf(word, at + 1)) {
        qsizetype from = at + word.size();
        if (at > 0 && isNameCharacter(copy[at - 1]))
            continue;
        const auto skipBlanks = [&] {
            while (from < copy.size() && copy[from] == u' ')
                ++from;
        };
        skipBlanks();
        if (from >= copy.size() || copy[from++] != u'(')
            continue;
        skipBlanks();
        const qsizetype end = nameEnd(copy, from);
        const QString name = copy.mid(from, end - from);
        from = end;
        skipBlanks();
        if (!name.isEmpty() && from < copy.size() && copy[from] == u')')
            names += name;
    }
    return names;
}
