#include "sql/scanner.h"

#include <algorithm>

namespace {

bool isWordCharacter(QChar c)
{
    return c.isLetterOrNumber() || c == u'_' || c == u'$';
}

class Scanner
{
public:
    explicit Scanner(const QString &command) : text(command) {}

    SqlScan scan()
    {
        while (place < text.size()) {
            const QChar c = text[place];
            if (skipsComment())
                continue;
            if (isQuote(c)) {
                (c == u'"' ? found.quoted : found.texts).push_back(takeQuoted());
            } else if (isWordCharacter(c)) {
                takeKeyword();
            } else if (c == u'(') {
                inSubstring.push_back(word == u"SUBSTRING");
                ++place;
            } else if (c == u')') {
                if (!inSubstring.empty())
                    inSubstring.pop_back();
                ++place;
            } else if (c == u':' && isParameter()) {
                const qsizetype start = place++;
                const QString name = takeWord();
                found.parameters.push_back({start, place - start, name});
            } else {
                ++place;
            }
        }
        return found;
    }

private:
    QChar at(qsizetype i) const { return i >= 0 && i < text.size() ? text[i] : QChar(); }

    // A type cast ("::date") and a time of day are no parameters.
    bool isParameter() const
    {
        const QChar first = at(place + 1);
        return at(place - 1) != u':' && (first.isLetter() || first == u'_');
    }

    bool skipsComment()
    {
        const bool line = at(place) == u'-' && at(place + 1) == u'-';
        if (!line && !(at(place) == u'/' && at(place + 1) == u'*'))
            return false;
        const qsizetype end = line ? text.indexOf(u'\n', place) : text.indexOf(u"*/", place + 2);
        place = end < 0 ? text.size() : end + (line ? 1 : 2);
        return true;
    }

    void skipBlanks()
    {
        while (place < text.size() && (text[place].isSpace() || skipsComment())) {
            if (at(place).isSpace())
                ++place;
        }
    }

    QString takeWord()
    {
        const qsizetype start = place;
        while (place < text.size() && isWordCharacter(text[place]))
            ++place;
        return text.mid(start, place - start);
    }

    static bool isQuote(QChar c) { return c == u'"' || c == u'\''; }

    SqlScan::Piece takeQuoted()
    {
        const qsizetype start = place, end = text.indexOf(text[start], start + 1);
        place = end < 0 ? text.size() : end + 1;
        return {start, place - start, text.mid(start + 1, place - start - 2)};
    }

    void takeKeyword()
    {
        const qsizetype start = place;
        word = takeWord().toUpper();
        if (!inSubstring.empty() && inSubstring.back() && (word == u"FROM" || word == u"FOR"))
            found.commas.push_back({start, place - start, word});
        else if (word == u"FROM" || word == u"JOIN")
            takeTables();
    }

    // One name, or several with commas between them, each with or without an alias.
    void takeTables()
    {
        for (;;) {
            skipBlanks();
            if (isQuote(at(place))) {
                found.tables.push_back(takeQuoted());
            } else {
                const qsizetype start = place;
                while (place < text.size() && (isWordCharacter(text[place]) || text[place] == u'.'))
                    ++place;
                if (place == start)
                    return; // a query in parentheses: its own FROM follows
                found.tables.push_back({start, place - start, text.mid(start, place - start)});
            }
            const qsizetype after = place;
            skipBlanks();
            if (takeWord().compare(u"AS", Qt::CaseInsensitive) == 0) {
                skipBlanks();
                takeWord();
            }
            skipBlanks();
            if (at(place) != u',') {
                place = after; // what follows may be the next JOIN
                return;
            }
            ++place;
        }
    }

    const QString &text;
    qsizetype place = 0;
    QString word;                  // the last one, in capitals
    std::vector<bool> inSubstring; // for each open parenthesis
    SqlScan found;
};

} // namespace

SqlScan scanSql(const QString &command)
{
    return Scanner(command).scan();
}

QString changedSql(const QString &command, std::vector<SqlChange> changes)
{
    std::sort(changes.begin(), changes.end(),
              [](const SqlChange &a, const SqlChange &b) { return a.piece.start < b.piece.start; });
    QString text;
    qsizetype place = 0;
    for (const SqlChange &change : changes) {
        text += QStringView(command).mid(place, change.piece.start - place);
        text += change.text;
        place = change.piece.start + change.piece.length;
    }
    return text.append(QStringView(command).mid(place));
}

QString quotedSqlName(const QString &name)
{
    return u'"' + QString(name).replace("\"", "\"\"") + u'"';
}

bool isSqlName(QStringView name)
{
    return !name.isEmpty() && std::all_of(name.begin(), name.end(), [](QChar c) {
        return c == u'_' || (c.unicode() < 0x80 && c.isLetterOrNumber());
    });
}
