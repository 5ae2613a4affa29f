#pragma once

#include "entry/fillersession.h"
#include "lvfiller/arguments.h"
#include "typing/entrywindow.h"

namespace lvfiller {

// The program behind the entry window, which is all that its operator sees: what it opens, saves and closes, and where
// the data come from and go.
class TFrmMain : public WindowHost, public EntryHost
{
public:
    TFrmMain();
    ~TFrmMain() override;

    // What the program was started with. An error ends it, and has been told when it is silent.
    Result<> OpenFromCommandLine(const Arguments &arguments);
    void Preview(); // shows the entry window, with the project when there is one

    Result<> OpenProject(const QString &fileName = {}) override;
    Result<> SaveProject() override;
    Result<> SaveProjectAs() override;
    void CloseProject() override;
    QStringList recentProjects() const override;
    void setDataModified(bool modified) override;
    bool DataModified() const override { return files.DataModified(); }

    TFrmEntry *entryWindow() { return FrmEntry.get(); }

private:
    Result<> chooseData();
    DataServer dataServer();
    Result<> transfer(const FtpCommand &command);
    void opened();

    ProjectSession project;
    FillerSession files;
    Arguments::Mode EntryMode = Arguments::AsArchived;
    FtpCommand lastServer;               // is offered again
    std::unique_ptr<TFrmEntry> FrmEntry; // goes first: it shows the project
};

} // namespace lvfiller
