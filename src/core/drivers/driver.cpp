#include "drivers/driver.h"

#include "platform/rounding.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/printer.h"

#include <algorithm>

namespace {

constexpr int LargestField = 9999; // four digits
constexpr int SmallestReported = 132;

QString four(int value)
{
    return QStringLiteral("%1").arg(std::clamp(value, 0, LargestField), 4, 10, QChar(u'0'));
}

int fieldAt(const QString &line, int index)
{
    return qMax(0, intOr(line.mid(index * 4, 4), 0));
}

QSize sizeAt(const QString &line)
{
    return {fieldAt(line, 0), fieldAt(line, 1)};
}

// Four fields: top, bottom, left, right.
QMargins marginsAt(const QString &line, int index)
{
    return {fieldAt(line, index + 2), fieldAt(line, index), fieldAt(line, index + 3), fieldAt(line, index + 1)};
}

QString marginFields(const QMargins &margins)
{
    return four(margins.top()) + four(margins.bottom()) + four(margins.left()) + four(margins.right());
}

QSize customSize(const QSize &tenths)
{
    return tenths.expandedTo({SmallestCustomSide, SmallestCustomSide});
}

QSize isStated(const QSize &size)
{
    return size.isEmpty() ? QSize(0, 0) : size.boundedTo({LargestField, LargestField});
}

// What the printer can't reach, in dots of the mode's resolution. False when that leaves nothing.
bool measure(const PrinterDescription &printer, const PrinterMode &mode, QMargins &margins)
{
    const PrinterGeometry sheet = printerGeometry(printer, mode);
    const QRect &inner = sheet.printable;
    margins = {inner.left(), inner.top(), sheet.physical.width() - inner.left() - inner.width(),
               sheet.physical.height() - inner.top() - inner.height()};
    return !inner.isEmpty() && margins.left() >= 0 && margins.top() >= 0 && margins.right() >= 0 &&
           margins.bottom() >= 0;
}

} // namespace

Driver driverFrom(const Row &row)
{
    Driver driver;
    driver.name = row.text(PDRIVERS::DRIVERNAME);
    const QStringList names = linesOf(row.text(PDRIVERS::PAPERNAMES)), codes = linesOf(row.text(PDRIVERS::CODPAPERS)),
                      sizes = linesOf(row.text(PDRIVERS::PAPERSIZES)),
                      margins = linesOf(row.text(PDRIVERS::PAPERSUTIL)), trays = linesOf(row.text(PDRIVERS::BINNAMES)),
                      bins = linesOf(row.text(PDRIVERS::CODBINS));
    for (qsizetype i = 0; i < names.size(); ++i) {
        DriverPaper paper{.code = intOr(codes.value(i), 0), .name = names[i], .tenths = sizeAt(sizes.value(i))};
        if (paper.code == CustomPaper)
            paper.tenths = customSize(paper.tenths);
        if (const QString line = margins.value(i); line.size() >= 36) {
            paper.marginDpi = fieldAt(line, 0);
            paper.upright = marginsAt(line, 1);
            paper.across = marginsAt(line, 5);
        }
        driver.papers.push_back(paper);
    }
    for (qsizetype i = 0; i < bins.size(); ++i)
        driver.trays.push_back({intOr(bins[i], 0), trays.value(i), {}});
    for (const QString &line : linesOf(row.text(PDRIVERS::RESOLUTIONS)))
        if (const QSize dpi = sizeAt(line); dpi.height() > 0)
            driver.resolutions.push_back(dpi);
    driver.duplex = row.integer(PDRIVERS::DUPLEX) == 1;
    driver.copies = row.integer(PDRIVERS::COPIAS);
    driver.largest = {row.integer(PDRIVERS::TAMMAXX), row.integer(PDRIVERS::TAMMAXY)};
    driver.smallest = {row.integer(PDRIVERS::TAMMINX), row.integer(PDRIVERS::TAMMINY)};
    if (driver.name == QLatin1String(DefaultDriverName))
        driver.largest.setWidth(LargestCustomSide);
    driver.landscape = row.integer(PDRIVERS::ORIENTATION);
    driver.downloadFont = row.logical(PDRIVERS::DOWNLOADFONT);
    driver.bitmapFont = row.logical(PDRIVERS::BITMAPFONT);
    driver.raster = row.logical(PDRIVERS::TECRASPRINTER);
    driver.plotter = row.logical(PDRIVERS::TECPLOTTER);
    return driver;
}

