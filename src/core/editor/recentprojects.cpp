#include "editor/recentprojects.h"

#include "platform/settings.h"

#include <QFileInfo>

constexpr int Remembered = 5;

static QString keyOf(int place)
{
    return QStringLiteral("Design/Recent_%1").arg(place);
}

QStringList recentProjects()
{
    QStringList files;
    for (int i = 0; i < Remembered; ++i)
        if (const QString file = Settings::text(keyOf(i)); QFileInfo::exists(file) && !files.contains(file))
            files += file;
    return files;
}

void noteRecentProject(const QString &fileName)
{
    if (fileName.isEmpty())
        return;
    QStringList files = recentProjects();
    files.removeAll(fileName);
    files.prepend(fileName);
    for (int i = 0; i < Remembered; ++i)
        if (i < files.size())
            Settings::setText(keyOf(i), files[i]);
        else
            Settings::remove(keyOf(i));
}
