#include "cupsprinters.h"

#ifndef Q_OS_WIN

#include "platform/stop.h"
#include "platform/text.h"

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QTemporaryFile>

#include <cups/cups.h>
#include <cups/ppd.h>

#include <algorithm>
#include <ranges>

namespace {

constexpr int FirstOwnPaper = 512, CustomPaper = 256;
constexpr QMargins UsualMargins{42, 42, 42, 42};

constexpr char RunMark[] = "lumivarta-run";

// The service's own reason, in the users' language where it is a usual one.
QString reasonOf(ipp_status_t status)
{
    switch (status) {
    case IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS:
        return QStringLiteral("a impressora não aceita trabalhos");
    case IPP_STATUS_ERROR_FORBIDDEN:
    case IPP_STATUS_ERROR_NOT_AUTHENTICATED:
    case IPP_STATUS_ERROR_NOT_AUTHORIZED:
        return QStringLiteral("sem permissão");
    case IPP_STATUS_ERROR_NOT_FOUND:
    case IPP_STATUS_ERROR_NOT_POSSIBLE:
        return QStringLiteral("o trabalho não está mais na fila");
    default:
        return QString::fromUtf8(cupsLastErrorString());
    }
}

// A talk with the print service. One that falls silent is given up after a while, and work at once when a stop is asked
// for; what ends a run goes on.
class Connection
{
public:
    enum Purpose { Work, End };

    explicit Connection(ServiceOutage &outage, Purpose purpose = Work)
        : outage(outage), purpose(purpose),
          http(httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, 3000, nullptr))
    {
        if (http)
            httpSetTimeout(http, 0.5, &Connection::isPatient, this);
    }
    ~Connection() { httpClose(http); }
    Connection(const Connection &) = delete;

    explicit operator bool() const { return http; }
    http_t *get() const { return http; }

    // When the service hangs up over a document, cupsLastError() still has the status of the request before.
    bool hasAnswered() const { return httpGetStatus(http) > HTTP_STATUS_CONTINUE; }

    // Why something of this talk has failed: the service refuses it, or is away.
    Error broken(const QString &what) const
    {
        if (purpose == Work && stopRequested())
            return Error::givenUp();
        const ipp_status_t status = cupsLastError();
        const bool isAnswer = hasAnswered() && status > IPP_STATUS_OK_CONFLICTING &&
                              status != IPP_STATUS_ERROR_INTERNAL && status != IPP_STATUS_ERROR_SERVICE_UNAVAILABLE;
        if (!http)
            outage.text = QStringLiteral("O serviço de impressão não está disponível");
        else if (silences >= patience())
            outage.text = QStringLiteral("O serviço de impressão não responde");
        else if (isAnswer)
            return {QStringLiteral("%1: %2").arg(what, reasonOf(status))};
        else
            outage.text = QStringLiteral("A conexão com o serviço de impressão foi interrompida");
        outage.isNew = true;
        return {outage.text};
    }

private:
    int patience() const { return purpose == Work ? 120 : 20; }
    static int isPatient(http_t *, void *data)
    {
        auto &self = *static_cast<Connection *>(data);
        ++self.silences;
        return self.silences < self.patience() && (self.purpose == End || !stopRequested());
    }

    ServiceOutage &outage;
    const Purpose purpose;
    int silences = 0; // of half a second
    http_t *http;
};

QByteArray queueAddress(const QByteArray &queue)
{
    char address[HTTP_MAX_URI];
    httpAssembleURIf(HTTP_URI_CODING_ALL, address, sizeof address, "ipp", nullptr, "localhost", ippPort(),
                     "/printers/%s", queue.constData());
    return address;
}

// The print system rounds sizes to points and back.
const PaperDescription *standardPaper(const QSize &tenths)
{
    for (const PaperDescription &paper : standardPapers())
        if (qAbs(paper.tenths.width() - tenths.width()) <= 10 && qAbs(paper.tenths.height() - tenths.height()) <= 10)
            return &paper;
    return nullptr;
}

// A project stores two digits of a code.
int placedTray(int place)
{
    return FirstPlacedTray + place % (100 - FirstPlacedTray);
}

