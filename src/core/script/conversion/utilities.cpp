#include "conversion/run.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/rounding.h"
#include "platform/tablefile.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "script/extenso.h"
#include "script/texts.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <cmath>

// Log files of the script's own, replacement, random numbers, tax numbers, postal codes and marks for Convert.

// ---- Log files

static Result<> mayKeepLog(const QString &path)
{
    return mayBeLog(path) ? Result<>() : cannotWrite(path, QStringLiteral("scripts não gravam logs ali"));
}

static ScriptValue createFileLog(ConversionRun &run, TArgList &args)
{
    QString name = args.text(0);
    if (name.isEmpty()) {
        name = run.askFile({.title = QStringLiteral("Informe Arquivo de Log a ser gerado."),
                            .filter = QStringLiteral("Text File|*.txt"),
                            .extension = QStringLiteral("txt"),
                            .save = true});
    }
    if (name.isEmpty())
        return QStringLiteral("ERROR");
    const QString path = absoluteName(name);
    const bool isOld = QFileInfo::exists(path) && !isStream(path);
    auto made = mayKeepLog(path);
    if (made && isOld)
        made = replaceFile(path, QByteArray());
    if (made)
        made = appendLocked(path, {}, true);
    if (!made) { // few scripts look at the answer
        WriteErrorLog(programName(), made.error().text);
        run.refusedLog = path;
        return QStringLiteral("ERROR");
    }
    return name;
}

static bool logExists(ConversionRun &run, TArgList &args)
{
    const QString name = absoluteName(args.text(0));
    if (name.isEmpty() || !QFile::exists(name))
        return false;
    if (name == run.lastLog)
        return true;
    const auto allowed = mayKeepLog(name);
    if (!allowed && std::exchange(run.refusedLog, name) != name)
        WriteErrorLog(programName(), allowed.error().text);
    if (allowed)
        run.lastLog = name;
    return bool(allowed);
}

static ScriptValue writelnFileLog(ConversionRun &run, TArgList &args)
{
    if (!logExists(run, args))
        return false;
    run.tellMisread(args[1].origin, args.bytes(1), QStringLiteral("WritelnFileLog"));
    if (const auto written = appendLocked(absoluteName(args.text(0)), args.bytes(1) + "\r\n", false); !written)
        throw ERTE{written.error().text};
    return true;
}

static ScriptValue closeFileLog(ConversionRun &run, TArgList &args)
{
    return logExists(run, args);
}

// ---- Texts and numbers

// "1234.50" without its point is another amount, and nobody sees that in the text any more.
static Origin withoutSign(ConversionRun &run, const QByteArray &text, const QByteArray &sign, const QByteArray &left)
{
    constexpr qsizetype LongestAmount = 40;
    if ((sign != "." && sign != ",") || !left.isEmpty() || text.size() > LongestAmount)
        return {};
    const QLatin1Char removed(sign[0]), other(removed == u'.' ? ',' : '.');
    const qsizetype last = text.lastIndexOf(sign);
    if (last < 0 || text.lastIndexOf(other.toLatin1()) > last) // it parts thousands
        return {};
    const auto amount = WrittenAmount::read(fromAnsi(text), removed);
    if (!amount || WrittenAmount::read(fromAnsi(text), other))
        return {};
    const double digits = std::round(amount->value() * std::pow(10.0, double(amount->part.size())));
    Origin origin = run.noteMisread(text, digits, Reading::OtherValue);
    origin.mark = 0;
    return origin;
}

static ScriptValue replaceText(ConversionRun &run, TArgList &args)
{
    QByteArray text = args.bytes(0);
    const QByteArray &before = args.bytes(1), &after = args.bytes(2);
    if (before == after || before.isEmpty())
        return text;
    if (after.contains(before))
        return text.replace(before, after); // one pass: looking again would never end

    args.origin |= withoutSign(run, text, before, after);
    // A replacement may make the text occur anew: "aaaa" becomes "a" when "aa" is replaced by "a".
    constexpr qsizetype Limit = 1 << 28;
    for (qsizetype at = text.indexOf(before); at >= 0;) {
        text.replace(at, before.size(), after);
        if (text.size() > Limit)
            throw ERTE{QStringLiteral("Replace: texto muito grande")};
        at = text.indexOf(before, qMax<qsizetype>(0, at - before.size() + 1));
    }
    return text;
}

static ScriptValue randomNumber(ConversionRun &run, TArgList &args)
{
    const int limit = args.integer(0);
    if (limit <= 0)
        return 0;
    quint32 &seed = run.RandomSeed;
    seed = seed * 134775813u + 1;
    return int(quint64(seed) * quint64(limit) >> 32);
}

