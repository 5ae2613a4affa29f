#pragma once

#include "engine/pageindex.h"
#include "store/projectsession.h"
#include "transfer/ftp.h"

#include <functional>
#include <optional>
#include <thread>

// Where the data of an open archive came from. Saving writes them back there; without either they live in the archive
// alone.
struct DataOrigin
{
    QString file{};                     // of this machine
    std::optional<FtpCommand> server{}; // without a password when it has to be asked for

    bool isOutside() const { return !file.isEmpty() || server; }
};

// How files travel to and from a server. The errors hold the answers of the transfer.
struct DataServer
{
    std::function<Result<>(const FtpCommand &command)> transfer{};
    std::function<bool(FtpCommand &command)> askPassword{}; // false: given up
};

// An archive that an operator fills in: where its data come from, and where they go. What can't be written leaves the
// project open with all that was typed, and what was typed outlives a program that is killed.
class FillerSession
{
public:
    FillerSession(ProjectSession &project, DataServer server = {});

    // In place of the open project, whose changes are lost. Who opened it last may have left data that were never
    // saved: the answer is whether they are gone on with, and no other data are wanted then.
    Result<bool> OpenProject(const QString &fileName);
    bool isOpen() const { return !ProjectArchive.isEmpty(); }
    // What was not saved is given up, unless saving has failed: then whoever opens the archive next is asked, as after
    // a kill. The file that the data came from still has the old ones.
    void CloseProject();

    // Other data than those of the archive. When they don't fit the project's pages, all stays as it was.
    Result<> useFile(const QString &fileName);
    Result<> useServer(const FtpCommand &command);

    // Into the archive, the same one or another, and back to where the data came from. Somebody else's changes are
    // replaced only when the operator says so. Data that are in the archive but not back there stay modified.
    Result<> SaveProject(const QString &fileName = {});

    // Before the first change, so that it outlives a kill.
    void setDataModified(bool modified);
    bool DataModified() const { return modified; }

    QString DataFile() const; // "default.txt" in the work folder
    const DataOrigin &DataFileOrigin() const { return origin; }
    QString ProjectArchive; // the open one

    static ArchiveKind archiveKind(const QString &fileName); // by its name's first letters

private:
    Result<> open(const QString &fileName);
    Result<> MakeDefaultDataFile();
    using Pages = std::unique_ptr<const ProjectLayout>;
    Pages pages() const;
    Result<PageIndex> read(const QString &fileName, const ProjectLayout &layout) const;
    Result<> CheckDataFileLines(const QString &fileName) const;
    Result<> take(const QString &fetched, const DataOrigin &from);
    Result<bool> takeUnsavedData();
    Result<> writeArchive(const QString &fileName);
    Result<> writeBack();
    void announceData();

    Host &host;
    ProjectSession &project;
    const DataServer server;
    DataOrigin origin;
    QByteArray archiveSeen, originSeen;    // what was in them when this program read or wrote them last
    bool modified = false, isOwed = false; // owed: the last save failed
    std::jthread keeper;                   // brings what is typed onto the disk
};