// The usual codes of trays; what has none keeps its place in the printer's list.
TrayDescription trayFrom(const QString &keyword, int place)
{
    static const struct
    {
        const char *keyword;
        int code;
        const char16_t *name;
    } known[] = {{"auto", 7, u"Automática"},
                 {"manual", 4, u"Alimentação manual"},
                 {"top", 1, u"Bandeja superior"},
                 {"upper", 1, u"Bandeja superior"},
                 {"middle", 3, u"Bandeja do meio"},
                 {"bottom", 2, u"Bandeja inferior"},
                 {"lower", 2, u"Bandeja inferior"},
                 {"envelope", 5, u"Envelopes"},
                 {"by-pass-tray", 4, u"Alimentação manual"},
                 {"large-capacity", 11, u"Grande capacidade"}};
    for (const auto &tray : known)
        if (keyword == QLatin1String(tray.keyword))
            return {tray.code, QString::fromUtf16(tray.name), keyword};
    const int number = keyword.startsWith(QLatin1String("tray-")) ? intOr(keyword.mid(5), 0)
                       : keyword.endsWith(OlderTrayEnd)           ? intOr(keyword.chopped(5), 0)
                                                                  : 0;
    if (number > 0 && number < 30)
        return {number <= 3 ? number : 20 + number, QStringLiteral("Bandeja %1").arg(number), keyword};
    return {placedTray(place), keyword, keyword};
}

