#pragma once

#include "platform/messages.h"

#include <QHash>

// Messages, questions and file choices as windows.
class WindowMessages : public Messages
{
public:
    void tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title) override;
    Answer ask(QWidget *owner, const Question &question) override;
    // A question that names no folder begins where the last one of its title ended.
    QString askFile(QWidget *owner, const FileQuestion &question) override;

private:
    QHash<QString, QString> lastFolders; // by title
    QString lastFolder;                  // of them all
};
