#pragma once

#include "host/host.h"
#include "output/runtime.h"
#include "window/commands.h"
#include "window/windowhost.h"

#include <QMainWindow>

class QLabel;

namespace lvrun {

// A run with windows; a signal ends it as its Cancel does.
class RunHost : public WindowHost
{
public:
    bool cancelRequested() override;
};

// The small runtime for people: opens a project and shows its documents.
class TFrmMain : public QMainWindow
{
    Q_OBJECT
public:
    // Arguments that hold for every project: the kind of command file.
    explicit TFrmMain(WindowHost &host, const QStringList &arguments = {});

    Result<> OpenProject(QString fileName = {}); // without a name it is asked for
    Result<> CloseProject();
    Result<> Preview();
    Result<> configureProject();
    bool isOpen() const { return !projectFile.isEmpty(); }

    CommandTable *commands;

signals:
    void closed();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    QString askProject(bool mayBeDocument = false);
    void UpdateMenus();
    void fillRecentProjects();

    WindowHost &host;
    const QStringList arguments;
    QString projectFile, description;
    QMenu *files;
    QLabel *hint; // what to do in an empty window
};

} // namespace lvrun
