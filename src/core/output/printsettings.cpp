#include "output/printsettings.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QRegularExpression>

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

std::optional<PrinterDescription> choosePrinter(Host &host, const ProjectRecord &project, PrintSystem &system)
{
    const std::vector<PrinterDescription> all = system.printers();
    const QString wanted = host.run.PrinterName.trimmed();
    if (const PrinterDescription *chosen = chosenPrinter(all, wanted, project.printerDriver))
        return *chosen;
    if (!wanted.isEmpty()) {
        tell(host, QStringLiteral("Impressora %1 não foi localizada").arg(wanted),
             QStringLiteral("Impressora %1 nao foi localizada").arg(wanted));
        QString names;
        for (const PrinterDescription &printer : all)
            names += printer.name + QLatin1String("\r\n");
        (void)appendLocked(inProgramFolder(QStringLiteral("lvrun.log")), toAnsi(names), true);
        return std::nullopt;
    }
    tell(host,
         QStringLiteral("Nenhum Driver de Impressao foi localizado. Execute o utilitário LvDriver para cadastramento "
                        "dos drivers de impressão do seu equipamento."),
         QStringLiteral("Nenhum Driver de Impressao foi localizado"));
    return std::nullopt;
}

int given(int wish, int otherwise)
{
    return wish == -1 ? otherwise : wish;
}

// The printer's own entry with this code, else its first one.
int trayCode(const PrinterDescription &printer, int wish)
{
    return printer.trays.empty() ? 0 : printer.tray(wish) ? wish : printer.trays.front().code;
}

// Trays that the printer doesn't have become its first one.
QString knownTrays(const PrinterDescription &printer, const QString &trayList)
{
    QStringList lines = linesOf(trayList);
    for (QString &line : lines) {
        const qsizetype code = line.indexOf(u'=') + 1;
        const int tray = intOr(QStringView(line).mid(code, 4), 0);
        if (code > 0 && tray > 0 && !printer.tray(tray))
            line.replace(code, 4, QStringLiteral("%1").arg(trayCode(printer, tray), 4, 10, QChar(u'0')));
    }
    return lines.join(QLatin1String("\r\n"));
}

