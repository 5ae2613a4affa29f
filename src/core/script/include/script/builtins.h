#pragma once

#include "script/script.h"
#include "script/texts.h"

#include <functional>

// The functions that need no files: values, texts, formats, amounts in words, bank slips.

using TextWrapper =
    std::function<QString(const QString &text, int width, const QString &fontName, int fontSize, bool bold)>;

class BuiltInHost : public ScriptHost
{
public:
    // Breaks a text into lines that fit a width in 1/96 inch; left as it is when nobody can measure text.
    TextWrapper WrapText;

    virtual QByteArrayView decimalSign() const { return ","; } // of the texts that the script reads
    // Keeps a text that was read as another value until somebody has to be told.
    virtual Origin noteMisread(QByteArrayView, double, Reading) { return {}; }
    // Of an amount that is read from a text which the script has changed.
    virtual Origin ofChangedAmount(Origin origin, QByteArrayView) const { return origin; }
};
void AddBuiltIns(TFuncs &functions, BuiltInHost &host);

inline ScriptValue readValue(BuiltInHost &host, QByteArrayView text, ScriptValue value, Reading reading)
{
    if (reading != Reading::AsWritten)
        value.origin = host.noteMisread(text, value.toFloat(), reading);
    return value;
}