void writeDriver(Dataset &drivers, const Driver &driver)
{
    const auto lines = [&drivers](Column column, const auto &items, const auto &lineOf) {
        QString text;
        for (const auto &item : items)
            text += lineOf(item) + QStringLiteral("\r\n");
        drivers.set(column, text);
    };
    const auto isCustom = [](const DriverPaper &paper) { return paper.code == CustomPaper; };
    const auto code = [](const auto &item) { return four(item.code); };
    const auto pair = [](const QSize &size) { return four(size.width()) + four(size.height()); };
    drivers.set(PDRIVERS::DRIVERNAME, driver.name);
    drivers.set(PDRIVERS::ORIENTATION, driver.landscape);
    lines(PDRIVERS::CODPAPERS, driver.papers, code);
    lines(PDRIVERS::PAPERNAMES, driver.papers, [](const DriverPaper &paper) { return paper.name.left(64); });
    lines(PDRIVERS::PAPERSIZES, driver.papers, [&](const DriverPaper &paper) { return pair(paper.tenths); });
    drivers.set(PDRIVERS::CUSTOMPAPER, std::ranges::any_of(driver.papers, isCustom));
    lines(PDRIVERS::CODBINS, driver.trays, code);
    lines(PDRIVERS::BINNAMES, driver.trays, [](const TrayDescription &tray) { return tray.name; });
    lines(PDRIVERS::RESOLUTIONS, driver.resolutions, pair);
    lines(PDRIVERS::PAPERSUTIL, driver.papers, [](const DriverPaper &paper) {
        return four(paper.marginDpi) + marginFields(paper.upright) + marginFields(paper.across);
    });
    drivers.set(PDRIVERS::DUPLEX, driver.duplex ? 1 : 0);
    drivers.set(PDRIVERS::COPIAS, std::clamp(driver.copies, 1, LargestField));
    const bool isDefault = driver.name == QLatin1String(DefaultDriverName);
    drivers.set(PDRIVERS::TAMMAXX, isDefault ? LargestCustomSide : driver.largest.width());
    drivers.set(PDRIVERS::TAMMAXY, driver.largest.height());
    drivers.set(PDRIVERS::TAMMINX, driver.smallest.width());
    drivers.set(PDRIVERS::TAMMINY, driver.smallest.height());
    drivers.set(PDRIVERS::DOWNLOADFONT, driver.downloadFont);
    drivers.set(PDRIVERS::BITMAPFONT, driver.bitmapFont);
    drivers.set(PDRIVERS::TECRASPRINTER, driver.raster);
    drivers.set(PDRIVERS::TECPLOTTER, driver.plotter);
}

Result<Driver> captureDriver(const PrinterDescription &printer)
{
    Driver driver;
    driver.name = printer.driver.trimmed();
    if (driver.name.isEmpty())
        return Error{QStringLiteral("Driver Incompatível")};
    driver.duplex = printer.duplex;
    driver.copies = printer.maxCopies;
    for (const int dpi : printer.resolutions)
        if (dpi > 0 && dpi <= LargestField)
            driver.resolutions.push_back({dpi, dpi});
    if (driver.resolutions.empty())
        return Error{QStringLiteral("Driver Incompatível (Resolutions)")};

    for (const PaperDescription &known : printer.papers) {
        if (known.tenths.isEmpty() || known.tenths.width() > LargestField || known.tenths.height() > LargestField)
            continue;
        DriverPaper paper{.code = known.code, .name = known.name, .tenths = known.tenths};
        if (paper.code == CustomPaper)
            paper.tenths = customSize(paper.tenths);
        PrinterMode mode;
        mode.paper = paper.code;
        mode.customTenths = paper.tenths;
        mode.resolution = driver.resolutions.front().height();
        const bool isUpright = measure(printer, mode, paper.upright);
        mode.landscape = true;
        if (isUpright && measure(printer, mode, paper.across))
            paper.marginDpi = mode.resolution;
        else
            paper.upright = paper.across = {};
        driver.papers.push_back(paper);
    }
    if (driver.papers.empty())
        return Error{QStringLiteral("Driver Incompatível (PaperType)")};
    driver.largest = isStated(printer.largestCustom);
    driver.smallest = isStated(printer.smallestCustom);
    if (!driver.smallest.isEmpty())
        driver.smallest = driver.smallest.expandedTo({SmallestReported, SmallestReported});

    for (const TrayDescription &tray : printer.trays)
        driver.trays.push_back({tray.code, tray.name.left(24), {}});
    if (driver.trays.empty())
        driver.trays.push_back({1, QStringLiteral("Default"), {}});
    return driver;
}

PrintableArea printableArea(const Driver &driver, int paperIndex, int dpi, bool landscape, QSize tenths)
{
    const auto dots = [dpi](int length) { return int(scaleHalfEven(length, dpi, 254)); };
    const QSize sheet(dots(tenths.width()), dots(tenths.height()));
    const QSizeF inches = QSizeF(tenths) / 254;
    if (paperIndex >= 0 && size_t(paperIndex) < driver.papers.size() &&
        driver.papers[size_t(paperIndex)].marginDpi > 0) {
        const DriverPaper &paper = driver.papers[size_t(paperIndex)];
        const QMargins &known = landscape ? paper.across : paper.upright;
        const auto scaled = [&](int margin) { return int(scaleHalfEven(margin, dpi, paper.marginDpi)); };
        const QMargins margins(scaled(known.left()), scaled(known.top()), scaled(known.right()),
                               scaled(known.bottom()));
        if (const QSize inner = sheet.shrunkBy(margins); !inner.isEmpty())
            return {inner, margins, inches.shrunkBy(QMarginsF(known) / paper.marginDpi)};
    }
    const int quarter = int(scaleHalfEven(dpi, 1, 4)), half = int(scaleHalfEven(dpi, 1, 2));
    return {sheet - QSize(half, half), {quarter, quarter, quarter, quarter}, inches - QSizeF(0.5, 0.5)};
}

int resolutionOf(const Driver &driver, int index)
{
    if (driver.resolutions.empty())
        return 0;
    const bool isKnown = index >= 0 && size_t(index) < driver.resolutions.size();
    return driver.resolutions[isKnown ? size_t(index) : 0].height();
}

CustomLimits customLimits(const Driver &driver, bool landscape)
{
    const auto upper = [](int limit) { return limit <= 0 ? LargestCustomSide : std::min(limit, LargestCustomSide); };
    CustomLimits limits{customSize(driver.smallest), {upper(driver.largest.width()), upper(driver.largest.height())}};
    limits.largest = limits.largest.expandedTo(limits.smallest);
    if (landscape) {
        limits.smallest.transpose();
        limits.largest.transpose();
    }
    return limits;
}

QSize heldCustomSize(const CustomLimits &limits, const QString &width, const QString &length)
{
    return {std::clamp(intOr(width, 0), limits.smallest.width(), limits.largest.width()),
            std::clamp(intOr(length, 0), limits.smallest.height(), limits.largest.height())};
}
