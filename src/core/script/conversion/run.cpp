#include "conversion/run.h"

#include "conversion/references.h"
#include "formats/fieldvalues.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/numberformat.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <limits>

ConversionRun::ConversionRun(Caller &caller, const ConversionRequest &request, quint32 randomSeed)
    : caller(caller), RandomSeed(randomSeed), request(request), script(functions, &caller.lostPatience())
{
    functions.ShowMessage = [this](const QString &text) {
        if (this->request.ShowProgress)
            this->caller.ask([&text](Host &host) { messages().inform(host.window(), text); });
    };
}

ConversionRun::~ConversionRun() = default;

// ---- The run and its result

QString ConversionRun::run()
{
    // The engine has its own functions for these.
    for (const char *name : {"EXIT", "FORMATDATETIME", "TRUNC", "ROUND", "FRAC", "INT"})
        functions.Remove(QLatin1String(name));
    AddBuiltIns(functions, *this);
    addOutputFunctions(functions, *this);
    addUtilityFunctions(functions, *this);
    addConvertFunction(functions, *this);
    addFunctions(functions);
    if (request.fromLibrary) {
        for (const char *name :
             {"BARRAFEB2",   "CHR",          "CLOSEFILELOG",          "CONVERT",       "CREATEFILELOG", "INTTOSTRBIN",
              "LINHAFEB2",   "MARKUP",       "MULTLINESET",           "MULTLINEWW",    "RANDOM",        "REPLACE",
              "RESETDETAIL", "RESETDETAIL1", "RESETDETAIL2",          "RESETDETAIL3",  "RESETDETAIL4",  "RESETFILE",
              "RESETSQL",    "SQLIMAGE",     "RETORNANOMEARQENTRADA", "WRITELNFILELOG"})
            functions.Remove(QLatin1String(name));
    }

    Result<> prepared;
    try {
        prepared = prepare();
    } catch (const ERTE &error) { // a field with more lines than an array may have
        prepared = Error{error.message};
    }
    QString outcome;
    if (!prepared) {
        outcome = result(4, int(errorPosition), prepared.error().text);
    } else if (script.Run()) {
        const QString missing = request.isForPages && !HasOwnLines ? layout.missingPage() : QString();
        outcome = missing.isEmpty() ? QStringLiteral("<ok>\n\r")
                                    : result(4, 0, "O script não grava a página " + missing + ", que tem campos");
    } else {
        const EScriptError &error = script.error();
        if (caller.lostPatience())
            ErrorText = GivenUpText;
        outcome = result(error.inScript ? 3 : 4, qMax(0, error.Position), error.text);
        // One customer's value has stopped the documents of all.
        if (const double line = countLine->Value().toFloat(); request.isForPages && ErrorText.isEmpty() && line > 0)
            outcome = outcome.trimmed() + QStringLiteral(" (linha %1 da entrada)").arg(line, 0, 'f', 0);
    }
    finish();
    tellLosses(QStringLiteral("Letras que o Windows-1252 não tem foram trocadas por \"?\": "), lostLetters);
    tellLosses(QStringLiteral("WriteLn só grava 255 letras de cada linha, e perdeu o fim de um texto: "), cutLines);
    if (outcome.startsWith(u"<ok>"))
        tellMisreadValues();
    if (const auto closed = output.close(); !closed && outcome.startsWith(u"<ok>")) {
        ErrorText = closed.error().text;
        outcome = result(4, 0, {});
    }
    return outcome;
}

QString ConversionRun::result(int code, int position, QString message) const
{
    if (!ErrorText.isEmpty())
        message = ErrorText;
    else if (const qsizetype place = message.indexOf(u"[Position"); place >= 0)
        message.truncate(place);
    return message == u"<ok>" ? message : failedResult(code, position, message);
}

QString failedResult(int code, int position, const QString &message)
{
    return QString("<error" + QString::number(code) + ">\n\r<" + QString::number(position) + ">\n\r" + message)
        .left(255);
}

void ConversionRun::tellLoss(const QString &text, const QString &details)
{
    Losses += text;
    AppendErrorLog(details.isEmpty() ? text : text + QLatin1String("\r\n") + details);
}

