#include "host/lvr.h"

#include "platform/files.h"
#include "platform/lockfile.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/settings.h"
#include "platform/stop.h"
#include "platform/text.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QThread>

namespace {

const QString Resolutions[] = {QStringLiteral("96"), QStringLiteral("144"), QStringLiteral("192"),
                               QStringLiteral("288")};
const QString Commands[] = {QStringLiteral("preview"), QStringLiteral("print"), QStringLiteral("export")};

bool hasFolder(const QString &name)
{
    return name.contains(u'/') || name.contains(u'\\') || name.contains(u':');
}

// Names count from where this program is now, which need not be where it was started.
QString completed(const QString &name)
{
    return storedPath(QDir::currentPath(), name);
}

QByteArray bytesOf(const QStringList &lines)
{
    const QString text = lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n");
    // The runtime knows the mark at the start; a name must arrive whole.
    return fitsAnsi(text) ? toAnsi(text) : "\xEF\xBB\xBF" + text.toUtf8();
}

} // namespace

struct TLvR::Watch
{
    QString file;
    LockFile lock;
    ~Watch() { QFile::remove(file); }
};

TLvR::TLvR(QWidget *Owner) : owner(Owner) {}

TLvR::~TLvR()
{
    if (StepActive)
        SendClose();
}

bool TLvR::fail(const QString &text) const
{
    messages().fail(owner, text);
    return false;
}

// The runtime of this installation, else the one that was registered.
bool TLvR::findRuntime(QString &runtime) const
{
    runtime = findProgram(QStringLiteral("lvrun.exe"));
    if (runtime.isEmpty()) {
        static const QRegularExpression program(QStringLiteral("^\"?(.*[\\\\/]lvrun(\\.exe)?)(?![^\"\\s])"),
                                                QRegularExpression::CaseInsensitiveOption);
        const auto found =
            program.match(Settings::text(QStringLiteral("SOFTWARE/Classes/LVRUN_FILE/shell/open/command")));
        if (!found.hasMatch())
            return fail(QStringLiteral("Lumivarta RunTime não está instalada em seu computador"));
        runtime = storedPath(programFolder(), found.captured(1));
        if (!QFileInfo(runtime).isFile())
            return fail(QStringLiteral("Comando %1 não foi localizado").arg(QDir::toNativeSeparators(runtime)));
    }
    runtime = QFileInfo(runtime).canonicalFilePath(); // as it sees itself: steps lie beside it
    return true;
}

bool TLvR::completeNames()
{
    for (const QString *text :
         {&LVProjeto, &LVDatafile, &LVPrinter, &LVFilePrint, &LVBandejaBoneca, &LVArquivoExportacao, &LVLogFile,
          &LVParScript, &LVSQLUser, &LVSQLPassword, &LVSQLDataBase})
        if (text->contains(u'\n') || text->contains(u'\r')) // it would open a line of its own in the files
            return fail(QStringLiteral("Um parâmetro da execução contém quebra de linha"));
    if (LVProjeto.contains(u'"'))
        return fail(QStringLiteral("O nome do Arquivo de Projeto contém aspas"));
    if (!LVProjeto.isEmpty()) {
        LVProjeto = completed(LVProjeto);
        if (!QFileInfo(LVProjeto).isFile())
            return fail(QStringLiteral("Arquivo de Projeto %1 não foi localizado").arg(LVProjeto));
    }
    if (!LVDatafile.isEmpty() && !sameText(LVDatafile, u"%DEFAULT%") && !upper(LVDatafile).contains(u"FTP:")) {
        LVDatafile = completed(LVDatafile);
        if (!QFileInfo(LVDatafile).isFile())
            return fail(QStringLiteral("Arquivo de Dados %1 não foi localizado").arg(LVDatafile));
    }
    return true;
}