// Printers name their languages, among other things: "MFG:Maker;CMD:PJL,PCL,PCLXL;". The last of these is another one.
bool namesPcl(const QString &deviceId)
{
    for (const QString &field : deviceId.split(u';')) {
        const QString key = field.section(u':', 0, 0).trimmed();
        if (!sameText(key, u"CMD") && !sameText(key, u"COMMAND SET"))
            continue;
        for (const QString &language : field.section(u':', 1).split(u',')) {
            const QString name = upper(language).remove(u' ');
            if (name == QLatin1String("PCL") || name.startsWith(QLatin1String("PCL5")))
                return true;
        }
    }
    return false;
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations" // the newer calls lose the names when the service restarts
// As the printer's driver file calls them.
void nameTrays(const Connection &connection, PrinterDescription &printer)
{
    QTemporaryFile file;
    const QByteArray path = "/printers/" + printer.name.toUtf8() + ".ppd";
    if (printer.trays.empty() || !file.open() ||
        cupsGetFd(connection.get(), path.constData(), file.handle()) != HTTP_STATUS_OK)
        return;
    ppd_file_t *const driver = ppdOpenFile(QFile::encodeName(file.fileName()).constData());
    const ppd_option_t *trays = driver ? ppdFindOption(driver, "InputSlot") : nullptr;
    if (driver && !trays)
        trays = ppdFindOption(driver, "HPPaperSource");
    for (size_t i = 0; trays && size_t(trays->num_choices) == printer.trays.size() && i < printer.trays.size(); ++i)
        if (const QString name = QString::fromUtf8(trays->choices[i].text).trimmed(); !name.isEmpty())
            printer.trays[i].name = name;
    ppdClose(driver);
}
#pragma GCC diagnostic pop

class Attributes
{
public:
    void take(ipp_attribute_t *attribute)
    {
        const QByteArray name = ippGetName(attribute);
        const int count = ippGetCount(attribute);
        if (name == "printer-name") {
            printer.name = text(attribute, 0);
        } else if (name == "printer-make-and-model") {
            printer.driver = text(attribute, 0);
            if (printer.driver == QLatin1String("Local Raw Printer")) // only its user knows what it understands
                printer.takesPcl = printer.isRaw = true;
        } else if (name == "printer-device-id") {
            printer.takesPcl = printer.takesPcl || namesPcl(text(attribute, 0));
        } else if (name == "color-supported") {
            printer.color = ippGetBoolean(attribute, 0);
        } else if (name == "copies-supported") {
            int most = 1;
            ippGetRange(attribute, 0, &most);
            printer.maxCopies = most;
        } else if (name == "sides-supported") {
            printer.duplex = ippContainsString(attribute, "two-sided-long-edge");
        } else if (name == "printer-resolution-default") {
            usualResolution = resolution(attribute, 0);
        } else if (name == "printer-resolution-supported") {
            printer.resolutions.clear();
            for (int i = 0; i < count; ++i)
                printer.resolutions.push_back(resolution(attribute, i));
        } else if (name == "media-source-supported") {
            for (int i = 0; i < count; ++i) {
                TrayDescription tray = trayFrom(text(attribute, i), i);
                if (printer.tray(tray.code)) // "top" beside "tray-1"
                    tray.code = placedTray(i);
                printer.trays.push_back(tray);
            }
        } else if (name == "media-supported" && printer.papers.empty()) {
            for (int i = 0; i < count; ++i)
                if (const pwg_media_t *media = pwgMediaForPWG(ippGetString(attribute, i, nullptr)))
                    addPaper(text(attribute, i), {media->width / 10, media->length / 10}, UsualMargins);
        } else if (name == "media-size-supported") {
            for (int i = 0; i < count; ++i)
                takeCustomSizes(ippGetCollection(attribute, i));
        } else if (name == "media-col-database") {
            printer.papers.clear();
            for (int i = 0; i < count; ++i)
                takePaper(ippGetCollection(attribute, i));
        }
    }

    PrinterDescription finished(const QString &usual)
    {
        if (printer.papers.empty())
            printer.papers = standardPapers();
        if (!printer.largestCustom.isEmpty()) {
            const QSize usual = QSize(2100, 2970).expandedTo(printer.smallestCustom).boundedTo(printer.largestCustom);
            printer.papers.push_back({CustomPaper, QStringLiteral("Personalizado"), {}, usual, UsualMargins});
        }
        // The first one is for projects whose own isn't there. CUPS's drivers for labels list the heads of all models,
        // and 600 dpi is what a project has for which nobody chose any.
        if (usualResolution > 0) {
            std::erase(printer.resolutions, usualResolution);
            if (printer.driver.contains(QLatin1String("Label Printer")))
                std::erase(printer.resolutions, 600);
            printer.resolutions.insert(printer.resolutions.begin(), usualResolution);
        }
        if (printer.driver.isEmpty())
            printer.driver = printer.name;
        printer.duplex = printer.duplex || printer.isRaw; // as with its trays, nobody else knows
        printer.isDefault = printer.name == usual;
        return std::move(printer);
    }

private:
    static QString text(ipp_attribute_t *attribute, int i)
    {
        return QString::fromUtf8(ippGetString(attribute, i, nullptr));
    }

    static int resolution(ipp_attribute_t *attribute, int i)
    {
        int vertical = 0;
        ipp_res_t unit = IPP_RES_PER_INCH;
        const int horizontal = ippGetResolution(attribute, i, &vertical, &unit);
        return unit == IPP_RES_PER_CM ? horizontal * 254 / 100 : horizontal;
    }

    void takePaper(ipp_t *media)
    {
        const auto whole = [media](const char *name) {
            ipp_attribute_t *found = ippFindAttribute(media, name, IPP_TAG_INTEGER);
            return found ? ippGetInteger(found, 0) / 10 : 0;
        };
        const QMargins margins(whole("media-left-margin"), whole("media-top-margin"), whole("media-right-margin"),
                               whole("media-bottom-margin"));
        ipp_attribute_t *size = ippFindAttribute(media, "media-size", IPP_TAG_BEGIN_COLLECTION);
        if (!size)
            return;
        ipp_attribute_t *x = ippFindAttribute(ippGetCollection(size, 0), "x-dimension", IPP_TAG_INTEGER);
        ipp_attribute_t *y = ippFindAttribute(ippGetCollection(size, 0), "y-dimension", IPP_TAG_INTEGER);
        if (!x || !y)
            return takeCustomSizes(ippGetCollection(size, 0));
        const pwg_media_t *named = pwgMediaForSize(ippGetInteger(x, 0), ippGetInteger(y, 0));
        addPaper(QString::fromUtf8(named && named->pwg ? named->pwg : ""),
                 {ippGetInteger(x, 0) / 10, ippGetInteger(y, 0) / 10}, margins);
    }

    // Ranges of both sides: the printer takes sizes of one's own.
    void takeCustomSizes(ipp_t *size)
    {
        ipp_attribute_t *x = ippFindAttribute(size, "x-dimension", IPP_TAG_RANGE),
                        *y = ippFindAttribute(size, "y-dimension", IPP_TAG_RANGE);
        if (!x || !y)
            return;
        int widest = 0, longest = 0;
        const int narrowest = ippGetRange(x, 0, &widest), shortest = ippGetRange(y, 0, &longest);
        printer.smallestCustom = QSize(narrowest, shortest) / 10;
        printer.largestCustom = QSize(widest, longest) / 10;
    }

    // A size may come several times, also borderless; the widest margins are what every tray can do.
    void addPaper(const QString &systemName, const QSize &tenths, const QMargins &margins)
    {
        const PaperDescription *same = standardPaper(tenths);
        for (PaperDescription &paper : printer.papers) {
            if (paper.tenths == (same ? same->tenths : tenths)) {
                paper.margins = QMargins(
                    qMax(paper.margins.left(), margins.left()), qMax(paper.margins.top(), margins.top()),
                    qMax(paper.margins.right(), margins.right()), qMax(paper.margins.bottom(), margins.bottom()));
                return;
            }
        }
        PaperDescription paper{FirstOwnPaper + int(printer.papers.size()),
                               QStringLiteral("%1 x %2 mm").arg(tenths.width() / 10).arg(tenths.height() / 10),
                               systemName, tenths, margins};
        if (same) {
            paper.code = same->code;
            paper.name = same->name;
            paper.tenths = same->tenths;
        }
        printer.papers.push_back(paper);
    }

    PrinterDescription printer;
    int usualResolution = 0;
};

} // namespace

