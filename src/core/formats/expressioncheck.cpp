#include "expressionwords.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>
#include <vector>

namespace {

constexpr QStringView Incompatible = u"Tipos de Dados Incompatíveis";

bool isBlank(QChar c)
{
    return c == u' ' || c == u'\r' || c == u'\n';
}

QString withoutLineEnds(QStringView text)
{
    return text.toString().remove(u'\r').remove(u'\n');
}

// "N" is another way to write the sign of a number. Line ends count nowhere, so they don't part it from its digits.
QString withSigns(QStringView text)
{
    QString result = text.toString();
    bool quoted = false;
    QChar before;
    for (qsizetype i = 0; i < result.size(); ++i) {
        quoted = quoted != (result[i] == u'\'');
        const QChar last = before;
        if (!isBlank(result[i]))
            before = result[i];
        if (quoted || result[i] != u'-' || endsOperand(last))
            continue;
        qsizetype next = i + 1;
        while (next < result.size() && (result[next] == u'\r' || result[next] == u'\n'))
            ++next;
        if (next < result.size() && isDigit(result[next]))
            result[i] = u'N';
    }
    return result;
}

struct Token
{
    enum Kind { Value, Operator, GroupStart, GroupEnd, CallStart, Mask, CallEnd } kind;
    qsizetype position;
    FieldType type = FieldType::Other; // of a value; String and nothing else is text
    QChar sign{};                      // of an operator
    int function = -1;
    QString mask{};
};
using Tokens = std::vector<Token>;

class Checker
{
public:
    Checker(QStringView given, const QList<FieldSlot> &fields, ExpressionUse use)
        : text(withSigns(given)), fields(expressionFields(fields, use)), use(use)
    {
    }

    std::optional<ExpressionMistake> run()
    {
        if (std::ranges::all_of(text, isBlank))
            return {};
        while (at < text.size() && !mistake)
            if (isBlank(text[at]))
                ++at;
            else
                next(text[at]);
        if (!mistake)
            end();
        if (!mistake)
            checkTypes();
        return mistake;
    }

private:
    // The name is that of the field or function which can't stand there.
    void fail(QStringView message, qsizetype position, QStringView name = {})
    {
        mistake = {name.isEmpty() ? message.toString() : message % QStringView(u": ") % name, position};
    }

    // What comes next must be an operand, or must not be one.
    bool operandMayStart()
    {
        if (afterOperand)
            fail(u"Faltando Operador", at);
        return !afterOperand;
    }
    bool operandIsThere()
    {
        if (!afterOperand)
            fail(u"Faltando Operando", at);
        return afterOperand;
    }

    void next(QChar c)
    {
        if (c == u'\'')
            constant();
        else if (isDigit(c) || c == u'N' || c == u'n')
            number();
        else if (c == u'[')
            reference();
        else if (c == u'F' || c == u'f')
            call();
        else if (c == u'(')
            openGroup();
        else if (c == u')')
            close();
        else if (c == u',')
            mask();
        else if (QStringView(u"&+-*/PpRT").contains(c))
            operation(c);
        else
            fail(u"Caracter Inválido para Expressão", at);
    }

    void addValue(FieldType type, qsizetype end)
    {
        tokens.push_back({.kind = Token::Value, .position = at, .type = type});
        afterOperand = true;
        at = end;
    }

    void constant()
    {
        if (!operandMayStart())
            return;
        const qsizetype end = text.indexOf(u'\'', at + 1);
        if (end < 0)
            return fail(u"Constante String não Terminada", at);
        addValue(FieldType::String, end + 1);
    }

