#pragma once

#include "platform/messages.h"

// Messages, questions and file choices as windows.
class WindowMessages : public Messages
{
public:
    void tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title) override;
    Answer ask(QWidget *owner, const Question &question) override;
    QString askFile(QWidget *owner, const FileQuestion &question) override;
};
