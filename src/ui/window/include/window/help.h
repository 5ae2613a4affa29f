#pragma once

#include <QString>

// Shows a topic of the help in a window of its own; the table of contents for an unknown or empty one.
void showHelp(const QString &topic);
bool hasHelp(const QString &topic);