std::vector<PrinterDescription> SpoolerPrinters::printers()
{
    const Connection connection(trouble);
    wasReached = bool(connection);
    if (!connection) {
        (void)connection.broken({});
        return {};
    }
    ipp_t *request = ippNewRequest(IPP_OP_CUPS_GET_PRINTERS);
    static const char *const wanted[] = {
        "printer-name",       "printer-make-and-model",       "color-supported",        "copies-supported",
        "sides-supported",    "printer-resolution-supported", "media-source-supported", "media-supported",
        "media-col-database", "media-size-supported",         "printer-device-id",      "printer-resolution-default"};
    ippAddStrings(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes", std::size(wanted), nullptr,
                  wanted);
    ipp_t *answer = cupsDoRequest(connection.get(), request, "/");
    const auto freed = qScopeGuard([answer] { ippDelete(answer); });
    trouble.text = answer ? QString() : connection.broken(QStringLiteral("Serviço de impressão")).text;
    if (!answer || ippGetStatusCode(answer) > IPP_STATUS_OK_CONFLICTING)
        return {};
    const char *usual = cupsGetDefault2(connection.get());

    std::vector<PrinterDescription> found;
    std::optional<Attributes> printer;
    const auto finish = [&] {
        if (printer) {
            found.push_back(printer->finished(QString::fromUtf8(usual ? usual : "")));
            nameTrays(connection, found.back());
        }
        printer.reset();
    };
    for (ipp_attribute_t *attribute = ippFirstAttribute(answer); attribute; attribute = ippNextAttribute(answer)) {
        if (ippGetGroupTag(attribute) != IPP_TAG_PRINTER || !ippGetName(attribute)) {
            finish(); // a separator stands between two printers
            continue;
        }
        if (!printer)
            printer.emplace();
        printer->take(attribute);
    }
    finish();
    known = found;
    return found;
}

QString SpoolerPrinters::server() const
{
    return QString::fromUtf8(cupsServer());
}

