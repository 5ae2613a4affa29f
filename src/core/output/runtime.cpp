#include "output/runtime.h"

#include "layoutdescription.h"
#include "output/deliveries.h"
#include "output/exportrun.h"
#include "output/passthrough.h"
#include "output/printjob.h"
#include "output/runrequest.h"
#include "output/sendsettings.h"
#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "previewqueue.h"
#include "stepmode.h"
#include "store/columns.h"
#include "store/printerturn.h"
#include "store/runlog.h"
#include "store/takendata.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QSet>

namespace {

class RuntimeHost : public Host
{
public:
    explicit RuntimeHost(Host *shown = nullptr) : shown(shown) {}
    bool cancelRequested() override { return stopRequested() || (shown && shown->cancelRequested()); }
    void showProgress(const Progress &progress) override
    {
        if (shown)
            shown->showProgress(progress);
    }
    void hideProgress() override
    {
        if (shown)
            shown->hideProgress();
    }

private:
    Host *shown; // of the run that this one is a part of
};

bool isOnServer(const QString &file)
{
    return file.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive);
}

// A data file from a server, under the name that programs know. While another run has that one, this run has a name of
// its own, which goes with it.
class FetchedData
{
public:
    const QString place = startFolder() + QLatin1String("/file_ftp.txt");

    ~FetchedData()
    {
        if (turn.held())
            QFile::remove(lockFile);
    }

    Result<QString> fetch(Host &host, const QString &address)
    {
        auto command = NormalizeFtpSource(address);
        if (!command)
            return Error{QStringLiteral("FTP Error: endereço incorreto")};
        if (!turn.held() && !own) {
            if (auto taken = LockFile::take(lockFile))
                turn = std::move(*taken);
            else
                own = std::make_unique<JobDocument>(QStringLiteral(".txt"));
        }
        command->transfer.localFile = own ? own->path : place;
        const auto fetched = FetchFileByFtp(host, *command);
        return fetched ? Result<QString>(command->transfer.localFile) : fetched.error();
    }

private:
    const QString lockFile = place + QLatin1String(".lock");
    LockFile turn;
    std::unique_ptr<JobDocument> own;
};

class Runtime
{
public:
    explicit Runtime(Host &host, const RunWindows *windows = nullptr) : host(host), run(host.run), windows(windows)
    {
        run = {};
    }
    RunResult start(const QStringList &arguments);

private:
    bool prepare(const QStringList &arguments);
    bool isPossible();
    void choosePreview();
    bool passesThrough(const CommandLine &line);
    void tellUnused();
    bool readCommandFile();
    bool keepsFilesApart();
    bool leavesOtherData();
    bool hasProject();
    bool openProject();
    bool findDataFile();
    void markNameKeys();
    QString jobTitle() const;
    bool isDelivery() const { return run.RunMode == 2 && isDeliveryAddress(run.ExportLocation); }
    std::optional<RunResult> finishWaiting(const QString &given);
    bool takeData();
    TakenData::Left leftUndone(RunResult result) const;
    void logRequest() const;
    RunResult describe();
    RunResult work();
    RunResult runDocument();
    RunResult inQueue(const std::function<RunResult()> &makePreview);
    void failureOutput();
    bool isInteractive() const { return windows && run.isInteractive(); }
    RunResult fail(const QString &text, const QString &logText = {});
    bool refuse(const QString &text, const QString &logText = {});
    bool refuseStart(const QString &text); // a command line that can't be meant

    Host &host;
    RunParameters &run;
    const RunWindows *windows; // null: the run has none
    RunRequest request{run};
    QString dataFile;              // whose first line asked for some of it
    bool isCommandFile = false;    // what was read as one
    std::optional<RunResult> done; // there was no project to run, or people have chosen it in a window
    std::unique_ptr<ProjectSession> session;
    QSet<int> nameKeys; // pages that have their key by the name of the data file
    const StatusFile status;
    FetchedData fetched;
    TakenData data;
    bool isTaken = false;
};

RunResult Runtime::fail(const QString &text, const QString &logText)
{
    if (isInteractive())
        messages().fail(host.window(), text);
    else
        WriteErrorLog(run.ProjectFile.isEmpty() ? programName() : run.ProjectFile, logText.isEmpty() ? text : logText);
    return RunResult::Incomplete;
}

