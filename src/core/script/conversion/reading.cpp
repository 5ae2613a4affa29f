#include "conversion/textrun.h"

#include "platform/text.h"
#include "script/texts.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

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

// Spreadsheets write UTF-8 and quotes, too. In a line without separators the columns are places, which count bytes.
void TextRun::takeCells(QByteArray &line)
{
    const QByteArray &separator = setting(fieldsSep);
    if (!request.isForPages || separator.isEmpty())
        return;
    // Programs that cut names by their bytes leave half an "ã" at the end.
    QByteArray whole = line;
    if (line.contains('\xC3'))
        whole.append(separator[0])
            .replace("\xC3\"", "\"")
            .replace("\xC3" + separator.first(1), separator.first(1))
            .chop(1);
    bool isCut = false;
    if (!knowsUtf8 && line.contains(separator[0]) && isUtf8(whole))
        line = toAnsi(QString::fromUtf8(whole), &isCut);
    if (isCut)
        lostLetters += QStringLiteral("linha %1 da entrada").arg(lineCounter + 1);
    const auto isOpen = [](QLatin1StringView cell) {
        return cell.startsWith(u'"') && !cell.endsWith(u'"') && cell.count(u'"') % 2 != 0;
    };
    openCell = 0;
    separators = line.count(separator[0]);
    if (int cell = 0; line.contains('"'))
        for (const QLatin1StringView text : qTokenize(QLatin1StringView(line), QLatin1Char(separator[0])))
            if (++cell; openCell == 0 && isOpen(text))
                openCell = cell;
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
    const QByteArray &line = args.bytes(0), &separator = setting(run.fieldsSep);
    const int start = args.integer(1), length = args.Count() > 2 ? args.integer(2) : 0;
    if (start <= 0)
        return {};
    if (separator.isEmpty()) {
        if (!line.isEmpty())
            run.noteColumn('\0', length > 0);
        if (length <= 0 || start > line.size())
            return {};
        return QByteArrayView(line).sliced(start - 1, qMin<qsizetype>(length, line.size() - start + 1));
    }
    const char sign = separator == "#" ? '\t' : separator[0];
    // Some scripts have put quoted cells right by now.
    if (run.openCell > 0 && start > run.openCell && line.count(sign) == run.separators) {
        run.movedLines += QStringLiteral("linha %1 da entrada").arg(run.lineCounter);
        run.openCell = 0;
    }
    const QByteArrayView field = fieldOf(line, sign, start);
    if (start > 1 && !line.isEmpty())
        run.noteColumn(sign, !field.isNull());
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
    const QFileInfo file(run.request.InputFile);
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
