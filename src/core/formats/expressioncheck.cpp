#include "formats/expressioncheck.h"

#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>
#include <vector>

namespace {

constexpr int LongestNumber = 15;
constexpr QStringView Incompatible = u"Tipos de Dados Incompatíveis";

struct Variable
{
    QStringView name;
    FieldType type;
    bool inConditions;
};
constexpr Variable Variables[] = {
    {u"Sys_Date", FieldType::Date, true},      {u"Sys_DateTime", FieldType::DateTime, true},
    {u"Sys_Time", FieldType::Time, true},      {u"Page_Number", FieldType::Numeric, true},
    {u"Page_Max", FieldType::Numeric, false},  {u"Record_Number", FieldType::Numeric, true},
    {u"Via_Number", FieldType::Numeric, true}, {u"Record_Convert", FieldType::Numeric, false}};

bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isBlank(QChar c)
{
    return c == u' ' || c == u'\r' || c == u'\n';
}

QString withoutLineEnds(QStringView text)
{
    return text.toString().remove(u'\r').remove(u'\n');
}

// A "-" directly before a digit is its sign wherever it stands, and "N" is another way to write it. Line ends count
// nowhere, so they don't part the two.
QString withSigns(QStringView text)
{
    QString result = text.toString();
    bool quoted = false;
    for (qsizetype i = 0; i < result.size(); ++i) {
        quoted = quoted != (result[i] == u'\'');
        if (quoted || result[i] != u'-')
            continue;
        qsizetype next = i + 1;
        while (next < result.size() && (result[next] == u'\r' || result[next] == u'\n'))
            ++next;
        if (next < result.size() && isDigit(result[next]))
            result[i] = u'N';
    }
    return result;
}

// Three parts with one separator between each two, in an order that dates have.
bool isDateMask(QStringView mask)
{
    static constexpr QStringView Days[] = {u"d", u"D", u"DD"}, Months[] = {u"m", u"M", u"MM", u"MMM", u"MMMM"},
                                 Years[] = {u"a", u"A", u"AAAA"};
    QStringView parts[3];
    int count = 0;
    for (qsizetype from = 0, at = 0; at <= mask.size(); ++at) {
        if (at < mask.size() && !QStringView(u" ,./").contains(mask[at]))
            continue;
        if (count == 3)
            return false;
        parts[count++] = mask.sliced(from, at - from);
        from = at + 1;
    }
    const auto isOne = [](QStringView part, const auto &of) { return std::ranges::find(of, part) != std::end(of); };
    if (count < 3 || parts[0].isEmpty())
        return false;
    switch (upper(parts[0][0]).unicode()) {
    case u'D':
        return isOne(parts[0], Days) && isOne(parts[1], Months) && isOne(parts[2], Years);
    case u'M':
        return isOne(parts[0], Months) && isOne(parts[1], Days) && isOne(parts[2], Years);
    case u'A':
        return isOne(parts[0], Years) && isOne(parts[1], Months) && isOne(parts[2], Days);
    default:
        return false;
    }
}

bool isTimeMask(QStringView mask)
{
    return (mask.startsWith(u"hh") || mask.startsWith(u"HH")) && QStringView(u":MM:SS").startsWith(mask.sliced(2)) &&
           (mask.size() - 2) % 3 == 0;
}

// The date part ends at the blank behind its third part.
bool isDateTimeMask(QStringView mask)
{
    const qsizetype hour = mask.indexOf(u'h', 0, Qt::CaseInsensitive);
    return hour > 0 && mask[hour - 1] == u' ' && isDateMask(mask.first(hour - 1)) && isTimeMask(mask.sliced(hour));
}

struct Function
{
    QStringView name;
    bool (*accepts)(QStringView mask);
};
constexpr Function Functions[] = {{u"Format_Date", isDateMask},
                                  {u"Format_DateTime", isDateTimeMask},
                                  {u"Format_Time", isTimeMask},
                                  {u"Format_Numeric", [](QStringView) { return true; }},
                                  {u"Format_Float", [](QStringView mask) { return mask.size() >= 4; }},
                                  {u"Format_String", [](QStringView) { return true; }}};
constexpr int FormatsText = 5; // the only one whose argument may be a text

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
    void fail(QStringView message, qsizetype position) { mistake = {message.toString(), position}; }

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
        const auto variable = std::ranges::find_if(Variables, [&](const Variable &one) {
            return sameText(one.name, name) && (one.inConditions || use == ExpressionUse::Text);
        });
        if (variable != std::end(Variables))
            return addValue(variable->type, end + 1);
        const int slot = slotNamed(fields, name);
        if (slot < 0)
            return fail(u"Variável/Campo Inexistente", at);
        addValue(fields[slot].type, end + 1);
    }

    void call()
    {
        if (groups > 0)
            return fail(u"Funcão não pode ser utilizada dentro de Agrupamentos", at);
        if (!operandMayStart())
            return;
        const qsizetype bracket = text.indexOf(u'(', at);
        const QStringView name = QStringView(text).sliced(at, qMax(bracket, at) - at);
        const auto function = std::ranges::find_if(
            Functions, [&](const Function &one) { return use != ExpressionUse::Compared && sameText(one.name, name); });
        if (function == std::end(Functions))
            return fail(u"Função Inexistente", at);
        if (callOpen)
            return fail(u"Chamda Incorreta de Função", at);
        tokens.push_back({.kind = Token::CallStart, .position = at, .function = int(function - std::begin(Functions))});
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
        if (groups > 0 || !maskDue || !isPlain)
            return fail(u", não esperada", at);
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
        else if (given.isEmpty() || !Functions[call.function].accepts(mask->mask)) // without a mask nothing is printed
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

// "007.50" as "7.5"; empty when it is no number.
QString shortest(QStringView typed)
{
    const QStringView number = typed.trimmed();
    const bool negative = number.startsWith(u'-');
    const QList<QStringView> parts = number.sliced(negative).split(u'.');
    const bool isNumber = parts.size() <= 2 && std::ranges::all_of(parts, [](QStringView part) {
                              return std::ranges::all_of(part, isDigit);
                          });
    if (!isNumber || (parts[0].isEmpty() && parts.value(1).isEmpty()))
        return {};
    QStringView whole = parts[0], part = parts.value(1);
    while (whole.size() > 1 && whole.startsWith(u'0'))
        whole = whole.sliced(1);
    while (part.endsWith(u'0'))
        part.chop(1);
    const QString digits = (whole.isEmpty() ? QStringLiteral("0") : whole.toString()) %
                           (part.isEmpty() ? QString() : u'.' + part.toString());
    return negative && digits != u"0" ? u'-' + digits : digits;
}

} // namespace

