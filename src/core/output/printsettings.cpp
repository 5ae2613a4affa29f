#include "output/printsettings.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/patientprinting.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

constexpr int MostCopies = 999;

template <class Item> const Item *find(const std::vector<Item> &items, auto fits)
{
    const auto found = std::find_if(items.begin(), items.end(), fits);
    return found == items.end() ? nullptr : &*found;
}

void tell(Host &host, const QString &text, const QString &logText)
{
    host.report(MessageKind::Error, text, logText);
}

int given(int wish, int otherwise)
{
    return wish == -1 ? otherwise : wish;
}

// Trays that the printer doesn't have become its first one. A queue without a driver knows none, but PCL names the
// usual ones.
void fitTrays(PrintSettings &settings)
{
    const PrinterDescription &printer = settings.printer;
    const auto fitted = [&](int wish, bool isUsed) {
        if (const TrayDescription *own = printer.tray(wish))
            return own->code;
        const int instead = !printer.trays.empty() ? printer.trays.front().code : printer.isRaw ? qMax(0, wish) : 0;
        const bool isOnlyOne = printer.trays.empty() && wish == 1;
        if (isUsed && wish > 0 && wish != AutomaticTray && !isOnlyOne && !settings.missingTrays.contains(wish))
            settings.missingTrays += wish;
        return instead;
    };
    TBinSource &trays = settings.trays;
    trays.Bin = fitted(trays.Bin, true);
    trays.AuxBin = fitted(trays.AuxBin, trays.Interleave);
    QStringList lines = linesOf(settings.trayList);
    for (QString &line : lines) {
        const qsizetype code = line.indexOf(u'=') + 1;
        const int tray = intOr(QStringView(line).mid(code, 4), 0);
        if (code > 0 && tray > 0)
            line.replace(code, 4, QStringLiteral("%1").arg(fitted(tray, !trays.Interleave), 4, 10, QChar(u'0')));
    }
    settings.trayList = lines.join(QLatin1String("\r\n"));
}

bool arePagesChosen(Host &host, const PrintSettings &settings)
{
    if (settings.masks) {
        if (settings.MaskPages.empty())
            tell(host, QStringLiteral("Nenhuma página foi selecionada para Impressão de Máscara"),
                 QStringLiteral("Nenhuma pagina foi selecionada para Impressao de Máscara"));
        return !settings.MaskPages.empty();
    }
    const int first = settings.firstPage, last = settings.lastPage;
    const bool crossed = first > last, isSingle = first == last;
    const bool excluded = isSingle ? !(first % 2 == 0 ? settings.even : settings.odd) : !settings.even && !settings.odd;
    if (first < 1 || last < 1 || (!crossed && excluded)) {
        tell(host, QStringLiteral("Nenhuma página foi selecionada para Impressão"),
             QStringLiteral("Nenhuma pagina foi selecionada para Impressao"));
        return false;
    }
    if (crossed)
        tell(host, QStringLiteral("Intervalo de páginas incorreto"), QStringLiteral("Intervalo de paginas incorreto"));
    return !crossed;
}

// Asks a person for the print file. An older file stays until the new one is whole.
bool askPrintFile(Host &host, PrintSettings &settings)
{
    const QString extension = settings.printer.isPdf ? QStringLiteral("pdf") : QStringLiteral("prn");
    const QString pattern = QStringLiteral("*.") + extension;
    const QString like = settings.printFile.isEmpty() ? host.run.ProjectFile : settings.printFile;
    const QString proposed = like.isEmpty() ? like : withExtension(like, extension); // a new project has no name yet
    const QString file = messages().askFile(host.window(), {.title = QStringLiteral("Arquivo de Impressão"),
                                                            .filter = pattern + u'|' + pattern,
                                                            .folder = QFileInfo(proposed).path(),
                                                            .name = QFileInfo(proposed).fileName(),
                                                            .extension = extension,
                                                            .save = true,
                                                            .mayExist = true});
    if (file.isEmpty())
        return false;
    settings.printFile = settings.printer.isPdf ? withExtension(file, extension) : file;
    const QFileInfo target(settings.printFile);
    if (target.exists())
        return messages().mayReplace(host.window(), settings.printFile);
    if (target.dir().exists())
        return true;
    messages().fail(
        host.window(),
        QStringLiteral("Diretório %1 não foi localizado").arg(QDir::toNativeSeparators(target.absolutePath())));
    return false;
}

bool acceptsResolution(Host &host, int projectDpi, int chosenDpi)
{
    return chosenDpi == projectDpi ||
           messages().confirm(host.window(),
                              QStringLiteral("Este formulário foi programado para imprimir em formato WYSIWIG com "
                                             "resolução de \"%1 dpi\". A impressão a \"%2 dpi\" poderá acarretar em "
                                             "perda de performance. Confirma impressão?")
                                  .arg(projectDpi)
                                  .arg(chosenDpi));
}

} // namespace

