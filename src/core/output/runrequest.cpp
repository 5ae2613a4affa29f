#include "output/runrequest.h"

#include "host/exportformats.h"
#include "output/deliveries.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/printers.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "store/projectsession.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <variant>

namespace {

using Number = int RunParameters::*;
using Text = QString RunParameters::*;
using YesNo = std::optional<bool> RunParameters::*;
using Format = ExportFormat RunParameters::*;
using Member = std::variant<Number, Text, YesNo, Format>;

// How a value is read.
enum class Reading {
    Integer, // -1 when it is no number
    Page,    // what is no number refuses the run: without its range everybody would get his document again
    Yes,     // "S" says yes, anything else no
    No,      // the other way round
    Zero,    // 0 says yes, another number no
    Choice,  // from 0 to a highest number, else -1
    Digit,   // the same; on the command line its first character counts
    Duplex,  // 0 simplex, 1 and 2 duplex, else the printer's own setting
    Plain,
    File,      // made absolute against the start folder
    Location,  // a file, or an address that stays as it is
    DataFile,  // a file, an address, or "%DEFAULT%"
    Printer,   // "DEFAULT" is the system's default printer
    Resolution // one of four, else the password of a PDF
};

// What the first line of a data file, or a command file that it names, may ask for: whoever sent the file has written
// it.
enum class ByStranger {
    Nothing,
    Beside, // a file in the folder of the data
    Log,    // a file that may be a log
    Anything
};

struct Parameter
{
    const char *option;      // of the command line
    const char *key;         // of the command file
    const char16_t *meaning; // for the help; nothing for what only windows use
    Member member;
    Reading reading;
    ByStranger byStranger = ByStranger::Nothing;
    int highest = 0;       // of a Choice or Digit
    bool fileWins = false; // over the command line
};

const Parameter parameters[] = {
    {"-P", nullptr, u"projeto (.lvr)", &RunParameters::ProjectFile, Reading::File, ByStranger::Anything},
    {"-D", "datafile", u"arquivo de dados; %DEFAULT% usa os dados de exemplo do projeto", &RunParameters::DataFile,
     Reading::DataFile, ByStranger::Anything},
    {"-S", "searchfile", u"S permite escolher outro arquivo de dados no preview", &RunParameters::AllowDataFileChoice,
     Reading::Yes, ByStranger::Anything},
    {"-V", "validate", u"S confere cada valor antes da primeira página", &RunParameters::ValidateData, Reading::Yes,
     ByStranger::Anything},
    {"-G", "log", u"arquivo que recebe uma linha sobre cada execução", &RunParameters::LogFileName, Reading::File,
     ByStranger::Log},
    {"-Q", nullptr, u"pasta de trabalho própria; as etapas vão para lvrun_N.log", &RunParameters::InstanceFolderSuffix,
     Reading::Plain, ByStranger::Anything},
    {"-W", "printer", u"impressora; DEFAULT é a do sistema", &RunParameters::PrinterName, Reading::Printer,
     ByStranger::Anything},
    {"-F", "fileprint", u"imprime neste arquivo (sem ele, a Lumivarta PDF grava na pasta PDF)",
     &RunParameters::PrintFileName, Reading::File, ByStranger::Anything},
    {"-B", "objects", u"1 imprime só os dados, sobre formulários prontos", &RunParameters::ObjectsMode, Reading::Digit,
     ByStranger::Anything, 2},
    {"-$B1", "bin1", u"bandeja", &RunParameters::Bin1, Reading::Integer, ByStranger::Anything},
    {"-$B2", "bin2", u"segunda bandeja", &RunParameters::Bin2, Reading::Integer, ByStranger::Anything},
    {"-$IT", "intercala", u"0 alterna as duas bandejas", &RunParameters::Interleave, Reading::Zero,
     ByStranger::Anything},
    {"-$IQ", "qtdintercala", u"folhas de cada bandeja por vez, até 9", &RunParameters::InterleaveCount,
     Reading::Integer, ByStranger::Anything},
    {"-$BO", "boneca", u"bandeja de cada página e via: CAPA.1=2,NOTA.2=1", &RunParameters::BonecaBin, Reading::Plain,
     ByStranger::Anything},
    {"-$DU", "duplex",
     u"0 só frente; 1 frente e verso, borda longa; 2 borda curta. Um verso que sobra recebe o próximo cliente",
     &RunParameters::Duplex, Reading::Duplex, ByStranger::Anything},
    {"-N", "copies", u"cópias", &RunParameters::Copies, Reading::Integer, ByStranger::Anything},
    {"-E", "even", u"N não imprime nem exporta as páginas pares; -E sem valor também não", &RunParameters::PrintEven,
     Reading::Yes, ByStranger::Anything},
    {"-O", "odd", u"N não imprime nem exporta as páginas ímpares; -O sem valor também não", &RunParameters::PrintOdd,
     Reading::Yes, ByStranger::Anything},
    {"-SP", "splitpage", u"exporta um arquivo a cada tantas páginas", &RunParameters::SplitPages, Reading::Integer,
     ByStranger::Anything},
    {"-I", "beginpage", u"primeira página", &RunParameters::FirstPage, Reading::Page, ByStranger::Anything},
    {"-J", "endpage", u"última página", &RunParameters::LastPage, Reading::Page, ByStranger::Anything},
    {"-ZX", "offsetx", u"desloca a impressão para a direita, em décimos de milímetro", &RunParameters::OffsetX,
     Reading::Integer, ByStranger::Anything},
    {"-ZY", "offsety", u"desloca para baixo", &RunParameters::OffsetY, Reading::Integer, ByStranger::Anything},
    {"-X", "exporttype", u"", &RunParameters::ExportType, Reading::Digit, ByStranger::Anything,
     int(ExportFormat::Last)},
    {"-T", "exportlocation",
     u"arquivo exportado; seu nome sempre termina em .pdf, .txt ou .qdx (de nota.01 fica nota.pdf), o das imagens "
     u"em _1.bmp ou _1.gif",
     &RunParameters::ExportLocation, Reading::Location, ByStranger::Anything},
    {"-R", "resolution",
     u"senha do PDF, ou [CAMPO] que a contém, como sai na página (um só PDF fica com a do primeiro documento); das "
     u"imagens, 96, 144, 192 ou 288 dpi",
     &RunParameters::ExportResolution, Reading::Resolution, ByStranger::Anything},
    {"-L", "palette", u"1 exporta imagens em preto e branco; tons claros somem", &RunParameters::ExportPalette,
     Reading::Choice, ByStranger::Anything, 1},
    {"-Y", "silence", u"S não mostra janelas; as mensagens vão para lvrun.log", &RunParameters::ShowMessages,
     Reading::No, ByStranger::Anything},
    {"-K", "killfile", u"S apaga o arquivo de dados quando tudo saiu (veja abaixo)", &RunParameters::KeepDataFile,
     Reading::No, ByStranger::Anything},
    {"-U", "sqluser", u"usuário do banco de dados", &RunParameters::SqlUser, Reading::Plain, ByStranger::Anything, 0,
     true},
    {"-H", "sqlpassword", u"senha do banco de dados", &RunParameters::SqlPassword, Reading::Plain, ByStranger::Anything,
     0, true},
    {"-M", "sqldatabase", u"conexão, de conexoes.ini", &RunParameters::SqlDatabase, Reading::Plain,
     ByStranger::Anything, 0, true},
    {"-@", nullptr, u"arquivo que é apagado quando a execução termina", &RunParameters::DoneFile, Reading::File,
     ByStranger::Beside},
};

struct Command
{
    const char *word;
    int mode; // -1 for what only the first line of a data file can ask for
};
constexpr Command commands[] = {{"PREVIEW", 0}, {"PRINT", 1},   {"EXPORT", 2},
                                {"CONFIG", 3},  {"BYPASS", -1}, {"WINDOWS", -1}};

const Command *commandOf(const QString &argument)
{
    const auto found = std::ranges::find_if(
        commands, [&argument](const Command &each) { return sameText(argument, QString::fromLatin1(each.word)); });
    return found == std::end(commands) ? nullptr : found;
}

QString readText(const QString &value, Reading reading)
{
    switch (reading) {
    case Reading::File:
        return absoluteName(value);
    case Reading::Location:
        if (isDeliveryAddress(value))
            return value;
        // A folder is no name for a file, nor is an address with a typing error.
        return value.endsWith(u'/') || value.endsWith(u'\\') || value.contains(u'|') ? QString() : absoluteName(value);
    case Reading::DataFile:
        return isDeliveryAddress(value) || sameText(value, u"%DEFAULT%") ? value : absoluteName(value);
    case Reading::Printer:
        if (sameText(value, u"DEFAULT"))
            for (const PrinterDescription &printer : printSystem().printers())
                if (printer.isDefault)
                    return printer.name;
        return value;
    default:
        return value;
    }
}

int readNumber(const QString &value, const Parameter &parameter, bool fromFile)
{
    switch (parameter.reading) {
    case Reading::Choice:
    case Reading::Digit: {
        const int digit = intOr(parameter.reading == Reading::Digit && !fromFile ? value.left(1) : value, -1);
        return digit >= 0 && digit <= parameter.highest ? digit : -1;
    }
    case Reading::Duplex: {
        const int code = intOr(value, fromFile ? 3 : -1);
        return code >= 0 && code <= 2 ? code + 1 : code == -1 && !fromFile ? -1 : 255;
    }
    default:
        return intOr(value, -1);
    }
}

std::optional<bool> readYesNo(const QString &value, Reading reading, bool fromFile)
{
    if (reading == Reading::Zero) {
        const int number = intOr(value, -1);
        return number == -1 ? std::nullopt : std::optional(number == 0);
    }
    const bool yes = fromFile ? sameText(value, u"s") : value.startsWith(u'S', Qt::CaseInsensitive);
    return yes == (reading == Reading::Yes);
}

void readResolution(RunParameters &run, const QString &value, bool fromFile)
{
    const qsizetype choice = QStringList{"96", "144", "192", "288"}.indexOf(value);
    if (choice < 0) {
        run.ExportPdfPassword = value;
        run.ExportResolution = -1;
        return;
    }
    run.ExportPdfPassword.clear();
    if (!fromFile || run.ExportResolution == -1)
        run.ExportResolution = int(choice);
}

// Commas part the parameters; what names none belongs to the value in front of it: "TEXTO=Pague em dia, evite juros".
void addScriptParameters(RunRequest &request, const QString &value)
{
    QStringList parameters;
    for (const QString &piece : value.split(u',')) {
        if (!parameters.isEmpty() && parameters.last().contains(u'=') && !piece.contains(u'='))
            parameters.last() += u',' + piece;
        else if (!piece.trimmed().isEmpty())
            parameters += piece;
    }
    for (const QString &parameter : parameters)
        request.run.ScriptParameters += parameter.trimmed() + QLatin1String("\r\n");
}

bool isNumber(const QString &text)
{
    bool good = false;
    (void)text.toInt(&good);
    return good;
}

// What can't be read has no effect: programs write such values, so the log names them, and the run goes on. -1 leaves a
// choice open.
bool canBeRead(const QString &value, const Parameter &parameter, bool fromFile)
{
    switch (parameter.reading) {
    case Reading::Integer:
    case Reading::Zero:
    case Reading::Duplex:
        return value.isEmpty() || isNumber(value);
    case Reading::Yes:
    case Reading::No:
        return value.isEmpty() || value.startsWith(u'N', Qt::CaseInsensitive) ||
               (fromFile ? sameText(value, u"S") : value.startsWith(u'S', Qt::CaseInsensitive));
    case Reading::Choice:
    case Reading::Digit:
        return value.isEmpty() || value == QLatin1String("-1") || readNumber(value, parameter, fromFile) >= 0;
    default:
        return true;
    }
}

void addUnused(RunRequest &request, const QString &words)
{
    request.unusedWords += (request.unusedWords.isEmpty() ? QString() : QStringLiteral(" ")) + words;
}

// The file of this name in the folder of the data, also behind all links: an unpacked archive brings links that are the
// user's own. Empty for any other.
QString besideData(const QString &name, const QString &folder)
{
    const QString path = absoluteName(name), inside = storedPath(folder, QFileInfo(path).fileName());
    const bool isPlain = QFileInfo(path).path() == startFolder() && QFileInfo(inside).isFile();
    if (!isPlain && !sameFile(path, inside))
        return {};
    return QFileInfo(realPath(inside)).path() == QFileInfo(folder).canonicalFilePath() ? inside : QString();
}

void leaveOut(const RunRequest &request, const QString &reason, const QString &words)
{
    WriteErrorLog(request.stranger.dataFile, QStringLiteral("Ignorado, %1: %2").arg(reason, words));
}

const QString NotBeside = QStringLiteral("não está na pasta dos dados");

// The value as it may be taken; nothing when it may not.
std::optional<QString> allowed(const RunRequest &request, const Parameter &parameter, const QString &value)
{
    const QString words = QLatin1String(parameter.option) + value;
    if (request.stranger.dataFile.isEmpty() || value.isEmpty())
        return value;
    switch (parameter.byStranger) {
    case ByStranger::Nothing:
        leaveOut(request, QStringLiteral("só vale na linha de comando"), words);
        return {};
    case ByStranger::Beside: {
        const QString file = besideData(value, request.stranger.folder);
        if (file.isEmpty())
            leaveOut(request, NotBeside, words);
        return file.isEmpty() ? std::nullopt : std::optional(file);
    }
    case ByStranger::Log:
        if (mayBeLog(absoluteName(value)))
            return value;
        leaveOut(request, QStringLiteral("não é nome de um log"), words);
        return {};
    case ByStranger::Anything:
        break;
    }
    // A mail may bring its text from a file.
    const QString text = value.section(u':', 9).trimmed();
    if (parameter.reading != Reading::Location || !text.startsWith(QLatin1String("$$")) ||
        !value.startsWith(QLatin1String("MAILTO:"), Qt::CaseInsensitive))
        return value;
    const QString file = besideData(text.sliced(2).trimmed(), request.stranger.folder);
    const bool isThere = QFileInfo(file).isFile(); // else it would be looked for in the start folder
    if (!isThere)
        leaveOut(request, NotBeside, text);
    return value.section(u':', 0, 8) + u':' + (isThere ? QLatin1String("$$") + file : QString());
}

void read(RunRequest &request, const Parameter &parameter, const QString &given, bool fromFile)
{
    RunParameters &run = request.run;
    const auto permitted = allowed(request, parameter, given);
    if (!permitted)
        return;
    const QString &value = *permitted;
    if (parameter.reading == Reading::Resolution) {
        readResolution(run, value, fromFile);
    } else if (const Text *text = std::get_if<Text>(&parameter.member)) {
        QString &target = run.**text;
        if (!fromFile || target.isEmpty() || (parameter.fileWins && !value.isEmpty()))
            target = readText(value, parameter.reading);
    } else if (const YesNo *yesNo = std::get_if<YesNo>(&parameter.member)) {
        if (!fromFile || !(run.**yesNo))
            run.**yesNo = readYesNo(value, parameter.reading, fromFile);
    } else if (const Format *format = std::get_if<Format>(&parameter.member)) {
        if (!fromFile || run.**format == ExportFormat::None)
            run.**format = ExportFormat(readNumber(value, parameter, fromFile));
    } else if (int &target = run.*std::get<Number>(parameter.member); !fromFile || target == -1) {
        target = readNumber(value, parameter, fromFile);
        if (parameter.reading == Reading::Page && !value.isEmpty() && !isNumber(value))
            request.refusal =
                fromFile ? QStringLiteral("%1 = %2: falta o número da página").arg(QLatin1String(parameter.key), value)
                         : QStringLiteral("%1%2: o número da página segue a letra, sem espaço: %1%3")
                               .arg(QLatin1String(parameter.option), value, QStringLiteral("10"));
    }
}

bool isLetterAlone(const QString &argument)
{
    return sameText(argument, u"-A") || sameText(argument, u"-C") ||
           std::ranges::any_of(parameters, [&argument](const Parameter &parameter) {
               return sameText(argument, QString::fromLatin1(parameter.option));
           });
}

// Some write the words of a command file as switches.
bool holdsSecret(const QString &argument)
{
    for (const char *start : {"-H", "-R", "--sqlpassword", "--resolution"})
        if (argument.startsWith(QLatin1String(start), Qt::CaseInsensitive))
            return true;
    return false;
}

QString withoutSecret(const QString &argument)
{
    return holdsSecret(argument) ? argument.left(2) + QLatin1String("***") : maskSecrets(argument);
}

// Words that belong to nothing. Behind a letter alone they are its value; programs that have none write the letter and
// go on with the next one.
void checkWords(RunRequest &request, const QStringList &arguments)
{
    QString before;
    QStringList unused;
    for (const QString &argument : arguments) {
        if (argument.startsWith(u'-')) {
            before = argument;
        } else if (commandOf(argument)) {
            before.clear();
        } else if (!argument.trimmed().isEmpty()) {
            if (isLetterAlone(before.trimmed()) && request.refusal.isEmpty())
                request.refusal = QStringLiteral("%1: o valor segue a letra, sem espaço").arg(before.trimmed());
            unused += holdsSecret(before) || maskSecrets(before) != before ? QStringLiteral("***") : argument;
        }
    }
    if (!unused.isEmpty())
        addUnused(request, unused.join(u' '));
}

} // namespace

