#include "engine/documentrun.h"

#include "datafilereader.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "platform/textencoding.h"
#include "platform/trust.h"
#include "render/renderers.h"
#include "store/returnfile.h"
#include "store/runlog.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

const QString TextSource = QStringLiteral("TEXTO"), SqlSource = QStringLiteral("SQL"),
              GeneratedSource = QStringLiteral("DOZORUVOROR"), NoSource = QStringLiteral("NO");

// Only the programs that show and print whole runs convert; others get data files that are ready.
bool convertsData()
{
    return programName() == QLatin1String("lvrun.exe") || programName() == QLatin1String("lvdesign.exe");
}

// A document archive brings the index of its pages along, for the program of the family that shows such documents.
QString indexBeside(const QString &dataFile)
{
    const qsizetype end = dataFile.indexOf(QLatin1String(".txt"), 0, Qt::CaseInsensitive);
    if (!isDocumentViewer() || end < 0)
        return {};
    const QString index = dataFile.first(end) + QLatin1String(".idx");
    return QFileInfo::exists(index) && QFileInfo::exists(dataFile) ? index : QString();
}

bool readsOldSymbols()
{
    const auto symbols = readFile(fileNamed(QStringLiteral("symbol.txt")));
    return symbols && symbols->left(3).toUpper() == "12U";
}

// Whether a file begins as no data file does. Of those that hold the values alone, only a sheet can be told.
bool isForeign(const SourceFile &file, const ProjectRecord &project, const QString &name)
{
    QByteArray start(4096, Qt::Uninitialized);
    start.truncate(qMax<qint64>(0, file.read(0, start.data(), start.size())));
    start = start.trimmed().replace("\xEF\xBB\xBF", ""); // the mark of UTF-8
    const bool isSheet =
        name.endsWith(QLatin1String(".csv"), Qt::CaseInsensitive) && start.split('\n')[0].contains(';');
    return !start.isEmpty() && start[0] != '@' && (project.typeProject == 'F' || isSheet);
}

// A result is "<error3>", "<position>" and the message. The log keeps one line, and nobody counts characters to find a
// place in a script.
QString conversionFailure(const QString &result, const QString &scriptFile)
{
    static const QRegularExpression form(QStringLiteral("^(<error\\d+>)\\s*<(-?\\d+)>(.*)$"),
                                         QRegularExpression::DotMatchesEverythingOption);
    const auto parts = form.match(result);
    if (!parts.hasMatch())
        return result.simplified();
    const auto script = readScriptFile(scriptFile);
    const int place = script ? intOr(parts.capturedView(2), 0) : 0;
    const QString before = place > 0 ? script->script.join(u"\r\n").left(place - 1) : QString();
    return (place > 0 ? QStringLiteral("Linha %1 do script: ").arg(before.count(u'\n') + 1) : QString()) +
           QStringLiteral("%1 <%2> %3").arg(parts.captured(3).simplified(), parts.captured(2), parts.captured(1));
}

// Editors write UTF-8, and a data file has a byte for each letter. Answers what it has no byte for.
Result<QStringList> writeInAnsi(const SourceFile &data, const QString &target)
{
    QStringList lines;
    const auto writer = [&](QIODevice &file) -> Result<> {
        DataFileReader reader(data);
        for (QByteArrayView line; reader.next(DataFileReader::Lines::Formatted, line);) {
            bool isLost = false;
            const QByteArray end(reader.position() - reader.lineStart() - line.size(), '\n'); // or none at the end
            if (file.write(readInUtf8(line.toByteArray(), isLost) + end) < 0)
                return Error{file.errorString()};
            if (isLost)
                lines += QString::number(reader.line());
        }
        return reader.failed() ? Error{QStringLiteral("Erro de leitura do Arquivo de Dados")} : Result<>();
    };
    if (auto written = replaceFile(target, writer, Disk::Later); !written)
        return written.error();
    if (lines.isEmpty())
        return lines;
    const QString more = lines.size() > 10 ? QStringLiteral(" ...") : QString();
    return QStringList(QStringLiteral("Letras que o Windows-1252 não tem foram trocadas por \"?\": linha ") +
                       lines.mid(0, 10).join(QLatin1String(", ")) + more);
}

} // namespace

