#include "output/runtime.h"

#include "layoutdescription.h"
#include "output/exportrun.h"
#include "output/printjob.h"
#include "output/runrequest.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "runsteps.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

std::atomic<bool> stopRequested = false;

namespace {

class RuntimeHost : public Host
{
public:
    bool cancelRequested() override { return stopRequested; }
};

class Runtime
{
public:
    RunResult run(const QStringList &arguments);

private:
    bool prepare(QStringList arguments);
    QString notYet(const QStringList &arguments) const;
    bool findDataFile();
    bool openProject();
    void markNameKeys();
    QString jobTitle() const;
    RunResult describe();
    RunResult work();
    void failureOutput();
    RunResult fail(const QString &text);

    RuntimeHost host;
    RunRequest request;
    std::unique_ptr<ProjectSession> session;
};

// Every run is unattended, so what goes wrong goes to the log under the project's name.
RunResult Runtime::fail(const QString &text)
{
    WriteErrorLog(request.ProjectFile.isEmpty() ? programName() : request.ProjectFile, text);
    return RunResult::Incomplete;
}

// What only the programs with windows and companions can do is refused before any file is touched.
QString Runtime::notYet(const QStringList &arguments) const
{
    for (const char *word : {"BYPASS", "WINDOWS"})
        if (arguments.value(0).startsWith(QLatin1String(word), Qt::CaseInsensitive))
            return QStringLiteral("%1: impressão direta de arquivos").arg(QLatin1String(word));
    if (!request.hasCommand)
        return QStringLiteral("PRINT, EXPORT ou CONFIG não informado: visualização");
    if (request.RunMode == 0)
        return QStringLiteral("PREVIEW: visualização");
    if (request.StepModeRequested)
        return QStringLiteral("manual = S: execução passo a passo");
    if (request.RunMode != 2)
        return {};
    static const char16_t *const types[] = {u"", u"páginas BMP", u"páginas GIF", u"", u"documento QDX", u"dados QDX"};
    if (request.ExportType >= 0 && types[request.ExportType][0] != 0)
        return QStringLiteral("-X%1: exportação de %2")
            .arg(request.ExportType)
            .arg(QString::fromUtf16(types[request.ExportType]));
    for (const char *scheme : {"FTP:", "MAILTO:"})
        if (request.ExportLocation.startsWith(QLatin1String(scheme), Qt::CaseInsensitive))
            return QStringLiteral("-T%1: envio").arg(QLatin1String(scheme));
    return {};
}

bool Runtime::prepare(QStringList arguments)
{
    // A data file by FTP comes first: it may bring the command line.
    const QString fetched = startFolder() + QLatin1String("/file_ftp.txt");
    for (QString &argument : arguments)
        if (argument.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive) &&
            FetchDataFileByFtp(argument, fetched) == QLatin1String("OK"))
            argument = fetched;
    const auto words = withDataFileCommand(arguments);
    if (!words) {
        fail(words.error().text);
        return false;
    }
    request.readArguments(*words);
    host.run = request;
    logStep(request, QLatin1String("P1A ") + loggedArguments(arguments),
            QLatin1String("P1A  - LINHA DE COMANDO: ") + loggedArguments(arguments));
    logStep(request, u"P1G1 TRUE", u"P1G1 - INICIO DA MONTAGEM DE PARÂMETROS - OK");

    const QString commandFile = request.commandFile();
    if (request.ParamFileMode != 0 && QFileInfo(commandFile).isFile()) {
        const auto text = readFile(commandFile);
        if (!text) {
            fail(text.error().text);
            return false;
        }
        request.readCommandFile(fromAnsi(*text));
    }
    if (const QString refused = notYet(*words); !refused.isEmpty()) {
        fail(refused + QLatin1String(" ainda não está disponível"));
        return false;
    }
    // Whoever wrote the file for this run waits until it has been read.
    if (request.ParamFileMode > 1)
        QFile::remove(commandFile);
    logStep(request, u"P1G3 TRUE", u"P1G3 - PARÂMETROS EM ARQUIVO CNF - OK");