bool Runtime::refuse(const QString &text, const QString &logText)
{
    fail(text, logText);
    return false;
}

bool Runtime::refuseStart(const QString &text)
{
    return refuse(text + QStringLiteral(". Veja lvrun --help"));
}

// What can't be done is refused before any file is touched.
bool Runtime::isPossible()
{
    if (run.RunMode == 0 && !isInteractive() && !request.StepModeRequested) // each step has a command of its own
        return refuseStart(
            request.hasCommand
                ? QStringLiteral("PREVIEW: o preview precisa de uma tela, e não vale com -YS")
                : QStringLiteral("PRINT, EXPORT ou CONFIG não informado: o preview precisa de uma tela"));
    if (run.LastPage > 0 && run.LastPage < run.FirstPage && !isInteractive())
        return refuse(QStringLiteral("Intervalo de paginas incorreto: -I%1 -J%2").arg(run.FirstPage).arg(run.LastPage));
    return true;
}

// Installations can have their previews made as PDF files.
void Runtime::choosePreview()
{
    const bool asPdf = run.RunMode == 0 && !filesNamed(QStringLiteral("pdffiles.inc")).isEmpty();
    run.PreviewKind = asPdf ? 2 : 0;
    if (asPdf) {
        run.RunMode = 2;
        run.ExportType = ExportFormat::Pdf;
    }
}

// A data file can ask to be printed as it is; then there is no project, and nothing else is done.
bool Runtime::passesThrough(const CommandLine &line)
{
    const QString word = line.file.isEmpty() ? QString() : upper(line.words.value(0));
    const bool isText = word.startsWith(QLatin1String("WINDOWS"));
    if (!isText && !word.startsWith(QLatin1String("BYPASS")))
        return false;
    const PassThrough what{line.file, line.start, isText, run.KeepDataFile == false};
    done = RunResult::Incomplete;
    if (!isText && !run.PrinterName.isEmpty()) {
        const std::vector<PrinterDescription> printers = printersFor(what);
        const PrinterDescription *printer = printerNamed(printers, run.PrinterName);
        if (!printer) // nobody waits for an answer: the log has it, also where there is a display
            WriteErrorLog(what.file, QStringLiteral("A impressora %1 nao esta instalada").arg(run.PrinterName));
        else if (auto printed = printPassThrough(what, {.printer = *printer}); printed)
            done = RunResult::Complete;
        else if (!printed.error().silent)
            fail(printed.error().text);
    } else if (!isInteractive()) {
        fail(isText ? QStringLiteral("WINDOWS: a escolha da impressora precisa de uma tela")
                    : QStringLiteral("BYPASS sem tela precisa da impressora: -WImpressora"));
    } else if (windows->passThrough(what)) {
        done = RunResult::Complete;
    }
    return true;
}

bool Runtime::hasProject()
{
    const QString &name = run.ProjectFile;
    if (name.isEmpty())
        return refuseStart(QStringLiteral("Arquivo de Projeto não foi informado: -Pprojeto.lvr, sem espaço"));
    if (!QFileInfo(name).isFile())
        return refuse(QStringLiteral("Arquivo de Projeto %1 não foi localizado").arg(name),
                      QStringLiteral("Arquivo de Projeto nao foi localizado"));
    const bool isDocument = archiveKindOf(name) == ArchiveKind::Document;
    if (isDocument && !isDocumentViewer())
        return refuse(
            QStringLiteral("O documento %1 não pode ser aberto: falta a linha Program=%2 em [Viewer], no "
                           "arquivo %3")
                .arg(name, programName(), QDir::toNativeSeparators(inProgramFolder("lumivarta.ini"))),
            QStringLiteral("Documento .qdx precisa de Program=%1 em [Viewer] de lumivarta.ini").arg(programName()));
    if (!isDocument && !sameText(QFileInfo(name).suffix(), u"lvr"))
        return refuse(QStringLiteral("Arquivo de Projeto %1 inválido").arg(name),
                      QStringLiteral("Arquivo de Projeto invalido"));
    if (!run.InstanceFolderSuffix.isEmpty() && !isPlainFileName(run.InstanceFolderSuffix))
        return refuse(QStringLiteral("-Q%1 nao e um nome de pasta").arg(run.InstanceFolderSuffix));
    return true;
}

