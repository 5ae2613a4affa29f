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
    Scanner(const QString &command, SqlDialect dialect) : text(command), dialect(dialect) {}

    SqlScan scan()
    {
        while (place < text.size()) {
            const QChar c = text[place];
            if (skipsComment())
                continue;
            found.isSeveral |= ended && !c.isSpace() && c != u';';
            if (isQuote(c)) {
                (c == u'"' ? found.quoted : found.texts).push_back(takeQuoted());
            } else if (skipsOtherQuoted()) {
                continue;
            } else if (isWordCharacter(c)) {
                takeKeyword();
            } else if (c == u'(') {
                inSubstring.push_back(word == u"SUBSTRING");
                ++place;
            } else if (c == u')') {
                if (!inSubstring.empty())
                    inSubstring.pop_back();
                ++place;
            } else if (c == u';') {
                ended = true;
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
        const qsizetype start = place;
        place += 2;
        if (line) {
            while (place < text.size() && text[place] != u'\n' && text[place] != u'\r')
                ++place;
        } else {
            skipBlock();
        }
        found.comments.push_back({start, place - start, {}});
        return true;
    }

    // Behind its beginning.
    void skipBlock()
    {
        for (int depth = 1; depth > 0 && place < text.size(); ++place) {
            const bool opens = at(place) == u'/' && at(place + 1) == u'*',
                       closes = at(place) == u'*' && at(place + 1) == u'/';
            if (closes || (opens && dialect != SqlDialect::Standard)) {
                depth += opens ? 1 : -1;
                ++place;
            }
        }
    }

    // $$text$$ and $tag$text$tag$ of PostgreSQL, [name] of SQL Server.
    bool skipsOtherQuoted()
    {
        QString close;
        if (dialect == SqlDialect::Transact && at(place) == u'[') {
            close = u']';
        } else if (dialect == SqlDialect::Postgres && at(place) == u'$' && !at(place + 1).isDigit()) {
            qsizetype end = place + 1;
            while (at(end) == u'_' || at(end).isLetterOrNumber())
                ++end;
            if (at(end) == u'$')
                close = text.mid(place, end + 1 - place);
        }
        if (close.isEmpty())
            return false;
        const qsizetype end = text.indexOf(close, place + close.size());
        place = end < 0 ? text.size() : end + close.size();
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
        checkStatement(word);
        if (word == u"E" && at(place) == u'\'') // a quote behind a backslash belongs to the text
            skipEscaped();
        else if (!inSubstring.empty() && inSubstring.back() && (word == u"FROM" || word == u"FOR"))
            found.commas.push_back({start, place - start, word});
        else if (word == u"FROM" || word == u"JOIN")
            takeTables();
    }

    // A text in quotes that follows on another line is a part of it.
    void skipEscaped()
    {
        while (at(place) == u'\'') {
            for (++place; place < text.size(); ++place) {
                if (text[place] == u'\\' || (text[place] == u'\'' && at(place + 1) == u'\''))
                    ++place;
                else if (text[place] == u'\'')
                    break;
            }
            const qsizetype end = ++place;
            skipBlanks();
            if (at(place) != u'\'')
                place = end;
        }
    }

    // SQL Server needs nothing between two statements. These words can't stand in a query, not even as names.
    void checkStatement(const QString &upperWord)
    {
        if (firstWord.isEmpty())
            firstWord = upperWord;
        static const QStringList beginnings = {"ALTER",    "BACKUP",   "CREATE", "DBCC",    "DECLARE", "DELETE",
                                               "DENY",     "DROP",     "EXEC",   "EXECUTE", "GRANT",   "IF",
                                               "INSERT",   "KILL",     "MERGE",  "RESTORE", "REVOKE",  "SET",
                                               "SHUTDOWN", "TRUNCATE", "UPDATE", "WAITFOR", "WHILE"};
        if (dialect == SqlDialect::Transact && firstWord == u"SELECT" && beginnings.contains(upperWord))
            found.isSeveral = true;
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
            const QString alias = takeWord().toUpper();
            checkStatement(alias);
            if (alias == u"AS") {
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
    const SqlDialect dialect;
    qsizetype place = 0;
    QString word, firstWord;       // the last one and the first one, in capitals
    bool ended = false;            // by a ";"
    std::vector<bool> inSubstring; // for each open parenthesis
    SqlScan found;
};

} // namespace

SqlScan scanSql(const QString &command, SqlDialect dialect)
{
    return Scanner(command, dialect).scan();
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
