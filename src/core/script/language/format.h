#pragma once

#include "script/value.h"

// The general format routines of the language. They throw ERTE.

QByteArray formatValue(QByteArrayView format, const ScriptValue &value); // "Total: %8.2f", with one specifier at most
QByteArray formatDate(QByteArrayView format, double serial);             // "dd/mm/yyyy hh:nn:ss"
