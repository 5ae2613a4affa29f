#include "conversion/run.h"

#include "conversion/references.h"
#include "formats/fieldvalues.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/numberformat.h"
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
    functions.IsMended = [this](const ScriptValue &value) { return isMended(value); };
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
        outcome = QStringLiteral("<ok>\n\r");
    } else {
        const EScriptError &error = script.error();
        if (caller.lostPatience())
            ErrorText = GivenUpText;
        outcome = result(error.inScript ? 3 : 4, qMax(0, error.Position), error.text);
    }
    finish();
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

Origin ConversionRun::noteMisread(QByteArrayView text, Reading reading)
{
    misread[++misreadCount % misread.size()] = FlattenLineBreaks(text.trimmed()).left(80);
    return Origin::text(reading, misreadCount);
}

QByteArray ConversionRun::misreadText(Origin origin) const
{
    const bool isKnown = misreadCount - origin.textNumber() < misread.size();
    return isKnown ? misread[origin.textNumber() % misread.size()] : QByteArray("...");
}

bool ConversionRun::isMended(const ScriptValue &value) const
{
    constexpr double MostExact = 1e13; // with cents
    const QString text = fromAnsi(misreadText(value.origin));
    QString spare;
    const auto written = WrittenAmount::read(text, spare);
    return written && !written->whole.isEmpty() && std::fabs(written->value()) < MostExact &&
           std::fabs(written->value() - value.toFloat()) < 1e-6;
}

void ConversionRun::tellReading(QByteArray &lines, Origin origin)
{
    if (origin.reading() == Reading::AsWritten)
        return;
    if (request.isForPages)
        DataFile::appendReading(lines, origin.reading(), misreadText(origin));
    else if (origin.reading() > Reading::Credit && !std::exchange(hasToldReading, true))
        AppendErrorLog(QStringLiteral("\"%1\" foi lido como outro valor").arg(fromAnsi(misreadText(origin))));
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
    const auto defineTime = [this](const char *name, ScriptValue value) {
        value.origin = Origin::clock();
        script.SetConstant(QLatin1String(name), std::move(value));
    };
    defineTime("SYS_DATE", today);
    defineTime("SYS_DATETIME", now);
    defineTime("SYS_TIME", now - today);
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
    if (given.type == u"FLOAT")
        return number;
    return std::fabs(number) <= std::numeric_limits<int>::max() ? std::trunc(number) : 0;
}

static bool hasCentury(QByteArrayView date)
{
    return date.trimmed().size() - date.trimmed().lastIndexOf('/') > 3;
}

void ConversionRun::takeValues()
{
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
            const double number = callerNumber(parameter);
            const QByteArray text = toAnsi(parameter.value);
            const bool isDate = parameter.type == u"DATE", isWhole = parameter.type == u"INTEGER";
            const Reading reading = isDate ? readingOfMoment(text, number, hasCentury(text) ? "DD/MM/AAAA" : "DD/MM/AA")
                                    : isWhole ? readingOfCode(text, number)
                                              : readingOfAmount(text, number, {});
            const auto isLetter = [](QChar c) { return c.isLetter(); };
            if (reading != Reading::AsWritten || (number == 0 && std::ranges::any_of(parameter.value, isLetter)))
                tellLoss(QStringLiteral("A variável %1 ficou %2: \"%3\" não é %4")
                             .arg(parameter.name,
                                  number == 0 ? QStringLiteral("vazia") : QStringLiteral("com %1").arg(number),
                                  parameter.value,
                                  isDate    ? QStringLiteral("uma data DD/MM/AAAA")
                                  : isWhole ? QStringLiteral("um número inteiro")
                                            : QStringLiteral("um número")));
            parameter.value = FloatToStrPoint(number);
        }
        ExtParams[place] = parameter.line();
    }
}

Result<> ConversionRun::applyParameters(const QString &kind, const ParameterRequest &connection)
{
    ExtParams = file.extPar;
    if (ExtParams.isEmpty())
        return {};
    takeValues();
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
        script.SetVariable(parameter.name, value);
    }
    return {};
}

Result<> ConversionRun::createOutput(const QString &input)
{
    const auto reached = behindLinks(request.OutputFile);
    if (!reached)
        return cannotWrite(request.OutputFile, reached.error().text);
    const QString name = isStream(request.OutputFile) ? request.OutputFile : *reached;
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
    (void)bool(appendLocked(commonFile(QStringLiteral("lvscript.log")), toAnsi(entry), true));
}
