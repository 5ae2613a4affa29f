#include "language/tokenizer.h"

#include "language/errors.h"
#include "platform/text.h"

#include <array>

namespace {

enum State : quint8 {
    Start,
    Blanks,
    Comment,
    Slash,
    LineComment,
    CharCode,
    CharDecimal,
    CharHexStart,
    CharHex,
    Identifier,
    Integer,
    Fraction,
    Exponent,
    ExponentSign,
    ExponentDigits,
    HexStart,
    HexNumber,
    InString,
    StringQuote,
    Colon,
    Less,
    Greater,
    End,
};

struct StateInfo
{
    const char *error; // for a character that fits no transition
    int kind = TToken::None;
};
constexpr StateInfo States[] = {
    {"Invalid character"},
    {"", TToken::Blank},
    {"Comment"},
    {"SlashComment"},
    {"SlashComment", TToken::Blank},
    {"Number expected"},
    {"CharF", TToken::String},
    {"Hexadezimal number expected"},
    {"Hexadezimal number expected", TToken::String},
    {"Character or number expected", TToken::Identifier},
    {"Number, point or exponent expected", TToken::Integer},
    {"Number or exponent expected", TToken::Float},
    {"Number or minus expected"},
    {"Number expected"},
    {"Number expected", TToken::Float},
    {"Hexadezimal number expected"},
    {"Hexadezimal number expected", TToken::Integer},
    {"End of string not found."},
    {"String expected", TToken::String},
    {"\"=\" expected."},
    {"\">\" or \"=\" expected"},
    {"\"=\" expected."},
    {"Final"},
};

enum Action : quint8 { Refuse, Take, Skip, Look }; // Look leaves the character to the next state

#define BLANKS "\t\n\r "
#define DIGITS "0123456789"
#define HEX DIGITS "ABCDEFabcdef"
#define LETTERS "ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz"
#define AFTER_WORD BLANKS "()*+,-/:;<=>[]"
#define AFTER_CODE AFTER_WORD "#'"
#define AFTER_STRING AFTER_WORD "#"
#define AFTER_COMPARISON BLANKS "#$'()*+,-/:;<=>[]" DIGITS LETTERS
#define ANY "" // every character that no line above takes

struct Transition
{
    State from;
    std::string_view characters;
    Action action;
    State to;
};
constexpr Transition Transitions[] = {
    {Start, "#", Skip, CharCode},
    {Start, LETTERS, Take, Identifier},
    {Start, DIGITS, Take, Integer},
    {Start, "'", Skip, InString},
    {Start, "*+-=(),;[]", Take, End},
    {Start, "/", Take, Slash},
    {Start, "<", Take, Less},
    {Start, ">", Take, Greater},
    {Start, ":", Take, Colon},
    {Start, BLANKS, Skip, Blanks},
    {Start, "{", Skip, Comment},
    {Start, "$", Skip, HexStart},
    {Blanks, BLANKS, Skip, Blanks},
    {Blanks, ANY, Look, End},
    {Comment, "}", Skip, Start},
    {Comment, ANY, Skip, Comment},
    {Slash, "/", Skip, LineComment},
    {Slash, ANY, Look, End},
    {LineComment, "\r", Skip, End},
    {LineComment, ANY, Skip, LineComment},
    {CharCode, DIGITS, Take, CharDecimal},
    {CharCode, "$", Skip, CharHexStart},
    {CharDecimal, DIGITS, Take, CharDecimal},
    {CharDecimal, AFTER_CODE, Look, End},
    {CharHexStart, HEX, Take, CharHex},
    {CharHex, HEX, Take, CharHex},
    {CharHex, AFTER_CODE, Look, End},
    {Identifier, DIGITS LETTERS, Take, Identifier},
    {Identifier, AFTER_WORD, Look, End},
    {Integer, DIGITS, Take, Integer},
    {Integer, ".", Take, Fraction},
    {Integer, "Ee", Take, Exponent},
    {Integer, AFTER_WORD, Look, End},
    {Fraction, DIGITS, Take, Fraction},
    {Fraction, "Ee", Take, Exponent},
    {Fraction, AFTER_WORD, Look, End},
    {Exponent, "+-", Take, ExponentSign},
    {Exponent, DIGITS, Take, ExponentDigits},
    {ExponentSign, DIGITS, Take, ExponentDigits},
    {ExponentDigits, DIGITS, Take, ExponentDigits},
    {ExponentDigits, AFTER_WORD, Look, End},
    {HexStart, HEX, Take, HexNumber},
    {HexNumber, HEX, Take, HexNumber},
    {HexNumber, AFTER_WORD, Look, End},
    {InString, "'", Skip, StringQuote},
    {InString, "\r", Refuse, End},
    {InString, ANY, Take, InString},
    {StringQuote, "'", Take, InString},
    {StringQuote, AFTER_STRING, Look, End},
    {Colon, "=", Take, End},
    {Colon, ANY, Look, End},
    {Less, "=>", Take, End},
    {Less, AFTER_COMPARISON, Look, End},
    {Greater, "=", Take, End},
    {Greater, AFTER_COMPARISON, Look, End},
};

struct Step
{
    Action action = Refuse;
    State to = End;
    bool set = false;
};
using Automaton = std::array<std::array<Step, 256>, End>;

constexpr Automaton Steps = [] {
    Automaton steps{};
    for (const Transition &transition : Transitions) {
        auto fill = [&](uchar character) {
            if (Step &step = steps[transition.from][character]; !step.set)
                step = {transition.action, transition.to, true};
        };
        for (char character : transition.characters)
            fill(uchar(character));
        for (int character = 0; transition.characters.empty() && character < 256; ++character)
            fill(uchar(character));
    }
    return steps;
}();

[[noreturn]] void refuse(const QString &message, qsizetype position)
{
    throw ESyntaxError{message, int(position)};
}

// Higher digits wrap: FFFFFFFF is -1.
int HexToInt(const QByteArray &digits)
{
    return int(digits.toUInt(nullptr, 16));
}

void finish(TToken &token, State last, qsizetype position)
{
    if (last == HexNumber || last == CharHex) {
        if (token.text.size() > 8)
            refuse(QStringLiteral("Invalid hexadezimal constant \"%1\"").arg(fromAnsi(token.text)), position);
        token.text = QByteArray::number(HexToInt(token.text));
    }
    if (last == CharDecimal || last == CharHex) {
        bool valid = false;
        const int code = token.text.toInt(&valid);
        if (!valid || code < 0 || code > 255)
            refuse(QStringLiteral("Invalid char constant \"%1\"").arg(fromAnsi(token.text)), position);
        token.text = QByteArray(1, char(code));
    }
    if (token.kind == TToken::None || token.kind == TToken::Identifier) {
        token.kind = KeywordKind(token.text);
        if (token.kind == TToken::Identifier)
            token.text = token.text.toUpper();
    }
}

} // namespace