void Runtime::tellUnused()
{
    if (const QString words = std::exchange(request.unusedWords, {}); !words.isEmpty())
        WriteErrorLog(run.ProjectFile.isEmpty() ? programName() : run.ProjectFile,
                      QStringLiteral("Sem efeito, talvez faltem aspas ou sobre um sinal: ") + words);
}

bool Runtime::readCommandFile()
{
    const QString file = request.commandFile();
    if (request.ParamFileMode == 0 || !QFileInfo(file).isFile()) {
        if (request.ParamFileMode == 3) // the run goes on all the same, as programs that start it count on
            WriteErrorLog(run.ProjectFile, QStringLiteral("Sem arquivo de comandos: %1").arg(file));
        return true;
    }
    const auto text = readFile(file);
    if (!text)
        return refuse(text.error().text);
    // Programs write Windows-1252, and people in an editor UTF-8.
    isCommandFile = request.readCommandFile(isUtf8(*text) ? QString::fromUtf8(*text) : fromAnsi(*text), dataFile);
    if (!isCommandFile && request.ParamFileMode > 1)
        WriteErrorLog(run.ProjectFile, QStringLiteral("Mantido, não é um arquivo de comandos: %1").arg(file));
    tellUnused();
    return request.refusal.isEmpty() || refuse(request.refusal);
}

// Another data file that only such a line names is shown, and printed on paper. It doesn't leave, nor goes: not
// everybody may be able to read it.
bool Runtime::leavesOtherData()
{
    if (!request.byStranger.otherData)
        return true;
    const bool isPreview = run.PreviewKind == 2 && run.ExportLocation.isEmpty();
    if (run.RunMode == 2 && !isPreview)
        return refuse(
            QStringLiteral("O comando em um arquivo de dados só exporta os dados dele, e não %1").arg(run.DataFile));
    run.OnlyOnPaper = run.RunMode == 1;
    if (run.KeepDataFile == false)
        WriteErrorLog(dataFile, QStringLiteral("Ignorado, apagaria outros dados: -KS"));
    run.KeepDataFile = true;
    return true;
}

// What a run deletes or adds lines to is nothing that it reads or makes.
bool Runtime::keepsFilesApart()
{
    const QStringList kept{run.ProjectFile, run.DataFile, run.PrintFileName,
                           run.RunMode == 1 ? withExtension(run.PrintFileName, u"pdf")
                                            : withExtension(run.ExportLocation, exportExtension(run.ExportType))};
    const auto isKept = [&](const QString &name) {
        return std::ranges::any_of(kept, [&](const QString &one) { return sameFile(name, one); });
    };
    QString read = request.ParamFileMode > 1 ? request.commandFile() : QString();
    for (QString *name : {&run.DoneFile, &run.LogFileName, &read})
        if (isKept(*name))
            return refuse(
                QStringLiteral(
                    "O arquivo %1 seria apagado ou alterado por esta execução: use outro nome em -@, -G ou -C")
                    .arg(*name),
                QStringLiteral(
                    "O arquivo %1 seria apagado ou alterado por esta execucao: use outro nome em -@, -G ou -C")
                    .arg(std::exchange(*name, {})));
    return true;
}

