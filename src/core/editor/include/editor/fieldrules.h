#pragma once

#include "formats/barcodetypes.h"
#include "store/records.h"

// What a field's type allows, and how its default value, lines and sample follow when something else of it changes.

NumberLimits sizeLimits(const FieldRecord &field); // of fixed sizes least and most are the same
NumberLimits decimalLimits(const FieldRecord &field);
NumberLimits lineLimits(const FieldRecord &field);

bool isSymbol(const FieldRecord &field); // a barcode with options

// Each brings what it is given within the limits. A default value made of one sample character is made anew, any other
// is cut or filled.
void takeType(FieldRecord &field, const QString &type);
void takeBarcodeType(FieldRecord &field, const QString &type);
void takeSize(FieldRecord &field, int size);
void takeDecimals(FieldRecord &field, int decimals);
void takeLines(FieldRecord &field, int lines);
void updateSample(FieldRecord &field); // RESULTMASK: the default value as it is printed

bool mayBeTyped(const FieldRecord &field, QStringView value); // its characters; it may be unfinished
Result<> checkDefault(const FieldRecord &field);              // the error says what the type wants
// A typed default value, with numbers in their stored form.
Result<> finishDefault(FieldRecord &field);
