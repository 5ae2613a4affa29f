#include "platform/printers.h"

#include "cupsprinters.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QDir>
#include <QFileInfo>
#include <QRect>
#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr QMargins UsualMargins{42, 42, 42, 42};
const QString HasPrinters = QStringLiteral("Print/HasPrinters"); // a setting

template <class Items> auto byCode(const Items &items, int code)
{
    const auto found = std::find_if(items.begin(), items.end(), [code](const auto &item) { return item.code == code; });
    return found == items.end() ? nullptr : &*found;
}

PrinterDescription pdfPrinter()
{
    PrinterDescription printer;
    printer.name = QLatin1String(PdfPrinterName);
    printer.driver = printer.name;
    printer.isPdf = true;
    printer.papers = standardPapers();
    for (PaperDescription &paper : printer.papers)
        paper.margins = {};
    printer.trays = {{7, QStringLiteral("Automática"), {}}};
    printer.resolutions = {300, 600, 1200};
    return printer;
}

// A file name that a job's title can give: short, and without what a folder or another system would take amiss.
QString nameFrom(const QString &title)
{
    static const QRegularExpression bad(QStringLiteral("[^\\w .()-]"), QRegularExpression::UseUnicodePropertiesOption);
    const QString name = QString(title).replace(bad, QStringLiteral("_")).left(80).trimmed();
    return name.isEmpty() || name.startsWith(u'.') ? QStringLiteral("documento") : name;
}

// The printers of this machine. Jobs of the PDF printer have numbers far from those of the print system.
class MachinePrinters : public PrintSystem
{
public:
    std::vector<PrinterDescription> printers() override
    {
        std::vector<PrinterDescription> all = spooler.printers();
        // A print service that can't be reached looks like none. Who has printers wants paper, not a PDF somewhere.
        const bool hadPrinters = Settings::contains(HasPrinters);
        if (!hadPrinters && !all.empty())
            Settings::setText(HasPrinters, QStringLiteral("1"));
        const bool isOnlyOne = !hadPrinters && all.empty();
        for (const QString &folder : filesNamed(QStringLiteral("DRIVERS")))
            for (const QString &file : filesIn(folder, QStringLiteral("*.printer")))
                if (auto described = readPrinterDescription(folder + u'/' + file))
                    all.push_back(std::move(*described));
        for (PrinterDescription &printer : all) // as projects and the catalogue can keep the name
            printer.driver = fromAnsi(toAnsi(printer.driver)).left(128).trimmed();
        all.push_back(pdfPrinter());
        all.back().isDefault = isOnlyOne;
        return all;
    }

    // Where there never were a service and its printers, none are missing.
    QString outage() const override
    {
        return spooler.isThere() || Settings::contains(HasPrinters) ? spooler.outage() : QString();
    }
    QString server() const override { return spooler.server(); }

    Result<int> createJob(const PrintTicket &ticket) override
    {
        if (!sameText(ticket.printer, QString::fromLatin1(PdfPrinterName)))
            return spooler.createJob(ticket);
        pdfJobs.push_back(ticket);
        return FirstPdfJob + int(pdfJobs.size()) - 1;
    }

    Result<> sendDocument(int job, const QString &pdfFile) override
    {
        if (job < FirstPdfJob)
            return spooler.sendDocument(job, pdfFile);
        return copyOver(pdfFile, fileOf(job));
    }

    Result<> sendRaw(int job, const QByteArray &data) override
    {
        return job < FirstPdfJob ? spooler.sendRaw(job, data) : replaceFile(fileOf(job), data);
    }

    Result<> sendBlocks(int job, const BlockAt &blockAt) override
    {
        return job < FirstPdfJob ? spooler.sendBlocks(job, blockAt) : PrintSystem::sendBlocks(job, blockAt);
    }

    Result<> release(int job) override { return job < FirstPdfJob ? spooler.release(job) : Result<>(); }

    void cancel(int job) override
    {
        if (job < FirstPdfJob)
            spooler.cancel(job);
    }

    std::optional<std::vector<int>> cancelRun(const QString &printer, const QString &run, bool onlyHeld) override
    {
        return spooler.cancelRun(printer, run, onlyHeld);
    }
    std::vector<int> lostJobs(const QString &run) const override { return spooler.lostJobs(run); }

private:
    static constexpr int FirstPdfJob = 1000000000;

    // A name of its own is taken at once: another program may print the same title.
    QString fileOf(int job) const
    {
        const PrintTicket &ticket = pdfJobs[size_t(job - FirstPdfJob)];
        if (!ticket.outputFile.isEmpty())
            return ticket.outputFile;
        const QString base = folderNamed(QStringLiteral("PDF")) + u'/' + nameFrom(ticket.title);
        QFile file(base + QLatin1String(".pdf"));
        for (int copy = 2; !file.open(QIODevice::WriteOnly | QIODevice::NewOnly) && file.exists(); ++copy)
            file.setFileName(base + QStringLiteral(" (%1).pdf").arg(copy));
        return file.fileName();
    }

