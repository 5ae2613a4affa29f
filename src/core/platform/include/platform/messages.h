#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <memory>

class QWidget;

// Every message box, question and file dialog goes through one service. A program with windows installs the one of
// src/ui/controls; an unattended run has the log and the safe answer; a test has scripted answers.
enum class MessageKind { Information, Warning, Refusal, Error, Question };
enum class Answer { Ok, Yes, No, Cancel, Retry };

struct Question
{
    QString text{};
    QList<Answer> answers{Answer::Yes, Answer::No};
    Answer safe = Answer::No; // what an unattended run answers
    QString title{};
    // Any other answer may cost somebody's work: the safe one is the default, and letters that were meant for a field
    // answer nothing.
    bool costsWork = false;
    bool replacesFile = false; // its name was typed just now: what is typed on behind it answers nothing

    static Question replacing(const QString &file);
};

struct FileQuestion
{
    QString title{};
    QString filter{}; // "Arquivos de Dados (*.txt)|*.txt"
    QString folder{};
    QString name{};
    QString extension{};
    bool save = false;
    bool chooseFolder = false;
    bool mayExist = false; // the caller asks whether a file that is there may be replaced
};

class Messages
{
public:
    virtual ~Messages();

    virtual void tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title) = 0;
    virtual Answer ask(QWidget *owner, const Question &question) = 0;
    virtual QString askFile(QWidget *owner, const FileQuestion &question) = 0; // empty = cancelled

    void warn(QWidget *owner, const QString &text) { tell(owner, MessageKind::Warning, text, {}); }
    void fail(QWidget *owner, const QString &text) { tell(owner, MessageKind::Error, text, {}); }
    void inform(QWidget *owner, const QString &text) { tell(owner, MessageKind::Information, text, {}); }
    bool confirm(QWidget *owner, const QString &text) { return ask(owner, {.text = text}) == Answer::Yes; }
    bool mayReplace(QWidget *owner, const QString &file)
    {
        return ask(owner, Question::replacing(file)) == Answer::Yes;
    }
};

Messages &messages();
// The service of this process from now on; the one before comes back. Nothing installed: unattended.
std::unique_ptr<Messages> installMessages(std::unique_ptr<Messages> service);

// Writes every text to a log function and gives the safe answer.
class UnattendedMessages : public Messages
{
public:
    explicit UnattendedMessages(std::function<void(const QString &)> log = {});
    void tell(QWidget *, MessageKind, const QString &text, const QString &) override;
    Answer ask(QWidget *, const Question &question) override;
    QString askFile(QWidget *, const FileQuestion &question) override;

private:
    std::function<void(const QString &)> log;
};

// Answers in the order given and keeps what was said. An answer that is missing is the safe one.
class ScriptedMessages : public Messages
{
public:
    void tell(QWidget *, MessageKind, const QString &text, const QString &) override;
    Answer ask(QWidget *, const Question &question) override;
    QString askFile(QWidget *, const FileQuestion &question) override;

    QList<Answer> answers;
    QStringList files;
    QStringList said;
};