QStringList expressionVariables(ExpressionUse use)
{
    QStringList names;
    for (const Variable &variable : Variables)
        if (variable.inConditions || use == ExpressionUse::Text)
            names += variable.name.toString();
    return names;
}

QStringList expressionFunctions(ExpressionUse use)
{
    QStringList names;
    for (const Function &function : Functions)
        if (use != ExpressionUse::Compared)
            names += function.name.toString();
    return names;
}

QList<FieldSlot> expressionFields(const QList<FieldSlot> &ofPage, ExpressionUse use)
{
    QList<FieldSlot> fields;
    for (const FieldSlot &field : ofPage) {
        switch (field.type) {
        case FieldType::CheckBox:
        case FieldType::GroupBox:
        case FieldType::Image:
        case FieldType::Memo:
        case FieldType::Graphic:
            break;
        case FieldType::BarCode:
            if (use != ExpressionUse::Text)
                break;
            [[fallthrough]];
        default:
            fields += field;
        }
    }
    return fields;
}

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

Result<QString> expressionConstant(FieldType type, QStringView typed)
{
    if (typed.isEmpty())
        return Error{QStringLiteral("Valor da Constante é Obrigatório")};
    if (type == FieldType::String) {
        if (typed.contains(u'\''))
            return Error{QStringLiteral("O texto não pode conter apóstrofo")};
        return QString(u'\'' % typed % u'\'');
    }
    const QString number = shortest(typed);
    if (number.isEmpty() || (type == FieldType::Numeric && number.contains(u'.')) || number.size() > LongestNumber)
        return Error{QStringLiteral("O valor não é um número válido")};
    return number;
}

QString expressionCall(QStringView function, QStringView mask)
{
    return function % u"(,'" % mask % u"')";
}
