#pragma once

#include "formats/fieldtype.h"

// The character of a text that new fields have in place of a value ("XXXX", "9999.99"), or none. An empty text gives
// that of its type.
QChar placeholderCharacter(FieldType type, const QString &text);

// Whether a value still is such a text. A single character may be meant.
bool isPlaceholder(FieldType type, const QString &value);
