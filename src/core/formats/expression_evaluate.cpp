#include "expressionprogram.h"
#include "formats/fieldvalues.h"
#include "platform/dates.h"
#include "platform/decimalsum.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QStringBuilder>

#include <charconv>
#include <cmath>

namespace {

// Most numbers have few decimals. As whole millionths they are written and rounded at a fraction of the cost.
std::optional<qint64> millionths(double value)
{
    const double scaled = value * 1e6;
    if (!(std::fabs(scaled) < 1e15))
        return {};
    const qint64 whole = qint64(scaled + (value < 0 ? -0.5 : 0.5));
    // Closer than half a step of the 15th digit: written in 15 digits, both are the same number.
    if (std::fabs(double(whole) / 1e6 - value) > 4e-16 * std::fabs(value))
        return {};
    return whole;
}

// A number as it would be written and read again: 15 significant digits, all of a whole one. So 0.1 + 0.2 is 0.3 in the
// next step too.
double asWritten(double value)
{
    if (isExactWhole(value))
        return value;
    if (const std::optional<qint64> whole = millionths(value))
        return double(*whole) / 1e6;
    char text[32];
    const auto end = std::to_chars(text, std::end(text), value, std::chars_format::scientific, 14).ptr;
    std::from_chars(text, end, value);
    return value;
}

// The digits after a count of decimals dropped, from the number as it is written.
double cutDecimals(double value, int decimals)
{
    if (isExactWhole(value))
        return value;
    char text[32]; // "-d.dddddddddddddde+xx"
    const auto end = std::to_chars(text, std::end(text), value, std::chars_format::scientific, 14).ptr;
    char *digit = text + (value < 0);
    char *const exponent = std::find(digit, end, 'e');
    int power = 0;
    std::from_chars(exponent + (exponent[1] == '+' ? 2 : 1), end, power);
    for (int kept = power + 1 + decimals; digit != exponent; ++digit)
        if (*digit != '.' && kept-- <= 0)
            *digit = '0';
    std::from_chars(text, end, value);
    return value;
}

double NumericOperator(char16_t operation, double a, double b)
{
    if (operation == u'R' || operation == u'T') {
        const int decimals = int(roundHalfEven(qBound(0.0, b, 15.0)));
        return operation == u'R' ? roundDecimals(a, decimals) : cutDecimals(a, decimals);
    }
    // Instalments: each is cut to cents, and the first one takes what is left over.
    if (b == 0 || (operation == u'p' && b == 1))
        return 0;
    const double share = cutDecimals(a / b, 2);
    return operation == u'p' ? share : decimalSum(decimalSum(a, -asWritten(b * share)), share);
}

struct Value
{
    enum Kind : quint8 { Text, Number, Long, Invalid } kind = Text;
    double number = 0;
    // The text, or a number as it stands in the expression or the field: outside, or put together in the buffer.
    const QChar *outside = nullptr;
    qsizetype at = 0, size = 0;
    enum Missing : quint8 { Nothing, Time, Date, WorkedOut } missing = Nothing; // an empty field, or made from one

    // Of a number that is too long, decimals may go in a calculation, but no digit before the point.
    bool calculable() const { return kind == Number || (kind == Long && std::fabs(number) < 1e15); }
};

Value textValue(QStringView text)
{
    return {Value::Text, 0, text.data(), 0, text.size()};
}

Value numberValue(double number)
{
    return {Value::Number, number};
}

// Hosts fill a date that isn't there with blanks or zeros. Zeros in a time are midnight.
Value::Missing missingIn(FieldType type, QStringView text)
{
    const bool hasDate = type != FieldType::Time;
    const QStringView relevant = hasDate ? firstOf(text, 8) : text;
    if (!std::ranges::all_of(relevant, [&](QChar c) { return c == u' ' || (hasDate && c == u'0'); }))
        return Value::Nothing;
    return hasDate ? Value::Date : Value::Time;
}

class Evaluation
{
public:
    Evaluation(const TextExpression::Program &program, const PageValues &page, TextExpression::EmptyDates dates)
        : program(program), page(page), dates(dates), parts(qsizetype(program.parts.size()))
    {
    }

