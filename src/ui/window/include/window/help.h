#pragma once

#include <QString>

// Shows a topic of the help in a window of its own; the table of contents for an unknown or empty one.
void showHelp(const QString &topic);
bool hasHelp(const QString &topic);

class QWidget;
QWidget *newHelpWindow(const QString &topic); // for whoever wants one of their own
