#pragma once

#include "entry/pagechecks.h"
#include "printing/printdialog.h"
#include "store/projectsession.h"
#include "window/commands.h"
#include "window/pagecanvas.h"
#include "window/windowhost.h"

#include <QMainWindow>

class DocumentRun;
class FieldEditor;
class FieldPanel;
class QScrollArea;

// The files behind a data entry, for a program that keeps what is typed. An error that is not silent is shown by the
// window; nothing has changed then.
class EntryHost
{
public:
    virtual ~EntryHost() = default;

    // Another project and its data in place of the open one, which the window has closed; without a name it is asked
    // for. After a success the session holds the project, and DataFile its data.
    virtual Result<> OpenProject(const QString &fileName = {}) = 0;
    virtual Result<> SaveProject() = 0;
    virtual Result<> SaveProjectAs() = 0;
    virtual void CloseProject() = 0; // without a question
    virtual QStringList recentProjects() const { return {}; }

    // Told before the first change since the data were loaded or saved: what a killed program leaves is worth keeping
    // from then on.
    virtual void setDataModified(bool modified) = 0;
    virtual bool DataModified() const = 0;

    QString DataFile;      // of the open project
    bool readOnly = false; // the data are shown, printed and exported, not typed
};

// Documents are typed here page by page, on the form as it is printed. One editor lies over the current field; a panel
// lists the fields of its label, and has the editor of those that the page doesn't show.
class TFrmEntry : public QMainWindow
{
    Q_OBJECT
public:
    // Without files it is a trial: what is typed ends with the window.
    TFrmEntry(ProjectSession &session, WindowHost &host, EntryHost *files = nullptr, QWidget *owner = nullptr);
    ~TFrmEntry() override;

    QString DataFile; // of a trial

    // Loads the data of the open project and shows the first page of the kind that the program is at. False when there
    // is nothing to show, which has been told; the window stays.
    bool OpenDataFile();

    int pageCount() const { return document ? document->pageCount() : 0; }
    const FieldPosition &position() const { return at; } // the field being typed

    // Each takes over what was typed. An error says why the field or the page can't be left; the field is selected
    // then.
    Result<> leaveField();
    Result<> leavePage();
    Result<> goTo(const FieldPosition &to);
    Result<> showPage(int page); // from 0
    Result<> step(int by);       // to the next field, label or page, or back

    AskPrintSettings askPrintSettings = &::askPrintSettings;

    CommandTable *commands;

signals:
    void closed();

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    friend CommandGroup entryFileCommands(TFrmEntry &entry);
    friend CommandGroup entryPageCommands(TFrmEntry &entry);

    void UpdateMenus();
    void fillRecentProjects();
    bool mayType() const { return document && !(files && files->readOnly); }
    bool isTyped(const FieldPosition &field) const;
    std::optional<FieldPosition> nextField(FieldPosition from, int by) const;
    void clear();
    void drawPage();
    void compose(Canvas &canvas);
    void paintMarks(QPainter &painter) const;
    void edit(FieldPosition field);
    void dropEditor();
    void placeEditor();
    const FieldPlace *placeOf(const FieldPosition &field) const;
    QRect onPage(const QRect &box) const; // 1/96 inch
    void click(QPoint point);
    void typed();
    Result<> store(const QString &value, bool keepsText = false);
    Result<> refuse(const EntryFault &fault);
    // For what goes on all the same: text and cursor stay as they are, and a value that is refused stays out, which is
    // told.
    void takeWhatFits();
    void showEditor(); // scrolls to it

    Result<> open(const QString &fileName);
    Result<> save(bool as);
    Result<> CloseProject(); // asks what becomes of changes
    Result<> insertPage();
    Result<> deletePage();
    Result<> choosePage();
    Result<> checkAll(); // the pages, before they leave the program
    Result<> withFilled(const std::function<Result<>(const QString &dataFile)> &work);
    Result<> runDocument(const QString &dataFile, const std::function<Result<>(DocumentRun &run)> &work);
    Result<> withDocument(const std::function<Result<>(DocumentRun &run)> &work);
    Result<> print();
    Result<> exportPages();
    Result<> sendData();

    ProjectSession &session;
    WindowHost &host;
    EntryHost *const files;
    QWidget *const hostWindow;
    const RunParameters asked; // given back when the window closes

    std::unique_ptr<TypedDocument> document;
    FieldPosition at;
    QList<FieldPosition> typedNow; // on the page that is shown
    std::vector<FieldPlace> places;
    int drawnDpi = 96;
    QString trouble;

    QScrollArea *fundo;
    PageCanvas *page;
    FieldPanel *panel;
    FieldEditor *editor = nullptr;
    QMenu *recent = nullptr;
};

// Opens the window before the host's, with sample data, until it is closed.
void showTrialEntry(WindowHost &host, ProjectSession &session, const QString &dataFile);
