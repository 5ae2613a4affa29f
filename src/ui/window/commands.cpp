#include "window/commands.h"

#include "window/look.h"

#include <QAction>
#include <QMenuBar>
#include <QToolBar>
#include <QToolButton>

struct CommandTable::Line
{
    QString group;
    Command command;
    QAction *action;
    bool endsPart = false;    // a separator follows
    QAction *popup = nullptr; // with a text of its own
};

CommandTable::CommandTable(QWidget *window) : QObject(window), window(window) {}

CommandTable::~CommandTable() = default;

void CommandTable::add(const CommandGroup &group)
{
    QMenu *menu = nullptr;
    if (!group.text.isEmpty()) {
        menu = new QMenu(group.text, window);
        menu->setObjectName(group.name);
        mainMenus += menu;
        menus[group.name] = menu;
    }
    addLines(group.name, group.lines, menu, group.keysHoldIn);
}

void CommandTable::addLines(const QString &group, const std::vector<Command> &commands, QMenu *menu,
                            QWidget *keysHoldIn)
{
    for (const Command &command : commands) {
        if (command.name.isEmpty()) {
            if (menu)
                menu->addSeparator();
            if (!lines.empty())
                lines.back()->endsPart = true;
            continue;
        }
        lines.push_back(std::make_unique<Line>(Line{group, command, new QAction(command.text, this)}));
        const Line &line = *lines.back();
        QAction *action = line.action;
        action->setObjectName(command.name);
        action->setShortcut(command.key);
        action->setIcon(themeIcon(command.icon));
        action->setCheckable(bool(command.checked));
        if (!command.lines.empty()) {
            auto *under = new QMenu(window);
            under->setObjectName(command.name);
            action->setMenu(under);
            menus[command.name] = under;
            addLines(group, command.lines, under, keysHoldIn);
        } else {
            connect(action, &QAction::triggered, this, [this, &line] { choose(line); });
        }
        if (menu && !command.text.isEmpty()) {
            menu->addAction(action);
        } else if (keysHoldIn) {
            action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
            keysHoldIn->addAction(action);
        } else {
            window->addAction(action);
        }
    }
}

void CommandTable::fillMenuBar(QMenuBar *bar)
{
    for (QMenu *menu : mainMenus)
        bar->addMenu(menu);
}

void CommandTable::fillCanvasMenu(QMenu *menu)
{
    for (const auto &line : lines) {
        if (!line->command.popupText.isEmpty()) {
            // A key of its own would be ambiguous; it is only named.
            const QString key = line->command.key.toString(QKeySequence::NativeText);
            line->popup = menu->addAction(line->action->icon(),
                                          line->command.popupText + (key.isEmpty() ? QString() : u'\t' + key));
            connect(line->popup, &QAction::triggered, line->action, &QAction::trigger);
        } else if (!line->command.popup.isEmpty()) {
            menu->addAction(line->action);
        }
        if (line->endsPart) // several in a row show as one
            menu->addSeparator();
    }
}

void CommandTable::fillToolBar(QToolBar *bar, const QStringList &groups)
{
    for (const QString &group : groups) {
        for (const auto &line : lines) {
            if (line->group != group || line->command.button.isEmpty())
                continue;
            bar->addAction(line->action);
            auto *button = qobject_cast<QToolButton *>(bar->widgetForAction(line->action));
            button->setObjectName(line->command.button);
            QString hint = line->command.hint.isEmpty() ? line->command.text : line->command.hint;
            hint.remove(u'&').remove("...");
            if (!line->command.key.isEmpty())
                hint += QStringLiteral(" (%1)").arg(line->command.key.toString(QKeySequence::NativeText));
            line->action->setToolTip(hint);
        }
        bar->addSeparator();
    }
}

void CommandTable::update()
{
    for (const auto &line : lines) {
        const Command &command = line->command;
        const bool exists = command.run || !command.lines.empty();
        line->action->setEnabled(exists && (!command.enabled || command.enabled()));
        if (line->popup)
            line->popup->setEnabled(line->action->isEnabled());
        if (command.checked)
            line->action->setChecked(command.checked());
    }
}

void CommandTable::choose(const Line &line)
{
    Form::attempt(window, [&]() -> Result<> {
        if (before)
            if (auto ready = before(line.command); !ready)
                return ready;
        return line.command.run ? line.command.run() : Result<>();
    });
    update();
}

QAction *CommandTable::action(const QString &name) const
{
    for (const auto &line : lines)
        if (line->command.name == name || line->command.popup == name || line->command.button == name)
            return line->action;
    return nullptr;
}

QMenu *CommandTable::menu(const QString &name) const
{
    return menus.value(name);
}

void fillRecentFiles(QMenu *menu, const QStringList &files, bool enabled,
                     const std::function<void(const QString &)> &open)
{
    for (QAction *action : menu->actions())
        if (action->objectName().startsWith(QLatin1String("recent_")))
            delete action;
    int place = 0;
    for (const QString &file : files) {
        if (place == 0)
            menu->addSeparator()->setObjectName("recent_");
        QAction *action = menu->addAction(
            QStringLiteral("&%1 %2").arg(place + 1).arg(QString(file).replace(u'&', QLatin1String("&&"))));
        action->setObjectName(QStringLiteral("recent_%1").arg(place++));
        action->setEnabled(enabled);
        QObject::connect(action, &QAction::triggered, menu, [open, file] { open(file); });
    }
}