    SpoolerPrinters spooler;
    std::vector<PrintTicket> pdfJobs;
};

std::unique_ptr<PrintSystem> &current()
{
    static std::unique_ptr<PrintSystem> system = std::make_unique<MachinePrinters>();
    return system;
}

} // namespace

PrintSystem::~PrintSystem() = default;

Result<> PrintSystem::sendBlocks(int job, const BlockAt &blockAt)
{
    QByteArray all;
    for (QByteArray block = blockAt(0); !block.isEmpty(); block = blockAt(all.size()))
        all += block;
    return sendRaw(job, all);
}

int trayPlace(const std::vector<TrayDescription> &trays, int code)
{
    const auto found = std::ranges::find(trays, code, &TrayDescription::code);
    if (found != trays.end())
        return int(found - trays.begin());
    // Projects may know a tray that printers call "5-tray" by its place in the list, counted from 50. The catalogue of
    // drivers keeps no such names.
    const int place = code - FirstPlacedTray;
    if (place < 0 || size_t(place) >= trays.size())
        return -1;
    const TrayDescription &tray = trays[size_t(place)];
    const bool isNumbered = (tray.code >= 1 && tray.code <= 3) || (tray.code > 20 && tray.code < FirstPlacedTray);
    return isNumbered && (tray.systemName.isEmpty() || tray.systemName.endsWith(OlderTrayEnd)) ? place : -1;
}

const PaperDescription *PrinterDescription::paper(int code) const
{
    return byCode(papers, code);
}

const TrayDescription *PrinterDescription::tray(int code) const
{
    const int place = trayPlace(trays, code);
    return place < 0 ? nullptr : &trays[size_t(place)];
}

const std::vector<PaperDescription> &standardPapers()
{
    static const std::vector<PaperDescription> papers = [] {
        std::vector<PaperDescription> list = {
            {9, QStringLiteral("A4"), QStringLiteral("iso_a4_210x297mm"), {2100, 2970}, {}},
            {1, QStringLiteral("Carta"), QStringLiteral("na_letter_8.5x11in"), {2159, 2794}, {}},
            {5, QStringLiteral("Ofício (Legal)"), QStringLiteral("na_legal_8.5x14in"), {2159, 3556}, {}},
            {14, QStringLiteral("Ofício 2 (Folio)"), QStringLiteral("na_foolscap_8.5x13in"), {2159, 3302}, {}},
            {7, QStringLiteral("Executivo"), QStringLiteral("na_executive_7.25x10.5in"), {1842, 2667}, {}},
            {8, QStringLiteral("A3"), QStringLiteral("iso_a3_297x420mm"), {2970, 4200}, {}},
            {11, QStringLiteral("A5"), QStringLiteral("iso_a5_148x210mm"), {1480, 2100}, {}},
            {70, QStringLiteral("A6"), QStringLiteral("iso_a6_105x148mm"), {1050, 1480}, {}},
            {13, QStringLiteral("B5"), QStringLiteral("jis_b5_182x257mm"), {1820, 2570}, {}},
            {12, QStringLiteral("B4"), QStringLiteral("jis_b4_257x364mm"), {2570, 3640}, {}},
            {17, QStringLiteral("Tabloide"), QStringLiteral("na_ledger_11x17in"), {2794, 4318}, {}},
            {20, QStringLiteral("Envelope nº 10"), QStringLiteral("na_number-10_4.125x9.5in"), {1048, 2413}, {}},
            {27, QStringLiteral("Envelope DL"), QStringLiteral("iso_dl_110x220mm"), {1100, 2200}, {}},
            {28, QStringLiteral("Envelope C5"), QStringLiteral("iso_c5_162x229mm"), {1620, 2290}, {}},
        };
        for (PaperDescription &paper : list)
            paper.margins = UsualMargins;
        return list;
    }();
    return papers;
}