void RunRequest::readArguments(const QStringList &arguments, const QString &dataFile)
{
    stranger = {dataFile, QFileInfo(dataFile).path()};
    for (const QString &argument : arguments) {
        if (const Command *command = commandOf(argument); command && command->mode >= 0) {
            run.RunMode = command->mode;
            hasCommand = true;
        }
        const QString value = argument.mid(2).trimmed();
        bool isRead = !argument.startsWith(u'-') || value.isEmpty() || isLetterAlone(argument.left(2));
        for (const Parameter &parameter : parameters) {
            if (!argument.startsWith(QLatin1String(parameter.option), Qt::CaseInsensitive))
                continue;
            const QString own = argument.mid(qsizetype(qstrlen(parameter.option))).trimmed();
            read(*this, parameter, own, false);
            isRead = canBeRead(own, parameter, false); // the longer option has the last word: -SP10 is -S, too
        }
        if (!isRead)
            addUnused(*this, withoutSecret(argument));

        if (argument.startsWith(QLatin1String("-A"), Qt::CaseInsensitive))
            addScriptParameters(*this, value);
        if (argument.startsWith(QLatin1String("-D"), Qt::CaseInsensitive))
            noteOtherData();
        if (argument.startsWith(QLatin1String("-T"), Qt::CaseInsensitive))
            byStranger.target = !dataFile.isEmpty();
        if (argument.startsWith(QLatin1String("-C"), Qt::CaseInsensitive)) {
            ParamFile.clear();
            ParamFileMode = value == QLatin1String("S") ? 1 : value == QLatin1String("T") ? 2 : 0;
            if (ParamFileMode == 0 && !value.isEmpty() && value != QLatin1String("N")) { // N says that there is none
                ParamFile = dataFile.isEmpty() ? absoluteName(value) : besideData(value, stranger.folder);
                ParamFileMode = ParamFile.isEmpty() ? 0 : 3;
                if (ParamFile.isEmpty())
                    leaveOut(*this, NotBeside, argument);
            }
            byStranger.commandFile = !dataFile.isEmpty() && ParamFileMode != 2; // the one in TEMP was written here
        }
    }
    checkWords(*this, arguments);
}

