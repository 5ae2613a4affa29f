#pragma once

#include "output/exportrun.h"
#include "output/pagemarks.h"
#include "output/printjob.h"
#include "output/textsearch.h"
#include "printing/printdialog.h"
#include "window/commands.h"
#include "window/pagecanvas.h"
#include "window/windowhost.h"

#include <QMainWindow>

class QLabel;
class QScrollArea;
class TFrmLocPage;

// Shows the documents of a run page by page. From here they are printed, exported and searched. While it is open the
// host's messages and progress stand before it.
class TFrmPreview : public QMainWindow
{
    Q_OBJECT
public:
    enum Zoom { Fitted = 135 }; // "All": the printable part as wide as the window; the others are percentages

    TFrmPreview(DocumentRun &document, ProjectSession &session, WindowHost &host, QWidget *owner = nullptr);
    ~TFrmPreview() override;

    // Loads the documents and shows the first page of the layout page that the program is at. False when there is
    // nothing to show, which has been told; the window stays for another data file.
    bool StartRun();

    int pageCount() const { return document.pageCount(); }
    int currentPage() const { return CurrentPage; } // from 1; 0 without documents
    void showPage(int page);
    int zoom() const { return ZoomCode; }
    void setZoom(int code);
    const PageMarks &shownMarks() const { return marks; }

    AskPrintSettings askPrintSettings = &::askPrintSettings;

    CommandTable *commands;

signals:
    void closed();

protected:
    void closeEvent(QCloseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    friend CommandGroup previewFileCommands(TFrmPreview &preview);
    friend CommandGroup previewPageCommands(TFrmPreview &preview);
    friend CommandGroup previewZoomCommands(TFrmPreview &preview);
    friend CommandGroup previewKeyCommands(TFrmPreview &preview);

    bool load(const std::function<bool()> &start);
    void UpdateNavigation();
    void drawPage();
    void compose(Canvas &canvas);
    bool hasOtherData() const; // than when it was opened
    void tellTrouble();
    void paintMarks(QPainter &painter) const;
    double fittingScale() const;
    QRectF onPage(const QRect &mark) const;

    Result<> chooseDataFile();
    Result<> fetchDataFile();
    Result<> openDataFile(const QString &file);
    bool readsFiles() const; // not a database
    Result<> saveAs();
    Result<> print();
    Result<> printByLots();
    Result<> exportSheets();
    Result<> exportPages();
    Result<> SendDocuments(bool MultiFile);
    Result<> configureMail();
    Result<> choosePage();

    bool showsMarks() const { return ZoomCode >= 100; } // smaller pages are too small to point at
    void markAt(QPoint at);
    Result<> stepRegion(bool forward);
    void clearMarks();
    void scrollToRegion();
    Result<> Localizar();
    Result<> FindText(bool NewSearch);
    void centreHit();

    DocumentRun &document;
    ProjectSession &session;
    WindowHost &host;
    QWidget *const hostWindow;
    const RunParameters asked; // given back when the window closes
    std::shared_ptr<const SourceFile> source;
    bool lacksSheets = false; // of the last print, which failed or was cancelled

    std::optional<PagePainter> painter;
    int CurrentPage = 0;
    int ZoomCode, ShownZoom;
    int drawnDpi = 96;
    PageMarks marks;
    TextQuery query;
    QString trouble, told; // what is wrong with the page, and what was told last
    bool isMissing = false;
    QString savedIn;
    FtpCommand dataServer; // where a data file was fetched last

    QScrollArea *fundo;
    PageCanvas *page;
    QLabel *Label2;
    TFrmLocPage *locPage = nullptr; // keeps its list until the window closes
};

// Loads the documents of a run and shows them until the window is closed, before the host's. False when there were none
// to show.
bool showPreview(WindowHost &host, DocumentRun &document, ProjectSession &session);
