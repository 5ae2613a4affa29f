#pragma once

#include "platform/dataset.h"
#include "platform/printers.h"

#include <QMargins>
#include <QSizeF>

// The family's own driver: a row of the catalogue that can be neither deleted nor changed, and the pattern for printers
// that can't be asked.
inline constexpr char DefaultDriverName[] = "Lumivarta Driver";
inline constexpr int CustomPaper = 256; // the code of the paper whose size the user chooses
inline constexpr int SmallestCustomSide = 508, LargestCustomSide = 5080; // 1/10 mm

struct DriverPaper
{
    int code = 0;
    QString name;
    QSize tenths;                 // 1/10 mm, upright
    int marginDpi = 0;            // of the margins; 0: they are not known
    QMargins upright{}, across{}; // unprintable, in dots
};

// A row of the printer catalogue: what a project can be set up for.
struct Driver
{
    QString name;
    std::vector<DriverPaper> papers;
    std::vector<TrayDescription> trays;
    std::vector<QSize> resolutions; // horizontal and vertical dpi
    bool duplex = false;
    int copies = 1;
    QSize largest, smallest; // of custom paper, 1/10 mm; 0 where the driver doesn't say
    int landscape = 90;      // degrees from upright to across; 0 when it can't
    bool downloadFont = true, bitmapFont = true, raster = true, plotter = true;
};

Driver driverFrom(const Row &row);
void writeDriver(Dataset &drivers, const Driver &driver); // into the row under the cursor, without posting it

// Asks a printer for all that the catalogue keeps. Papers longer than 999.9 mm have no room there.
Result<Driver> captureDriver(const PrinterDescription &printer);

// What a driver can print of a paper, in dots of a resolution.
struct PrintableArea
{
    QSize size;
    QMargins margins;
    QSizeF inches;
};
// The paper as it lies, in 1/10 mm. Where the catalogue doesn't know the margins they are a quarter of an inch.
PrintableArea printableArea(const Driver &driver, int paperIndex, int dpi, bool landscape, QSize tenths);

// The vertical dpi of an entry in the list of resolutions. The default driver is offered one more, "1200/1200", which
// counts like its first.
int resolutionOf(const Driver &driver, int index);

// The sizes that a user can choose, and a typed size held within them. An empty field gives the smallest.
struct CustomLimits
{
    QSize smallest, largest;
};
CustomLimits customLimits(const Driver &driver, bool landscape);
QSize heldCustomSize(const CustomLimits &limits, const QString &width, const QString &length);
