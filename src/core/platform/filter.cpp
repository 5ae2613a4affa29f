#include "filter.h"

#include "platform/text.h"

#include <cstring>

class Filter::Parser
{
public:
    explicit Parser(const QString &text) : text(text) { advance(); }

    Result<Condition> condition()
    {
        Condition whole = list(Kind::Any);
        if (!failed && kind != Token::End)
            fail();
        if (failed)
            return Error{QStringLiteral("O filtro \"%1\" tem um erro na posição %2").arg(text).arg(start + 1)};
        return whole;
    }

private:
    enum class Token { End, Word, Number, Text, Sign };

    void fail()
    {
        failed = true;
        kind = Token::End;
    }

    void advance()
    {
        while (at < text.size() && text[at].isSpace())
            ++at;
        start = at;
        if (at == text.size()) {
            kind = Token::End;
            return;
        }
        const QChar first = text[at];
        const bool digit = first.isDigit() || (first == u'-' && at + 1 < text.size() && text[at + 1].isDigit());
        if (first == u'\'' || first == u'"')
            return readText(first);
        if (digit || first.isLetter() || first == u'_') {
            kind = digit ? Token::Number : Token::Word;
            do
                ++at;
            while (at < text.size() &&
                   (text[at].isLetterOrNumber() || text[at] == u'_' || (digit && text[at] == u'.')));
        } else {
            kind = Token::Sign;
            at += text.mid(at, 2) == QLatin1String("<>") ? 2 : 1;
        }
        token = text.mid(start, at - start);
    }

    // A quote inside the text is written twice.
    void readText(QChar quote)
    {
        kind = Token::Text;
        token.clear();
        for (++at; at < text.size(); ++at) {
            if (text[at] == quote && ++at < text.size() && text[at] != quote)
                return;
            if (at == text.size())
                return;
            token += text[at];
        }
        fail();
    }

    bool take(Token wanted, QLatin1String value)
    {
        if (kind != wanted || token.compare(value, Qt::CaseInsensitive) != 0)
            return false;
        advance();
        return true;
    }

    Condition list(Kind joined)
    {
        Condition all;
        all.kind = joined;
        const QLatin1String word(joined == Kind::Any ? "or" : "and");
        do
            all.parts.push_back(joined == Kind::Any ? list(Kind::All) : single());
        while (!failed && take(Token::Word, word));
        return all.parts.size() == 1 ? Condition(all.parts.front()) : all;
    }

    Condition single()
    {
        if (take(Token::Sign, QLatin1String("("))) {
            if (++depth > 100)
                fail();
            Condition inner = failed ? Condition() : list(Kind::Any);
            --depth;
            if (!take(Token::Sign, QLatin1String(")")))
                fail();
            return inner;
        }
        Condition test;
        test.kind = Kind::Comparison;
        test.column = token;
        if (kind != Token::Word)
            fail();
        advanceUnlessFailed();
        test.less = token == QLatin1String("<") || token == QLatin1String("<>");
        test.greater = token == QLatin1String(">") || token == QLatin1String("<>");
        test.equal = token == QLatin1String("=");
        if (kind != Token::Sign || !(test.less || test.greater || test.equal))
            fail();
        advanceUnlessFailed();
        bool ok = kind == Token::Text;
        test.literal = token;
        if (kind == Token::Number)
            test.literal = token.toDouble(&ok);
        if (!ok)
            fail();
        advanceUnlessFailed();
        return test;
    }

    void advanceUnlessFailed()
    {
        if (!failed)
            advance();
    }

    QString text, token;
    Token kind = Token::End;
    qsizetype at = 0, start = 0;
    int depth = 0;
    bool failed = false;
};

Result<Filter> Filter::parse(const QString &text)
{
    Filter filter;
    if (text.trimmed().isEmpty())
        return filter;
    auto condition = Parser(text).condition();
    if (!condition)
        return condition.error();
    filter.top = *std::move(condition);
    return filter;
}

Result<> Filter::resolve(const Table::Storage &table)
{
    return isEmpty() ? Result<>() : resolve(top, table);
}

Result<> Filter::resolve(Condition &condition, const Table::Storage &table)
{
    Result<> outcome;
    for (Condition &part : condition.parts)
        if (const auto resolved = resolve(part, table); !resolved)
            outcome = resolved;
    if (condition.kind != Kind::Comparison)
        return outcome;

    const int position = table.schema.position(condition.column);
    condition.known = position >= 0 && !table.places[size_t(position)].isBlob();
    if (!condition.known)
        return Error{
            QStringLiteral("A coluna %1 do filtro não existe na tabela %2").arg(condition.column, table.schema.name)};
    condition.place = table.places[size_t(position)];
    condition.text = toAnsi(condition.literal.toString());
    bool ok = true;
    condition.number = condition.literal.toDouble(&ok);
    if (!ok && condition.place.type != ColumnType::Text)
        return Error{QStringLiteral("A coluna %1 do filtro pede um número").arg(condition.column)};
    return outcome;
}

bool Filter::holds(const Condition &condition, RowView row)
{
    switch (condition.kind) {
    case Kind::All:
        return std::all_of(condition.parts.begin(), condition.parts.end(),
                           [&](const Condition &part) { return holds(part, row); });
    case Kind::Any:
        return std::any_of(condition.parts.begin(), condition.parts.end(),
                           [&](const Condition &part) { return holds(part, row); });
    case Kind::Comparison:
        break;
    }
    const CellPlace &place = condition.place;
    if (condition.known && place.type == ColumnType::Text) {
        const char *cell = reinterpret_cast<const char *>(row.fixed + place.offset);
        const QByteArrayView value(cell, qsizetype(qstrnlen(cell, size_t(place.width))));
        const int difference = value.compare(condition.text);
        return difference < 0 ? condition.less : difference > 0 ? condition.greater : condition.equal;
    }
    if (!condition.known || isNullAt(place, row))
        return condition.less && condition.greater;
    const double value = numberAt(place, row);
    return value < condition.number ? condition.less : value > condition.number ? condition.greater : condition.equal;
}