void RunRequest::noteOtherData()
{
    byStranger.otherData = !stranger.dataFile.isEmpty() && !run.DataFile.isEmpty() &&
                           !isDeliveryAddress(run.DataFile) && !sameText(run.DataFile, u"%DEFAULT%") &&
                           !sameFile(run.DataFile, stranger.dataFile);
}

bool RunRequest::readCommandFile(const QString &text, const QString &dataFile)
{
    stranger = {byStranger.commandFile ? dataFile : QString(), QFileInfo(commandFile()).path()};
    const QString before = run.DataFile, target = run.ExportLocation;
    QStringList seen;
    bool isKnown = text.trimmed().isEmpty();
    for (const QString &line : linesOf(text)) {
        const qsizetype equals = line.indexOf(u'=');
        const QString key = lower(line.left(equals).trimmed());
        QString value = line.mid(equals + 1).trimmed();
        if (value.startsWith(u'"') && value.endsWith(u'"') && value.count(u'"') == 2) // as on the command line
            value.remove(u'"');
        if (equals < 0 || seen.contains(key)) // the first line with a name wins
            continue;
        seen += key;
        isKnown =
            isKnown || key == QLatin1String("manual") || key == QLatin1String("script") ||
            std::ranges::any_of(parameters, [&key](const Parameter &each) { return each.key && key == each.key; });
        if (value.isEmpty()) // as good as no line
            continue;
        if (key == QLatin1String("manual")) {
            StepModeRequested = sameText(value, u"S") && !byStranger.commandFile;
            if (byStranger.commandFile) // each step could ask for anything
                leaveOut(*this, QStringLiteral("só vale na linha de comando"), line.trimmed());
        }
        if (key == QLatin1String("script"))
            addScriptParameters(*this, value);
        for (const Parameter &parameter : parameters)
            if (parameter.key && key == QLatin1String(parameter.key)) {
                read(*this, parameter, value, true);
                if (!canBeRead(value, parameter, true))
                    addUnused(*this, line.trimmed());
            }
    }
    if (run.DataFile != before)
        noteOtherData();
    byStranger.target = byStranger.target || (byStranger.commandFile && run.ExportLocation != target);
    return isKnown;
}

