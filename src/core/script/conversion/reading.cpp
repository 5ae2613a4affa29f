#include "conversion/textrun.h"

#include "platform/files.h"
#include "platform/sourcefile.h"
#include "platform/text.h"
#include "platform/textencoding.h"
#include "script/texts.h"

#include <QDir>
#include <QFileInfo>
#include <QStringTokenizer>

#include <algorithm>
#include <utility>

// The functions that read the input text and cut its lines into values.

static bool holdsCommand(const QByteArray &line)
{
    return line.contains('@') && upperBytes(line).contains(DataFile::Command);
}

static ScriptValue readLn(TextRun &run, TArgList &args)
{
    QByteArray line;
    qint64 taken = run.ReadInputLine(line);
    while (taken > 0 && holdsCommand(line))
        taken = run.ReadInputLine(line);
    run.takeCells(line);
    run.progressTo(run.inputPosition);

    TDataItem &variable = args.Item(0);
    if (!variable.IsHost)
        run.fail(QStringLiteral("ReadLn: Variavel not expected"));
    if (variable.Value().kind() == ScriptValue::Array)
        args.Assign(0, std::move(line));
    else
        variable.SetValue(std::move(line));
    if (taken == 0)
        return -1;
    run.countLine->SetValue(double(++run.lineCounter));
    return int(taken);
}

static ScriptValue resetFile(TextRun &run, TArgList &)
{
    run.rewind();
    run.progressTo(0);
    return {};
}

// The script may have made something else of the variable.
static const QByteArray &setting(const TDataItem *variable)
{
    static const QByteArray none;
    const ScriptValue &value = variable->Value();
    return value.kind() == ScriptValue::Text ? value.bytes() : none;
}

// NUL without one.
static char separatorOf(const TextRun &run)
{
    const QByteArray &separator = setting(run.fieldsSep);
    return separator.isEmpty() ? '\0' : separator == "#" ? '\t' : separator[0];
}

TextRun::Letters TextRun::lettersOfInput(char separator)
{
    const qint64 reached = input.pos();
    const bool isTable = isInInput(separator);
    input.seek(reached);
    const auto file = isTable ? SourceFile::open(input.fileName()) : nullptr;
    if (!file)
        return Letters::Kept;
    ReadsUtf8 = AccentLines(*file).areInUtf8();
    return ReadsUtf8 ? Letters::Utf8 : Letters::Ansi;
}

// Spreadsheets write UTF-8. Each cell is read alone, as those of one line may come from two systems.
void TextRun::readUtf8(QByteArray &line, char separator)
{
    const char *const bytes = line.constData(); // with a NUL behind them
    uchar hasAccent = 0, hasLetter = 0;         // as wide as a byte, so that the compiler takes many at once
    for (qsizetype i = 0; i < line.size(); ++i) {
        const uchar isFirst = uchar(bytes[i]) >= 0xC2;
        hasAccent |= isFirst;
        hasLetter |= uchar(isFirst & ((uchar(bytes[i + 1]) & 0xC0) == 0x80));
    }
    if (hasAccent && letters == Letters::Unknown)
        letters = lettersOfInput(separator);
    const bool isInUtf8 = letters == Letters::Utf8;
    if (letters == Letters::Kept || !(isInUtf8 ? hasAccent : hasLetter))
        return;
    QList<QByteArray> cells = line.split(separator);
    for (QByteArray &cell : cells) {
        if (!isInUtf8 && !isUtf8(cell))
            continue;
        bool isOther = false;
        cell = readInUtf8(cell, isOther);
        hasLost |= isOther;
    }
    line = cells.join(separator);
    if (hasLost)
        lostLines.add(lineCounter + 1);
}

// The first quote that isn't doubled, as those in a text are.
static qsizetype singleQuote(QByteArrayView text, qsizetype from)
{
    qsizetype at = text.indexOf('"', from);
    while (at >= 0 && at + 1 < text.size() && text[at + 1] == '"')
        at = text.indexOf('"', at + 2);
    return at;
}

// A quote in front that none ends; one alone repeats the cell above.
static bool isOpen(QByteArrayView cell)
{
    return cell.startsWith('"') && cell.size() > 1 && singleQuote(cell, 1) < 0;
}

// Its first quote ends the text of the line above.
static bool endsText(const QByteArray &line, char separator)
{
    const qsizetype at = singleQuote(line, 0);
    return at >= 0 && (at + 1 == line.size() || line[at + 1] == separator) && (at == 0 || line[at - 1] != separator);
}

// Counted from 1; below 0 when there is none.
static int openCellOf(const QByteArray &line, char separator)
{
    int cell = 0;
    if (line.contains('"'))
        for (const QLatin1StringView text : qTokenize(QLatin1StringView(line), QLatin1Char(separator)))
            if (++cell; isOpen(text))
                return cell;
    // A text may also begin with a line break.
    const bool endsAlone = line.endsWith('"') && (line.size() == 1 || line[line.size() - 2] == separator);
    return endsAlone && line.count('"') % 2 == 1 ? cell : -1;
}