void ConversionRun::tellLosses(const QString &what, Places &places)
{
    if (places.count == 0)
        return;
    const auto more = [](qint64 count) { return QStringLiteral("e mais %1").arg(count); };
    const QString text = what + places.named.first() + (places.count > 1 ? u' ' + more(places.count - 1) : QString());
    if (places.count > places.named.size())
        places.named += more(places.count - places.named.size());
    tellLoss(text, places.named.join(u"\r\n"));
}

void ConversionRun::noteCutLine()
{
    cutLines.add(QStringLiteral("linha %1 da entrada").arg(countLine->Value().toFloat(), 0, 'f', 0));
}

Origin ConversionRun::noteMisread(QByteArrayView text, double value, Reading reading)
{
    if (reading == Reading::NoDay)
        return Origin().as(reading);
    const size_t place = misreadCount++ % MostMisread;
    misread.resize(std::max(misread.size(), place + 1));
    misread[place] = {FlattenLineBreaks(text.trimmed()).left(80), countLine->Value().toFloat()};
    Origin origin;
    origin.mark = quint32(reading);
    origin.text = misreadCount % Origin::Texts;
    if (const auto amount = WrittenAmount::read(fromAnsi(text)); amount && value != 0) {
        const qsizetype decimals = amount->part.size();
        if (decimals > 0 && decimals < 8 && std::round(amount->value() * std::pow(10.0, double(decimals))) == value) {
            origin.mark = quint32(Reading::OtherValue);
            origin.lostDecimals = quint32(decimals);
        }
    }
    return origin;
}

Origin ConversionRun::ofChangedAmount(Origin origin, QByteArrayView text) const
{
    if (origin.mark == 0 && origin.text != 0 && !isShownAsWritten(fromAnsi(sourceOf(origin).text), fromAnsi(text)))
        origin.mark = quint32(Reading::OtherValue);
    return origin;
}

// All digits of "12.34", or of a card's number that was read as an amount, may be what a code needs.
Origin ConversionRun::inNumericField(Origin origin, QByteArrayView written) const
{
    if (origin.reading() == Reading::Unanswered)
        return origin;
    const Reading asCode = readingOfCode(sourceOf(origin).text, written.trimmed().toDouble());
    const bool hasDigits = asCode == Reading::AsWritten || origin.lostDecimals != 0;
    return hasDigits ? origin.as(asCode) : origin;
}

ConversionRun::Misread ConversionRun::sourceOf(Origin origin) const
{
    if (origin.text == 0)
        return {"data em branco", 0};
    const bool isKnown = (misreadCount - origin.text) % Origin::Texts < MostMisread;
    Misread source = isKnown ? misread[(origin.text - 1) % MostMisread] : Misread{"...", 0};
    if (origin.hasOthers)
        source.text += " e outros";
    return source;
}

void ConversionRun::tellMisread(Origin origin, const QByteArray &lines, qsizetype start, const QString &name)
{
    if (origin.reading() <= Reading::NoDay)
        return;
    const QByteArrayView written = QByteArrayView(lines).sliced(start);
    if (!request.isForPages || !written.endsWith("\r\n") || DataFile::isCommand(written))
        return tellMisread(origin, written, name);
    const QByteArray text = sourceOf(origin).text;
    if (isShownAsWritten(fromAnsi(text), fromAnsi(written.trimmed())))
        return;
    misreadLines.add(output.size() - written.size(), origin.reading(), text);
    if (request.isWatched && !(origin.reading() == Reading::Credit && text.endsWith('C'))) // of an account
        tellMisread(origin, written, name);
}

void ConversionRun::tellMisread(Origin origin, QByteArrayView written, const QString &name)
{
    constexpr qint64 MostTold = 1000;
    if (origin.reading() <= Reading::NoDay)
        return;
    MisreadValues &known = misreadValues[name];
    if (++known.count > MostTold)
        return;
    const Misread source = sourceOf(origin);
    QByteArray value = written.trimmed().toByteArray();
    while (value.contains('.') && (value.endsWith('0') || value.endsWith('.')))
        value.chop(1);
    known.texts += misreading(origin.reading(), fromAnsi(source.text), fromAnsi(value)) +
                   (source.line > 0 ? QStringLiteral(" (linha %1 da entrada)").arg(source.line, 0, 'f', 0) : QString());
}

