#include "platform/messages.h"

#include <QDir>

namespace {

std::unique_ptr<Messages> &current()
{
    static std::unique_ptr<Messages> service = std::make_unique<UnattendedMessages>();
    return service;
}

} // namespace

Question Question::replacing(const QString &file)
{
    return {.text =
                QStringLiteral("O arquivo %1 já existe.\r\nDeseja substituí-lo?").arg(QDir::toNativeSeparators(file)),
            .replacesFile = true};
}

Messages::~Messages() = default;

Messages &messages()
{
    return *current();
}

std::unique_ptr<Messages> installMessages(std::unique_ptr<Messages> service)
{
    if (!service)
        service = std::make_unique<UnattendedMessages>();
    current().swap(service);
    return service;
}

UnattendedMessages::UnattendedMessages(std::function<void(const QString &)> writer) : log(std::move(writer)) {}

void UnattendedMessages::tell(QWidget *, MessageKind, const QString &text, const QString &)
{
    if (log)
        log(text);
}

Answer UnattendedMessages::ask(QWidget *, const Question &question)
{
    if (log)
        log(question.text);
    return question.safe;
}

QString UnattendedMessages::askFile(QWidget *, const FileQuestion &question)
{
    if (log)
        log(question.title);
    return {};
}

void ScriptedMessages::tell(QWidget *, MessageKind, const QString &text, const QString &)
{
    said += text;
}

Answer ScriptedMessages::ask(QWidget *, const Question &question)
{
    said += question.text;
    return answers.isEmpty() ? question.safe : answers.takeFirst();
}

QString ScriptedMessages::askFile(QWidget *, const FileQuestion &question)
{
    said += question.title;
    return files.isEmpty() ? QString() : files.takeFirst();
}
