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

    // Keeps a text that was misread until a field is written with the value. Answers the number for ScriptValue.
    virtual quint32 noteMisread(QByteArrayView) { return 0; }
};
void AddBuiltIns(TFuncs &functions, BuiltInHost &host);

inline ScriptValue readValue(BuiltInHost &host, QByteArrayView text, ScriptValue value, bool isMisread)
{
    if (isMisread)
        value.misread = host.noteMisread(text);
    return value;
}
