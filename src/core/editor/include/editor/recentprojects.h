#pragma once

#include <QStringList>

// The projects opened last, the newest first; those that don't exist any more are forgotten.
QStringList recentProjects();
void noteRecentProject(const QString &fileName);
