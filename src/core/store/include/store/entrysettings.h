#pragma once

#include "formats/condition.h"
#include "store/records.h"

// What data entry asks of a field, out of its row: there a column means one thing for this type and another for that.
// The label (SUMARY), the instructions, the default and the range mean the same for all.

QString fillingHint(QStringView fieldType); // what a line of the data file holds; empty for types that need no word

enum class TypedCase { Lower, Normal, Upper }; // AUX1

bool hasTypedCase(const FieldRecord &field);
QString inTypedCase(const FieldRecord &field, const QString &text);

bool isMandatory(const FieldRecord &field); // a String
bool isProtected(const FieldRecord &field); // a Memo or Graphic: shown, but not typed

QStringList allowedValues(const FieldRecord &field);     // of a String; empty = any
QStringList relatedCheckBoxes(const FieldRecord &field); // names of the fields that go out when this one is marked
bool hasRules(const FieldRecord &field);                 // Numeric, Float, Date
QList<RuleText> validationRules(const FieldRecord &field);

// One side of a rule on a page, where a date may stand as the data file has it.
Evaluated ruleValue(const QString &side, FieldType type, const QList<FieldSlot> &fields, const PageValues &page);
// An error names what nobody could work out in a rule for a field of this type.
Result<> tryRule(const RuleText &rule, FieldType type, const QList<FieldSlot> &fields);

bool mayBeKey(const FieldRecord &field); // String, Numeric, Date
bool hasRange(const FieldRecord &field); // Numeric, Float; a missing limit doesn't limit
// Brings the lists into the case in which they are compared. The error says what can't stay as it is.
Result<> finishEntrySettings(FieldRecord &field);