bool Runtime::prepare(const QStringList &arguments)
{
    const ProgramSwitches switches = startProgramLogs(QStringList{programName()} + arguments);
    host.steps.StepLogOn = switches.RunLogSwitch;
    host.steps.StepLogLevel = switches.RunLogNumber;
    host.steps.JobNumber = switches.CreationLogNumber;
    const QString line = loggedArguments(arguments);
    logStep(host.steps, QLatin1String("P1A ") + line, QLatin1String("P1A  - LINHA DE COMANDO: ") + line);
    logStep(host.steps, u"P1B TRUE", u"P1B  - CARGA DLL ZIP - OK");
    logStep(host.steps, u"P1C TRUE", u"P1C  - INICIO TESTE INSTÂNCIAS - OK");
    if (!host.steps.StepLogOn)
        WorkFolder::sweep();
    PrinterTurn::clearUp(printSystem());
    logStep(host.steps, u"P1D TRUE", u"P1D  - FIM TESTE INSTÂNCIAS - OK");
    // Whoever reads this log counts on every step. Pages need no reference table, and one printer is built in.
    logStep(host.steps, u"P1E TRUE", u"P1E  - ABERTURA DE TABELAS BÁSICAS - OK");
    logStep(host.steps, u"P1F TRUE", u"P1F  - VALIDAÇÃO DE IMPRESSORAS - OK");

    const auto asked =
        withDataFileCommand(arguments, [this](const QString &address) { return fetched.fetch(host, address); });
    if (!asked)
        return refuse(asked.error().text);
    logStep(host.steps, u"P1G TRUE", u"P1G  - INICIO MONTAGEM DE PARÂMETROS - OK");
    logStep(host.steps, u"P1G1 TRUE", u"P1G1 - INICIO DA MONTAGEM DE PARÂMETROS - OK");
    dataFile = asked->file;
    request.readArguments(asked->words.first(asked->fromFile), dataFile);
    request.readArguments(asked->words.sliced(asked->fromFile));
    if (!request.refusal.isEmpty())
        return refuseStart(request.refusal);
    for (const QFileInfo &folder : {QFileInfo(programFolder()), QFileInfo(folderNamed(QStringLiteral("TEMP")))})
        if (!folder.isDir() || !folder.isWritable())
            return refuse(QStringLiteral("Sem permissão na pasta %1: LUMIVARTA_HOME pode indicar outra")
                              .arg(QDir::toNativeSeparators(folder.filePath())));
    tellUnused();
    logStep(host.steps, u"P1G2 TRUE", u"P1G2 - PARAMETROS DA LINHA DE COMANDO - OK");
    if (passesThrough(*asked))
        return false;
    const bool hasNoProject = run.ProjectFile.isEmpty();
    if (!hasNoProject)
        choosePreview();
    if ((hasNoProject || request.ParamFileMode == 0) && !isPossible())
        return false;
    if (hasNoProject && run.RunMode == 0) {
        const RunParameters asked = std::exchange(run, {}); // each project that is chosen there has a run of its own
        windows->chooseProject();
        run = asked;
        done = RunResult::Complete;
        return false;
    }
    if (!hasProject() || !readCommandFile() || !isPossible() || !leavesOtherData() || !keepsFilesApart())
        return false;
    // Whoever wrote the command file for this run waits until it has been read.
    if (request.ParamFileMode > 1 && isCommandFile)
        QFile::remove(request.commandFile());
    logStep(host.steps, u"P1G3 TRUE", u"P1G3 - PARÂMETROS EM ARQUIVO CNF - OK");
    if (run.ExportLocation.startsWith(u"MAILTO:", Qt::CaseInsensitive) && !request.byStranger.target)
        WriteMailTarget(run.ExportLocation, run.ExportType);

    run.ShowMessages = run.AskScriptParameters = isInteractive();
    run.AllowDataFileChoice = run.AllowDataFileChoice.value_or(false) || run.DataFile.isEmpty();
    run.DataFileFolder = QFileInfo(run.ProjectFile).path();
    if (const QString folder = QFileInfo(run.LogFileName).path();
        !run.LogFileName.isEmpty() && !QFileInfo(folder).isDir()) {
        WriteErrorLog(run.ProjectFile, QStringLiteral("Esta execucao falta no log -G. Nao ha a pasta %1").arg(folder));
        run.LogFileName.clear();
    }
    if (host.steps.StepLogOn && !run.LogFileName.isEmpty())
        run.LogFileName = inProgramFolder(QDate::currentDate().toString(QStringLiteral("'log_lvrun_'ddMMyyyy'.txt'")));
    return true;
}

bool Runtime::openProject()
{
    logStep(host.steps, u"P1G4 TRUE", u"P1G4 - INICIO ABERTURA DO FORMULÁRIO - OK");
    const auto failed = [this](const QString &text) {
        logStep(host.steps, u"P1G5 FALSE", u"P1G5 - ERRO DE ABERTURA DO FORMULÁRIO - ERRO");
        return refuse(text);
    };
    session = std::make_unique<ProjectSession>(host);
    session->InstanceFolderSuffix = run.InstanceFolderSuffix;
    host.steps.TimeUnpackStart = QDateTime::currentDateTime();
    const auto unpacked = session->UnpackProject(run.ProjectFile, archiveKindOf(run.ProjectFile));
    host.steps.TimeUnpackEnd = host.steps.TimeTablesStart = QDateTime::currentDateTime();
    if (!unpacked) // the log has the name already, and room for the reason alone
        return failed(QStringLiteral("Arquivo de Projeto Inconsistente: ") +
                      unpacked.error().text.section(QLatin1String(": "), -1));
    logStep(host.steps, u"P1G5.1 TRUE", u"");
    const auto opened = session->OpenProjectTables();
    host.steps.TimeTablesEnd = QDateTime::currentDateTime();
    if (!opened)
        return failed(opened.error().text);
    logStep(host.steps, u"P1G5.2 TRUE", u"");
    session->OpenProjectFile = run.ProjectFile;
    if (windows && windows->opened)
        windows->opened(*session);
    return true;
}