Result<> checkEncoding(const SourceFile &given, const SourceFile &pages)
{
    QByteArray mark(2, '\0'); // that editors put in front
    if (pages.read(0, mark.data(), mark.size()) == mark.size() && (mark == "\xFF\xFE" || mark == "\xFE\xFF"))
        return Error{QStringLiteral("Dados em UTF-16 (Unicode). Salve o arquivo como ANSI (Windows-1252)")};
    // What a script adds says nothing of the data that were given.
    if (!AccentLines(given).areInUtf8() || AccentLines(pages).inUtf8 == 0)
        return {};
    return Error{QStringLiteral("Os acentos sairiam errados (JosÃ© em vez de José), porque os dados estão gravados em "
                                "UTF-8. Salve o arquivo como ANSI (Windows-1252)")};
}

bool isDocumentViewer()
{
    const QString viewer = Settings::text(QStringLiteral("Viewer/Program"));
    return !viewer.isEmpty() && sameText(viewer, programName());
}

TextWrapper textWrapper(const ProjectSession &project)
{
    return [dpi = projectFrom(project.Project.row()).measureDpi()](const QString &text, int width,
                                                                   const QString &fontName, int fontSize, bool bold) {
        TobLabel label;
        label.Text = text;
        label.Width = label.LayoutWidth = width;
        label.FontName = fontName;
        label.FontSize = fontSize;
        label.Bold = bold ? 'S' : 'N';
        return WrapLabelText(label, dpi);
    };
}

DocumentRun::DocumentRun(ProjectSession &open) : session(open), host(open.host)
{
    sourceType = GetDataSourceType();
}

DocumentRun::~DocumentRun() = default;

QString DocumentRun::scriptFile() const
{
    const QString script = storedPath(session.workFolder(), QStringLiteral("script.sct"));
    const bool isUsed = projectFrom(session.Project.row()).scriptAllowed == QLatin1String("1") && convertsData();
    return isUsed && QFileInfo::exists(script) ? script : QString();
}

QString DocumentRun::GetDataSourceType() const
{
    const QString script = scriptFile();
    QFile file(script);
    if (script.isEmpty() || !file.open(QIODevice::ReadOnly))
        return NoSource;
    const QByteArray start = file.read(2048);
    const qsizetype kind = start.indexOf("TYPEFILE=");
    if (kind < 0)
        return NoSource;
    switch (const qsizetype letter = kind + 9; letter < start.size() ? start[letter] : '\0') {
    case 'T':
        return TextSource;
    case 'S':
        return SqlSource;
    default:
        return GeneratedSource;
    }
}

void DocumentRun::tellLosses(const QStringList &losses)
{
    constexpr qsizetype MostShown = 10;
    hasLosses = !losses.isEmpty();
    const QString all = losses.join(u";\n");
    if (losses.size() > MostShown)
        host.report(MessageKind::Warning,
                    losses.first(MostShown).join(u";\n") +
                        QStringLiteral("\nMais %1 em lvscript.log").arg(losses.size() - MostShown),
                    all);
    else if (hasLosses)
        host.report(MessageKind::Warning, all);
}

DocumentRun::Conversion DocumentRun::RunConversion(QString &reason)
{
    RunParameters &run = host.run;
    const auto inWorkFolder = [this](const char *name) {
        return storedPath(session.workFolder(), QString::fromLatin1(name));
    };
    ConversionRequest request;
    request.isForPages = true;
    request.isWatched = run.isInteractivePreview();
    request.ScriptFile = scriptFile();
    if (request.ScriptFile.isEmpty() || sameText(host.job.DataFileName, inWorkFolder("default.txt")))
        return Conversion::Done;
    request.DescFile = inWorkFolder("lvwdefault.idw");
    request.InputFile = host.job.DataFileName;
    request.Opened = given;
    request.OutputFile = inWorkFolder("FILEOUT.txt");
    // Two forms of an older program always show their progress.
    const QString form = upper(QFileInfo(QString(run.ProjectFile).replace(u'\\', u'/')).fileName());
    const bool isDocument = form == QLatin1String("DOCUMENTO.LVR");
    const bool isOldForm = isDocument || form == QLatin1String("LVDBM_FORMULARIO.LVR");
    request.ShowProgress = isOldForm || run.isInteractive();
    request.AskParameters = isOldForm ? isDocument : run.AskScriptParameters;
    request.ExtParValues = run.ScriptParameters;
    request.User = run.SqlUser;
    request.Password = run.SqlPassword;
    request.Database = run.SqlDatabase;
    TDataModule1 conversion(host);
    conversion.WrapText = textWrapper(session);
    const QString result = conversion.RunScript(request);
    if (result.startsWith(QLatin1String("<ok>"))) {
        host.job.DataFileName = request.OutputFile;
        misread = std::make_shared<const MisreadLines>(std::move(conversion.Misread));
        readsUtf8 = conversion.ReadsUtf8;
        cutsUtf8 = conversion.CutsUtf8;
        tellLosses(conversion.Losses);
        return Conversion::Done;
    }
    reason = result;
    const bool cancelled = result.contains(QLatin1String("Operation aborted")) ||
                           result.contains(QLatin1String("Processamento interrompido pelo operador"));
    return cancelled ? Conversion::Cancelled : Conversion::Failed;
}

