#include "store/printer.h"

#include "platform/rounding.h"
#include "platform/text.h"

#include <QDir>
#include <QFile>
#include <QThread>

#include <algorithm>

namespace {

const QString Refused = QStringLiteral("erro");
constexpr int TitleLength = 31;

// The sheet of a mode, upright: as the printer knows it, else as it is everywhere, else as the project says.
PaperDescription sheetOf(const PrinterDescription &printer, const PrinterMode &mode)
{
    PaperDescription sheet;
    if (const PaperDescription *own = printer.paper(mode.paper))
        sheet = *own;
    else if (const auto usual = std::ranges::find(standardPapers(), mode.paper, &PaperDescription::code);
             usual != standardPapers().end())
        sheet = *usual;
    if ((mode.paper == 256 || sheet.tenths.isEmpty()) && !mode.customTenths.isEmpty())
        sheet.tenths = mode.customTenths;
    if (sheet.tenths.isEmpty())
        sheet.tenths = {2100, 2970};
    return sheet;
}

} // namespace

PrinterMode defaultMode(const PrinterDescription &printer)
{
    PrinterMode mode;
    if (!printer.paper(mode.paper) && !printer.papers.empty())
        mode.paper = printer.papers.front().code;
    if (!printer.resolutions.empty() &&
        std::ranges::find(printer.resolutions, mode.resolution) == printer.resolutions.end())
        mode.resolution = std::ranges::max(printer.resolutions);
    return mode;
}

PrinterGeometry printerGeometry(const PrinterDescription &printer, const PrinterMode &mode)
{
    const PaperDescription paper = sheetOf(printer, mode);
    QSize size = paper.tenths;
    QMargins edges = paper.margins;
    if (mode.landscape) { // the sheet's left edge becomes its top
        size.transpose();
        edges = QMargins(edges.bottom(), edges.left(), edges.top(), edges.right());
    }

    const auto dots = [&](int tenths) { return int(scaleHalfEven(tenths, mode.resolution, 254)); };
    PrinterGeometry geometry;
    geometry.physical = {dots(size.width()), dots(size.height())};
    geometry.printable =
        QRect(QPoint(), geometry.physical)
            .marginsRemoved({dots(edges.left()), dots(edges.top()), dots(edges.right()), dots(edges.bottom())});
    geometry.sheet = {size.width(), size.height(), mode.resolution, mode.resolution, geometry.printable.topLeft()};
    return geometry;
}

QString missingPaper(const PrinterDescription &printer, const PrinterMode &mode)
{
    const PaperDescription sheet = sheetOf(printer, mode);
    const QSize size = sheet.tenths, &least = printer.smallestCustom, &most = printer.largestCustom;
    const auto isSame = [&size](const PaperDescription &paper) {
        constexpr int Rounding = 10; // of printers that count in points
        const QSize apart = paper.tenths - size;
        return qAbs(apart.width()) <= Rounding && qAbs(apart.height()) <= Rounding;
    };
    const bool isWithin = !most.isEmpty() && size == size.expandedTo(least).boundedTo(most);
    if (printer.isPdf || printer.isRaw || isWithin || std::ranges::any_of(printer.papers, isSame))
        return {};
    return sheet.name.isEmpty() || mode.paper == 256
               ? QStringLiteral("%1 x %2 mm").arg(size.width() / 10).arg(size.height() / 10)
               : sheet.name;
}

void setPaper(ProjectRecord &project, const PrinterDescription &printer, const PrinterMode &mode)
{
    const PrinterGeometry geometry = printerGeometry(printer, mode);
    const PaperDescription *paper = printer.paper(mode.paper);
    const auto pixels = [&](int dots) { return int(scaleHalfEven(dots, 96, mode.resolution)); };
    project.paperSize = mode.paper;
    project.paperName = paper ? paper->name : QString();
    project.orientation = mode.landscape ? 2 : 1;
    project.resolution = mode.resolution;
    project.widthMm = geometry.sheet.widthTenths;
    project.heightMm = geometry.sheet.heightTenths;
    project.width = int(scaleHalfEven(project.widthMm, 96, 254));
    project.height = int(scaleHalfEven(project.heightMm, 96, 254));
    project.widthUtil = pixels(geometry.printable.width());
    project.heightUtil = pixels(geometry.printable.height());
    project.topMin = pixels(geometry.printable.top());
    project.leftMin = pixels(geometry.printable.left());
    project.bottomMin = pixels(geometry.physical.height() - geometry.printable.height() - geometry.printable.top());
    project.rightMin = pixels(geometry.physical.width() - geometry.printable.width() - geometry.printable.left());
    project.topMax = project.bottomMax = int(scaleHalfEven(project.height - project.topMin - project.bottomMin, 1, 3));
    project.leftMax = project.rightMax = int(scaleHalfEven(project.width - project.leftMin - project.rightMin, 1, 3));
}