void ConversionRun::tellMisreadValues()
{
    static const QRegularExpression record(QStringLiteral("_(REC\\d+)_"));
    for (const auto &[name, values] : misreadValues)
        tellLoss(
            QString(name).replace(record, QStringLiteral(".\\1.")) + QLatin1String(": ") + values.texts.first() +
                (values.count > 1 ? QStringLiteral("; e mais %1, em lvscript.log").arg(values.count - 1) : QString()),
            values.texts.mid(1).join(QLatin1String("\r\n")));
}

void ConversionRun::fail(const QString &message)
{
    ErrorText = message;
    throw EAbort();
}

Result<> ConversionRun::failAt(qsizetype position, const QString &message)
{
    errorPosition = position;
    return Error{message};
}

// ---- Progress

void ConversionRun::progressTo(qint64 position)
{
    caller.progressTo(position);
    if (AbortRequested())
        fail(GivenUpText);
}

void ConversionRun::showTitle(const QString &title, qint64 steps)
{
    progress = {
        .caption = QStringLiteral("Script"), .title = title, .minimum = 0, .maximum = steps, .cancellable = true};
    if (request.ShowProgress)
        caller.showProgress(progress);
}

QString ConversionRun::askFile(const FileQuestion &question)
{
    if (!request.ShowProgress)
        return {};
    QString name;
    caller.ask([&](Host &host) {
        host.hideProgress();
        name = messages().askFile(host.window(), question);
        host.showProgress(progress);
    });
    return name;
}

// ---- Set-up

void ConversionRun::defineConstants(const QByteArray &formFeed)
{
    script.SetConstant(QStringLiteral("EOF"), -1);
    script.SetConstant(QStringLiteral("NL"), QByteArray("\r\n"));
    script.SetConstant(QStringLiteral("FF"), formFeed);
    countLine = &script.SetVariable(QStringLiteral("COUNT_LINE"), 0.0);
    const double now = currentTime(), today = std::floor(now);
    script.SetConstant(QStringLiteral("SYS_DATE"), today);
    script.SetConstant(QStringLiteral("SYS_DATETIME"), now);
    script.SetConstant(QStringLiteral("SYS_TIME"), now - today);
}

Result<> ConversionRun::readFiles(const QByteArray &formFeed)
{
    defineConstants(formFeed);
    if (const auto read = layout.read(request.DescFile, script); !read)
        return read;
    auto sections = readScriptFile(request.ScriptFile, LastLine::IsLeftOut);
    if (!sections)
        return sections.error();
    file = *std::move(sections);
    return {};
}

// 0 when it is no value of the type.
static double callerNumber(const ExternalParameter &given)
{
    if (given.type == u"DATE") {
        const QStringList parts = given.value.trimmed().split(u'/');
        const int day = intOr(parts.value(0), 0), month = intOr(parts.value(1), 0), year = intOr(parts.value(2), 0);
        const int century = parts.value(2).trimmed().size() <= 2 ? 2000 : 0;
        return parts.size() == 3 && isDate(century + year, month, day) ? daySerial(century + year, month, day) : 0;
    }
    double number = given.number();
    if (number == 0) // "2,50", as people write it
        number = NormalizeDecimalText(given.value, 20, 6).value_or(QString()).toDouble();
    if (given.type == u"INTEGER" && std::fabs(number) > std::numeric_limits<int>::max())
        return 0;
    return given.type == u"FLOAT" ? number : std::trunc(number);
}