const PrinterDescription *chosenPrinter(const std::vector<PrinterDescription> &printers, const QString &name,
                                        const QString &projectDriver)
{
    const QString wanted = name.trimmed();
    const PrinterDescription *named =
        find(printers, [&](const auto &each) { return sameText(each.name.trimmed(), wanted); });
    if (!wanted.isEmpty() && (named || !sameText(wanted, u"DEFAULT"))) // that one was asked for when none could be seen
        return named;
    if (!wanted.isEmpty())
        return find(printers, [](const auto &each) { return each.isDefault; });
    if (const auto *own = find(printers, [&](const auto &each) { return each.driver == projectDriver; }))
        return own;
    return find(printers, [](const auto &each) { return each.isDefault; });
}

int mostCopies(const PrinterDescription &printer)
{
    return qMax(MostCopies, printer.maxCopies);
}

int PrintSettings::trayOf(int pageCode, int copy) const
{
    const QString key = QStringLiteral("%1%2=").arg(pageCode, 2, 10, QChar(u'0')).arg(copy, 2, 10, QChar(u'0'));
    for (const QStringView line : QStringView(trayList).tokenize(u'\n'))
        if (line.startsWith(key))
            if (const int own = intOr(line.sliced(key.size()).left(4), 0); own > 0)
                return own;
    return mode.tray;
}

QString printFileFor(const PrinterDescription &printer, const RunParameters &run)
{
    const QString &file = run.PrintFileName;
    return printer.isPdf && !file.isEmpty() ? withExtension(file, u"pdf") : file;
}

std::optional<PrinterDescription> choosePrinter(Host &host, const ProjectRecord &project,
                                                const std::vector<PrinterDescription> &printers, const QString &outage)
{
    const QString wanted = host.run.PrinterName.trimmed();
    const PrinterDescription *chosen = chosenPrinter(printers, wanted, project.printerDriver);
    if (!chosen && host.run.isInteractive()) // who sees the dialog can pick another one
        chosen = find(printers, [&](const auto &each) { return each.driver == project.printerDriver; });
    if (chosen)
        return *chosen;
    if (!outage.isEmpty()) {
        tell(host, wanted.isEmpty() ? outage : outage + QLatin1String(": ") + wanted, {});
        return std::nullopt;
    }
    if (wanted.isEmpty() && printers.empty()) {
        tell(host,
             QStringLiteral("Nenhum Driver de Impressao foi localizado. Execute o utilitário LvDriver para "
                            "cadastramento dos drivers de impressão do seu equipamento."),
             QStringLiteral("Nenhum Driver de Impressao foi localizado"));
        return std::nullopt;
    }
    if (wanted.isEmpty() && host.run.isInteractive())
        return printers.front();
    if (wanted.isEmpty())
        tell(host, QStringLiteral("Nenhuma impressora e a padrao. Escolha uma com -W"), {});
    else
        tell(host, QStringLiteral("Impressora %1 não foi localizada").arg(wanted),
             QStringLiteral("Impressora %1 nao foi localizada").arg(wanted));
    QString names;
    for (const PrinterDescription &printer : printers)
        names += printer.name + QLatin1String("\r\n");
    if (!host.run.isInteractive())
        (void)appendLocked(inProgramFolder(QStringLiteral("lvrun.log")), toAnsi(names), true);
    return std::nullopt;
}

void choosePages(PrintSettings &settings, const JobSettings &job, int pages)
{
    const int count = job.DocPageCount;
    settings.pages = pages;
    settings.firstPage = count == 0 ? 0 : 1;
    settings.lastPage = count;
    if (count > 0 && pages == 1) {
        settings.firstPage = settings.lastPage = job.DocCurrentPage;
    } else if (count > 0 && pages == 2) {
        settings.firstPage = given(job.JobFirstPage, 1);
        settings.lastPage = qMin(given(job.JobLastPage, count), count);
    }
}

int heldPage(const JobSettings &job, int page)
{
    if (job.LotPrinting)
        return qBound(job.LotFirstPage, page, qMax(job.LotFirstPage, job.LotLastPage));
    return qBound(qMin(1, job.DocPageCount), page, job.DocPageCount);
}

