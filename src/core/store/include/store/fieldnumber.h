#pragma once

#include "formats/fieldtype.h"
#include "platform/result.h"
#include "store/records.h"

// Numbers that people type into a field, as a value or as its default.

bool isNumberOrMoment(FieldType type);        // what is typed is all of it, and no part of a text
QString fieldLabel(const FieldRecord &field); // as operators know the field

int wholeDigits(const FieldRecord &field); // digits that it has before its decimals; a sign takes the place of one
// What the print mask adds to the digits of a number: "." and "-" for "000.000-00".
QString addedByMask(const FieldRecord &field);

// "1.234,5" as the data file holds it, "1234.50"; an error says what the field takes. Codes may be written with their
// points and dashes.
Result<QString> numberForField(const FieldRecord &field, const QString &typed);