QString RunRequest::commandFile() const
{
    const QFileInfo project(run.ProjectFile);
    const QString name = project.completeBaseName() + QLatin1String(".cnf");
    switch (ParamFileMode) {
    case 1:
        return storedPath(project.path(), name);
    case 2:
        return fileNamed(QStringLiteral("TEMP/") + name);
    default:
        return ParamFile;
    }
}

namespace {

// The data file that an argument names, fetched when it is an address; empty when there is none.
QString dataFileNamed(const QString &argument, const FetchDataFile &fetch)
{
    if (argument.startsWith(u'-') || commandOf(argument))
        return {};
    if (!argument.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive)) {
        const QString path = absoluteName(argument);
        return QFileInfo(path).isFile() ? path : QString();
    }
    const auto local = fetch(argument);
    if (!local)
        WriteErrorLog(programName(), local.error().text);
    return local ? *local : QString();
}

// Blanks separate words; quotes keep them together and go.
QStringList wordsOf(const QString &line)
{
    QStringList words;
    bool quoted = false, open = false;
    for (const QChar c : line) {
        if (c == u'"') {
            quoted = !quoted;
        } else if (c == u' ' && !quoted) {
            open = false;
        } else {
            if (!open)
                words += QString();
            open = true;
            words.last() += c;
        }
    }
    return words;
}

} // namespace