void TextRun::takeCells(QByteArray &line)
{
    if (restStart >= 0 && output.size() > restStart)
        movedLines.add(lineCounter);
    restStart = openCell = -1;
    hasLost = false;
    const char separator = separatorOf(*this);
    if (!request.isForPages || separator == '\0' || line.isEmpty()) // a quoted text may have empty lines, too
        return;
    if (letters != Letters::Kept)
        readUtf8(line, separator);
    openCell = openCellOf(line, separator);
    if (openCell < 0 && !endsInQuotes)
        return;
    const qsizetype count = line.count(separator);
    const bool isOdd = line.count('"') % 2 == 1;
    // A whole record there shows that the quote was a sign like others, as in "Tubo 3/4"".
    const bool isRest = endsInQuotes && (count < qMax<qsizetype>(separators, 1) || endsText(line, separator));
    if (isRest) {
        if (line != "\"") // else the text has ended in a line break, and all of it is there
            movedLines.add(cutLine);
        openCell = 0;
    }
    endsInQuotes = isOdd != isRest;
    separators = count;
    length = line.size();
    cutLine = 0;
}

void TextRun::noteCell(const QByteArray &line, char separator, int column, QByteArrayView text)
{
    if (hasLost && text.contains('?'))
        lostValues.add(lineCounter);
    if (openCell < 0 || column < openCell)
        return;
    if (line.size() > length || line.count(separator) != separators) // the script has joined them
        return;
    if (openCell == 0)
        restStart = restStart < 0 ? output.size() : restStart;
    else if (endsInQuotes)
        cutLine = lineCounter;
    else
        movedLines.add(lineCounter);
}

// The field between two separators, counted from 1; empty when there is none.
static QByteArrayView fieldOf(QByteArrayView line, char separator, int number)
{
    qsizetype start = 0;
    for (int i = 1; i < number; ++i) {
        start = line.indexOf(separator, start) + 1;
        if (start == 0)
            return {};
    }
    const qsizetype end = line.indexOf(separator, start);
    return line.sliced(start, (end < 0 ? line.size() : end) - start);
}

static QByteArrayView valueText(TextRun &run, TArgList &args)
{
    const QByteArray &line = args.bytes(0);
    const char separator = separatorOf(run);
    const int start = args.integer(1), length = args.Count() > 2 ? args.integer(2) : 0;
    if (start <= 0)
        return {};
    if (separator == '\0') {
        if (!line.isEmpty())
            run.noteColumn('\0', length > 0);
        if (length <= 0 || start > line.size())
            return {};
        run.CutsUtf8 = run.CutsUtf8 || isUtf8(QByteArrayView(line).first(start - 1));
        return QByteArrayView(line).sliced(start - 1, qMin<qsizetype>(length, line.size() - start + 1));
    }
    const QByteArrayView field = fieldOf(line, separator, start);
    run.noteCell(line, separator, start, field);
    if (start > 1 && !line.isEmpty())
        run.noteColumn(separator, !field.isNull());
    return length > 0 && length < field.size() ? field.first(length) : field;
}

static ScriptValue getString(TextRun &run, TArgList &args)
{
    return valueText(run, args).toByteArray();
}

QByteArrayView TextRun::decimalSign() const
{
    return setting(decimalPoint);
}

static ScriptValue getNumeric(TextRun &run, TArgList &args)
{
    const QByteArrayView text = valueText(run, args);
    const double value = ParseIntegerText(text);
    return readValue(run, text, value, readingOfCode(text, value, run.decimalSign()));
}

static ScriptValue getFloat(TextRun &run, TArgList &args)
{
    const QByteArrayView text = valueText(run, args);
    if (text.isEmpty())
        return 0.0;
    const QByteArray &point = setting(run.decimalPoint);
    const int decimals = run.decimals->Value().toInteger();
    const double value = ParseDecimalText(text, point, decimals);
    return readValue(run, text, value, readingOfAmount(text, value, point, qMax(0, decimals)));
}

template <double (*Parse)(QByteArrayView, QByteArrayView), TDataItem *TextRun::*Mask>
static ScriptValue getMoment(TextRun &run, TArgList &args)
{
    const QByteArrayView text = valueText(run, args);
    const QByteArray &mask = setting(run.*Mask);
    const double value = text.isEmpty() ? 0 : Parse(text, mask);
    return readValue(run, text, value, readingOfMoment(text, value, mask));
}

static ScriptValue retornaNomeArqEntrada(TextRun &run, TArgList &args)
{
    const QFileInfo file(nameBefore(run.request.InputFile));
    const bool withFolder = args.Count() == 0 || args.integer(0) != 0;
    return QDir::toNativeSeparators(withFolder ? file.filePath() : file.fileName());
}

void TextRun::addFunctions(TFuncs &functions)
{
    static constexpr HostFunction<TextRun> table[] = {
        {"ReadLn (var string) : integer", &readLn, Unasked},
        {"ResetFile", &resetFile, Unasked},
        {"GetString (string,integer,integer), (string,integer) : string", &getString, SetsNothing},
        {"GetDate (string,integer,integer), (string,integer) : float", &getMoment<&ParseDateText, &TextRun::dateMask>,
         SetsNothing},
        {"GetTime (string,integer,integer), (string,integer) : float", &getMoment<&ParseTimeText, &TextRun::timeMask>,
         SetsNothing},
        {"GetDateTime (string,integer,integer), (string,integer) : float",
         &getMoment<&ParseDateTimeText, &TextRun::dateTimeMask>, SetsNothing},
        {"GetNumeric (string,integer,integer), (string,integer) : float", &getNumeric, SetsNothing},
        {"GetFloat (string,integer,integer), (string,integer) : float", &getFloat, SetsNothing},
        {"RetornaNomeArqEntrada (), (integer) : string", &retornaNomeArqEntrada, SetsNothing},
    };
    functions.Add(table, *this);
}