bool Runtime::findDataFile()
{
    if (archiveKindOf(run.ProjectFile) == ArchiveKind::Document) // it brings its data along
        run.DataFile = storedPath(session->workFolder(), QStringLiteral("lvwdefault.txt"));
    const bool noFields = session->tables()[ProjectTable::Fields]->rowCount() == 0;
    if (sameText(run.DataFile, u"%DEFAULT%") || (run.DataFile.isEmpty() && noFields)) {
        if (auto written = session->WriteSampleDataFile(session->workFolder()); !written)
            return refuse(written.error().text);
        run.DataFile = storedPath(session->workFolder(), QStringLiteral("default.txt"));
    } else if (isOnServer(run.DataFile)) {
        const auto local = fetched.fetch(host, run.DataFile);
        if (!local)
            return refuse(local.error().text);
        run.DataFile = *local;
    } else if (!run.DataFile.isEmpty() && !QFileInfo(run.DataFile).isFile()) {
        const QString aside = latestAside(run.DataFile),
                      place = aside.isEmpty() ? QString() : QStringLiteral(". Os ultimos estao em ") + aside;
        return refuse(QStringLiteral("Arquivo de Dados %1 não foi localizado").arg(run.DataFile) + place,
                      QStringLiteral("Arquivo de Dados %1 nao foi localizado").arg(run.DataFile) + place);
    } else if (!run.DataFile.isEmpty() && !QFileInfo(run.DataFile).isReadable()) {
        return refuse(QStringLiteral("Arquivo de Dados %1: sem permissão de leitura").arg(run.DataFile),
                      QStringLiteral("Arquivo de Dados %1: sem permissao de leitura").arg(run.DataFile));
    }
    logStep(host.steps, u"P1G6 TRUE", u"");
    logStep(host.steps, u"P1G7 TRUE", u"P1G7 - ABERTURA DO FORMULÁRIO - OK");
    logStep(host.steps, u"P1H TRUE", u"P1H  - INICIO CARGA BIBLIOTECA PDF - OK");
    logStep(host.steps, u"P1I TRUE", u"P1I  - FIM CARGA BIBLIOTECA PDF - OK");
    logStep(host.steps, u"P1J TRUE", u"");
    return true;
}

// Data files of two older programs keep the name of their recipient in a field NOME, which then names the documents,
// but not those of the next step.
void Runtime::markNameKeys()
{
    const QString file = upper(QFileInfo(nameBefore(run.DataFile)).fileName());
    const bool isNamed = file == QLatin1String("PRINT.TXT") || file == QLatin1String("EMAIL.TXT");
    session->Page.forEach([&](Dataset &page) {
        Dataset &fields = session->Fields;
        const auto setKey = [&fields](const QString &key) {
            fields.set(FIELDS::CONSISTFUNC, key);
            (void)fields.post();
        };
        bool hasKey = fields.locate(QStringLiteral("CONSISTFUNC"), {QStringLiteral("PK")});
        if (nameKeys.remove(page.integer(PAGE::CODPAGE))) {
            setKey({});
            hasKey = false;
        }
        if (!isNamed || hasKey ||
            !fields.locate(QStringLiteral("TYPEFIELD;DESCRIPTION"), {QStringLiteral("String"), QStringLiteral("NOME")}))
            return;
        setKey(QStringLiteral("PK"));
        nameKeys.insert(page.integer(PAGE::CODPAGE));
    });
}

