#pragma once

#include "engine/pagedata.h"
#include "engine/pagefaults.h"
#include "render/drawingrecords.h"
#include "render/renderers.h"

#include <QDateTime>

#include <memory>

// How the pages of a run are put on a canvas. It stays the same for all of them.
struct PageView
{
    int dpiX = 600, dpiY = 600;
    QPoint margins;         // in dots, taken off every position: what the printer can't reach
    QPoint offset;          // of a print job, in 1/10 mm
    bool toPrinter = false; // objects marked 'P' stay away
    enum Pass {
        Everything,
        OnlyData,
        OnlyFixed,
        OverMask, // the data, on sheets that have the fixed objects, the grid and the frame already
        Form      // what stays the same for a system that fills in the data itself: fields without their values too
    } pass = Everything;
    bool oneCell = false;                              // of a sheet of labels the first alone, without grid and frame
    bool upsideDown = false;                           // a sheet that the printer takes the other way round
    bool withPlaces = false;                           // for data entry: where the fields are on the page
    QDateTime runStart = QDateTime::currentDateTime(); // the date and time that documents show
};

// An object that shows a field, in dots of the canvas.
struct FieldPlace
{
    int record = 1; // from 1
    int slot = 0;   // position in PageLayout::fields
    QRect box;
    QList<GroupOption> options; // of a GroupBox
};

// What drawing a page gives back.
struct PageOutcome
{
    std::vector<PageFault> faults; // of visible objects alone
    void tell(FaultKind kind, const QString &text, const QString &about = {}) { faults.push_back({kind, text, about}); }
    QStringList faultTexts() const; // each once, though several records may have it
    // In dots of the canvas, from top to bottom and from left to right.
    QList<QRect> markedRegions; // of the texts that a preview steps through
    QList<QRect> searchHits;
    std::vector<FieldPlace> fieldPlaces; // from bottom to top, when they were asked for; hidden objects have none
};

// Pictures that data files name. They are shared by all pages being drawn, so that a logo goes into a file once; those
// that nobody has asked for lately are let go.
class PictureFiles
{
public:
    PictureFiles();
    ~PictureFiles();
    // Null when there is none or it can't be read; the fault tells why a file that is there can't.
    Picture get(const QString &path, QString *fault = nullptr);
    // As a data file names it: "@" and the name of a file in the project's work folder, or any path.
    Picture named(const QString &name, const QString &workFolder, QString *fault = nullptr);
    void forget(); // before files are read again that may have changed

private:
    struct Store;
    std::unique_ptr<Store> store;
};

// A picture file as an object shows it. With a fallback the picture "none.bmp" stands for one that can't be read.
Result<Picture> LoadImage(const QString &path, bool useFallback);

// How pages go out that nobody draws: to be shown elsewhere, or as data for other programs, which get all fields.
enum class CopiedAs : char { Pages, Data };

// Draws the pages of a document. One painter for each thread; they share what they are given and change nothing of it.
class PagePainter
{
public:
    PagePainter(const ProjectLayout &layout, const PageIndex &index, PictureFiles &pictures);
    PagePainter(PagePainter &&) noexcept;
    ~PagePainter();

    // Page numbers count from 0. The error says what is wrong with the page's data; nothing is drawn then.
    Result<PageOutcome> DrawPage(int page, const PageView &view, Canvas &canvas);
    Result<const PageData *> ParsePage(int page); // its values alone, until the next call
    // What the customer's data don't say, of a page that goes out without being drawn.
    Result<PageOutcome> misreadValues(int page, CopiedAs as);
    // Whether a page holds a text, letter case ignored: in its data alone, or in what its objects show. Drawing
    // commands have to be drawn to be searched: a page that has any may hold it.
    Result<bool> PageContainsText(int page, const QString &text, bool dataOnly, const QDateTime &runStart);

    RenderState render; // search settings, and what renderers keep between pages

private:
    struct Private;
    std::unique_ptr<Private> d;
};
