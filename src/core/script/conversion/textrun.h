#pragma once

#include "conversion/run.h"

// A conversion whose script reads a text file line by line.
class TextRun : public ConversionRun
{
public:
    using ConversionRun::ConversionRun;

    // ---- For the functions

    // The next line without its line end, NUL, form feed and carriage return characters, and the bytes it took in the
    // file; 0 at the end of the file.
    qint64 ReadInputLine(QByteArray &line);
    void rewind();

    qint64 inputPosition = 0;
    qint64 lineCounter = 0;
    // Reading settings are variables, which a script may change between two calls.
    TDataItem *fieldsSep = nullptr, *decimalPoint = nullptr, *decimals = nullptr;
    TDataItem *dateMask = nullptr, *timeMask = nullptr, *dateTimeMask = nullptr;

protected:
    Result<> prepare() override;
    void addFunctions(TFuncs &functions) override;
    void finish() override { input.close(); }

private:
    void defineReaderSettings();
    bool refill();

    static constexpr qint64 BlockSize = 1 << 20;
    QFile input;
    QByteArray buffer;
    const char *next = nullptr, *end = nullptr; // in the buffer
};