Result<int> SpoolerPrinters::createJob(const PrintTicket &ticket)
{
    const Connection connection(trouble);
    if (!connection)
        return connection.broken(ticket.printer);
    // Asked for again only when the printer isn't among those known: a run may create thousands of jobs.
    const auto named = [&](const PrinterDescription &each) { return sameText(each.name, ticket.printer); };
    if (std::ranges::none_of(known, named))
        (void)printers();
    const auto printer = std::ranges::find_if(known, named);
    const Error missing{QStringLiteral("A impressora %1 não está instalada").arg(ticket.printer)};
    if (printer == known.end())
        return trouble.text.isEmpty() ? missing : Error{trouble.text};

    cups_option_t *options = nullptr;
    int count = 0;
    const auto freed = qScopeGuard([&] { cupsFreeOptions(count, options); });
    const auto set = [&](const char *name, const QByteArray &value) {
        count = cupsAddOption(name, value.constData(), count, &options);
    };
    set("job-hold-until", "indefinite");
    set("print-scaling", "none");
    set("copies", QByteArray::number(ticket.copies));
    if (!ticket.run.isEmpty())
        set(RunMark, ticket.run.toUtf8());
    set("multiple-document-handling",
        ticket.collate ? "separate-documents-collated-copies" : "separate-documents-uncollated-copies");
    if (ticket.duplex >= 1 && ticket.duplex <= 3)
        set("sides", ticket.duplex == 1   ? "one-sided"
                     : ticket.duplex == 2 ? "two-sided-long-edge"
                                          : "two-sided-short-edge");
    // Dots that fall between the printer's own make bars of different width. Printers with a driver of the older kind
    // know only the second name.
    if (std::ranges::find(printer->resolutions, ticket.resolution) != printer->resolutions.end())
        for (const char *name : {"printer-resolution", "Resolution"})
            set(name, QByteArray::number(ticket.resolution) + "dpi");
    const PaperDescription *paper = printer->paper(ticket.paper);
    const QSize tenths = paper && paper->code != CustomPaper ? paper->tenths : ticket.customTenths;
    QByteArray media;
    if (!tenths.isEmpty())
        media += "media-size={x-dimension=" + QByteArray::number(tenths.width() * 10) +
                 " y-dimension=" + QByteArray::number(tenths.height() * 10) + "}";
    if (const TrayDescription *tray = printer->tray(ticket.tray); tray && !tray->systemName.isEmpty())
        media += (media.isEmpty() ? "" : " ") + ("media-source=" + tray->systemName.toUtf8());
    if (!media.isEmpty())
        set("media-col", "{" + media + "}");

    const QByteArray queue = printer->name.toUtf8();
    const int number =
        cupsCreateJob(connection.get(), queue.constData(), ticket.title.toUtf8().constData(), count, options);
    if (number <= 0 && cupsLastError() == IPP_STATUS_ERROR_NOT_POSSIBLE)
        return 0;
    if (number <= 0) {
        const Error why = connection.broken(ticket.printer);
        if (why.silent || why.text != trouble.text)
            return why;
        // A printer that was removed breaks the talk, too.
        (void)printers();
        if (trouble.text.isEmpty() && std::ranges::none_of(known, named))
            return missing;
        trouble.text = why.text;
        return why;
    }
    // A service that was killed counts on from what it had written down.
    for (Queued &older : queued)
        if (older.number >= number)
            older.isLost = trouble.isNew = true;
    queued.push_back({number, queue, ticket.run});
    return number;
}

SpoolerPrinters::Queued &SpoolerPrinters::queuedAs(int job)
{
    return *std::ranges::find(queued.rbegin(), queued.rend(), job, &Queued::number);
}

Result<> SpoolerPrinters::send(int job, const char *format, const BlockAt &blockAt)
{
    const Connection connection(trouble);
    const QByteArray queue = queuedAs(job).queue;
    if (!connection ||
        cupsStartDocument(connection.get(), queue.constData(), job, "documento", format, 1) != HTTP_STATUS_CONTINUE)
        return connection.broken(QString::fromUtf8(queue));
    qint64 sent = 0;
    for (QByteArray block = blockAt(sent); !block.isEmpty(); block = blockAt(sent)) {
        if (stopRequested())
            return Error::givenUp();
        sent += block.size();
        if (cupsWriteRequestData(connection.get(), block.constData(), size_t(block.size())) != HTTP_STATUS_CONTINUE)
            return connection.broken(QString::fromUtf8(queue));
    }
    if (cupsFinishDocument(connection.get(), queue.constData()) > IPP_STATUS_OK_CONFLICTING ||
        !connection.hasAnswered())
        return connection.broken(QString::fromUtf8(queue));
    return {};
}

Result<> SpoolerPrinters::sendDocument(int job, const QString &pdfFile)
{
    QFile file(pdfFile);
    if (!file.open(QIODevice::ReadOnly))
        return Error{QStringLiteral("Não foi possível ler o arquivo %1").arg(QDir::toNativeSeparators(pdfFile))};
    const auto sent = send(job, CUPS_FORMAT_PDF, [&file](qint64) { return file.read(1 << 16); });
    if (sent && file.error() != QFile::NoError)
        return Error{QStringLiteral("Não foi possível ler o arquivo %1").arg(QDir::toNativeSeparators(pdfFile))};
    return sent;
}

Result<> SpoolerPrinters::sendRaw(int job, const QByteArray &data)
{
    return send(job, CUPS_FORMAT_RAW, [&data](qint64 from) { return data.mid(from, 1 << 16); });
}

Result<> SpoolerPrinters::sendBlocks(int job, const BlockAt &blockAt)
{
    return send(job, CUPS_FORMAT_RAW, blockAt);
}