// A ".DFX" data file has a companion whose sixth line names the job.
QString Runtime::jobTitle() const
{
    const QFileInfo data(nameBefore(run.DataFile));
    if (!sameText(data.suffix(), u"dfx"))
        return {};
    for (const char *extension : {"cfx", "cfa"}) {
        const QString companion = storedPath(data.path(), data.completeBaseName() + u'.' + QLatin1String(extension));
        const auto text = readFile(companion);
        if (!text)
            continue;
        if (extension[2] == 'x')
            QFile::remove(companion);
        const QStringList lines = linesOf(fromAnsi(*text));
        if (lines.size() <= 5)
            return {};
        QString digits;
        for (const QChar c : lines[5])
            if (c >= u'0' && c <= u'9')
                digits += c;
        return digits.size() < 4 ? lines[5] : digits;
    }
    return {};
}

RunResult Runtime::describe()
{
    const QString path = run.ProjectFile.chopped(4) + QLatin1String(".con");
    const auto written = replaceFile(path, toAnsi(layoutDescription(session->content())));
    return written ? RunResult::Complete : fail(written.error().text);
}

// Whoever waits for paper or a PDF gets one page that says what went wrong. In step mode the program that asked for the
// run learns of the failure, and nothing takes the output's place.
void Runtime::failureOutput()
{
    if (run.isInteractive() || request.StepModeRequested || stopRequested())
        return;
    const QStringList reason{LastErrorHeader(), LastErrorMessage()};
    if (run.RunMode == 1)
        PrintErrorPage(*session, reason);
    else if (run.RunMode == 2 && run.ExportType == ExportFormat::Pdf)
        if (const auto path = exportFile(host, session->workFolder(), run.ExportLocation))
            (void)WriteErrorPdf(*path, reason);
}

void Runtime::logRequest() const
{
    const auto yes = [](bool value) { return value ? QStringLiteral("TRUE") : QStringLiteral("FALSE"); };
    const QString password = run.SqlPassword.isEmpty() ? QString() : QStringLiteral("***");
    const bool exportsQuietly =
        run.RunMode == 2 ? host.steps.StepLogOn : !filesNamed(QStringLiteral("pdffiles.inc")).isEmpty();
    const struct
    {
        const char16_t *step, *name;
        QString value;
    } lines[] = {{u"P2", u"INSTÂNCIA", QString::number(host.steps.StepLogLevel)},
                 {u"P3", nullptr, yes(host.steps.StepLogOn)},
                 {u"P4", nullptr, yes(exportsQuietly)},
                 {u"P5", u"DIRETÓRIO TEMPORÁRIO", session->workFolder()},
                 {u"P6", u"FORMULÁRIO", run.ProjectFile},
                 {u"P7", u"ARQUIVO EXPORTAÇÃO", maskSecrets(run.ExportLocation)},
                 {u"P8", u"BANCO DE DADOS", run.SqlDatabase},
                 {u"P9", u"USER", run.SqlUser},
                 {u"P10", u"PASSWORD", password},
                 {u"P11", u"PARÂMETROS SCRIPT", maskSecrets(run.ScriptParameters)}};
    for (const auto &line : lines) {
        const QString step = QString::fromUtf16(line.step);
        logStep(host.steps, step + u' ' + line.value,
                line.name ? QStringLiteral("%1- %2: %3").arg(step, -5).arg(QString::fromUtf16(line.name), line.value)
                          : QString());
    }
}

RunResult Runtime::work()
{
    // Before anything else: a run beside this one may take the data meanwhile.
    const QString given = isOnServer(run.DataFile) ? fetched.place : run.DataFile;
    if (!isAside(given) && !takeData())
        return RunResult::Incomplete;
    if (const auto finished = finishWaiting(given))
        return *finished;
    if (!openProject())
        return RunResult::Incomplete;
    if (run.RunMode == 3)
        return describe();
    if (!request.StepModeRequested)
        return runDocument();
    return serveSteps(request, status, [this] {
        const auto restored = qScopeGuard([this, asked = run] { // the next step goes on from what was asked
            run = asked;
        });
        choosePreview();
        if (run.RunMode == 0 && windows) // whoever looks at a preview can be asked
            run.ShowMessages = true;
        if (run.RunMode == 0 && !windows)
            return fail(QStringLiteral("PREVIEW: o preview precisa de uma tela"));
        return inQueue([this] { return runDocument(); });
    });
}

// With the account of today: a wrong password may be what the delivery has stopped at.
static QString withAccountOf(const QString &today, const QString &earlier)
{
    const QString account = accountIn(today), before = accountIn(earlier);
    const auto senderOf = [](const QString &target, const QString &account) {
        return account.left(1) + target.sliced(account.size()).section(u':', 0, 1);
    };
    const bool isSame = !before.isEmpty() && senderOf(today, account) == senderOf(earlier, before);
    return isSame ? account + earlier.sliced(before.size()) : earlier;
}

