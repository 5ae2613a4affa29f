#pragma once

#include <QByteArray>
#include <QString>

#include <string_view>
#include <vector>

// Reserved words and symbols. None of them can name a variable or a function.
inline constexpr std::string_view Keywords[] = {
    "SCRIPT", "CONST",  "BEGIN",   "END",  "IF",    "THEN",  "ELSE", "WHILE", "REPEAT", "UNTIL", "FOR",
    "TO",     "DOWNTO", "DO",      "TRUE", "FALSE", "AND",   "OR",   "XOR",   "DIV",    "MOD",   "NOT",
    "+",      "-",      "*",       "/",    "=",     "<>",    "<",    "<=",    ">",      ">=",    ";",
    ",",      ":=",     ":",       "(",    ")",     "[",     "]",    "VAR",   "FUNC",   "OPEN",  "INTEGER",
    "FLOAT",  "STRING", "BOOLEAN", "ADD",  "MULT",  "ARRAY", "VOID", "ALL",
};

struct TToken
{
    enum Kind { None, Blank, String, Integer, Float, Identifier, FirstWord };
    int kind = None; // one of these, or the kind of a reserved word
    QByteArray text; // identifiers in upper case, strings without their quotes
    int position = -1;
};

// The kind of a reserved word that is known when this system is compiled: word("BEGIN").
consteval int word(std::string_view text)
{
    for (size_t i = 0; i < std::size(Keywords); ++i) {
        if (Keywords[i] == text)
            return TToken::FirstWord + int(i);
    }
    throw "no reserved word";
}
int KeywordKind(QByteArrayView text); // in any letter case; Identifier for any other text

// The tokens of a text, read from the front. Throws ESyntaxError.
class TokenList
{
public:
    explicit TokenList(const QByteArray &text);

    // These step over blanks. Errors are reported at the token that was looked at last.
    bool PeekToken(int kind);
    bool AcceptToken(int kind);
    bool PeekSecondToken(int kind) const;
    bool atEnd(); // nothing but blanks remains
    const TToken *FirstToken() const { return next < tokens.size() ? &tokens[next] : nullptr; }
    TToken take() { return std::move(tokens[next++]); }
    int position() const { return current; }
    [[noreturn]] void RaiseSyntaxError(const QString &message) const;

private:
    void Tokenize(const QByteArray &text);

    std::vector<TToken> tokens;
    size_t next = 0;
    int current = -1;
};