static ScriptValue formatCgcCpf(ConversionRun &run, TArgList &args)
{
    QString given = upper(fromAnsi(args.bytes(0))).trimmed();
    const bool isCompany = isWrittenCGC(given);
    QByteArray digits =
        isCompany ? toAnsi(given.removeIf([](QChar c) { return !c.isLetterOrNumber(); })) : digitsOf(args.bytes(0));
    while (digits.startsWith('0'))
        digits.remove(0, 1);
    if (digits.isEmpty())
        return QByteArray();
    // Programs take it for a number, "1,23457E+13" or "52998224725.0", whose digits may be somebody else's.
    static const QRegularExpression asNumber(QStringLiteral("\\d\\S*[A-Z]\\S*\\d|\\d{4}[.,]0+$"));
    if (!isCompany && !IsValidCPF(given) && asNumber.match(given).hasMatch()) {
        args.origin |= run.noteMisread(args.bytes(0), 0, Reading::OtherCode);
        return QByteArray();
    }
    const bool person = digits.size() <= 11 && !isCompany;
    digits = digits.first(qMin<qsizetype>(14, digits.size())).rightJustified(person ? 11 : 14, '0');
    QByteArray text;
    for (const char place : QByteArray(person ? "999.999.999-99" : "99.999.999/9999-99")) {
        if (place == '9') {
            text += digits[0];
            digits.remove(0, 1);
        } else {
            text += place;
        }
    }
    return text;
}

// ---- Postal codes

const std::vector<ConversionRun::PostalRange> &ConversionRun::postalRanges()
{
    if (!ranges.empty())
        return ranges;
    const auto table = readTable(fileNamed(QStringLiteral("TABLES/FaixaCep.DB")));
    if (!table)
        throw ERTE{table.error().text};
    const Schema &schema = (*table)->schema();
    const int first = schema.position(u"CEPINI"), last = schema.position(u"CEPFIM"),
              description = schema.position(u"DESCRICAO");
    if (first < 0 || last < 0 || description < 0)
        throw ERTE{QStringLiteral("A tabela FaixaCep.DB não tem as colunas esperadas.")};
    for (int row = 0; row < (*table)->rowCount(); ++row) {
        ranges.push_back({(*table)->cell(row, first).toInt(), (*table)->cell(row, last).toInt(),
                          toAnsi((*table)->cell(row, description).toString())});
    }
    return ranges;
}

static ScriptValue faixaCep(ConversionRun &run, TArgList &args)
{
    const ScriptValue &given = args[0];
    const double number = given.kind() == ScriptValue::Text ? numberOfDigits(given.bytes()) : given.toFloat();
    const qint64 code = roundHalfEven(std::clamp(number, -1e9, 1e9));
    ConversionRun::PostalRange found{0, 0, PadRight("FAIXA DESCONHECIDA", 50) + "FAIXA DESCONHECIDA"};
    for (const auto &range : run.postalRanges()) {
        if (range.first <= code && code <= range.last) {
            found = range;
            break;
        }
    }
    return QByteArray(paddedNumber(found.first, 8) + PadRight(found.description, 50) + paddedNumber(found.last, 8) +
                      PadRight(found.description.mid(50), 50));
}

// ---- Marks

static ScriptValue markUp(ConversionRun &run, TArgList &args)
{
    const qint64 end = run.output.size();
    run.MarkUpList.push_back({args.Count() > 0 ? args.bytes(0).trimmed() : QByteArray(), run.MarkUpCounter, end});
    run.MarkUpCounter = end;
    return true;
}

void addUtilityFunctions(TFuncs &functions, ConversionRun &run)
{
    static constexpr HostFunction<ConversionRun> table[] = {
        {"CreateFileLog (), (string) : string", &createFileLog},
        {"WritelnFileLog (), (string), (string,string) : boolean", &writelnFileLog, SetsNothing},
        {"CloseFileLog (), (string) : boolean", &closeFileLog, SetsNothing},
        {"Replace (string,string,string) : string", &replaceText, SetsNothing},
        {"Random (integer) : integer", &randomNumber, Unasked | SetsNothing},
        {"FormatCGCCPF (string) : string", &formatCgcCpf, SetsNothing},
        {"FaixaCep (string), (integer), (float) : string", &faixaCep, SetsNothing},
        {"MarkUp (all open) : boolean", &markUp, SetsNothing},
    };
    functions.Add(table, run);
}
