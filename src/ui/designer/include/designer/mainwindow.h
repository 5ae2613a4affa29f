#pragma once

#include "designer/pagepicture.h"
#include "editor/commandstate.h"
#include "editor/fieldlist.h"
#include "editor/maskimport.h"
#include "editor/spacing.h"
#include "window/commands.h"
#include "window/pagecanvas.h"
#include "window/windowhost.h"

#include <QMainWindow>
#include <QPointer>
#include <QTimer>

class QComboBox;
class QDropEvent;
class QLabel;
class QScrollArea;
class QSessionManager;
class QToolBar;

namespace lvdesign {

class Ruler;
class TFrmDbObjects;
class TFrmTandrelVersion;
class TFrmzoom;

// The designer's window: one page of the open project between its rulers, and the commands around it.
class TFrmMain : public QMainWindow
{
    Q_OBJECT
public:
    enum Edition { Projects, Forms };
    explicit TFrmMain(Edition edition = Projects);
    ~TFrmMain() override;

    void showAsLeft(); // where it was when the program ended last

    const Edition edition;
    WindowHost host;
    DesignerSettings settings;
    ProjectSession project;
    PageEditor editor;
    CommandTable *commands;

    // At the start of the program. What it had not saved when it was ended by a kill or a power cut comes first.
    Result<> begin(const QString &fileName);

    // The open project. Each asks and tells by itself; a silent error was given up.
    Result<> NewProject();
    Result<> OpenProject(const QString &fileName = {}); // without a name it is asked for
    Result<> SaveProject();                             // asks for a name when there is none yet
    Result<> SaveProjectAs();
    Result<> SaveIfModified(bool ask);
    Result<> importMaskFile(); // onto the open page
    void startAutoSave();      // as the settings say now
    void saveAutomatically();  // when what the mouse does has ended
    Result<> CloseProject();   // asks what becomes of changes

    void chooseVersion();
    void showEditBar(); // when the preferences say so

    // The tool that the next press on the page uses, by the name of its button.
    QString tool() const { return pressedTool; }
    void setTool(const QString &button);
    void openPicker(FieldTool tool, const QString &button);
    bool isPicking(const QString &button) const;
    Result<> drop(QPoint at); // what is chosen in the picker
    void openSpacing(const FieldSpacing &spacing, const QList<int> &fields, QPoint place);
    bool isSpacing() const { return spacing; }
    void closeFloating();                      // what floats over the page
    void releaseTools();                       // back to selecting, and nothing floats over the page any more
    QPoint below(const QString &button) const; // of a tool bar, on the screen
    QRect propertiesPlace;                     // where the user left their window; for as long as the program runs

    const CommandState &selected() const { return state; }

    void ShowReadout(int panel, int a, bool onlyWhenNothingSelected, int b); // 1 position, 2 size; -1 nothing
    void OpenMagnifier(QPoint at);
    void openProperties();        // of the selected objects
    void scrollTo(QPoint corner); // of the view, in dots of the screen
    // Where something is dragged to: the page follows it towards an edge of the view, a step at a time.
    void keepVisible(QPoint at);
    QScrollArea *view() const { return fundo; }
    PageCanvas *canvas() const { return page; }

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void leaveDesktop(QSessionManager &desktop);
    void buildCommands();
    void buildPage();
    void buildStatusBar();
    void follow(PageChanges what, const QList<int> &objects);
    void showPage();
    bool takeDrop(QDropEvent *event);
    void fillPageList();
    void showFirstObject();
    void scrollOn();
    void showTitle();
    void paintMarks(QPainter &painter) const;
    std::unique_ptr<Gesture> chooseGesture(const Pointer &at);
    void showCursor(QPoint at);

    const struct Files &files() const;
    Result<> saveAs(QString fileName);
    void opened();
    bool isMouseBusy() const;
    void keepUnsaved();
    Result<> takeUnsaved(const UnsavedProject &left);
    void noteFile(); // as the last one
    void fillRecentProjects(QMenu *menu);

    PagePicture picture;
    CommandState state;
    TTradutor MaskImporter;
    QString maskFolder; // of the last one imported
    QString pressedTool;

    PageCanvas *page;
    QScrollArea *fundo;
    int shownPage = 0;
    Ruler *HOR, *VER;
    QComboBox *pagelist;
    QToolBar *ToolBar, *editBar;
    QList<QLabel *> panels;
    QLabel *nothingOpen;
    QTimer autoSave, keeping;
    bool toldOfLoss = false;
    QTimer scrollPace;
    QPoint dragged, scrolling; // the last place of the mouse in the view, and the edges it pulls the page from
    QPointer<TFrmDbObjects> picker;
    QPointer<QDialog> spacing;
    QPointer<TFrmzoom> lens;
    TFrmTandrelVersion *version = nullptr; // made when it is wanted, and kept
};

} // namespace lvdesign
