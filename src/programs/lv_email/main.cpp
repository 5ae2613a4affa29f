#include "platform/files.h"
#include "platform/programhelp.h"
#include "platform/text.h"
#include "transfer/mail.h"

#include <QCoreApplication>

#include <csignal>

// lv_email <command file> [S|N]: sends the message that the file describes, and answers in its first line, "OK" or what
// went wrong. The whole file is replaced, since it holds a password. Nothing is shown either way.
int main(int count, char **arguments)
{
    // Ctrl-C is for the program that waits for the answer: nobody could tell afterwards whether this mail has arrived.
    std::signal(SIGINT, SIG_IGN);
    if (const auto answered = answerHelp(count, arguments, [] {
            return QStringLiteral("lv_email arquivo [S|N]      envia a mensagem que o arquivo descreve\n\n"
                                  "A resposta fica na primeira linha do arquivo: OK, ou o que houve.\n"
                                  "Ao terminar responde 0 se foi enviada, 1 se não, e 2 sem o arquivo.\n");
        }))
        return *answered;
    QCoreApplication application(count, arguments);
    const QString file = QCoreApplication::arguments().value(1);
    const auto text = readFile(file);
    if (!text) {
        std::fprintf(stderr, "lv_email <arquivo de comando> [S|N]\n%s\nVeja lv_email --help\n",
                     qPrintable(text.error().text));
        return 2;
    }
    const auto command = parseMailCommand(fromAnsi(*text));
    const auto sent = command ? sendMail(command->account, command->message) : Result<>(command.error());
    const QString answer = sent ? QStringLiteral("OK") : sent.error().text;
    const auto told = replaceFile(file, toAnsi(answer + QStringLiteral("\r\n")), Readable::ByOwner);
    return sent && told ? 0 : 1;
}
