#include "editor/recentprojects.h"

#include "platform/settings.h"

#include <QFileInfo>

constexpr int Remembered = 5;

static QString keyOf(const QString &program, int place)
{
    return QStringLiteral("%1/Recent_%2").arg(program).arg(place);
}

QStringList recentProjects(const QString &program)
{
    QStringList files;
    for (int i = 0; i < Remembered; ++i)
        if (const QString file = Settings::text(keyOf(program, i)); QFileInfo::exists(file) && !files.contains(file))
            files += file;
    return files;
}

void noteRecentProject(const QString &fileName, const QString &program)
{
    if (fileName.isEmpty())
        return;
    QStringList files = recentProjects(program);
    files.removeAll(fileName);
    files.prepend(fileName);
    for (int i = 0; i < Remembered; ++i)
        if (i < files.size())
            Settings::setText(keyOf(program, i), files[i]);
        else
            Settings::remove(keyOf(program, i));
}
