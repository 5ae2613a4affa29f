#pragma once

#include "host/host.h"
#include "platform/archive.h"
#include "platform/dataset.h"
#include "store/objectcounters.h"
#include "store/undojournal.h"
#include "store/workfolder.h"

#include <future>

struct UnsavedProject;

enum class ArchiveKind { Design, Run, Filler, Document, FormTemplate }; // .lvd .lvr .lvf .qdx, and TABLES/Fnnnn

QByteArray archivePassword(ArchiveKind kind);
// Also one that was written where the installation had no password of its own, or not yet.
Result<Archive> openArchive(const QString &file, ArchiveKind kind);
ArchiveKind archiveKindOf(const QString &fileName); // by its extension

// What the user is asked before new settings make the printable area smaller; empty when they don't.
QString reducedAreaQuestion(const ProjectRecord &now, const ProjectRecord &next);

// The open project of a program: its tables in memory, its work folder, and the archives it comes from and goes to.
class ProjectSession
{
public:
    explicit ProjectSession(Host &host);
    ~ProjectSession(); // closes the work folder
    ProjectSession(const ProjectSession &) = delete;

    // A new project without rows, or one from an archive, in a free work folder. A project that was open stays when
    // this fails. Then OpenProjectTables.
    Result<> CreateProjectTables();
    // OpenProjectFile becomes the design archive that belongs to the file. A form template is TABLES/Fnnnn.
    Result<> UnpackProject(const QString &fileName, ArchiveKind kind = ArchiveKind::Design, int templateNumber = 1);

    // Opens the datasets, takes over older versions and counts the objects.
    Result<> OpenProjectTables();

    // The first rows of a new project: the project's row as given, and the page "PAGE1" between its smallest margins.
    Result<> addFirstRows(const ProjectRecord &project);

    // Other settings for the open project, as its dialog gives them. Where the printable area or the margins leave
    // less room than before, or other room, the cells of all pages are fitted again.
    Result<> changeProject(const ProjectRecord &project);

    // Writes the archive ".lvd" and compiles ".lvr" and, when data entry is allowed, ".lvf" beside it. A failure
    // leaves the old archives as they were; the project stays open either way. When another program has changed the
    // open archive since it was opened or saved here, the user is asked; "Não" gives up silently.
    Result<> SaveProject(const QString &fileName);
    // For saving that nobody has asked for: false when the archive was changed so. The user is told once.
    bool mayReplaceUnasked();
    // Packs the work folder as it is into one archive, as the runtime and the filler write theirs back.
    Result<> packWorkFolder(const QString &fileName, ArchiveKind kind);
    Result<std::vector<ArchiveEntry>> workFolderEntries() const; // with the tables as they are now

    // From time to time: what isn't saved yet outlives a killed program, until the project is saved or closed. Nobody
    // waits while it is written; the answer is how that went the last time.
    Result<> keepUnsaved();
    void forgetUnsaved(); // it was saved
    Result<> OpenUnsaved(const UnsavedProject &left);

    void CloseWorkFolder();

    // "lvwdefault.idw" in the work folder: the pages and fields as the conversion and the editors read them.
    Result<> WriteLayoutIndex();
    // "default.txt" in a folder: a data file of one document with the sample values of the fields.
    Result<> WriteSampleDataFile(const QString &folder);

    bool isOpen() const { return !folder.path().isEmpty(); }
    const QString &workFolder() const { return folder.path(); }
    const ProjectTables &tables() const { return open; }
    ProjectContent content() const { return readProject(open); }

    Host &host;
    // Page is in the order of pages; Fields and Objects follow its row, and ImageItem follows ImageList.
    Dataset Project, Page, Fields, Objects, ObjectsNames, ImageList, ImageItem;

    ObjectCounters PageCounters;
    UndoJournal Journal;
    bool Modified = false; // changes that are not saved yet
    bool Saving = false;
    QString FormName;
    QString OpenProjectFile;      // the archive that it belongs to; empty for one without a name
    QString InstanceFolderSuffix; // of an unattended run with a work folder of its own

private:
    void calculateColumns();
    void countObjects();
    void renumberObjects();
    bool holdsTypedData(const QString &filler) const;
    Result<ProjectTables> readTables(const QString &from) const;
    Result<WorkFolder> takeFolder();
    void setOpen(WorkFolder &&taken, ProjectTables &&tables);

    WorkFolder folder;
    ProjectTables open;
    QByteArray archiveSeen; // fingerprint of the open design archive, as it was opened or saved here
    bool toldOfChange = false;
    std::future<Result<>> keeping;
    std::pair<quint64, QDateTime> kept; // how the tables and files were then
};