int KeywordKind(QByteArrayView text)
{
    for (size_t i = 0; i < std::size(Keywords); ++i) {
        const QByteArrayView keyword(Keywords[i].data(), qsizetype(Keywords[i].size()));
        if (keyword.size() == text.size() && text.compare(keyword, Qt::CaseInsensitive) == 0)
            return TToken::FirstWord + int(i);
    }
    return TToken::Identifier;
}

TokenList::TokenList(const QByteArray &text)
{
    Tokenize(text + ' '); // so that the last token is ended like every other
}

void TokenList::Tokenize(const QByteArray &text)
{
    TToken token;
    State state = Start;
    for (qsizetype i = 0; i < text.size();) {
        const char character = text[i];
        const Step &step = Steps[state][uchar(character)];
        if (step.action == Refuse) {
            refuse(QStringLiteral("%1 (\"%2\", %3)")
                       .arg(QLatin1StringView(States[state].error), QString(ansiCharacter(uchar(character))))
                       .arg(int(uchar(character))),
                   i + 1);
        }
        if (step.action == Take) {
            token.text += character;
            if (token.position < 0)
                token.position = int(i + 1);
        }
        if (step.action != Look)
            ++i;
        if (step.to != End) {
            if (const int kind = States[step.to].kind)
                token.kind = kind;
            state = step.to;
            continue;
        }
        finish(token, state, i + 1);
        tokens.push_back(std::move(token));
        token = {};
        state = Start;
    }
}

bool TokenList::atEnd()
{
    while (next < tokens.size() && tokens[next].kind == TToken::Blank)
        ++next;
    return next == tokens.size();
}

bool TokenList::PeekToken(int kind)
{
    if (atEnd())
        return false;
    current = tokens[next].position;
    return tokens[next].kind == kind;
}

bool TokenList::AcceptToken(int kind)
{
    if (!PeekToken(kind))
        return false;
    ++next;
    return true;
}

bool TokenList::PeekSecondToken(int kind) const
{
    size_t second = next + 1;
    while (second < tokens.size() && tokens[second].kind == TToken::Blank)
        ++second;
    return second < tokens.size() && tokens[second].kind == kind;
}

void TokenList::RaiseSyntaxError(const QString &message) const
{
    refuse(message, current);
}