bool TLvR::writeCommandFile(const QString &file) const
{
    QStringList lines;
    const auto put = [&](const char *key, const QString &value) {
        lines += QLatin1String(key) + QLatin1String(" = ") + value;
    };
    const auto text = [&](const char *key, const QString &value) {
        if (!value.isEmpty())
            put(key, value);
    };
    const auto number = [&](const char *key, int value, int none) {
        if (value != none)
            put(key, QString::number(value));
    };
    const auto flag = [&](const char *key, bool value) { put(key, value ? QStringLiteral("S") : QStringLiteral("N")); };

    text("datafile", sameText(LVDatafile, u"%DEFAULT%") ? QStringLiteral("%DEFAULT%") : LVDatafile);
    text("printer", LVPrinter);
    text("fileprint", LVFilePrint.isEmpty() || hasFolder(LVFilePrint) ? LVFilePrint : completed(LVFilePrint));
    put("objects", QString::number(LVTipoObj));
    flag("searchfile", LVTrocaArquivo);
    flag("validate", LVValidate);
    text("log", LVLogFile);
    number("bin1", LVBandejaBin1, -1);
    number("bin2", LVBandejaBin2, -1);
    number("intercala", int(LVBandejaIntercala) - int(cTrue), -1); // 0 means yes
    number("qtdintercala", LVBandejaQtdIntercala, -1);
    text("boneca", LVBandejaBoneca);
    number("copies", LVCopias, 0);
    flag("even", LVPares);
    flag("odd", LVImpares);
    number("splitpage", LVpgSplit, 0);
    number("beginpage", LVpgInicial, 0);
    number("endpage", LVpgFinal, 0);
    number("offsetx", LVoffsetX, 0);
    number("offsety", LVoffsetY, 0);
    number("duplex", LVDuplex == d4DefaultPrinter ? 255 : int(LVDuplex) - int(d1Simplex), -1);
    text("script", LVParScript.trimmed());
    text("sqluser", LVSQLUser.trimmed());
    text("sqlpassword", LVSQLPassword.trimmed());
    text("sqldatabase", LVSQLDataBase.trimmed());
    if (LVTipoCmd == cexport) {
        put("ExportType", QString::number(LVTipoExportacao));
        text("ExportLocation", LVArquivoExportacao);
        put("resolution", Resolutions[LVResolucao]);
        put("palette", QString::number(LVPaletaCor));
    }
    flag("killfile", LVKillFile);
    flag("silence", StepMode || LVQuiet);
    if (StepMode)
        flag("manual", true);

    QDir().mkpath(QFileInfo(file).path());
    const auto written = replaceFile(file, bytesOf(lines), Readable::ByOwner); // it may hold a password
    return written || fail(written.error().text);
}

// The runtime deletes what it has read, and a step when it is done.
bool TLvR::isTaken(const QString &file) const
{
    for (;;) {
        const bool runs = isRunning(ProcessId);
        if (!QFileInfo::exists(file))
            return true;
        if (!runs || stopRequested())
            return false;
        QThread::msleep(10);
    }
}

// A runtime that was killed has written none.
int TLvR::takeStatus()
{
    const auto status = readFile(statusFile);
    (void)replaceFile(statusFile, QByteArray()); // for the next step
    return status ? intOr(QString::fromLatin1(*status), 1) : 1;
}

void TLvR::forgetStatus()
{
    if (!statusFile.isEmpty())
        QFile::remove(std::exchange(statusFile, {}));
}

