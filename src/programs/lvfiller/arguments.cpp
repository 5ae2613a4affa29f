#include "lvfiller/arguments.h"

#include "platform/paths.h"
#include "platform/text.h"
#include "store/projectsession.h"

#include <QFile>
#include <QFileInfo>

namespace lvfiller {

Arguments readArguments(const QStringList &words)
{
    Arguments arguments;
    if (words.isEmpty() || words.size() > 2)
        return arguments;
    arguments.ProjectFile = words[0];
    arguments.DataFile = words.value(1);
    const QString file = absoluteName(arguments.DataFile);
    const QString stem = QString::fromLatin1(archivePassword(ArchiveKind::Filler));
    for (const auto mode : {Arguments::Changed, Arguments::Editable})
        if (sameText(QFileInfo(file).fileName(), stem + QStringLiteral(".IC%1").arg(int(mode)))) {
            QFile::remove(file);
            arguments.DataFile.clear();
            arguments.EntryMode = mode;
        }
    return arguments;
}

} // namespace lvfiller