    request.ShowMessages = request.AskScriptParameters = 0;
    request.KeepDataFile = request.KeepDataFile == 0 ? 0 : 1;
    request.ValidateData = request.ValidateValues == 0;
    if (!QFileInfo(QFileInfo(request.LogFileName).path()).isDir())
        request.LogFileName.clear();
    if (request.QuietMode && !request.LogFileName.isEmpty())
        request.LogFileName =
            programFolder() + QDate::currentDate().toString(QStringLiteral("'/log_lvrun_'ddMMyyyy'.txt'"));
    return true;
}

bool Runtime::openProject()
{
    const QString &name = request.ProjectFile;
    const auto refuse = [this](const QString &text) {
        fail(text);
        return false;
    };
    if (name.isEmpty())
        return refuse(QStringLiteral("Arquivo de Projeto nao foi informado (-P)"));
    if (!QFileInfo(name).isFile())
        return refuse(QStringLiteral("Arquivo de Projeto nao foi localizado"));
    if (!sameText(QFileInfo(name).suffix(), u"lvr"))
        return refuse(QStringLiteral("Arquivo de Projeto invalido"));
    if (!request.InstanceFolderSuffix.isEmpty() && !isPlainFileName(request.InstanceFolderSuffix))
        return refuse(QStringLiteral("-Q%1 nao e um nome de pasta").arg(request.InstanceFolderSuffix));

    logStep(request, u"P1G4 TRUE", u"P1G4 - INICIO ABERTURA DO FORMULÁRIO - OK");
    session = std::make_unique<ProjectSession>(host);
    session->InstanceFolderSuffix = request.InstanceFolderSuffix;
    host.run.TimeUnpackStart = QDateTime::currentDateTime();
    const auto unpacked = session->UnpackProject(name, ArchiveKind::Run);
    host.run.TimeUnpackEnd = host.run.TimeTablesStart = QDateTime::currentDateTime();
    const auto opened = unpacked ? session->OpenProjectTables() : unpacked;
    host.run.TimeTablesEnd = QDateTime::currentDateTime();
    if (!opened) {
        logStep(request, u"P1G5 FALSE", u"P1G5 - ERRO DE ABERTURA DO FORMULÁRIO - ERRO");
        return opened.error().silent
                   ? false
                   : refuse(QStringLiteral("Arquivo de Projeto Inconsistente: ") + opened.error().text);
    }
    host.run.OpenProjectFile = name;
    return true;
}

bool Runtime::findDataFile()
{
    RunParameters &run = host.run;
    const bool noFields = session->content().pages.empty() ||
                          std::all_of(session->content().pages.begin(), session->content().pages.end(),
                                      [](const PageContent &page) { return page.fields.empty(); });
    if (sameText(run.DataFile, u"%DEFAULT%") || (run.DataFile.isEmpty() && noFields)) {
        if (auto written = session->WriteSampleDataFile(session->workFolder()); !written) {
            fail(written.error().text);
            return false;
        }
        run.DataFile = storedPath(session->workFolder(), QStringLiteral("default.txt"));
    } else if (run.DataFile.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive)) {
        const QString local = startFolder() + QLatin1String("/file_ftp.txt");
        if (const QString answer = FetchDataFileByFtp(run.DataFile, local); answer != QLatin1String("OK")) {
            fail(QLatin1String("FTP Error: ") + answer);
            return false;
        }
        run.DataFile = local;
    } else if (!run.DataFile.isEmpty() && !QFileInfo(run.DataFile).isFile()) {
        fail(QStringLiteral("Arquivo de Dados %1 nao foi localizado").arg(run.DataFile));
        return false;
    }
    return true;
}