// Whoever had no turn on earlier days gets his first, as it was begun. For some hours that is left to the same command,
// without new data, so that people can correct or repeat what they have started.
std::optional<RunResult> Runtime::finishWaiting(const QString &given)
{
    if (!isDelivery() || request.StepModeRequested || given.isEmpty() || isAside(given))
        return {};
    const RunCommand today(argumentsOf(run));
    const bool hasData = isOnServer(run.DataFile) || QFileInfo::exists(run.DataFile);
    QStringList away; // servers that the others would only find so, too
    std::optional<RunResult> ofThis;
    for (const QString &file : TakenData::waiting(given)) {
        const Journal::Content earlier = Journal::read(TakenData::journalOf(file));
        const bool isThis = !hasData && sameFile(nameBefore(file), given) && earlier.command.work == today.work;
        const QString target = withAccountOf(today.target, earlier.command.target);
        if (stopRequested() || away.contains(accountIn(target)) || (!isThis && !earlier.isOlder(Journal::HoursToGoOn)))
            continue;
        RuntimeHost other(&host);
        Runtime rest(other);
        const RunResult result =
            rest.start(earlier.command.words + QStringList{QLatin1String("-T") + target, QLatin1String("-D") + file,
                                                           "-KS", QLatin1String("-Q") + run.InstanceFolderSuffix});
        if (isThis)
            ofThis = worse(result, ofThis.value_or(RunResult::Complete));
        if (other.job.IsServerAway)
            away += accountIn(target);
    }
    if (ofThis == RunResult::Incomplete && isInteractive())
        fail(LastErrorHeader() + u'\n' + LastErrorMessage());
    return ofThis;
}

// Nobody waits for a preview, and steps are many, each with data of its own. Other runs may take the data while this
// one waits, so it is asked for again before they are opened.
bool Runtime::takeData()
{
    const bool isMade =
        sameText(run.DataFile, u"%DEFAULT%") || (session && run.DataFile.startsWith(session->workFolder()));
    if ((run.RunMode != 1 && run.RunMode != 2) || request.StepModeRequested || isMade || isOnServer(run.DataFile) ||
        (isTaken && (run.DataFile.isEmpty() || QFileInfo::exists(run.DataFile))))
        return true;
    const auto place = data.take(run.DataFile, argumentsOf(run));
    if (!place)
        return !place.error().silent && refuse(place.error().text);
    run.DataFile = *place;
    isTaken = true;
    return true;
}

TakenData::Left Runtime::leftUndone(RunResult result) const
{
    using Left = TakenData::Left;
    const JobSettings &job = host.job; // some pages may have been chosen in a dialog
    const bool hasDoubts = job.HasDoubtfulPages && !isDelivery(),
               isDone = result != RunResult::Incomplete && !hasDoubts,
               isToEnd = job.JobLastPage < 1 || job.JobLastPage >= job.DocPageCount,
               hasAllPages =
                   isToEnd && job.JobFirstPage <= 1 && run.PrintEven.value_or(true) && run.PrintOdd.value_or(true);
    if (job.HasWaiting || (isDelivery() && stopRequested()))
        return Left::Deliveries;
    const bool isWrittenAgain = run.RunMode == 2 && !isDelivery() && result == RunResult::Incomplete; // each file
    if ((!job.HasOutput || isWrittenAgain) && !hasDoubts)
        return Left::Everything;
    if (run.RunMode == 1 && isInteractive() && !(isDone && hasAllPages)) // who sees it prints again
        return Left::Everything;
    return !isDone ? Left::ToCorrect : hasAllPages ? Left::Nothing : Left::OtherPages;
}