namespace {

// With its documents: the service keeps those of a cancelled job for a day, and they may be large.
void purge(const Connection &connection, const QByteArray &queue, int job)
{
    cupsCancelJob2(connection.get(), queue.constData(), job, 1);
}

Error lostByService()
{
    return {QStringLiteral("O serviço de impressão caiu e perdeu trabalhos")};
}

struct KnownJob
{
    int number = 0;
    int state = 0;
    QByteArray run;
};

// This user's jobs; nothing when the service can't be asked.
std::optional<std::vector<KnownJob>> jobsAt(const Connection &connection, const QByteArray &queue, const char *which)
{
    std::vector<KnownJob> jobs;
    ipp_t *request = ippNewRequest(IPP_OP_GET_JOBS);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, queueAddress(queue).constData());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "which-jobs", nullptr, which);
    ippAddBoolean(request, IPP_TAG_OPERATION, "my-jobs", 1);
    static const char *const wanted[] = {"job-id", "job-state", RunMark};
    ippAddStrings(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes", std::size(wanted), nullptr,
                  wanted);
    ipp_t *answer = cupsDoRequest(connection.get(), request, "/");
    const auto freed = qScopeGuard([answer] { ippDelete(answer); });
    // A printer that is gone took its jobs along.
    if (answer && ippGetStatusCode(answer) == IPP_STATUS_ERROR_NOT_FOUND)
        return jobs;
    if (!answer || ippGetStatusCode(answer) > IPP_STATUS_OK_CONFLICTING)
        return std::nullopt;
    KnownJob job;
    const auto finish = [&] {
        if (job.number > 0)
            jobs.push_back(job);
        job = {};
    };
    for (ipp_attribute_t *attribute = ippFirstAttribute(answer); attribute; attribute = ippNextAttribute(answer)) {
        const QByteArray name = ippGetName(attribute);
        if (ippGetGroupTag(attribute) != IPP_TAG_JOB || name.isEmpty())
            finish(); // a separator stands between two jobs
        else if (name == "job-id")
            job.number = ippGetInteger(attribute, 0);
        else if (name == "job-state")
            job.state = ippGetInteger(attribute, 0);
        else if (name == RunMark)
            job.run = ippGetString(attribute, 0, nullptr);
    }
    finish();
    return jobs;
}

} // namespace

// A service that was killed has forgotten the jobs of its last half minute, and holds others again that it had let go.
// Nobody knows which of these have come out. One that was only restarted knows all jobs, but those that are done only
// where it keeps a history.
Result<> SpoolerPrinters::findLost(const QString &run, const QByteArray &queue)
{
    trouble.isNew = false;
    const Connection connection(trouble, Connection::End);
    const auto known = connection ? jobsAt(connection, queue, "all") : std::nullopt;
    if (!known)
        return connection.broken(QString::fromUtf8(queue));
    std::vector<Queued *> doubtful; // the last ones: jobs come out one behind the other
    bool isKilled = false;
    for (auto own = queued.rbegin(); own != queued.rend(); ++own) {
        if (own->run != run || own->queue != queue)
            continue;
        const auto job = std::ranges::find_if(*known, [&](const KnownJob &each) {
            return each.number == own->number && each.run == run.toUtf8() && !own->isLost;
        });
        const bool isThere = job != known->end(), isHeld = isThere && job->state == IPP_JSTATE_HELD;
        if (!own->wasLetGo && (isHeld || !own->mayBeReleased)) {
            own->isLost = !isThere;
            continue;
        }
        if (isThere && !isHeld)
            break;
        isKilled = isKilled || isHeld || own->isLost;
        doubtful.push_back(&*own);
    }
    if (doubtful.empty())
        return {};
    // Where an older one is remembered, there is a history. Else the next number tells.
    const int first = doubtful.back()->number;
    isKilled = isKilled || std::ranges::any_of(*known, [first](const KnownJob &job) {
                   return job.number < first && job.state >= IPP_JSTATE_CANCELED;
               });
    if (!isKilled) {
        const int next = cupsCreateJob(connection.get(), queue.constData(), "-", 0, nullptr);
        if (next > 0)
            purge(connection, queue, next);
        isKilled = next > 0 && next <= doubtful.front()->number;
    }
    if (!isKilled)
        return {};
    for (Queued *job : doubtful)
        job->isLost = true;
    return lostByService();
}

