/*
 * Translates between a project's stored printer settings and a choice given as places in a
 * driver's lists. printerChoice() reads a project into such a choice, replacing what the driver
 * doesn't offer, and setPrinter() writes a choice back with the sizes and margins that follow from
 * it. Papers are measured in tenths of a millimetre, the project's layout in pixels at 96 per
 * inch.
 */
#include "drivers/projectprinter.h"

#include "platform/rounding.h"
#include "store/projectvalues.h"

#include <algorithm>

namespace {

constexpr int OfferedResolution = 1200; // of the default driver, beside those of its row

bool isDefault(const Driver &driver)
{
    return driver.name == QLatin1String(DefaultDriverName);
}

// The last one that fits, or the first of all.
template <class Items, class Fits> int placeOf(const Items &items, const Fits &fits)
{
    // Searching from the end, a hit at places 1 and 3 of five gives 4 - 1 = 3. An empty list gives
    // 0 too, so the place must still be checked before it is used.
    const auto found = std::find_if(items.rbegin(), items.rend(), fits);
    return found == items.rend() ? 0 : int(items.rend() - found) - 1;
}

int trayCode(const Driver &driver, int place)
{
    // A negative place turns into a huge size_t and so gets 0 as well.
    return size_t(place) < driver.trays.size() ? driver.trays[size_t(place)].code : 0;
}

} // namespace

bool isCustom(const Driver &driver, const PrinterChoice &choice)
{
    return size_t(choice.paper) < driver.papers.size() && driver.papers[size_t(choice.paper)].code == CustomPaper;
}

QSize paperOf(const Driver &driver, const PrinterChoice &choice)
{
    // The default QSize counts as empty, which is how setPrinter() notices a paper that doesn't
    // exist.
    if (size_t(choice.paper) >= driver.papers.size())
        return {};
    const QSize upright = isCustom(driver, choice) ? choice.custom : driver.papers[size_t(choice.paper)].tenths;
    return choice.landscape ? upright.transposed() : upright;
}

QStringList resolutionNames(const Driver &driver)
{
    QStringList names;
    for (const QSize &dpi : driver.resolutions)
        names += QStringLiteral("%1/%2").arg(dpi.width()).arg(dpi.height());
    // This name's place is one past the driver's own resolutions; printerChoice() and setPrinter()
    // use that place for it.
    if (isDefault(driver))
        names += QStringLiteral("%1/%1").arg(OfferedResolution);
    return names;
}

PrinterChoice printerChoice(const Driver &driver, const ProjectRecord &project)
{
    PrinterChoice choice;
    choice.paper = placeOf(driver.papers, [&](const DriverPaper &paper) { return paper.code == project.paperSize; });
    choice.landscape = project.orientation == 2 && driver.landscape != 0;

    const CustomLimits limits = customLimits(driver, false);
    for (const DriverPaper &paper : driver.papers)
        if (paper.code == CustomPaper)
            choice.custom = paper.tenths;
    // The project keeps the size as the page lies, the choice keeps it upright, so a landscape one
    // is turned back.
    QSize stored(project.widthMm, project.heightMm);
    if (project.orientation == 2)
        stored.transpose();
    // The size passes only if forcing it into the limits changes nothing: with a smallest width of
    // 900, 800 would become 900 and be refused. The driver's own custom size then stays.
    if (project.paperSize == CustomPaper && stored == stored.expandedTo(limits.smallest).boundedTo(limits.largest))
        choice.custom = stored;

    const TBinSource bins = DecodeBinSource(project.binSource);
    choice.tray = qMax(0, trayPlace(driver.trays, bins.Bin));
    choice.otherTray = qMax(0, trayPlace(driver.trays, bins.AuxBin));
    choice.interleave = bins.Interleave;
    choice.every = std::clamp(bins.Every, 1, 9);

    if (driver.duplex && project.duplex >= 1 && project.duplex <= 3)
        choice.duplex = project.duplex;
    // The inner maximum keeps the upper bound from falling below 1, for which std::clamp is
    // undefined.
    choice.copies = std::clamp(project.copies, 1, std::max(1, driver.copies));
    // For the default driver the added resolution comes before any equal one in its list.
    // Otherwise the vertical value is compared, and the first is taken if none fits.
    choice.resolution =
        isDefault(driver) && project.resolution == OfferedResolution
            ? int(driver.resolutions.size())
            : placeOf(driver.resolutions, [&](const QSize &dpi) { return dpi.height() == project.resolution; });
    return choice;
}

bool setPrinter(ProjectRecord &project, const Driver &driver, const PrinterChoice &choice)
{
    const QSize paper = paperOf(driver, choice);
    // Leaves the project untouched. Past this check the paper's place is known to be valid, so the
    // list is indexed freely below.
    if (paper.isEmpty() || driver.resolutions.empty())
        return false;
    const int dpi = resolutionOf(driver, choice.resolution);
    const PrintableArea area = printableArea(driver, choice.paper, dpi, choice.landscape, paper);
    // From printer dots to pixels: 4800 dots at 600 dpi are 8 inches, so 768.
    const auto pixels = [dpi](int dots) { return int(scaleHalfEven(dots, 96, dpi)); };

    project.printerDriver = driver.name;
    project.resolution = size_t(choice.resolution) < driver.resolutions.size() ? dpi : OfferedResolution;
    project.paperSize = driver.papers[size_t(choice.paper)].code;
    project.paperName = driver.papers[size_t(choice.paper)].name;
    project.orientation = choice.landscape ? 2 : 1;
    project.widthMm = paper.width();
    project.heightMm = paper.height();
    // 254 tenths of a millimetre are one inch, so a width of 2100 gives 794.
    project.width = int(scaleHalfEven(paper.width(), 96, 254));
    project.height = int(scaleHalfEven(paper.height(), 96, 254));
    project.widthUtil = pixels(area.size.width());
    project.heightUtil = pixels(area.size.height());
    project.topMin = pixels(area.margins.top());
    project.bottomMin = pixels(area.margins.bottom());
    project.leftMin = pixels(area.margins.left());
    project.rightMin = pixels(area.margins.right());
    // Each margin may grow to a third of what the smallest ones leave: a height of 1123 with 20
    // above and below gives 1083 / 3 = 361.
    project.topMax = project.bottomMax = int(scaleHalfEven(project.height - project.topMin - project.bottomMin, 1, 3));
    project.leftMax = project.rightMax = int(scaleHalfEven(project.width - project.leftMin - project.rightMin, 1, 3));
    // Codes are stored, not places, and printerChoice() looks the places up again.
    project.binSource = EncodeBinSource({.Bin = trayCode(driver, choice.tray),
                                         .AuxBin = trayCode(driver, choice.otherTray),
                                         .Interleave = choice.interleave,
                                         .Every = choice.every});
    project.duplex = choice.duplex;
    project.copies = choice.copies;
    // The project is already filled in here, so unlike the early return, false doesn't mean that
    // nothing changed.
    return driver.papers[size_t(choice.paper)].marginDpi > 0;
}
