#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

// What is known of each stands in host/exportformats.h.
enum class ExportFormat : int { None = -1, Data, Bmp, Gif, Pdf, Qdx, QdxData, Last = QdxData };

// What a run is asked to do. The defaults are those of the designer's preview; the runtime fills them from its command
// line and its command file. -1, empty texts and what is neither yes nor no mean "not given".
struct RunParameters
{
    int RunMode = 0;     // 0 preview, 1 print, 2 export, 3 configuration
    int PreviewKind = 0; // 2: the preview is made as PDF files through the runtime's queue
    QString ProjectFile; // archive of the run; log lines and the error page name it
    QString DataFile;
    QString DataFileFolder;                  // where the file dialog starts
    std::optional<bool> AllowDataFileChoice; // a preview may open another one, unless this says no
    std::optional<bool> ValidateData;        // every value is checked when the data are loaded
    std::optional<bool> KeepDataFile;        // no: the run takes DataFile, and deletes it when all is out

    QString InstanceFolderSuffix; // of a work folder of its own

    QString ScriptParameters; // a line "NAME=value" for each
    QString SqlUser, SqlPassword, SqlDatabase;

    QString PrinterName;      // empty: the system's default printer
    QString PrintFileName;    // print into this file instead
    bool OnlyOnPaper = false; // and into none
    int ObjectsMode = -1;     // 0 all objects, 1 those with data, 2 overlay
    int Bin1 = -1, Bin2 = -1;
    std::optional<bool> Interleave;
    int InterleaveCount = -1;
    QString BonecaBin; // trays by page and copy: "PAGE.1=7:finish,..."
    int Duplex = -1;   // 1 simplex, 2 vertical, 3 horizontal, 255 the printer's own setting
    int Copies = -1;
    int OffsetX = -1, OffsetY = -1;          // 1/10 mm
    std::optional<bool> PrintEven, PrintOdd; // no leaves these pages out
    int SplitPages = -1;                     // one exported file for every so many pages
    int FirstPage = -1, LastPage = -1;       // from 1

    ExportFormat ExportType = ExportFormat::None;
    QString ExportLocation;    // a file, or "FTP:..." or "MAILTO:..."
    int ExportResolution = -1; // 0 to 3: 96, 144, 192, 288 dpi
    QString ExportPdfPassword;
    int ExportPalette = -1; // 0 colour, 1 monochrome

    std::optional<bool> ShowMessages; // no: unattended, errors go to the log
    bool AskScriptParameters = true;
    QString LogFileName;                // gets a line about every job
    QString DoneFile;                   // deleted when the run is over
    bool StepMode = false;              // ends a step instead of the program
    QString QueueTmpFile, QueueRunFile; // of the queue of previews
    int CurrentPageCode = 0;            // CODPAGE of the program's current page, which a preview shows first

    bool isInteractive() const { return ShowMessages.value_or(true); }
    // A user who looks at the preview: the exports ask and tell more than in an interactive print run.
    bool isInteractivePreview() const { return isInteractive() && RunMode == 0; }
};

// What the jobs of a run use: it follows from the request when the run starts, and dialogs change it.
struct JobSettings
{
    QString DataFileName; // of the document: after a conversion the converted one
    int DocPageCount = 0, DocCurrentPage = 0;
    int JobPages = 0; // 0 all, 1 the current page, 2 a range
    int JobFirstPage = -1, JobLastPage = -1;
    int JobSplitPages = -1;
    int JobBin1 = -1, JobBin2 = -1;
    std::optional<bool> JobInterleave;
    int JobInterleaveCount = -1;
    QString JobTrayList;                     // a line "PPCC=tray" for each page and copy
    int JobOffsetLeft = 0, JobOffsetTop = 0; // 1/10 mm, -500 to 500
    int JobResolution = -1;                  // dpi; -1 the project's
    QString PrintJobTitle;                   // stands before the project's name in the title of a printed job

    QString Journal; // where a delivery notes who has his; without one it makes its own

    // A lot of a long document that is printed by lots.
    bool LotPrinting = false;
    QString LotName;
    int LotFirstPage = 0, LotLastPage = 0, LotNextPage = 0;

    // What has become of them, for who ends the run.
    bool HasDoubtfulPages = false; // "<???>" and the like came out: often the form is at fault, and not the data
    bool HasOutput = false;        // of the data: on paper, in one file at least, or on its way to people
    bool HasWaiting = false;       // documents that the next delivery brings
    bool IsServerAway = false;     // from which they would go
};

// When each step of a run was, and the logs that are told of it.
struct RunSteps
{
    int StepLogLevel = 0; // number of the log "lvrun_N.log", -1 none
    int JobNumber = 0;    // number of the creation log, -1 none
    bool StepLogOn = false;
    QDateTime TimeRunStart, TimeRunEnd;
    QDateTime TimeUnpackStart, TimeUnpackEnd;
    QDateTime TimeTablesStart, TimeTablesEnd;
    QDateTime TimeDataStart, TimeDataEnd;
};