std::vector<int> SpoolerPrinters::lostJobs(const QString &run) const
{
    std::vector<int> lost;
    for (const Queued &job : queued)
        if (job.run == run && job.wasLetGo && job.isLost)
            lost.push_back(job.number);
    return lost;
}

Result<> SpoolerPrinters::release(int job)
{
    Queued &own = queuedAs(job);
    if (trouble.isNew)
        if (auto kept = findLost(own.run, own.queue); !kept)
            return kept;
    if (own.isLost)
        return lostByService();
    const Connection connection(trouble, Connection::End);
    if (!connection)
        return connection.broken({});
    ipp_t *request = ippNewRequest(IPP_OP_RELEASE_JOB);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, queueAddress(own.queue).constData());
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", job);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ipp_t *answer = cupsDoRequest(connection.get(), request, "/jobs");
    const auto freed = qScopeGuard([answer] { ippDelete(answer); });
    const ipp_status_t status = cupsLastError();
    own.wasLetGo = answer && status <= IPP_STATUS_OK_CONFLICTING;
    if (own.wasLetGo)
        return {};
    const Error refused = connection.broken(QString::fromUtf8(own.queue));
    const bool isGone = status == IPP_STATUS_ERROR_NOT_FOUND;
    // Asked a second time, the service doesn't hold it any more, and may have forgotten it.
    own.wasLetGo = std::exchange(own.mayBeReleased, true) && (isGone || status == IPP_STATUS_ERROR_NOT_POSSIBLE);
    if (isGone)
        if (auto kept = findLost(own.run, own.queue); !kept)
            return kept;
    return own.wasLetGo ? Result<>() : refused;
}

void SpoolerPrinters::cancel(int job)
{
    const Queued &own = queuedAs(job);
    if (own.isLost) // its number may be another one's by now
        return;
    if (const Connection connection(trouble, Connection::End); connection)
        purge(connection, own.queue, job);
}

std::optional<std::vector<int>> SpoolerPrinters::cancelRun(const QString &printer, const QString &run, bool onlyHeld)
{
    const Connection connection(trouble, Connection::End);
    const QByteArray queue = printer.toUtf8();
    const auto known = connection ? jobsAt(connection, queue, "not-completed") : std::nullopt;
    if (!known)
        return std::nullopt;
    const auto wasLetGo = [&](int number) { // whoever looks after the printer may do so again
        return std::ranges::any_of(
            queued, [&](const Queued &own) { return own.number == number && own.run == run && own.wasLetGo; });
    };
    // The last one first: else the printer begins with the next job while those before it are cancelled.
    std::vector<int> left;
    for (const KnownJob &job : *known | std::views::reverse) {
        if (job.run != run.toUtf8() || (onlyHeld && (job.state != IPP_JSTATE_HELD || wasLetGo(job.number))))
            continue;
        const ipp_status_t status =
            onlyHeld ? IPP_STATUS_OK : cupsCancelJob2(connection.get(), queue.constData(), job.number, 0);
        purge(connection, queue, job.number);
        // Some may have come out meanwhile, and a service without a history has forgotten them.
        if (status != IPP_STATUS_ERROR_NOT_POSSIBLE && status != IPP_STATUS_ERROR_NOT_FOUND)
            left.push_back(job.number);
    }
    return left;
}

#else

// On Windows a page is drawn on the printer itself; the spooler's list comes with that canvas.
std::vector<PrinterDescription> SpoolerPrinters::printers()
{
    return {};
}
QString SpoolerPrinters::server() const
{
    return {};
}
Result<int> SpoolerPrinters::createJob(const PrintTicket &ticket)
{
    return Error{QStringLiteral("A impressora %1 não está instalada").arg(ticket.printer)};
}
Result<> SpoolerPrinters::sendDocument(int, const QString &)
{
    return {};
}
Result<> SpoolerPrinters::sendRaw(int, const QByteArray &)
{
    return {};
}
Result<> SpoolerPrinters::sendBlocks(int, const BlockAt &)
{
    return {};
}
Result<> SpoolerPrinters::release(int)
{
    return {};
}
void SpoolerPrinters::cancel(int) {}
std::optional<std::vector<int>> SpoolerPrinters::cancelRun(const QString &, const QString &, bool)
{
    return std::vector<int>();
}
std::vector<int> SpoolerPrinters::lostJobs(const QString &) const
{
    return {};
}

#endif