Result<CommandLine> withDataFileCommand(const QStringList &arguments, const FetchDataFile &fetch)
{
    // A project or document alone, as file managers hand it over, is to be seen.
    if (arguments.size() == 1 && !arguments[0].startsWith(u'-'))
        if (const ArchiveKind kind = archiveKindOf(arguments[0]);
            kind == ArchiveKind::Run || kind == ArchiveKind::Document)
            return CommandLine{{QLatin1String("-P") + arguments[0]}};
    QString path;
    QStringList others = arguments;
    for (qsizetype i = 0; i < arguments.size() && path.isEmpty(); ++i) {
        path = dataFileNamed(arguments[i].trimmed(), fetch);
        if (!path.isEmpty())
            others.removeAt(i);
    }
    if (path.isEmpty())
        return CommandLine{arguments};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Error{QStringLiteral("Arquivo de Dados %1: %2").arg(path, file.errorString())};
    const QByteArray start = file.read(1024);
    const QByteArray first = start.first(qMax<qsizetype>(0, start.indexOf('\n')));
    const QString line = (isUtf8(first) ? QString::fromUtf8(first) : fromAnsi(first)).remove(u'\r').remove(QChar(0));
    const qsizetype command = line.indexOf(QLatin1String("@COMMAND@"), 0, Qt::CaseInsensitive);
    if (command < 0)
        return CommandLine{arguments};
    const QStringList own = wordsOf(line.mid(command + 9)), words = own + others;
    const bool namesData = std::ranges::any_of(
        words, [](const QString &word) { return word.startsWith(QLatin1String("-D"), Qt::CaseInsensitive); });
    return CommandLine{namesData ? words : words + QStringList{QLatin1String("-d") + path}, path,
                       start.indexOf('\n') + 1, own.size()};
}