Result<PrinterDescription> readPrinterDescription(const QString &path)
{
    const auto content = readFile(path);
    if (!content)
        return content.error();
    PrinterDescription printer;
    printer.name = QFileInfo(path).completeBaseName();
    printer.resolutions.clear();
    const auto wrong = [&](int line) {
        return Error{QStringLiteral("%1: a linha %2 não descreve uma impressora").arg(path).arg(line)};
    };
    const auto yes = [](const QString &value) { return sameText(value, u"sim") || sameText(value, u"yes"); };
    constexpr int Longest = 100000, Finest = 9999; // 10 m; four digits in the catalogue
    const auto sizeOf = [](const QString &text) {  // empty when there is no such paper
        const QSize size(intOr(text.section(u'x', 0, 0), 0), intOr(text.section(u'x', 1), 0));
        return size.width() > Longest || size.height() > Longest ? QSize() : size;
    };
    int number = 0;
    for (const QString &line : linesOf(QString::fromUtf8(*content))) {
        ++number;
        if (line.trimmed().isEmpty() || line.startsWith(u'#'))
            continue;
        const QString key = line.section(u'=', 0, 0).trimmed().toLower();
        const QString value = line.section(u'=', 1).trimmed();
        QStringList items = value.split(u';');
        for (QString &item : items)
            item = item.trimmed();
        if (key == QLatin1String("name")) {
            printer.name = value;
        } else if (key == QLatin1String("driver")) {
            printer.driver = value;
        } else if (key == QLatin1String("duplex")) {
            printer.duplex = yes(value);
        } else if (key == QLatin1String("color")) {
            printer.color = yes(value);
        } else if (key == QLatin1String("pcl")) {
            printer.takesPcl = yes(value);
        } else if (key == QLatin1String("copies")) {
            printer.maxCopies = qMax(1, intOr(value, 1));
        } else if (key == QLatin1String("resolutions")) {
            for (const QString &dpi : value.split(u' ', Qt::SkipEmptyParts))
                if (const int dots = intOr(dpi, 0); dots > 0 && dots <= Finest)
                    printer.resolutions.push_back(dots);
        } else if (key == QLatin1String("tray") && items.size() == 2) {
            printer.trays.push_back({intOr(items[0], 7), items[1], {}});
        } else if (key == QLatin1String("paper") && items.size() >= 3) {
            const QStringList edges = items.value(3).split(u' ', Qt::SkipEmptyParts);
            const QSize tenths = sizeOf(items[2]);
            PaperDescription paper{intOr(items[0], 256), items[1], {}, tenths, UsualMargins};
            const auto edge = [&](int i) { return qBound(0, intOr(edges[i], 0), Longest); };
            if (edges.size() == 4)
                paper.margins = {edge(0), edge(1), edge(2), edge(3)};
            if (tenths.isEmpty() || QRect(QPoint(), tenths).marginsRemoved(paper.margins).isEmpty())
                return wrong(number);
            printer.papers.push_back(paper);
        } else if (key == QLatin1String("custom") && items.size() == 2) {
            printer.smallestCustom = sizeOf(items[0]);
            printer.largestCustom = sizeOf(items[1]);
        } else {
            return wrong(number);
        }
    }
    if (printer.driver.isEmpty())
        printer.driver = printer.name;
    if (printer.papers.empty())
        printer.papers = standardPapers();
    if (printer.resolutions.empty())
        printer.resolutions = {600};
    return printer;
}

PrintSystem &printSystem()
{
    return *current();
}

std::unique_ptr<PrintSystem> installPrintSystem(std::unique_ptr<PrintSystem> system)
{
    current().swap(system);
    return system;
}

RecordingPrintSystem::RecordingPrintSystem(std::vector<PrinterDescription> list) : known(std::move(list)) {}

std::vector<PrinterDescription> RecordingPrintSystem::printers()
{
    return known;
}

Result<int> RecordingPrintSystem::createJob(const PrintTicket &ticket)
{
    if (!refusal.isEmpty())
        return Error{refusal};
    jobs.push_back({ticket, {}, QStringLiteral("held")});
    return int(jobs.size());
}

Result<> RecordingPrintSystem::sendDocument(int job, const QString &pdfFile)
{
    auto document = readFile(pdfFile);
    return document ? sendRaw(job, *document) : Result<>(document.error());
}

Result<> RecordingPrintSystem::sendRaw(int job, const QByteArray &data)
{
    jobs[size_t(job - 1)].document += data;
    return {};
}

Result<> RecordingPrintSystem::release(int job)
{
    jobs[size_t(job - 1)].state = QStringLiteral("released");
    releases.push_back(job);
    return {};
}

void RecordingPrintSystem::cancel(int job)
{
    jobs[size_t(job - 1)].state = QStringLiteral("cancelled");
}

std::optional<std::vector<int>> RecordingPrintSystem::cancelRun(const QString &, const QString &run, bool onlyHeld)
{
    std::vector<int> cancelled;
    for (size_t i = 0; i < jobs.size(); ++i)
        if (jobs[i].ticket.run == run &&
            (jobs[i].state == QLatin1String("held") || (!onlyHeld && jobs[i].state == QLatin1String("released")))) {
            jobs[i].state = QStringLiteral("cancelled");
            cancelled.push_back(int(i) + 1);
        }
    return cancelled;
}
