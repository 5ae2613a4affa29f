#include "expressionprogram.h"
#include "expressionwords.h"
#include "formats/maskparts.h"
#include "platform/text.h"

#include <optional>

namespace {

constexpr QStringView SystemNames[] = {u"SYS_DATE", u"SYS_DATETIME",  u"SYS_TIME",   u"PAGE_NUMBER",
                                       u"PAGE_MAX", u"RECORD_NUMBER", u"VIA_NUMBER", u"RECORD_CONVERT"};

constexpr QStringView FunctionNames[] = {u"FORMAT_DATE(",    u"FORMAT_DATETIME(", u"FORMAT_TIME(",
                                         u"FORMAT_NUMERIC(", u"FORMAT_FLOAT(",    u"FORMAT_STRING("};
constexpr FieldType FunctionTypes[] = {FieldType::Date,    FieldType::DateTime, FieldType::Time,
                                       FieldType::Numeric, FieldType::Float,    FieldType::String};

// Line ends count nowhere, blanks only in texts. A "-" that is the sign of a number becomes "N", which is another way
// to write it; every other "-" subtracts. Empty when a text isn't closed.
std::optional<QString> withoutBlanks(QStringView text)
{
    QString joined, plain;
    for (const QChar c : text)
        if (c != u'\r' && c != u'\n')
            joined += c;
    bool quoted = false;
    for (qsizetype i = 0; i < joined.size(); ++i) {
        const QChar c = joined[i];
        quoted = quoted != (c == u'\'');
        const bool isSign = c == u'-' && (plain.isEmpty() || !endsOperand(plain.back()));
        if (!quoted && isSign && i + 1 < joined.size() && isDigit(joined[i + 1]))
            plain += u'N';
        else if (quoted || c != u' ')
            plain += c;
    }
    if (quoted)
        return {};
    return plain;
}

class Compiler
{
public:
    Compiler(const QString &text, const QList<FieldSlot> &fields, TextExpression::Program &program)
        : text(text), fields(fields), program(program)
    {
    }

    void run()
    {
        open.push_back({}); // the outermost chain
        while (at < text.size() && program.referenceError == 0)
            next();
        const bool callOpen = std::any_of(open.begin(), open.end(), [](const Open &o) { return o.part.kind == Call; });
        if (callOpen && program.referenceError == 0)
            program.referenceError = 10;
        program.chain = std::move(open.front().part.chain);
        program.chain.broken = program.chain.broken || open.size() > 1;
        // Groups come first, then the calls in the order of their functions.
        const auto rank = [](const ExpressionPart &part) { return part.kind == Call ? 1 + part.function : 0; };
        std::stable_sort(program.parts.begin(), program.parts.end(),
                         [&](const ExpressionPart &a, const ExpressionPart &b) { return rank(a) < rank(b); });
    }

private:
    static constexpr auto Group = ExpressionPart::Group, Call = ExpressionPart::Call;

    struct Open
    {
        ExpressionPart part;
        bool valueRead = false; // of a call: its first comma was seen
    };

    Chain &chain() { return open.back().part.chain; }

    void add(Operand operand)
    {
        if (!open.back().valueRead)
            chain().append(operand);
    }

    void next()
    {
        const QChar c = text[at];
        if (c == u'\'') {
            program.texts += quotedText();
            add({Operand::Text, int(program.texts.size()) - 1});
        } else if (isDigit(c) || c == u'.' || c == u'N' || c == u'n') {
            readNumber();
        } else if (c == u'[') {
            readReference();
        } else if (c == u'(') {
            open.push_back({});
            ++at;
        } else if (c == u')') {
            ++at;
            close();
        } else if (c == u',' && open.back().part.kind == Call) {
            ++at;
            readMask();
        } else if (!readFunction()) {
            ++at;
            strayBracket = strayBracket || c == u']';
            if (open.back().valueRead)
                return;
            if (QStringView(u"&+-*/PpRT").contains(c))
                chain().append(c.unicode());
            else
                chain().broken = true;
        }
    }

    QString quotedText()
    {
        const qsizetype end = text.indexOf(u'\'', at + 1);
        const QString inside = text.sliced(at + 1, end - at - 1);
        at = end + 1;
        return inside;
    }

    void readNumber()
    {
        const bool negative = !isDigit(text[at]) && text[at] != u'.';
        QString number = negative ? QStringLiteral("-") : QString();
        for (at += negative; at < text.size() && (isDigit(text[at]) || text[at] == u'.'); ++at)
            number += text[at];
        program.numberValues.emplace_back(number);
        program.numbers += number;
        add({Operand::Number, int(program.numbers.size()) - 1});
    }

    void readReference()
    {
        qsizetype end = at + 1;
        for (bool quoted = false; end < text.size() && (quoted || text[end] != u']'); ++end)
            quoted = quoted != (text[end] == u'\'');
        program.referenceError = strayBracket ? 3 : end >= text.size() ? 2 : end == at + 1 ? 3 : 0;
        if (program.referenceError)
            return;
        program.references.push_back(referenceTo(upper(QStringView(text).sliced(at + 1, end - at - 1))));
        add({Operand::Reference, int(program.references.size()) - 1});
        at = end + 1;
    }