QHash<QString, Origin> ConversionRun::takeValues()
{
    QHash<QString, Origin> misreadLines;
    const QStringList values = linesOf(request.ExtParValues);
    for (const QString &given : values) {
        const qsizetype equals = given.indexOf(u'=');
        const qsizetype place = equals < 0 ? -1 : lineNamed(ExtParams, QStringView(given).left(equals));
        if (place < 0) { // some programs give all that they know to every script
            if (!given.trimmed().isEmpty())
                WriteErrorLog(QStringLiteral("script.sct"),
                              QStringLiteral("Sem efeito: o script nao tem a variavel ") + given.left(equals));
            continue;
        }
        ExternalParameter parameter = ExternalParameter::fromLine(ExtParams[place]);
        parameter.value = given.mid(equals + 1);
        if (parameter.type != u"STRING") {
            const bool isDate = parameter.type == u"DATE";
            const QByteArray text = toAnsi(parameter.value);
            const double number = callerNumber(parameter);
            const Reading reading =
                isDate ? readingOfMoment(text, number, "DD/MM/AAAA") : readingOfAmount(text, number, {});
            const auto isLetter = [](QChar c) { return c.isLetter(); };
            if (reading > Reading::NoDay || (number == 0 && std::ranges::any_of(parameter.value, isLetter)))
                tellLoss(QStringLiteral("A variável %1 ficou %2: \"%3\" não é %4")
                             .arg(parameter.name,
                                  number == 0 ? QStringLiteral("vazia") : QStringLiteral("com %1").arg(number),
                                  parameter.value,
                                  isDate ? QStringLiteral("uma data DD/MM/AAAA") : QStringLiteral("um número")));
            parameter.value = FloatToStrPoint(number);
            if (reading != Reading::AsWritten)
                misreadLines[parameter.line()] = noteMisread(text, number, reading);
        }
        ExtParams[place] = parameter.line();
    }
    return misreadLines;
}

Result<> ConversionRun::applyParameters(const QString &kind, const ParameterRequest &connection)
{
    ExtParams = file.extPar;
    if (ExtParams.isEmpty())
        return {};
    const QHash<QString, Origin> misreadLines = takeValues();
    if (request.AskParameters && ExtParams.join(u'\n').contains(u"=@")) {
        ParameterRequest question = connection;
        question.lines = ExtParams;
        question.kind = kind;
        std::optional<QStringList> answer;
        caller.ask([&](Host &host) { answer = host.askParameters(question); });
        if (!answer)
            return Error{QLatin1String(GivenUpText)};
        ExtParams = *answer;
    }
    for (const QString &line : std::as_const(ExtParams)) {
        const ExternalParameter parameter = ExternalParameter::fromLine(line);
        if (parameter.name.isEmpty())
            continue;
        ScriptValue value(parameter.number());
        if (parameter.type == u"STRING")
            value = ScriptValue(parameter.text());
        else if (parameter.type == u"INTEGER")
            value = ScriptValue(parameter.integer());
        value.origin = misreadLines.value(line); // none for one that somebody has changed
        script.SetVariable(parameter.name, value);
    }
    return {};
}

Result<> ConversionRun::createOutput(const QString &input)
{
    const QString name = isStream(request.OutputFile) ? request.OutputFile : realPath(request.OutputFile);
    const Error refused{QStringLiteral("Erro de criação do arquivo saida")};
    // Deleting an open file succeeds on some systems: the input must never be taken for the old output.
    for (const QString &source : {input, request.ScriptFile, request.DescFile}) {
        if (request.OutputFile.isEmpty() || sameFile(source, name))
            return refused;
    }
    if (QFileInfo(name).isFile() && !QFile::remove(name))
        return refused;
    if (!output.create(name))
        return refused;
    return {};
}

Result<> ConversionRun::resolvePages(QString &text)
{
    if (!layout.hasPages())
        return {};
    if (const auto place = resolveFields(text, layout.pageNames(), layout.fieldNames()))
        return failAt(*place, QStringLiteral("Invalid field Name"));
    return {};
}

void AppendErrorLog(const QString &text)
{
    const QString line = QString(10, u'-');
    const QString entry = line + " (" + logTime(QDateTime::currentDateTime()) + ") " + line + "\r\n" +
                          maskSecrets(text) + "\r\n" + QString(43, u'-') + "\r\n";
    // An entry that can't be written is missed; a run never waits for its log.
    (void)bool(appendLocked(inProgramFolder(QStringLiteral("lvscript.log")), toAnsi(entry), true));
}