    void number()
    {
        if (!operandMayStart())
            return;
        QString number;
        qsizetype end = at;
        // A line end may part the sign from its digits, and nothing else.
        for (; end < text.size(); ++end) {
            const QChar c = upper(text[end]);
            if (isDigit(c) || c == u'.' || c == u'N')
                number += c;
            else if (number != u"N" || (c != u'\r' && c != u'\n'))
                break;
        }
        const bool isFloat = number.contains(u'.');
        if (number.count(u'.') > 1)
            return fail(u"Constante Float Incorreta", at);
        if (number.startsWith(u"N.") || (isFloat && number.lastIndexOf(u'N') > 0))
            return fail(u"Constante Flaot Incorreta", at);
        if (number == u"N" || number.lastIndexOf(u'N') > 0)
            return fail(u"Constante Numérica Incorreta", at);
        if (number.size() > LongestNumber)
            return fail(isFloat ? u"Constante Flaot Incorreta (máxiomo 15 bytes)"
                                : u"Constante Numérica Incorreta (máxiomo 15 bytes)",
                        at);
        addValue(isFloat ? FieldType::Float : FieldType::Numeric, end);
    }

    void reference()
    {
        if (!operandMayStart())
            return;
        const qsizetype end = text.indexOf(u']', at);
        if (end < 0)
            return fail(u"Variável/Campo não Terminada", at);
        const QStringView name = QStringView(text).sliced(at + 1, end - at - 1);
        const auto variable = std::ranges::find_if(ExpressionVariables, [&](const ExpressionVariable &one) {
            return sameText(one.name, name) && (one.inConditions || use == ExpressionUse::Text);
        });
        if (variable != std::end(ExpressionVariables))
            return addValue(variable->type, end + 1);
        const int slot = slotNamed(fields, name);
        if (slot < 0)
            return fail(u"Variável/Campo Inexistente", at, QStringView(text).sliced(at, end + 1 - at));
        addValue(fields[slot].type, end + 1);
    }

    void call()
    {
        const auto isWord = [](QChar c) { return c.isLetterOrNumber() || c == u'_'; };
        const QStringView word(text.cbegin() + at, std::find_if_not(text.cbegin() + at, text.cend(), isWord));
        if (groups > 0)
            return fail(u"Funcão não pode ser utilizada dentro de Agrupamentos", at, word);
        if (!operandMayStart())
            return;
        const qsizetype bracket = text.indexOf(u'(', at);
        const QStringView name = QStringView(text).sliced(at, qMax(bracket, at) - at);
        const auto function = std::ranges::find_if(ExpressionFunctions, [&](const ExpressionFunction &one) {
            return use != ExpressionUse::Compared && sameText(one.name, name);
        });
        if (function == std::end(ExpressionFunctions))
            return fail(u"Função Inexistente", at, word);
        if (callOpen)
            return fail(u"Chamda Incorreta de Função", at, word);
        tokens.push_back(
            {.kind = Token::CallStart, .position = at, .function = int(function - std::begin(ExpressionFunctions))});
        callOpen = maskDue = true;
        at = bracket + 1;
    }

    void openGroup()
    {
        if (!operandMayStart())
            return;
        tokens.push_back({.kind = Token::GroupStart, .position = at++});
        ++groups;
    }

    void close()
    {
        if (!operandIsThere())
            return;
        if (groups > 0) {
            --groups;
            tokens.push_back({.kind = Token::GroupEnd, .position = at++});
        } else if (callOpen && !maskDue) {
            callOpen = false;
            tokens.push_back({.kind = Token::CallEnd, .position = at++});
        } else {
            fail(u") não esperado", at);
        }
    }

    void mask()
    {
        if (!operandIsThere())
            return;
        const Token &last = tokens.back();
        const bool isPlain =
            last.kind == Token::GroupEnd ||
            (last.kind == Token::Value && last.type != FieldType::BarCode && last.type != FieldType::FileImage);
        if (groups > 0 || !maskDue)
            return fail(u", não esperada", at);
        if (!isPlain)
            return fail(u", não esperada", at, QStringView(text).sliced(last.position, at - last.position).trimmed());
        const qsizetype start = afterBlanks(at + 1);
        const qsizetype end = start < text.size() && text[start] == u'\'' ? text.indexOf(u'\'', start + 1) : -1;
        if (end < 0)
            return fail(u"Parâmtro de Funcão Incorreto", start);
        tokens.push_back({.kind = Token::Mask,
                          .position = start,
                          .mask = withoutLineEnds(QStringView(text).sliced(start + 1, end - start - 1))});
        maskDue = false;
        at = afterBlanks(end + 1);
        if (at >= text.size())
            fail(u"Faltando )", at);
        else if (text[at] != u')')
            fail(u"Parâmtro de Funcão Incorreto", at);
    }