static QString formatList()
{
    QStringList formats;
    for (const ExportFormatRow &row : exportFormats)
        formats += QString::number(int(row.format)) + u' ' + QString::fromUtf16(row.help);
    return formats.join(QStringLiteral(", "));
}

QString commandLineHelp()
{
    QString text = QStringLiteral(
        "lvrun PREVIEW -Pprojeto.lvr -Ddados.txt\n"
        "lvrun PRINT -Pprojeto.lvr -Ddados.txt -WImpressora\n"
        "lvrun EXPORT -Pprojeto.lvr -Ddados.txt -X3 -Tsaida.pdf\n"
        "lvrun CONFIG -Pprojeto.lvr       descreve páginas e campos em projeto.con\n\n"
        "Escreva o valor junto da letra, sem espaço. Se o valor tem espaços, use aspas:\n  \"-TMinha pasta/a.pdf\"\n"
        "Num arquivo de comandos (-C) use as palavras da segunda coluna: copies = 2\n"
        "Com manual = S nesse arquivo, o projeto fica aberto e outro programa envia um passo de cada vez.\n"
        "A primeira linha de um arquivo pode trazer o seu comando: @COMMAND@ PRINT -Pprojeto.lvr\n"
        "@COMMAND@ BYPASS -WImpressora manda o resto do arquivo à impressora, byte por byte;\n"
        "@COMMAND@ WINDOWS o imprime como texto.\n\n");
    const auto add = [&text](const char *option, const char *key, const QString &meaning) {
        text += QStringLiteral("%1 %2 %3\n").arg(QLatin1String(option), -4).arg(QLatin1String(key), -14).arg(meaning);
    };
    for (const Parameter &parameter : parameters)
        if (parameter.meaning)
            add(parameter.option, parameter.key,
                std::holds_alternative<Format>(parameter.member) ? formatList()
                                                                 : QString::fromUtf16(parameter.meaning));
    add("-A", "script", QStringLiteral("parâmetros do script de conversão: NOME=valor,NOME=valor"));
    add("-C", "",
        QStringLiteral("arquivo de comandos, apagado depois de lido; -CS usa o projeto.cnf da pasta do projeto"));
    return text +
           QStringLiteral(
               "\nlvrun.log, lvrun_N.log e a pasta PDF estão em ~/.local/share/Lumivarta, ou onde LUMIVARTA_HOME "
               "indica.\n"
               "\nBandejas: 1 superior, 2 inferior, 3 do meio, 4 manual, 7 automática. O lvrun.log mostra as que a\n"
               "impressora tem, quando falta a pedida. O shell troca o que começa com $, por isso use apóstrofos:\n"
               "'-$B12' é a bandeja 2.\n"
               "\nCom -KS, o arquivo de dados vai logo à pasta ANT, ao lado dele, e é apagado quando tudo saiu.\n"
               "Quem espera o fim espera o lvrun, ou que ele apague o arquivo de -@.\n"
               "Se falta algo, lvrun.log diz o que fazer:\n"
               "  Em espera: nada. O seu primeiro envio desta pasta depois de 20 horas leva o resto. Para levá-lo já,\n"
               "  repita o comando com -D e este nome.\n"
               "  Corrija: corrija o arquivo ali, e repita o comando com -D e este nome. Um email só vai a quem "
               "falta.\n"
               "  Nenhum dos dois: o próprio comando está errado. O arquivo ficou no seu lugar.\n"
               "Um arquivo novo vai a todos. Mas enquanto o último espera em ANT, quem repete o comando de um envio\n"
               "em 20 horas, com os mesmos dados, só alcança quem falta. Cada comando precisa do seu próprio arquivo.\n"
               "\nUma exportação que falha grava em -T uma página com o motivo, no lugar do PDF anterior. Ele fica\n"
               "quando o projeto não abre, sem -D, ou com -KS quando o arquivo de dados já não existe.\n"
               "\nUm PDF para cada cliente: no PREVIEW, F7 junta em um arquivo as páginas com a mesma chave.\n"
               "-SP conta páginas: só serve onde todos têm o mesmo número delas. Com -R[CAMPO], um arquivo que teria\n"
               "páginas com senhas diferentes não é gravado. Use uma pasta vazia: os arquivos de uma execução mais\n"
               "longa, feita antes, continuam ali.\n"
               "\n-T também envia, por FTP ou a quem está nos campos NOME e EMAIL de cada documento:\n"
               "  '-TFTP://usuário:senha@servidor:21/pasta/arquivo'\n"
               "  '-TMAILTO:servidor:usuário|senha|S:25:Remetente:eu@exemplo.com:[NOME]:[EMAIL]:Assunto:Texto'\n"
               "[CAMPO] vale no nome e no endereço, mas não no assunto nem no texto. Só o texto pode ter \":\".\n"
               "Nele, @ começa uma linha, como em Bom dia,@segue a fatura, mas não em um endereço.\n"
               "Depois da senha: S usa a senha, T usa senha e TLS, N nenhuma.\n"
               "Para enviar um arquivo como mensagem, escreva $$/pasta/carta.htm no lugar de Texto.\n"
               "O lvrun.log diz quais páginas não foram enviadas, com o -I e o -J para enviar só essas.\n"
               "Com -YS, quem não pode receber é pulado. O envio só para quando o servidor não aceita mais nada.\n"
               "Outros podem ver a linha de comando. Senhas ficam melhor em projeto.cnf, que só você pode ler\n"
               "(chmod 600), com -CS no comando: exportlocation = MAILTO:...\n"
               "Sem -KS, cada execução envia a todos. Só quando uma com -D parou no meio, o mesmo comando continua\n"
               "dali, durante 20 horas.\n"
               "\nAo terminar responde 0 se tudo saiu, 1 se nada saiu ou faltam páginas ou documentos, e 2 se\n"
               "todas as páginas saíram, mas com alguma destas falhas:\n"
               "  <\?\?\?> ou \"erro\" no lugar de um valor, código ou linha de boleto\n"
               "  dígitos cortados em um campo, objeto ou código de barras, ou um código que nenhum leitor lê\n"
               "  um valor que o script não leu, ou letras que ele perdeu\n"
               "  em um gráfico, um valor que não é número\n"
               "  uma imagem danificada ou que não foi encontrada\n"
               "  uma conta com um campo que a página não tem\n"
               "Um documento com a primeira delas, ou com um valor ou data que o script não leu, não é enviado a\n"
               "ninguém por email ou FTP: a resposta é 1. O motivo está em lvrun.log.\n"
               "Um texto ou Numeric maior que o seu campo é cortado, e não é uma falha.\n");
}