// Data files of two older programs keep the name of their recipient in a field NOME, which then names the documents.
void Runtime::markNameKeys()
{
    const QString file = upper(QFileInfo(host.run.DataFile).fileName());
    if (file != QLatin1String("PRINT.TXT") && file != QLatin1String("EMAIL.TXT"))
        return;
    session->Page.forEach([this](Dataset &) {
        Dataset &fields = session->Fields;
        if (fields.locate(QStringLiteral("CONSISTFUNC"), {QStringLiteral("PK")}) ||
            !fields.locate(QStringLiteral("TYPEFIELD;DESCRIPTION"), {QStringLiteral("String"), QStringLiteral("NOME")}))
            return;
        fields.set(u"CONSISTFUNC", QStringLiteral("PK"));
        (void)fields.post();
    });
}

// A ".DFX" data file has a companion whose sixth line names the job.
QString Runtime::jobTitle() const
{
    const QFileInfo data(host.run.DataFile);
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
    const QString path = request.ProjectFile.chopped(4) + QLatin1String(".con");
    const auto written = replaceFile(path, toAnsi(layoutDescription(session->content())));
    return written ? RunResult::Complete : fail(written.error().text);
}

// Whoever waits for paper or a PDF gets one page that says what went wrong.
void Runtime::failureOutput()
{
    if (request.RunMode == 1) {
        PrintErrorPage(host);
    } else if (request.ExportType == 3 && sameText(QFileInfo(request.ExportLocation).suffix(), u"pdf")) {
        (void)WriteErrorPdf(request.ExportLocation);
    }
}

RunResult Runtime::work()
{
    if (!openProject())
        return RunResult::Incomplete;
    if (request.RunMode == 3)
        return describe();
    if (!findDataFile())
        return RunResult::Incomplete;
    markNameKeys();

    RunParameters &run = host.run;
    const ProjectContent content = session->content();
    run.CurrentPageCode = content.pages.empty() ? 0 : content.pages.front().page.code;
    run.ProjectDescription = content.project.description;
    run.ProjectFileName = request.ProjectFile;
    run.DataFileName = run.DataFile;
    run.PrintJobTitle = jobTitle();
    deriveJobSettings(run, content);
    const QString folder = session->workFolder();
    logStep(run, QLatin1String("P5 ") + folder, QLatin1String("P5   - DIRETÓRIO TEMPORÁRIO: ") + folder);
    logStep(run, QLatin1String("P6 ") + run.ProjectFile, QLatin1String("P6   - FORMULÁRIO: ") + run.ProjectFile);
    logStep(run, QLatin1String("P7 ") + run.ExportLocation,
            QLatin1String("P7   - ARQUIVO EXPORTAÇÃO: ") + run.ExportLocation);
    logStep(run, QLatin1String("P8 ") + run.SqlDatabase, QLatin1String("P8   - BANCO DE DADOS: ") + run.SqlDatabase);
    logStep(run, QLatin1String("P9 ") + run.SqlUser, QLatin1String("P9   - USER: ") + run.SqlUser);

    DocumentRun document(*session);
    if (!document.StartRun()) {
        if (!stopRequested)
            failureOutput();
        return RunResult::Incomplete;
    }
    return run.RunMode == 1 ? printDocument(document, *session) : exportDocument(document, *session);
}

RunResult Runtime::run(const QStringList &arguments)
{
    const bool ready = prepare(arguments);
    host.run = request;
    host.run.TimeRunStart = QDateTime::currentDateTime();
    if (ready && !request.QuietMode)
        WorkFolder::sweep();
    const RunResult result = ready ? work() : RunResult::Incomplete;
    session.reset();
    // A data file is the run's to delete only when its documents have come out.
    if (ready && host.run.KeepDataFile == 0 && result != RunResult::Incomplete && !host.run.DataFile.isEmpty())
        QFile::remove(host.run.DataFile);
    if (!request.DoneFile.isEmpty())
        QFile::remove(request.DoneFile);
    return result;
}

} // namespace

RunResult runUnattended(const QStringList &arguments)
{
    return Runtime().run(arguments);
}