RunResult Runtime::runDocument()
{
    if (!takeData())
        return RunResult::Incomplete;
    if (!findDataFile()) {
        const QFileInfo file(run.DataFile);
        const bool isGone = !isOnServer(run.DataFile) && !file.exists();
        if (!file.isDir() && (run.KeepDataFile != false || !isGone)) // else it has been printed
            failureOutput();
        return RunResult::Incomplete;
    }
    if (!takeData()) // those that a server had
        return RunResult::Incomplete;
    markNameKeys();

    const ProjectContent content = session->content();
    run.CurrentPageCode = content.pages.empty() ? 0 : content.pages.front().page.code;
    host.job.PrintJobTitle = jobTitle();
    deriveJobSettings(host, content);
    host.job.Journal = isDelivery() ? data.journalPath() : QString();
    logRequest();

    DocumentRun document(*session);
    if (run.RunMode == 0)
        return windows->preview(document, *session) ? RunResult::Complete : RunResult::Incomplete;
    if (!document.StartRun()) {
        if (host.steps.TimeDataStart.isValid()) // else no data file was named, and an earlier output stays
            failureOutput();
        return RunResult::Incomplete;
    }
    const auto source = document.source();
    host.job.DocCurrentPage = 1;
    host.job.DocPageCount = document.pageCount();
    const AskPrintSettings ask = windows ? windows->askPrintSettings : AskPrintSettings();
    const RunResult result = worse(document.lacksData() ? resultOf(FaultKind::OtherCode) : RunResult::Complete,
                                   run.RunMode == 1 ? printDocument(document, *session, printSystem(), ask)
                                                    : exportDocument(document, *session));
    if (result == RunResult::Incomplete && run.RunMode == 2 && !host.job.HasOutput)
        failureOutput();
    if (result != RunResult::Incomplete && document.lacksData())
        host.job.HasDoubtfulPages = true;
    if (result != RunResult::Incomplete && source && source->hasChanged())
        return fail(QStringLiteral("O Arquivo de Dados foi alterado durante a execução"),
                    QStringLiteral("O Arquivo de Dados foi alterado durante a execucao"));
    return result;
}

// Previews that are made as PDF files wait for each other, and are shown by the program for such files.
RunResult Runtime::inQueue(const std::function<RunResult()> &makePreview)
{
    if (run.PreviewKind != 2)
        return makePreview();
    PreviewQueue queue;
    const bool isOwnName = !run.ExportLocation.isEmpty();
    if (!isOwnName)
        run.ExportLocation = queue.pdfFile;
    const auto restored = qScopeGuard([this, asked = run.ShowMessages] { run.ShowMessages = asked; });
    run.ShowMessages = windows != nullptr; // for the progress of the wait
    if (!queue.waitForTurn(host, QFileInfo(run.ExportLocation).fileName(), windows))
        return RunResult::Incomplete;
    run.ShowMessages = false;
    run.QueueTmpFile = queue.waiting;
    run.QueueRunFile = queue.running;
    const QString place = run.ExportLocation, pdf = withExtension(place, u"pdf");
    const QStringList before = toldErrors();
    const RunResult result = makePreview();
    queue.leave();

    if (!isOwnName)
        run.ExportLocation.clear();
    if (!windows || isDeliveryAddress(place)) // no file is left here
        return result;
    if (!QFileInfo(pdf).isFile()) {
        if (result == RunResult::Incomplete && toldErrors() != before) // else somebody gave it up
            messages().fail(
                host.window(),
                QStringLiteral("Erro de execução do formulário, para maiores informações verifique o arquivo ") +
                    QDir::toNativeSeparators(inProgramFolder(QStringLiteral("lvrun.log"))));
    } else if (auto shown = openWithItsProgram(pdf); !shown) {
        messages().fail(host.window(), shown.error().text);
    }
    return result;
}

RunResult Runtime::start(const QStringList &arguments)
{
    host.steps.TimeRunStart = QDateTime::currentDateTime();
    const bool ready = prepare(arguments);
    const RunResult result = !ready                      ? done.value_or(RunResult::Incomplete)
                             : request.StepModeRequested ? work()
                                                         : inQueue([this] { return work(); });
    if (stopRequested() && result == RunResult::Incomplete)
        fail(QStringLiteral("Processamento interrompido pelo operador"));
    session.reset();
    data.end(leftUndone(result));
    if (!request.StepModeRequested) // each step has told its own
        status.tell(result);
    if (!run.DoneFile.isEmpty())
        QFile::remove(run.DoneFile);
    return result;
}

} // namespace

RunResult runUnattended(const QStringList &arguments)
{
    RuntimeHost host;
    return Runtime(host).start(arguments);
}

RunResult runWithWindows(const QStringList &arguments, const RunWindows &windows)
{
    return Runtime(windows.host, &windows).start(arguments);
}
