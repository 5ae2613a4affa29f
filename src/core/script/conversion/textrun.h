#pragma once

#include "conversion/run.h"

#include <optional>

// A conversion whose script reads a text file line by line.
class TextRun : public ConversionRun
{
public:
    using ConversionRun::ConversionRun;

    // ---- For the functions

    // The next line without its line end, NUL, form feed and carriage return characters and the marks in front of it,
    // and the bytes it took in the file; 0 at the end of the file.
    qint64 ReadInputLine(QByteArray &line);
    void takeCells(QByteArray &line); // of a CSV, whose letters become those of the code page
    // A script asks for a column of the line that was read last.
    void noteCell(const QByteArray &line, char separator, int column, QByteArrayView text);
    void rewind();

    qint64 inputPosition = 0;
    qint64 lineCounter = 0;

    // A script asks for a column behind the first, or for any without a separator (NUL), which needs a length then.
    void noteColumn(char separator, bool isThere)
    {
        if (isThere)
            hasColumns = true;
        else if (!missedSeparator)
            missedSeparator = separator;
    }

    // Reading settings are variables, which a script may change between two calls.
    TDataItem *fieldsSep = nullptr, *decimalPoint = nullptr, *decimals = nullptr;
    TDataItem *dateMask = nullptr, *timeMask = nullptr, *dateTimeMask = nullptr;
    QByteArrayView decimalSign() const override;

protected:
    Result<> prepare() override;
    void addFunctions(TFuncs &functions) override;
    void finish() override;

private:
    // Of the input. Kept are those of columns that are places, which count bytes, and of a script that has "Ã£" itself.
    enum class Letters { Unknown, Kept, Ansi, Utf8 };

    void defineReaderSettings();
    void readUtf8(QByteArray &line, char separator);
    Letters lettersOfInput(char separator);
    bool isInInput(char separator);
    bool refill();

    static constexpr qint64 BlockSize = 1 << 20;
    std::optional<char> missedSeparator;
    bool hasColumns = false;
    struct Lines : Places // of the input, not again behind ResetFile
    {
        qint64 last = 0;
        void add(qint64 line)
        {
            if (line > last)
                Places::add(QStringLiteral("linha %1 da entrada").arg(last = line));
        }
    };

    // Of the line that was read last: its first cell with a quote in front that none ends, since a separator or line
    // break has cut it, or 0 when the line is the rest of such a cell. All values behind it have moved.
    int openCell = -1;
    qsizetype separators = 0, length = 0;
    bool endsInQuotes = false; // perhaps: the next line shows it
    qint64 cutLine = 0;        // the script took values that are wrong then
    qint64 restStart = -1;     // the script took a value from such a rest when the output was so long
    Lines movedLines;
    bool hasLost = false;        // letters that no data file can hold
    Lines lostLines, lostValues; // with such letters: all, and those whose values the script takes
    Letters letters = Letters::Unknown;
    QFile input;
    QByteArray buffer;
    const char *next = nullptr, *end = nullptr; // in the buffer
};