bool choosePages(Host &host, PrintSettings &settings, int documentPages)
{
    const RunParameters &run = host.run;
    JobSettings &job = host.job;
    settings.even = run.PrintEven != 1;
    settings.odd = run.PrintOdd != 1;
    settings.firstPage = documentPages == 0 ? 0 : 1;
    settings.lastPage = documentPages;
    if (job.JobPages == 2) {
        job.JobFirstPage = given(job.JobFirstPage, 1);
        job.JobLastPage = qMin(given(job.JobLastPage, documentPages), documentPages);
        settings.firstPage = documentPages == 0 ? 0 : job.JobFirstPage;
        settings.lastPage = job.JobLastPage;
    } else if (job.JobPages == 1) {
        settings.firstPage = settings.lastPage = job.DocCurrentPage;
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

} // namespace

const PrinterDescription *chosenPrinter(const std::vector<PrinterDescription> &printers, const QString &name,
                                        const QString &projectDriver)
{
    const QString wanted = name.trimmed();
    if (!wanted.isEmpty())
        return find(printers, [&](const auto &each) { return sameText(each.name.trimmed(), wanted); });
    if (const auto *own = find(printers, [&](const auto &each) { return each.driver == projectDriver; }))
        return own;
    return find(printers, [](const auto &each) { return each.isDefault; });
}

int PrintSettings::trayOf(int pageCode, int copy) const
{
    const QString key = QStringLiteral("%1%2=").arg(pageCode, 2, 10, QChar(u'0')).arg(copy, 2, 10, QChar(u'0'));
    const qsizetype at = trayList.indexOf(key);
    return at < 0 ? 0 : qMax(0, intOr(QStringView(trayList).mid(at + key.size(), 4), 0));
}

QString printFileFor(const PrinterDescription &printer, const RunParameters &run)
{
    const QString &file = run.PrintFileName;
    return printer.isPdf && !file.isEmpty() ? withExtension(file, u"pdf") : file;
}

std::optional<PrintSettings> confirmedPrintSettings(Host &host, const ProjectRecord &project, int documentPages,
                                                    PrintSystem &system)
{
    RunParameters &run = host.run;
    JobSettings &job = host.job;
    PrintSettings settings;
    auto printer = choosePrinter(host, project, system);
    if (!printer)
        return std::nullopt;
    settings.printer = std::move(*printer);
    if (!choosePages(host, settings, documentPages))
        return std::nullopt;

    const PrinterDescription &can = settings.printer;
    PrinterMode &mode = settings.mode;
    mode = defaultMode(can);
    mode.paper = project.paperSize;
    mode.landscape = project.orientation == 2;
    mode.customTenths = {project.widthMm, project.heightMm};
    if (mode.landscape) // stored as the page lies
        mode.customTenths.transpose();
    mode.copies = qBound(1, given(run.Copies, project.copies), qMax(MostCopies, can.maxCopies));
    const int dpi = given(job.JobResolution, project.resolution);
    mode.resolution = find(can.resolutions, [dpi](int each) { return each == dpi; }) || can.resolutions.empty()
                          ? dpi
                          : can.resolutions.front();
    mode.duplex = can.duplex ? given(run.Duplex, project.duplex) : 255;

    settings.trays = DecodeBinSource(project.binSource);
    settings.trays.Bin = trayCode(can, given(job.JobBin1, settings.trays.Bin));
    settings.trays.AuxBin = trayCode(can, given(job.JobBin2, settings.trays.AuxBin));
    if (job.JobInterleave != -1)
        settings.trays.Interleave = job.JobInterleave == 0; // 0 means yes
    settings.trays.Every = qBound(1, given(job.JobInterleaveCount, settings.trays.Every), 9);
    mode.tray = settings.trays.Bin;
    settings.trayList = knownTrays(can, job.JobTrayList.isEmpty() ? project.trayList : job.JobTrayList);
    settings.offset = job.JobOffsetLeft == -1 && job.JobOffsetTop == -1 ? ParseOffset(project.printOffset)
                                                                        : QPoint(job.JobOffsetLeft, job.JobOffsetTop);
    settings.objects = qMax(0, run.ObjectsMode);
    settings.printFile = printFileFor(can, run);

    run.PrinterName = can.name;
    job.JobBin1 = settings.trays.Bin;
    job.JobBin2 = settings.trays.Interleave ? settings.trays.AuxBin : 0;
    job.JobInterleave = settings.trays.Interleave ? 0 : 1;
    job.JobInterleaveCount = settings.trays.Interleave ? settings.trays.Every : 1;
    job.JobResolution = mode.resolution;
    run.Copies = mode.copies;
    run.Duplex = mode.duplex;
    return settings;
}

namespace {

// Trays by page and copy: the project's list, changed by the run's items "PAGE.1=7:finish". Items follow the order of
// pages: one that names an earlier page than the item before it is not found.
QString trayList(const QString &items, const ProjectContent &project)
{
    if (items.isEmpty())
        return {};
    const auto two = [](int number) { return QStringLiteral("%1").arg(number, 2, 10, QChar(u'0')); };
    const QStringList stored = linesOf(project.project.trayList);
    QStringList lines;
    for (const PageContent &page : project.pages) {
        for (int copy = 1; copy <= page.page.copies; ++copy) {
            const QString key = two(page.page.code) + two(copy) + u'=';
            const auto same = stored.filter(QRegularExpression(u'^' + key));
            lines += same.isEmpty() ? key : same.first();
        }
    }
    size_t from = 0;
    for (const QString &item : items.split(u',')) {
        const qsizetype equals = item.indexOf(u'=');
        const QString left = item.left(equals).trimmed(), right = item.mid(equals + 1).trimmed();
        const qsizetype point = left.indexOf(u'.');
        if (equals < 0 || point < 0)
            continue;
        const QString page = upper(left.left(point).trimmed());
        const int copy = intOr(left.mid(point + 1), -1), tray = intOr(right.section(u':', 0, 0), -1);
        if (page.isEmpty() || copy == -1 || tray == -1)
            continue;
        while (from < project.pages.size() && project.pages[from].page.description != page)
            ++from;
        if (from == project.pages.size())
            break;
        const QString key = two(project.pages[from].page.code) + two(copy);
        for (QString &line : lines)
            if (line.startsWith(key))
                line =
                    key + u'=' + QStringLiteral("%1").arg(tray, 4, 10, QChar(u'0')) + right.section(u':', 1).trimmed();
    }
    return lines.join(QLatin1String("\r\n"));
}

} // namespace

void deriveJobSettings(Host &host, const ProjectContent &project)
{
    RunParameters &run = host.run;
    JobSettings &job = host.job;
    job.DataFileName = run.DataFile;
    job.JobSplitPages = run.SplitPages;
    job.JobFirstPage = run.FirstPage;
    job.JobLastPage = run.LastPage;
    job.JobPages = run.FirstPage == -1 && run.LastPage == -1 ? 0 : 2;
    job.JobOffsetLeft = qBound(-500, run.OffsetX, 500);
    job.JobOffsetTop = qBound(-500, run.OffsetY, 500);
    job.JobResolution = -1;
    run.ObjectsMode = qMax(0, run.ObjectsMode);
    job.JobBin1 = run.Bin1;
    job.JobBin2 = run.Bin2;
    job.JobInterleave = run.Interleave;
    job.JobInterleaveCount = run.InterleaveCount;
    job.JobTrayList = trayList(run.BonecaBin, project);
}
