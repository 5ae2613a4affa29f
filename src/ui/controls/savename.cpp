#include "controls/savename.h"

#include <QFileInfo>

QString askSaveName(QWidget *owner, const FileQuestion &question)
{
    const QString chosen = messages().askFile(owner, question), ending = u'.' + question.extension;
    if (chosen.isEmpty() || chosen.endsWith(ending, Qt::CaseInsensitive))
        return chosen;
    const QString file = chosen + ending;
    return !QFileInfo::exists(file) || messages().mayReplace(owner, file) ? file : QString();
}
