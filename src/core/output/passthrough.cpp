#include "output/passthrough.h"

#include "platform/rounding.h"
#include "platform/sourcefile.h"
#include "platform/text.h"
#include "store/printer.h"
#include "store/takendata.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

constexpr qint64 BlockSize = 32000;

Error notRead(const QString &file)
{
    return {QStringLiteral("O arquivo %1 não pôde ser lido por inteiro").arg(QDir::toNativeSeparators(file))};
}

Error notStarted(const QString &why)
{
    return {QStringLiteral("Erro ao inicializar a impressora: ") + why};
}

Result<> sendBytes(const PassThrough &what, const SourceFile &data, const PassThroughJob &to, PrintSystem &on)
{
    PatientPrintSystem system(on, to.givenUp);
    PrinterTurn turn(system);
    if (auto taken = turn.take(to.printer.name, to.givenUp); !taken)
        return taken;
    PrintTicket ticket;
    ticket.printer = to.printer.name;
    ticket.title = QFileInfo(what.file).fileName();
    ticket.duplex = 255;
    ticket.run = turn.run();
    const auto job = system.createJob(ticket);
    if (!job)
        return job.error().silent ? job.error() : notStarted(job.error().text);
    qint64 at = what.start;
    bool isGivenUp = false;
    Result<> sent = system.sendBlocks(*job, [&](qint64 from) -> QByteArray {
        isGivenUp = to.givenUp();
        if (isGivenUp)
            return {};
        at = what.start + from;
        QByteArray block(qMin(BlockSize, data.size() - at), Qt::Uninitialized);
        block.truncate(qMax<qint64>(0, data.read(at, block.data(), block.size())));
        at += block.size();
        return block;
    });
    if (isGivenUp)
        sent = Error::givenUp();
    else if (sent && (at != data.size() || data.hasChanged()))
        sent = notRead(what.file);
    if (sent)
        sent = system.release(*job);
    if (!sent)
        system.cancel(*job);
    return sent;
}

// Where the text lies on each sheet: within what the printer reaches, and a centimetre off the edge.
struct TextArea
{
    const SizedFont *font;
    QRect box; // dots of the page
    int columns, rows;
};

TextArea textArea(const PrinterGeometry &geometry, int dpi)
{
    const int edge = int(scaleCeil(100, dpi, 254));
    const QRect sheet = QRect(QPoint(), geometry.physical).marginsRemoved({edge, edge, edge, edge});
    TextArea area{&SizedFont::get(QStringLiteral("Courier New"), 10, dpi), {}, 1, 1};
    area.box = geometry.printable.intersected(sheet).translated(-geometry.printable.topLeft());
    area.columns = qMax(1, area.box.width() / area.font->width(u'0'));
    area.rows = qMax(1, area.box.height() / area.font->height());
    return area;
}

// Long lines go on in the next one, and a form feed begins a page.
std::vector<QStringList> pagesOf(const QString &text, const TextArea &area)
{
    std::vector<QStringList> pages(1);
    const auto add = [&](const QString &line) {
        if (pages.back().size() == area.rows)
            pages.emplace_back();
        pages.back() += line;
    };
    for (const QString &line : linesOf(text)) {
        const QStringList parts = line.split(u'\f');
        for (qsizetype part = 0; part < parts.size(); ++part) {
            if (part > 0)
                pages.emplace_back();
            const QString whole = ExpandTabs(parts[part]);
            if (whole.isEmpty() && parts.size() > 1)
                continue;
            for (qsizetype from = 0; from == 0 || from < whole.size(); from += area.columns)
                add(whole.mid(from, area.columns));
        }
    }
    if (pages.size() > 1 && pages.back().isEmpty())
        pages.pop_back();
    return pages;
}

Result<> printText(const PassThrough &what, const SourceFile &data, const PassThroughJob &to, PrintSystem &on)
{
    QByteArray bytes(data.size() - what.start, Qt::Uninitialized);
    if (data.read(what.start, bytes.data(), bytes.size()) != bytes.size() || data.hasChanged())
        return notRead(what.file);

    PatientPrintSystem system(on, to.givenUp);
    PrinterTurn turn(system);
    TPrinter printer(system);
    PrinterMode mode = defaultMode(to.printer);
    mode.copies = to.copies;
    if (auto chosen = printer.SetPrinter(to.printer.name, mode); !chosen)
        return chosen;
    const auto geometry = printer.geometry();
    if (!geometry)
        return geometry.error();
    const TextArea area = textArea(*geometry, mode.resolution);
    const std::vector<QStringList> pages = pagesOf(isUtf8(bytes) ? QString::fromUtf8(bytes) : fromAnsi(bytes), area);
    PdfSource source;
    source.sheet = [&](int page, PdfPage &sheet) {
        sheet = geometry->sheet;
        return size_t(page) < pages.size();
    };
    source.draw = [&](int page, Canvas &canvas) -> Result<> {
        TextStyle style;
        style.font = area.font;
        canvas.setTextStyle(style);
        QPoint at = area.box.topLeft();
        for (const QString &line : pages[size_t(page)]) {
            canvas.text(at, line);
            at.ry() += area.font->height();
        }
        return {};
    };
    source.progress = [&to](int) { return !to.givenUp(); };

    if (!to.printer.isPdf)
        if (auto taken = turn.take(to.printer.name, to.givenUp); !taken)
            return taken;
    printer.Run = turn.run();
    printer.Title = QFileInfo(what.file).fileName();
    printer.OutputFileName = to.pdfFile;
    Result<> printed = printer.BeginDoc();
    if (printed && printer.JobStatus == QLatin1String("erro"))
        printed = printer.refusal.silent ? printer.refusal : notStarted(printer.refusal.text);
    if (printed)
        printed = printer.PrintPages(source);
    const auto ended = printer.EndDoc();
    return printed ? ended : printed;
}

} // namespace

std::vector<PrinterDescription> printersFor(const PassThrough &what, PrintSystem &system)
{
    std::vector<PrinterDescription> printers = system.printers();
    if (!what.isText) // what a printer understands is no PDF
        std::erase_if(printers, [](const PrinterDescription &printer) { return printer.isPdf; });
    return printers;
}

const PrinterDescription *printerNamed(const std::vector<PrinterDescription> &printers, const QString &name)
{
    const auto found = std::ranges::find_if(
        printers, [&name](const PrinterDescription &printer) { return sameText(printer.name, name.trimmed()); });
    return found == printers.end() ? nullptr : &*found;
}

Result<> printPassThrough(const PassThrough &what, const PassThroughJob &job, PrintSystem &system)
{
    TakenData taken;
    const Result<QString> file =
        what.deleteFile ? taken.take(what.file, {QStringLiteral("BYPASS"), QStringLiteral("-KS")}) : what.file;
    if (!file)
        return file.error();
    const auto data = SourceFile::open(*file);
    const Result<> printed = !data || data->size() < what.start ? notRead(what.file)
                             : what.isText                      ? printText(what, *data, job, system)
                                                                : sendBytes(what, *data, job, system);
    taken.end(printed ? TakenData::Left::Nothing : TakenData::Left::Everything);
    return printed;
}