TPrinter::TPrinter(PrintSystem &system) : system(system) {}

TPrinter::~TPrinter()
{
    if (Printing) {
        Aborted = true;
        (void)EndDoc();
    }
    CancelJobs();
}

QStringList TPrinter::GetPrinters()
{
    if (known.empty())
        known = system.printers();
    QStringList names;
    for (const PrinterDescription &printer : known)
        names += printer.name;
    return names;
}

void TPrinter::refresh()
{
    const QString selected = PrinterIndex >= 0 ? known[size_t(PrinterIndex)].name : QString();
    known = system.printers();
    PrinterIndex = selected.isEmpty() ? -1 : int(GetPrinters().indexOf(selected));
}

Result<int> TPrinter::GetPrinterIndex()
{
    if (PrinterIndex < 0) {
        const PrinterMode wanted = Mode;
        if (auto chosen = SetToDefaultPrinter(); !chosen)
            return chosen.error();
        if (wanted != PrinterMode())
            Mode = wanted;
    }
    return PrinterIndex;
}

Result<> TPrinter::SetPrinterIndex(int index)
{
    if (index == -1)
        return SetToDefaultPrinter();
    const QStringList names = GetPrinters();
    if (index < 0 || index >= names.size())
        return Error{QStringLiteral("Printer index out of range")};
    return SetPrinter(names[index], defaultMode(known[size_t(index)]));
}

Result<> TPrinter::SetToDefaultPrinter()
{
    if (GetPrinters().isEmpty())
        return Error{QStringLiteral("There is no default printer currently selected")};
    const auto named = std::ranges::find(known, true, &PrinterDescription::isDefault);
    const PrinterDescription &printer = named == known.end() ? known.front() : *named;
    return SetPrinter(printer.name, defaultMode(printer));
}

Result<> TPrinter::SetPrinter(const QString &name, const PrinterMode &mode)
{
    if (Printing)
        return Error{QStringLiteral("Printing in progress")};
    const qsizetype index = GetPrinters().indexOf(name);
    if (index < 0)
        return Error{QStringLiteral("Printer selected is not valid")};
    PrinterIndex = int(index);
    Mode = mode;
    return {};
}

Result<PrinterDescription> TPrinter::GetPrinter()
{
    const auto index = GetPrinterIndex();
    if (!index)
        return index.error();
    return known[size_t(*index)];
}

Result<PrinterGeometry> TPrinter::geometry()
{
    const auto printer = GetPrinter();
    if (!printer)
        return printer.error();
    return printerGeometry(*printer, Mode);
}

int TPrinter::GetPageWidth()
{
    const auto page = geometry();
    return page ? page->printable.width() : 0;
}

int TPrinter::GetPageHeight()
{
    const auto page = geometry();
    return page ? page->printable.height() : 0;
}

void TPrinter::fail()
{
    JobStatus = Refused;
    if (job)
        system.cancel(job);
    job = 0;
}

Result<> TPrinter::BeginDoc()
{
    if (Printing)
        return Error{QStringLiteral("Printing in progress")};
    const auto printer = GetPrinter();
    Printing = true;
    Aborted = false;
    PageNumber = 1;
    job = 0;
    JobStatus.clear();
    refusal = {};
    if (!printer) {
        refusal = printer.error();
        fail();
    } else if (!OutputFileName.isEmpty()) {
        JobStatus = QStringLiteral("1");
    } else {
        const PrintTicket ticket{.printer = printer->name,
                                 .title = Title.left(TitleLength),
                                 .paper = Mode.paper,
                                 .customTenths = sheetOf(*printer, Mode).tenths,
                                 .tray = Mode.tray,
                                 .duplex = Mode.duplex,
                                 .resolution = Mode.resolution,
                                 .copies = Mode.copies,
                                 .collate = Mode.collate,
                                 .run = Run,
                                 .outputFile = {}};
        const auto created = system.createJob(ticket);
        if (created && *created > 0) {
            job = *created;
            JobStatus = QString::number(job);
        } else {
            refusal = created ? Error{QStringLiteral("A fila de impressão está cheia")} : created.error();
            fail();
        }
    }
    return {};
}

