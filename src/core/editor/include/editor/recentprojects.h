#pragma once

#include <QStringList>

// The projects opened last, the newest first; those that don't exist any more are forgotten.
// Each program has its own list.
QStringList recentProjects(const QString &program = QStringLiteral("Design"));
void noteRecentProject(const QString &fileName, const QString &program = QStringLiteral("Design"));