PrintSettings proposedPrintSettings(const Host &host, const ProjectRecord &project, const PrinterDescription &can)
{
    const RunParameters &run = host.run;
    const JobSettings &job = host.job;
    PrintSettings settings;
    settings.printer = can;
    PrinterMode &mode = settings.mode;
    mode = defaultMode(can);
    mode.paper = project.paperSize;
    mode.landscape = project.orientation == 2;
    mode.customTenths = {project.widthMm, project.heightMm};
    if (mode.landscape) // stored as the page lies
        mode.customTenths.transpose();
    mode.copies = qBound(1, given(run.Copies, project.copies), mostCopies(can));
    const int dpi = given(job.JobResolution, project.resolution);
    mode.resolution = find(can.resolutions, [dpi](int each) { return each == dpi; }) || can.resolutions.empty()
                          ? dpi
                          : can.resolutions.front();
    mode.duplex = can.duplex ? given(run.Duplex, project.duplex) : 255;

    settings.trays = DecodeBinSource(project.binSource);
    settings.trays.Bin = given(job.JobBin1, settings.trays.Bin);
    settings.trays.AuxBin = given(job.JobBin2, settings.trays.AuxBin);
    settings.trays.Interleave = job.JobInterleave.value_or(settings.trays.Interleave);
    settings.trays.Every = qBound(1, given(job.JobInterleaveCount, settings.trays.Every), 9);
    settings.trayList = job.JobTrayList.isEmpty() ? project.trayList : job.JobTrayList;
    fitTrays(settings);
    settings.offset = job.JobOffsetLeft == -1 && job.JobOffsetTop == -1 ? ParseOffset(project.printOffset)
                                                                        : QPoint(job.JobOffsetLeft, job.JobOffsetTop);
    settings.objects = qMax(0, run.ObjectsMode);
    settings.printFile = printFileFor(can, run);
    settings.intoFile = !settings.printFile.isEmpty();
    settings.even = run.PrintEven.value_or(true);
    settings.odd = run.PrintOdd.value_or(true);
    choosePages(settings, job, job.LotPrinting ? 2 : job.JobPages);
    if (job.LotPrinting) { // all of its pages, since its history knows ranges alone
        settings.firstPage = job.LotNextPage;
        settings.lastPage = job.LotLastPage;
        settings.even = settings.odd = true;
    }
    return settings;
}

bool confirmPrintSettings(Host &host, const ProjectRecord &project, PrintSettings &settings)
{
    RunParameters &run = host.run;
    JobSettings &job = host.job;
    if (!arePagesChosen(host, settings))
        return false;
    if (!settings.intoFile)
        settings.printFile.clear();
    else if (run.isInteractive() && !askPrintFile(host, settings))
        return false;
    settings.mode.tray = settings.trays.Bin;

    run.PrinterName = settings.printer.name;
    run.PrintFileName = settings.printFile;
    job.JobPages = settings.pages;
    job.JobFirstPage = settings.firstPage;
    job.JobLastPage = settings.lastPage;
    run.PrintEven = settings.even;
    run.PrintOdd = settings.odd;
    run.ObjectsMode = settings.objects;
    // Only what somebody has changed is proposed for the next printer, too.
    const PrintSettings proposed = proposedPrintSettings(host, project, settings.printer);
    if (settings.trays != proposed.trays) {
        job.JobBin1 = settings.trays.Bin;
        job.JobBin2 = settings.trays.Interleave ? settings.trays.AuxBin : 0;
        job.JobInterleave = settings.trays.Interleave;
        job.JobInterleaveCount = settings.trays.Interleave ? settings.trays.Every : 1;
    }
    if (settings.trayList != proposed.trayList)
        job.JobTrayList = settings.trayList;
    job.JobOffsetLeft = settings.offset.x();
    job.JobOffsetTop = settings.offset.y();
    if (settings.mode.resolution != proposed.mode.resolution)
        job.JobResolution = settings.mode.resolution;
    run.Copies = settings.mode.copies;
    if (settings.mode.duplex != proposed.mode.duplex)
        run.Duplex = settings.mode.duplex;
    return !run.isInteractive() || acceptsResolution(host, project.resolution, settings.mode.resolution);
}

std::optional<PrintSettings> confirmedPrintSettings(Host &host, const ProjectRecord &project, PrintSystem &system)
{
    std::vector<PrinterDescription> printers;
    const auto look = [&]() -> Result<> {
        printers = system.printers();
        const QString outage = system.outage();
        if (outage.isEmpty() || chosenPrinter(printers, host.run.PrinterName, project.printerDriver))
            return {};
        return Error{outage};
    };
    PrintWait wait;
    (void)whenServed(
        system, [&host] { return host.cancelRequested(); }, look, wait);
    const auto printer = choosePrinter(host, project, printers, system.outage());
    if (!printer)
        return std::nullopt;
    PrintSettings settings = proposedPrintSettings(host, project, *printer);
    return confirmPrintSettings(host, project, settings) ? std::optional(settings) : std::nullopt;
}