Result<> TPrinter::PrintPages(const PdfSource &pages)
{
    PdfSource source = pages;
    source.progress = [&](int done) {
        PageNumber = std::max(done, 1);
        return (!pages.progress || pages.progress(done)) && !Aborted;
    };
    PdfOptions options;
    options.title = Title;
    options.threads = qMax(1, QThread::idealThreadCount());
    return print([&](const QString &path) { return writePdfFile(path, source, options); });
}

Result<> TPrinter::PrintRaw(const std::function<Result<>(const QString &path)> &write)
{
    isRaw = true;
    return print(write);
}

Result<> TPrinter::print(const std::function<Result<>(const QString &path)> &write)
{
    if (!Printing || JobStatus == Refused || document || isWritten)
        return Error{QStringLiteral("Printer is not currently printing")};
    // A print file takes the place of an older one when it is whole.
    isWritten = !OutputFileName.isEmpty();
    if (!isWritten)
        document = std::make_unique<JobDocument>();
    auto written = write(isWritten ? OutputFileName : document->path);
    if (!written)
        fail();
    return written;
}

// A long job is never held in memory.
Result<> TPrinter::sendRaw(const QString &path)
{
    QFile file(path);
    const Error unreadable{QStringLiteral("Não foi possível ler o arquivo %1").arg(QDir::toNativeSeparators(path))};
    if (!file.open(QIODevice::ReadOnly))
        return unreadable;
    const auto sent =
        system.sendBlocks(job, [&file](qint64 from) { return file.seek(from) ? file.read(1 << 16) : QByteArray(); });
    return sent && file.error() != QFile::NoError ? Result<>(unreadable) : sent;
}

Result<> TPrinter::EndDoc()
{
    if (!Printing)
        return Error{QStringLiteral("Printer is not currently printing")};
    Result<> sent;
    if (JobStatus == Refused || Aborted || !document) {
        if (job)
            system.cancel(job);
    } else {
        sent = isRaw ? sendRaw(document->path) : system.sendDocument(job, document->path);
        if (sent && HoldJobs)
            heldJobs.push_back(job);
        else if (sent)
            sent = system.release(job);
    }
    if (!sent)
        fail();
    document.reset();
    isWritten = isRaw = false;
    job = 0;
    Printing = Aborted = false;
    PageNumber = 0;
    return sent;
}

Result<> TPrinter::ReleaseJobs()
{
    while (!heldJobs.empty()) {
        if (auto released = system.release(heldJobs.front()); !released)
            return released;
        heldJobs.erase(heldJobs.begin());
    }
    return {};
}

void TPrinter::CancelJobs()
{
    for (const int held : std::exchange(heldJobs, {}))
        system.cancel(held);
}

bool InstalledPrinters::LoadInstalledPrinters(PrintSystem &system)
{
    InstalledPrinterNames.clear();
    InstalledPrinterDrivers.clear();
    InstalledPrinterFlags.clear();
    for (const PrinterDescription &printer : system.printers()) {
        if (printer.name.isEmpty() || printer.driver.isEmpty())
            continue;
        InstalledPrinterNames += printer.name;
        InstalledPrinterDrivers += printer.driver;
        InstalledPrinterFlags += QStringLiteral("SSSS");
    }
    SelectedPrinterIndex = FindDefaultPrinterIndex();
    return !InstalledPrinterNames.isEmpty();
}

int InstalledPrinters::FindDefaultPrinterIndex() const
{
    for (int i = 0; !DefaultPrinterName.isEmpty() && i < InstalledPrinterNames.size(); ++i)
        if (sameText(InstalledPrinterNames[i], DefaultPrinterName))
            return i;
    return -1;
}

bool SelectPrinterByIndex(TPrinter &printer, int index)
{
    const auto selected = printer.GetPrinterIndex();
    if (!selected || *selected != index)
        (void)printer.SetPrinterIndex(index);
    return true;
}