bool DocumentRun::LoadDataFile(bool askValidation)
{
    RunParameters &run = host.run;
    pages = {};
    hasLosses = readsUtf8 = cutsUtf8 = false;
    misread.reset();
    pictures.forget();
    logStep(host.steps, u"P12A INICIO CARREGA DADOS", u"P12A - INICIO DA CARGA DADOS - OK");
    const QString name = host.job.DataFileName;
    given = SourceFile::open(name);
    givenName = name;
    // Data that were typed elsewhere are pages already, also where a script makes the others.
    const QString typed = storedPath(session.workFolder(), QStringLiteral("FILEOUT.txt"));
    const auto isTyped = given ? ReadReturnFile(*given, typed) : Result<bool>(false);
    if (!isTyped) {
        host.report(MessageKind::Error, isTyped.error().text,
                    QStringLiteral("Arquivo de Dados recebido incompleto, ou impossivel de ler"));
        return false;
    }
    if (*isTyped)
        host.job.DataFileName = typed;
    QString reason;
    if (const Conversion done = *isTyped ? Conversion::Done : RunConversion(reason); done != Conversion::Done) {
        logStep(host.steps, u"P12B ERRO FCONVERT", u"P12B - ERRO FCONVERT - ERRO");
        const bool isFault = done == Conversion::Failed;
        const QString text = isFault ? QStringLiteral("Erro de execução do Script de conversão de dados")
                                     : QStringLiteral("Processamento interrompido pelo operador"),
                      why = isFault ? conversionFailure(reason, scriptFile()) : QString();
        host.report(MessageKind::Error, isFault ? text + u'\n' + why : text, text);
        if (isFault && !run.isInteractive()) // a line of the log has no room for both
            WriteErrorLog(run.ProjectFile, why);
        return false;
    }
    const bool isConverted = host.job.DataFileName != name;
    if (isConverted && given && given->hasChanged()) {
        host.report(MessageKind::Error, QStringLiteral("O Arquivo de Dados foi alterado durante a conversão"),
                    QStringLiteral("O Arquivo de Dados foi alterado durante a conversao"));
        return false;
    }
    logStep(host.steps, u"P12B FCONVERT OK", u"P12B - FCONVERT - OK");
    if (askValidation)
        run.ValidateData =
            run.isInteractive() &&
            !sameText(host.job.DataFileName, storedPath(session.workFolder(), QStringLiteral("fileout.txt"))) &&
            host.ask({.text = QStringLiteral("Deseja Validar os Dados deste Arquivo?")}) == Answer::Yes;
    if (host.job.DataFileName.isEmpty()) {
        host.report(MessageKind::Error, QStringLiteral("Nenhum Arquivo de Dados foi selecionado"));
        return false;
    }

    project = std::make_unique<ProjectLayout>(session.content(), session.workFolder());
    project->oldSymbols = readsOldSymbols();
    const QString indexFile = indexBeside(host.job.DataFileName);
    auto data = isConverted ? SourceFile::open(host.job.DataFileName) : given;
    const bool isBlocked = scriptFile().isEmpty() && convertsData() &&
                           QFileInfo::exists(storedPath(session.workFolder(), QStringLiteral("script.sct")));
    if (data && isBlocked && indexFile.isEmpty() && isForeign(*data, project->project, host.job.DataFileName)) {
        host.report(
            MessageKind::Error,
            QStringLiteral("O arquivo de dados precisa ser convertido pelo script do projeto, mas o script está "
                           "bloqueado.\nNo lvdesign, em Configurar Projeto, Arquivo de Dados, escolha Liberada "
                           "e salve o projeto."),
            QStringLiteral("Dados por converter, e o script esta bloqueado"));
        return false;
    }
    // A script may know how to read such a file, or take its data from elsewhere: then its pages tell. They don't where
    // accents have moved its columns, and a part of an amount is left.
    const bool isGiven = given && !readsUtf8 && (!isConverted || sourceType == TextSource);
    if (data && archiveKindOf(run.ProjectFile) != ArchiveKind::Document) {
        auto readable = checkEncoding(isGiven ? *given : *data, isGiven && cutsUtf8 ? *given : *data);
        if (!readable && !isConverted && indexFile.isEmpty()) {
            const auto losses = writeInAnsi(*given, typed);
            data = SourceFile::open(typed, given);
            readable = !losses ? Result<>(losses.error()) : data ? checkEncoding(*data, *data) : Result<>();
            if (losses)
                tellLosses(*losses);
        }
        if (!readable) {
            host.report(MessageKind::Error, readable.error().text);
            return false;
        }
    }
    auto found = indexFile.isEmpty() ? indexDataFile(data, *project, host, run.ValidateData.value_or(false), misread)
                                     : readIndexFile(indexFile, data, *project, host);
    if (found)
        pages = std::move(*found);
    if (found && pages.count() == 0)
        host.report(MessageKind::Error, QStringLiteral("O Arquivo de Dados não tem páginas"),
                    QStringLiteral("O Arquivo de Dados nao tem paginas"));
    return pages.count() > 0;
}