// Where a value has several spellings, this is one that is read back.
static QString valueOf(const RunParameters &run, const Parameter &parameter)
{
    if (parameter.reading == Reading::Resolution)
        return run.ExportPdfPassword.isEmpty() && run.ExportResolution >= 0
                   ? QStringList{"96", "144", "192", "288"}.value(run.ExportResolution)
                   : run.ExportPdfPassword;
    if (const Text *text = std::get_if<Text>(&parameter.member))
        return run.**text;
    if (const Format *format = std::get_if<Format>(&parameter.member))
        return run.**format == ExportFormat::None ? QString() : QString::number(int(run.**format));
    if (const YesNo *yesNo = std::get_if<YesNo>(&parameter.member)) {
        const std::optional<bool> value = run.**yesNo;
        return !value ? QString()
               : parameter.reading == Reading::Zero
                   ? QString::number(int(!*value))
                   : QString(*value == (parameter.reading == Reading::Yes) ? u'S' : u'N');
    }
    const int number = run.*std::get<Number>(parameter.member);
    return number == -1 ? QString() : QString::number(parameter.reading == Reading::Duplex ? number - 1 : number);
}

QStringList argumentsOf(const RunParameters &run)
{
    const auto command = std::ranges::find(commands, run.RunMode, &Command::mode);
    QStringList arguments{QString::fromLatin1(command->word)};
    for (const Parameter &parameter : parameters)
        if (const QString value = valueOf(run, parameter);
            !value.isEmpty() && parameter.member != Member(&RunParameters::DoneFile))
            arguments += QLatin1String(parameter.option) + value;
    for (const QString &parameter : linesOf(run.ScriptParameters))
        if (!parameter.isEmpty())
            arguments += QLatin1String("-A") + parameter;
    return arguments;
}

QString loggedArguments(const QStringList &arguments)
{
    QString text;
    for (const QString &argument : arguments)
        text += withoutSecret(argument) + u' ';
    return text;
}
