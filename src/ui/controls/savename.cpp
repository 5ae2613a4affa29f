#include "controls/savename.h"

#include <QDir>
#include <QFileInfo>

QString askSaveName(QWidget *owner, const FileQuestion &question)
{
    const QString chosen = messages().askFile(owner, question), ending = u'.' + question.extension;
    if (chosen.isEmpty() || chosen.endsWith(ending, Qt::CaseInsensitive))
        return chosen;
    const QString file = chosen + ending;
    const bool mayBeWritten =
        !QFileInfo::exists(file) ||
        messages().confirm(
            owner,
            QStringLiteral("O arquivo %1 já existe.\r\nDeseja substituí-lo?").arg(QDir::toNativeSeparators(file)));
    return mayBeWritten ? file : QString();
}