    Evaluated run()
    {
        for (const ReferenceTo &reference : program.references) {
            references.append({});
            if (const int error = readReference(reference, references.last()))
                return Evaluated::failed(error, hasWrongNumber ? reference.slot : -1);
        }
        if (program.referenceError)
            return Evaluated::failed(program.referenceError);
        for (const ExpressionPart &part : program.parts)
            if (const int error = evaluatePart(part, parts[part.result]))
                return Evaluated::failed(error);
        Value result;
        if (!EvaluateFlat(program.chain, result))
            return Evaluated::failed(22);
        if (result.missing == Value::WorkedOut)
            return {QStringLiteral("")};
        const QStringView text = written(result);
        return {QString(text.data(), text.size()), 0, -1, {}, cut};
    }

private:
    QStringView textOf(const Value &value) const
    {
        return {value.outside ? value.outside : buffer.data() + value.at, value.size};
    }

    // The text of a value; a number that was worked out is written first.
    QStringView written(Value &value)
    {
        if (value.kind == Value::Number && !value.outside && value.size == 0) {
            value.at = buffer.size();
            write(value.number);
            value.size = buffer.size() - value.at;
        }
        return textOf(value);
    }

    void write(double number)
    {
        const std::optional<qint64> whole = millionths(number);
        if (!whole || (number != 0 && std::fabs(number) < 1e-4))
            return add(buffer, FloatToStrPoint(number));
        if (*whole < 0)
            buffer.append(u'-');
        const qint64 size = std::abs(*whole);
        char digits[20];
        const auto end = std::to_chars(digits, std::end(digits), size / 1'000'000).ptr;
        for (const char *c = digits; c != end; ++c)
            buffer.append(QLatin1Char(*c));
        int part = int(size % 1'000'000);
        if (part > 0)
            buffer.append(u'.');
        for (int unit = 100'000; part > 0; part %= unit, unit /= 10)
            buffer.append(QChar(u'0' + part / unit));
    }

    int readReference(const ReferenceTo &reference, Value &value)
    {
        QStringView text;
        value = numberValue(0);
        if (reference.system >= 0) {
            value = numberValue(asWritten(page.systemValue(SystemValue(reference.system))));
            return 0;
        }
        const PageValues::Has has = reference.slot < 0 ? PageValues::Nothing : page.fieldValue(reference.slot, text);
        if (has == PageValues::Nothing)
            return 0;
        hasWrongNumber = has == PageValues::WrongNumber;
        if (hasWrongNumber)
            return reference.type == FieldType::Numeric ? 4 : 5;
        text = firstOf(text, reference.size);
        switch (reference.type) {
        case FieldType::String:
        case FieldType::BarCode:
            value = textValue(text);
            return 0;
        case FieldType::Numeric:
            return readNumber(text, reference, value) ? 0 : 4;
        case FieldType::Float:
            return readNumber(text, reference, value) ? 0 : 5;
        case FieldType::Date:
        case FieldType::DateTime:
        case FieldType::Time: {
            value.missing = missingIn(reference.type, text);
            if (value.missing != Value::Nothing)
                return 0;
            const std::optional<double> serial = DateTextToSerial(reference.type, text);
            value.number = asWritten(serial.value_or(0));
            return serial ? 0 : reference.type == FieldType::Date ? 6 : reference.type == FieldType::DateTime ? 7 : 8;
        }
        default:
            return 9;
        }
    }

    bool readNumber(QStringView text, const ReferenceTo &field, Value &value)
    {
        const bool whole = field.type == FieldType::Numeric;
        WrittenNumber number(text);
        QString normal;
        if (number.kind == WrittenNumber::Invalid || number.decimals > (whole ? 0 : field.decimals)) {
            const std::optional<QString> normalised =
                whole ? NormalizeIntegerText(text, field.size) : NormalizeDecimalText(text, field.size, field.decimals);
            if (!normalised)
                return false;
            if (normalised->isEmpty())
                return true;
            text = normal = *normalised;
            number = WrittenNumber(text);
        }
        value.number = number.value;
        if (number.kind == WrittenNumber::Long) { // printed digit by digit
            value.kind = Value::Long;
            value.at = buffer.size();
            add(buffer, text);
            value.size = text.size();
        }
        return number.kind != WrittenNumber::Invalid;
    }

    Value operandValue(Operand operand) const
    {
        switch (operand.kind) {
        case Operand::Text:
            return textValue(program.texts[operand.index]);
        case Operand::Reference:
            return references[operand.index];
        case Operand::Part:
            return parts[operand.index];
        default:
            break;
        }
        const WrittenNumber &number = program.numberValues[size_t(operand.index)];
        Value value = textValue(program.numbers[operand.index]);
        value.kind = number.kind == WrittenNumber::Exact  ? Value::Number
                     : number.kind == WrittenNumber::Long ? Value::Long
                                                          : Value::Invalid;
        value.number = number.value;
        return value;
    }

    // Operands and operators strictly from left to right.
    bool EvaluateFlat(const Chain &chain, Value &result)
    {
        if (chain.fails())
            return false;
        for (const ChainStep &step : chain.steps) {
            if (step.operation == 0)
                result = operandValue(step.operand);
            else if (!ApplyOperator(result, step.operation, operandValue(step.operand)))
                return false;
        }
        return true;
    }

    bool ApplyOperator(Value &left, char16_t operation, const Value &right)
    {
        if (left.kind == Value::Text) {
            if (operation != u'&' || right.kind != Value::Text)
                return false;
            join(left, right);
            return true;
        }
        if (operation == u'&' || !left.calculable() || !right.calculable())
            return false;
        const double a = left.number, b = right.number;
        double result = 0;
        switch (operation) {
        case u'+':
            result = decimalSum(a, b);
            break;
        case u'-':
            result = decimalSum(a, -b);
            break;
        case u'*':
            result = a * b;
            break;
        case u'/':
            if (b == 0)
                return false;
            result = a / b;
            break;
        default:
            result = NumericOperator(operation, a, b);
        }
        const bool lacksDate = left.missing >= Value::Date || right.missing >= Value::Date;
        left = numberValue(asWritten(result));
        if (lacksDate && dates == TextExpression::PrintNothing)
            left.missing = Value::WorkedOut;
        return std::isfinite(result);
    }

    void join(Value &left, const Value &right)
    {
        buffer.reserve(buffer.size() + left.size + right.size + 1); // both may lie in it, so it must stay put
        const bool atEnd = !left.outside && left.at + left.size == buffer.size();
        if (!atEnd) {
            const QStringView start = textOf(left);
            left.at = buffer.size();
            left.outside = nullptr;
            add(buffer, start);
        }
        add(buffer, textOf(right));
        left.size += right.size;
    }

    int evaluatePart(const ExpressionPart &part, Value &value)
    {
        if (part.kind == ExpressionPart::Unopened)
            return 11;
        if (part.kind == ExpressionPart::Group)
            return EvaluateFlat(part.chain, value) ? 0 : 12;
        if (part.chain.steps.empty() && !part.chain.fails())
            return 14;
        if (!EvaluateFlat(part.chain, value))
            return 15;
        const bool numeric = part.function != FormatString;
        if (numeric && value.kind != Value::Number && (value.kind != Value::Long || part.function < FormatNumeric))
            return 15;
        if (numeric && value.kind == Value::Number && !(std::fabs(value.number) < 1e15))
            return 15; // it would be written with an exponent
        if (!part.maskGiven)
            return 16;
        if (part.maskEmpty)
            return 17;
        if (value.missing == Value::WorkedOut || (value.missing != Value::Nothing && part.function <= FormatDateTime)) {
            value = textValue({}); // as the field itself prints, not 30/12/1899
            return 0;
        }
        format(part, value);
        static constexpr int EmptyErrors[] = {18, 19, 20, 21, 0, 0};
        return value.size == 0 ? EmptyErrors[part.function] : 0;
    }

    void format(const ExpressionPart &part, Value &value)
    {
        QChar digits[14];
        QStringView text;
        if (part.function <= FormatTime) {
            text = dateDigits(value.number, part.function, digits);
        } else {
            if (part.function != FormatString && value.kind == Value::Number) {
                value = numberValue(value.number); // without the zeros that it was typed with
                if (std::fabs(value.number) < 1e-4) {
                    value.at = buffer.size();
                    add(buffer, fixedNumber(value.number, 15)); // no exponent
                    value.size = buffer.size() - value.at;
                }
            }
            text = written(value);
            if (part.function == FormatNumeric)
                text = firstOf(text, text.contains(u'.') ? text.indexOf(u'.') : text.size());
            // A mask may show the first digits of a code on purpose, and never those of an amount or a page number.
            if (part.function == FormatNumeric && text.size() - text.startsWith(u'-') > part.places &&
                isCalculated(part.chain))
                cut = text.toString();
        }
        // The value may lie in the buffer that its printed form is appended to.
        const TextBuffer copy(text.begin(), text.end());
        const qsizetype at = buffer.size();
        part.mask->append(buffer, QStringView(copy.data(), copy.size()));
        const QStringView printed(buffer.data() + at, buffer.size() - at);
        const QStringView trimmed = printed.trimmed();
        value = {Value::Text, 0, nullptr, at + (trimmed.data() - printed.data()), trimmed.size()};
    }

    bool isCalculated(const Chain &chain) const
    {
        const Operand &first = chain.steps[0].operand;
        if (chain.steps.size() > 1 || first.kind != Operand::Reference)
            return true;
        const ReferenceTo &reference = program.references[size_t(first.index)];
        return reference.slot < 0 || reference.type != FieldType::Numeric;
    }

    // "ddmmyyyyhhnnss" or the half of it that is wanted; empty outside of the years 1 to 9999.
    static QStringView dateDigits(double serial, FormatFunction function, QChar (&digits)[14])
    {
        static constexpr int DayMilliseconds = 86'400'000, LastDay = 2'958'465;
        if (!(std::fabs(serial) <= LastDay))
            return {};
        const qint64 time = roundHalfEven(serial * DayMilliseconds);
        const qint64 days = scaleFloor(time, 1, DayMilliseconds);
        const int seconds = int((time - days * DayMilliseconds) / 1000);
        int year = 0, month = 0, day = 0;
        DayZero.addDays(days).getDate(&year, &month, &day);
        if (year < 1 || year > 9999)
            return {};
        int at = 0;
        const auto put = [&](int number) {
            digits[at++] = QChar(u'0' + number / 10);
            digits[at++] = QChar(u'0' + number % 10);
        };
        if (function != FormatTime) {
            put(day);
            put(month);
            put(year / 100);
            put(year % 100);
        }
        if (function != FormatDate) {
            put(seconds / 3600);
            put(seconds / 60 % 60);
            put(seconds % 60);
        }
        return {digits, at};
    }

    const TextExpression::Program &program;
    const PageValues &page;
    const TextExpression::EmptyDates dates;
    QVarLengthArray<Value, 16> references, parts;
    bool hasWrongNumber = false;
    QString cut;
    TextBuffer buffer;
};

} // namespace

Evaluated TextExpression::ResolveText(const PageValues &page, EmptyDates dates) const
{
    if (!program)
        return {};
    if (program->firstError)
        return Evaluated::failed(program->firstError);
    return Evaluation(*program, page, dates).run();
}

QList<int> TextExpression::fieldSlots() const
{
    QList<int> found;
    if (program)
        for (const ReferenceTo &reference : program->references)
            if (reference.slot >= 0)
                found += reference.slot;
    return found;
}

QList<int> TextExpression::calculatedSlots() const
{
    QList<int> found;
    const auto add = [&](const Chain &chain, bool isGroup) {
        if (isGroup || std::ranges::any_of(
                           chain.steps, [](const ChainStep &step) { return step.operation && step.operation != u'&'; }))
            for (const ChainStep &step : chain.steps)
                if (step.operand.kind == Operand::Reference &&
                    program->references[size_t(step.operand.index)].slot >= 0)
                    found += program->references[size_t(step.operand.index)].slot;
    };
    if (program) {
        add(program->chain, false);
        for (const ExpressionPart &part : program->parts)
            add(part.chain, part.kind == ExpressionPart::Group);
    }
    return found;
}

QStringList TextExpression::missingFields() const
{
    return program ? program->missing : QStringList();
}

QString ExpandFieldList(const QString &text, const QList<FieldSlot> &fields, const PageValues &page)
{
    static constexpr QStringView Mark = u"@EXP=";
    const QStringView trimmed = QStringView(text).trimmed();
    if (!sameText(firstOf(trimmed, Mark.size()), Mark))
        return text;
    QString result;
    const auto append = [&](int slot) {
        const FieldSlot &field = fields[slot];
        QStringView value;
        if (!page.fieldValue(slot, value))
            return false;
        if (field.type == FieldType::Memo || field.type == FieldType::Graphic) {
            const QStringList lines = linesOf(page.fieldLines(slot));
            for (int i = 0; i < field.lines; ++i)
                result += firstOf(lines.value(i), field.size) % u"\r\n";
        } else {
            result += value % u"\r\n";
        }
        return true;
    };
    const QString names = upper(trimmed.sliced(Mark.size()));
    if (names == u"ALL") {
        for (int slot = 0; slot < fields.size(); ++slot)
            append(slot);
        return result;
    }
    for (const QStringView part : QStringView(names).split(u',')) {
        const QStringView name = part.trimmed();
        if (name.isEmpty())
            continue;
        const int slot = slotNamed(fields, name);
        if (slot < 0 || !append(slot))
            result += u"\r\n";
    }
    return result;
}
