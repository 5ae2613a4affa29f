#pragma once

#include "entry/typeddocument.h"
#include "store/projectsession.h"
#include "window/commands.h"
#include "window/pagecanvas.h"
#include "window/windowhost.h"

#include <QMainWindow>

class QScrollArea;

// The files behind a data entry, for a program that keeps what is typed. Each asks and tells by itself; a silent error
// was given up, and nothing has changed then. After a success the session holds the project and DataFile its data.
class EntryHost
{
public:
    virtual ~EntryHost() = default;

    // Another project and its data in place of the open one, which the window has closed; without a name it is asked
    // for.
    virtual Result<> OpenProject(const QString &fileName = {}) = 0;
    virtual Result<> SaveProject() = 0;
    virtual Result<> SaveProjectAs() = 0;
    virtual void CloseProject() = 0; // without a question
    virtual QStringList recentProjects() const { return {}; }

    // Told before the first change since the data were loaded or saved, and with false behind a save: what a killed
    // program leaves is worth keeping in between.
    virtual void setDataModified(bool) {}

    QString DataFile; // of the open project
    bool DataModified =
        false;             // there is something to save from the start: data of another file, or of a killed program
    bool readOnly = false; // the data are shown, printed and exported, not typed
};

// Documents are typed here page by page, on the form as it is printed.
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

    bool DataModified() const { return modified; }
    int pageCount() const { return document ? document->pageCount() : 0; }
    int currentPage() const { return CurrentPage; } // from 1; 0 without a document

    CommandTable *commands;

signals:
    void closed();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    ProjectSession &session;
    WindowHost &host;
    EntryHost *const files;
    QWidget *const hostWindow;

    std::unique_ptr<TypedDocument> document;
    int CurrentPage = 0;
    bool modified = false;

    QScrollArea *fundo;
    PageCanvas *page;
};
