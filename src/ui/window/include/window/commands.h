#pragma once

#include "controls/form.h"

#include <QHash>
#include <QKeySequence>

class QAction;
class QMenu;
class QMenuBar;
class QToolBar;

// One line of a program's table of commands. A line without a name is a separator; one with lines of its own is a
// submenu; one without a function is shown disabled until somebody builds it.
struct Command
{
    QString name{}; // of its menu entry: "Item2_12"
    QString text{}; // "Mover para &Frente"; none: a tool button alone, which has a hint
    QKeySequence key{};
    QString icon{};                  // standard name of the icon theme; without one, a button shows its text
    QString popup{};                 // its name in the canvas menu, for those that stand there: "im0"
    QString popupText{};             // where that says something else than the text
    QString button{};                // the name of its tool button, for those that have one: "btnmovefrente"
    QString hint{};                  // of the button, where it says something else than the text
    std::function<bool()> enabled{}; // none: always
    std::function<bool()> checked{}; // for those that show a state
    Handler run{};
    std::vector<Command> lines{};
};

// The lines of one menu, or of one row of tool buttons.
struct CommandGroup
{
    QString name{}; // "Item2"
    QString text{}; // "&Editar"; none: no menu of the main menu
    std::vector<Command> lines{};
    // Where the keys of a group without a menu hold: arrows keep their meaning in lists and edit boxes.
    QWidget *keysHoldIn = nullptr;
};

// The main menu, the canvas menu, the tool bars and the keys of a window, with their state: all from the same lines.
class CommandTable : public QObject
{
    Q_OBJECT
public:
    explicit CommandTable(QWidget *window);
    ~CommandTable() override;

    void add(const CommandGroup &group);

    void fillMenuBar(QMenuBar *bar);  // a menu for each group that has a text
    void fillCanvasMenu(QMenu *menu); // every line with a popup name, in the order of the table
    void fillToolBar(QToolBar *bar, const QStringList &groups); // their buttons, a separator between groups

    // The common beginning of all commands. An error, also a silent one, keeps the command from running.
    std::function<Result<>(const Command &command)> before;

    void update(); // what is enabled and checked; also after each command

    QAction *action(const QString &name) const; // by the name of the entry, its popup or its button
    QMenu *menu(const QString &name) const;     // of a group or a line with lines

private:
    struct Line;
    void addLines(const QString &group, const std::vector<Command> &commands, QMenu *menu, QWidget *keysHoldIn);
    void choose(const Line &line);

    QWidget *window;
    std::vector<std::unique_ptr<Line>> lines;
    QList<QMenu *> mainMenus;
    QHash<QString, QMenu *> menus;
};

// The files opened last, below the other commands of a menu: called as it opens.
void fillRecentFiles(QMenu *menu, const QStringList &files, bool enabled,
                     const std::function<void(const QString &file)> &open);