bool DocumentRun::readKeys()
{
    if (!pages.keys.isEmpty() || indexBeside(host.job.DataFileName).isEmpty())
        return !pages.keys.isEmpty();
    auto found = indexDataFile(pages.data, *project, host, false);
    if (!found)
        return false;
    QHash<qint64, const TFileIndex *> places;
    for (const TFileIndex &entry : found->entries)
        places.insert(entry.Offset, &entry);
    // A fixed back has its place where the next customer begins.
    for (TFileIndex &entry : pages.entries)
        if (const TFileIndex *known = places.value(entry.Offset);
            known && (entry.Page <= known->Page || !project->pages[entry.Page].fields.empty())) {
            entry.KeyOffset = known->KeyOffset;
            entry.KeyLength = known->KeyLength;
        }
    pages.keys = std::move(found->keys);
    return !pages.keys.isEmpty();
}

bool DocumentRun::StartRun()
{
    RunParameters &run = host.run;
    const bool makesData = sourceType == SqlSource || sourceType == GeneratedSource;
    bool chosen = false;
    if (host.job.DataFileName.isEmpty() && !makesData) {
        // The queue that previews documents as PDF files is silent, but its operator is there.
        const bool isQueue = run.PreviewKind == 2;
        if (!run.isInteractive() && !isQueue) {
            host.report(MessageKind::Error, QStringLiteral("Arquivo de dados não foi informado"),
                        QStringLiteral("Arquivo de dados nao foi informado"));
            return false;
        }
        if (isQueue)
            for (const QString &file : {run.QueueTmpFile, run.QueueRunFile})
                if (!file.isEmpty())
                    QFile::remove(file);
        host.job.DataFileName = messages().askFile(
            host.window(), {.title = QStringLiteral("Arquivo de Dados"),
                            .filter = QStringLiteral("Arquivos de Dados (*.txt)|*.txt|Todos os Arquivos|*.*"),
                            .folder = run.DataFileFolder});
        if (host.job.DataFileName.isEmpty())
            return false;
        chosen = true;
    }
    host.steps.TimeDataStart = QDateTime::currentDateTime();
    logStep(host.steps, u"P12 INICIO SCRIPT", u"P12  - INICIO SCRIPT - OK");
    const bool loaded = LoadDataFile(chosen);
    if (loaded)
        logStep(host.steps, u"P12C CARREGA DADOS OK", u"P12C - CARGA DE DADOS - OK");
    else
        logStep(host.steps, u"P12C ERRO CARREGA DADOS", u"P12C - ERRO CARGA DE DADOS - OK");
    host.steps.TimeDataEnd = QDateTime::currentDateTime();
    logStep(host.steps, u"P13 FIM SCRIPT", u"P13  - FIM SCRIPT - OK");
    return loaded;
}
