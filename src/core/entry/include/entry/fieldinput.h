#pragma once

#include "engine/layout.h"
#include "store/fieldnumber.h"

// How an operator types the value of a field, and what the data file gets of it: "1234,50" becomes "1234.50" and
// "01/02/2024" becomes "01022024".

QString typedText(const FieldLayout &field, const QString &value);
// Its characters and, but for numbers, its length; it may be unfinished.
bool mayBeTyped(const FieldLayout &field, QStringView typed);
// A copied text without what its format added: blanks, a currency.
QString withoutFormat(const FieldLayout &field, const QString &pasted);

// The value, after type, list and range were checked; the error is for the operator. An empty text fits every type.
Result<QString> storedValue(const FieldLayout &field, const QString &typed);

QString inputHint(const FieldLayout &field); // what the panel says about filling it in

// Of a GroupBox value ("0,2"): the option marked or unmarked. With a single choice the others go.
QString withOption(const FieldLayout &field, const QString &value, int option);
