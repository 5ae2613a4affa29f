#pragma once

#include "formats/expression.h"
#include "maskrules.h"

#include <vector>

// A compiled expression: plain lists that are worked through from front to back, in the order in which failures are
// told. First the references, then the groups from the inside out, then the Format_ calls, then the outermost chain.

struct WrittenNumber
{
    enum Kind : quint8 { Invalid, Exact, Long } kind = Invalid; // Long: more digits than a calculation keeps
    double value = 0;
    int decimals = 0;

    explicit WrittenNumber(QStringView text);
};

struct Operand
{
    enum Kind : quint8 { Text, Number, Reference, Part } kind;
    int index; // in the list of its kind
};

struct ChainStep
{
    char16_t operation; // of the operand with what stands before it; 0 for the first
    Operand operand;
};

struct Chain
{
    std::vector<ChainStep> steps;
    bool broken = false;      // it can't be worked out, whatever the values are
    bool needsOperand = true; // also before the first

    void append(Operand operand);
    void append(char16_t operation);
    bool fails() const { return broken || (needsOperand && !steps.empty()); }

private:
    char16_t pending = 0;
};

struct ReferenceTo
{
    int slot = -1; // -1: nothing that the page has, which counts as 0
    int system = -1;
    FieldType type = FieldType::Numeric;
    int size = 0;
    int decimals = 0;
};

enum FormatFunction { FormatDate, FormatDateTime, FormatTime, FormatNumeric, FormatFloat, FormatString };

// A group or a Format_ call. Its value takes its place in the chain around it.
struct ExpressionPart
{
    enum Kind : quint8 { Group, Call, Unopened } kind = Group;
    int result = 0; // its place among the values
    Chain chain;

    FormatFunction function = FormatDate;
    bool maskGiven = false, maskEmpty = true;
    MaskPointer mask;
    int places = 0; // of a number's digits in it
};

struct TextExpression::Program
{
    int firstError = 0;     // before anything is looked up
    int referenceError = 0; // after the references in the list
    QStringList texts, numbers;
    std::vector<WrittenNumber> numberValues;
    std::vector<ReferenceTo> references;
    QStringList missing; // names in brackets that the page doesn't have
    std::vector<ExpressionPart> parts;
    Chain chain;
};