    qsizetype afterBlanks(qsizetype from) const
    {
        while (from < text.size() && isBlank(text[from]))
            ++from;
        return from;
    }

    void operation(QChar sign)
    {
        if (!operandIsThere())
            return;
        tokens.push_back({.kind = Token::Operator, .position = at++, .sign = sign});
        afterOperand = false;
    }

    void end()
    {
        if (!afterOperand)
            fail(u"Faltando Operando", text.size());
        else if (groups > 0 || callOpen)
            fail(u"Faltando )", text.size());
    }

    // Groups in the order in which they close, then the calls, then what is left: each becomes a single value.
    void checkTypes()
    {
        while (!mistake && reduce(Token::GroupStart, Token::GroupEnd)) {}
        while (!mistake && reduce(Token::CallStart, Token::CallEnd)) {}
        if (!mistake)
            checkChain(tokens.cbegin(), tokens.cend());
    }

    bool reduce(Token::Kind start, Token::Kind finish)
    {
        const auto last = std::ranges::find(tokens, finish, &Token::kind);
        if (last == tokens.end())
            return false;
        auto first = last;
        while (first->kind != start)
            --first;
        FieldType type = FieldType::String;
        if (start == Token::GroupStart)
            type = checkChain(first + 1, last);
        else
            checkCall(*first, first + 1, last - 1);
        first->kind = Token::Value;
        first->type = type;
        tokens.erase(first + 1, last + 1);
        return true;
    }

    void checkCall(const Token &call, Tokens::const_iterator first, Tokens::const_iterator mask)
    {
        const FieldType type = checkChain(first, mask);
        if (mistake)
            return;
        const QStringView given = QStringView(mask->mask).trimmed();
        if (type == FieldType::String && call.function != FormatsText)
            fail(u"Parâmetro Inválido para Funcão", first->position);
        else if (given.isEmpty() ||
                 !ExpressionFunctions[call.function].accepts(mask->mask)) // without a mask nothing is printed
            fail(u"Parâmetro Inválido para Funcão", mask->position);
    }

    // Texts are joined with "&" alone, and everything else is calculated with. The first operand gives the type.
    FieldType checkChain(Tokens::const_iterator first, Tokens::const_iterator last)
    {
        const bool isText = first->type == FieldType::String;
        for (auto operand = first + 2; operand < last && !mistake; operand += 2)
            if (isText != ((operand - 1)->sign == u'&') || isText != (operand->type == FieldType::String))
                fail(Incompatible, operand->position);
        return first->type;
    }

    const QString text;
    const QList<FieldSlot> fields;
    const ExpressionUse use;
    qsizetype at = 0;
    bool afterOperand = false, callOpen = false, maskDue = false;
    int groups = 0;
    Tokens tokens;
    std::optional<ExpressionMistake> mistake;
};

} // namespace

std::optional<ExpressionMistake> CheckExpression(QStringView text, const QList<FieldSlot> &fields, ExpressionUse use)
{
    return Checker(text, fields, use).run();
}

std::optional<ConditionMistake> CheckCondition(const ConditionText &condition, const QList<FieldSlot> &fields)
{
    static constexpr QStringView Names[] = {u"Expressão 1: ", u"Expressão 2: ", u"THEN: ", u"ELSE: "};
    const QString *const texts[] = {&condition.left, &condition.right, &condition.thenText, &condition.elseText};
    for (int part = 0; part < 4; ++part) {
        const ExpressionUse use = part < ConditionMistake::Then ? ExpressionUse::Compared : ExpressionUse::Result;
        if (const auto mistake = CheckExpression(*texts[part], fields, use))
            return ConditionMistake{{Names[part] % mistake->text, mistake->position}, ConditionMistake::Part(part)};
    }
    return {};
}