    ReferenceTo referenceTo(const QString &name)
    {
        ReferenceTo found;
        const auto system = std::find(std::begin(SystemNames), std::end(SystemNames), name);
        if (system != std::end(SystemNames)) {
            found.system = int(system - std::begin(SystemNames));
            return found;
        }
        const int slot = slotNamed(fields, name);
        if (slot < 0) {
            if (!program.missing.contains(name))
                program.missing += name;
            return found;
        }
        const FieldSlot &field = fields[slot];
        return {slot, -1, field.type, field.size, field.decimals};
    }

    bool readFunction()
    {
        for (int i = 0; i < int(std::size(FunctionNames)); ++i) {
            const QStringView name = FunctionNames[i];
            if (!sameText(QStringView(text).sliced(at, qMin(name.size(), text.size() - at)), name))
                continue;
            Open call;
            call.part.kind = Call;
            call.part.function = FormatFunction(i);
            open.push_back(std::move(call));
            at += name.size();
            return true;
        }
        return false;
    }

    // The mask is the first text that directly follows a comma. What else stands there counts for nothing.
    void readMask()
    {
        Open &call = open.back();
        call.valueRead = true;
        if (call.part.maskGiven || at >= text.size() || text[at] != u'\'')
            return;
        const QString mask = quotedText().trimmed();
        call.part.maskGiven = true;
        call.part.maskEmpty = mask.isEmpty();
        call.part.places = CountDigitPlaceholders(mask);
        call.part.mask = maskFor(FunctionTypes[call.part.function], mask, {}, 0);
    }

    void close()
    {
        ExpressionPart part;
        if (open.size() == 1) {
            part.kind = ExpressionPart::Unopened;
        } else {
            part = std::move(open.back().part);
            open.pop_back();
        }
        part.result = int(program.parts.size());
        if (part.kind == Call && open.size() > 1 && open.back().part.kind == Group)
            chain().broken = true; // calls stand outside of groups
        add({Operand::Part, part.result});
        program.parts.push_back(std::move(part));
    }

    const QString &text;
    const QList<FieldSlot> &fields;
    TextExpression::Program &program;
    qsizetype at = 0;
    std::vector<Open> open;
    bool strayBracket = false;
};

} // namespace

int slotNamed(const QList<FieldSlot> &fields, QStringView name)
{
    for (int slot = 0; slot < fields.size(); ++slot)
        if (sameText(fields[slot].name, name))
            return slot;
    return -1;
}

void Chain::append(Operand operand)
{
    broken = broken || !needsOperand;
    needsOperand = false;
    steps.push_back({pending, operand});
}

void Chain::append(char16_t operation)
{
    broken = broken || needsOperand;
    needsOperand = true;
    pending = operation;
}

WrittenNumber::WrittenNumber(QStringView text)
{
    static constexpr double Tens[] = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                      1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const bool negative = text.startsWith(u'-');
    qint64 digits = 0;
    int significant = 0;
    bool any = false, point = false;
    // Zeros at the end of the decimals add nothing to the number.
    qsizetype end = text.size();
    if (text.contains(u'.'))
        while (text[end - 1] == u'0')
            --end;
    for (qsizetype i = negative; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c == u'.' && !point) {
            point = true;
            continue;
        }
        if (!isDigit(c))
            return;
        any = true;
        decimals += point && i < end;
        if (i < end && (digits != 0 || c != u'0') && ++significant <= 15)
            digits = 10 * digits + (c.unicode() - u'0');
    }
    if (!any)
        return;
    kind = significant <= 15 && decimals <= 15 ? Exact : Long;
    value = kind == Exact ? (negative ? -1 : 1) * double(digits) / Tens[decimals] : text.toDouble();
}

TextExpression::TextExpression(QStringView text, const QList<FieldSlot> &fields)
{
    const auto compiled = std::make_shared<Program>();
    if (const std::optional<QString> plain = withoutBlanks(text))
        Compiler(*plain, fields, *compiled).run();
    else
        compiled->firstError = 1;
    program = compiled;
}

bool TextExpression::givesNumber() const
{
    return program && !program->references.empty() &&
           std::ranges::none_of(program->references, [](const ReferenceTo &each) {
               return each.type == FieldType::String || each.type == FieldType::BarCode;
           });
}

bool TextExpression::multipliesSums() const
{
    const auto isOneOf = [](QStringView operations) {
        return [operations](const ChainStep &step) { return operations.contains(step.operation); };
    };
    const auto multiplies = [&](const Chain &chain) {
        return std::any_of(std::ranges::find_if(chain.steps, isOneOf(u"+-")), chain.steps.end(), isOneOf(u"*/"));
    };
    return program &&
           (multiplies(program->chain) || std::ranges::any_of(program->parts, multiplies, &ExpressionPart::chain));
}

bool TextExpression::dependsOn(SystemValue value) const
{
    return program && std::ranges::any_of(program->references,
                                          [value](const ReferenceTo &each) { return each.system == int(value); });
}
