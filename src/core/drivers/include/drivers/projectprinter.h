#pragma once

#include "drivers/driver.h"
#include "store/records.h"

// A project's printer settings as places in the lists of a driver.
struct PrinterChoice
{
    int paper = 0;
    QSize custom{};         // upright, for the paper whose size the user chooses
    bool landscape = false; // only where the driver can
    int tray = 0, otherTray = 0;
    bool interleave = false; // both trays by turns
    int every = 1;
    int resolution = 0; // one behind the last: see resolutionOf
    int duplex = 255;
    int copies = 1;
};

bool isCustom(const Driver &driver, const PrinterChoice &choice);
QSize paperOf(const Driver &driver, const PrinterChoice &choice); // 1/10 mm, as it lies
QStringList resolutionNames(const Driver &driver);

// What the driver offers of a project's settings, and its first or own of everything else.
PrinterChoice printerChoice(const Driver &driver, const ProjectRecord &project);
// Writes the choice into the project, with the paper's size and margins. Without known margins they are a quarter of an
// inch, and the answer is false.
bool setPrinter(ProjectRecord &project, const Driver &driver, const PrinterChoice &choice);
