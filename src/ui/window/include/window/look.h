#pragma once

#include <QIcon>

#include <memory>

class QApplication;
class QWidget;

// The application object of a program with windows. Where there is no display, or the one that the session names is
// gone, the toolkit would end the program with a core dump; it gets an application without one, and hasDisplay is
// false.
std::unique_ptr<QApplication> openApplication(int &count, char **arguments, bool &hasDisplay);
// The same for a program that is nothing without its windows: null when it has been told that there is no display.
std::unique_ptr<QApplication> openApplication(int &count, char **arguments);

// What every program with windows does first: style, icon theme, the toolkit's own texts in Portuguese, messages as
// windows, F1, and boxes that take no letters typed with Alt.
void prepareWindows(QApplication &application);

// A standard icon by its name in the icon theme; null when the theme has none.
QIcon themeIcon(const QString &name);

// The size that a main window begins with, or as much of it as the screen has.
void beginWithin(QWidget &window, QSize wanted);