bool TLvR::Execute()
{
    LVStatus = 1;
    if (StepActive && !SendClose())
        return false;
    QString runtime;
    if (!findRuntime(runtime) || !completeNames())
        return false;

    QStringList arguments{Commands[LVTipoCmd]};
    QString commandFile;
    if (!LVProjeto.isEmpty())
        arguments += QLatin1String("-p") + LVProjeto;
    if (LVProjeto.isEmpty()) {
        arguments += QStringLiteral("-cN");
    } else if (LVCnfFile) {
        const QString own = storedPath(QFileInfo(LVProjeto).path(), withExtension(LVProjeto, u"cnf"));
        if (!QFileInfo(own).isFile())
            return fail(QStringLiteral("Arquivo CNF %1 não foi localizado").arg(own));
        arguments += QStringLiteral("-cS");
    } else {
        // Two programs may run one project at once, so each has a command file of its own.
        commandFile = MakeTempFileName(QStringLiteral(".cnf"));
        if (!writeCommandFile(commandFile))
            return false;
        arguments += QLatin1String("-c") + commandFile;
    }
    if (StepMode) {
        if (!StepRuntime.isEmpty() && ProcessId != 0)
            QFile::remove(StepFile());
        StepRuntime = runtime;
        if (!commandFile.isEmpty()) {
            const QString file = commandFile + QLatin1String(".launcher");
            if (auto taken = LockFile::take(file))
                watch.reset(new Watch{file, std::move(*taken)});
        }
    }

    const auto forgotten = qScopeGuard([this] {
        if (!StepActive)
            forgetStatus();
    });
    if (LVModal || StepMode) {
        statusFile = MakeTempFileName(QStringLiteral(".status"));
        (void)replaceFile(statusFile, QByteArray());
    }
    const QStringList variables =
        statusFile.isEmpty() ? QStringList() : QStringList{QStringLiteral("LUMIVARTA_STATUS=") + statusFile};
    const auto started = startProgram(runtime, arguments, QDir::currentPath(), variables);
    ProcessId = started ? *started : 0;
    if (!started) {
        QFile::remove(commandFile);
        resetStep();
        return false;
    }
    if (StepMode) {
        StepActive = true;
        if (Step())
            return true;
        QFile::remove(commandFile);
        resetStep();
        return false;
    }
    while (LVModal && isRunning(ProcessId) && !stopRequested())
        QThread::msleep(100);
    LVStatus = LVModal ? takeStatus() : -1;
    if (commandFile.isEmpty())
        return true;
    const bool taken = isTaken(commandFile);
    if (!taken)
        LVStatus = 1;
    // Whoever clears a data file away behind this call leaves the runtime time to open it.
    for (int tenth = 0; taken && tenth < 10 && isRunning(ProcessId); ++tenth)
        QThread::msleep(100);
    QFile::remove(commandFile); // nobody else reads it, and it may hold a password
    return taken;
}

QString TLvR::StepFile() const
{
    // The runtime looks beside itself and beside its project.
    const QFileInfo beside(QFileInfo(StepRuntime).path());
    const QString folder = beside.isWritable() || LVProjeto.isEmpty() ? beside.filePath() : QFileInfo(LVProjeto).path();
    return folder + u'/' + QString::number(ProcessId) + QLatin1String(".res");
}

bool TLvR::SendStep(const QString &FileName)
{
    if (!completeNames())
        return false;
    // "FLASE" is what runtimes have always got.
    const auto flag = [](bool value) { return value ? QStringLiteral("TRUE") : QStringLiteral("FLASE"); };
    const QStringList lines{QStringLiteral("step"),
                            Commands[LVTipoCmd],
                            LVDatafile,
                            LVPrinter,
                            LVFilePrint,
                            QString::number(LVCopias),
                            flag(LVPares),
                            flag(LVImpares),
                            QString::number(LVpgInicial),
                            QString::number(LVpgFinal),
                            QString::number(LVTipoExportacao),
                            LVArquivoExportacao,
                            Resolutions[LVResolucao],
                            QString::number(LVPaletaCor),
                            flag(true),
                            flag(true),
                            flag(LVTrocaArquivo),
                            flag(LVValidate),
                            QString::number(LVoffsetX),
                            QString::number(LVoffsetY),
                            LVLogFile};
    const auto written = replaceFile(FileName, bytesOf(lines)); // never seen half
    return written || fail(written.error().text);
}

bool TLvR::Step()
{
    LVStatus = 1;
    const QString file = StepFile();
    if (!StepActive || !SendStep(file))
        return false;
    if (isTaken(file)) {
        LVStatus = takeStatus();
        return true;
    }
    QFile::remove(file);
    return false;
}

bool TLvR::SendClose()
{
    bool closed = false;
    if (StepActive && QFileInfo::exists(StepRuntime)) {
        const QString file = StepFile();
        closed = replaceFile(file, "close\r\n") && isTaken(file);
        QFile::remove(file);
    }
    resetStep();
    return closed;
}

void TLvR::resetStep()
{
    StepActive = false;
    StepRuntime.clear();
    ProcessId = 0;
    watch.reset();
    forgetStatus();
}
