#pragma once

#include "platform/printers.h"
#include "platform/stop.h"

// A file that is printed without a project, since its first line says so: "@COMMAND@ BYPASS" or "@COMMAND@ WINDOWS".
struct PassThrough
{
    QString file;
    qint64 start = 0;        // behind that line
    bool isText = false;     // laid out as plain text; else the printer gets the bytes as they are
    bool deleteFile = false; // once the print system has taken all of it
};

// The printers that can take it, and the one of that name among them.
std::vector<PrinterDescription> printersFor(const PassThrough &what, PrintSystem &system = printSystem());
const PrinterDescription *printerNamed(const std::vector<PrinterDescription> &printers, const QString &name);

// All or nothing: a job that isn't whole is never printed. A silent error when it was given up.
struct PassThroughJob
{
    PrinterDescription printer;
    int copies = 1;    // of a text
    QString pdfFile{}; // of a text on the PDF printer
    std::function<bool()> givenUp = stopRequested;
};
Result<> printPassThrough(const PassThrough &what, const PassThroughJob &job, PrintSystem &system = printSystem());
