#include "platform/files.h"
#include "platform/programhelp.h"
#include "platform/text.h"
#include "transfer/ftp.h"

#include <QCoreApplication>

#include <csignal>

// lv_ftp <command file> [S|N]: one transfer as the file describes it. The answer is in its first line, "OK" or what
// went wrong. The whole file is replaced, since it holds a password. Nothing is shown either way.
int main(int count, char **arguments)
{
    if (const auto answered = answerHelp(count, arguments, [] {
            return QStringLiteral("lv_ftp arquivo [S|N]      faz a transferência que o arquivo descreve\n\n"
                                  "A resposta fica na primeira linha do arquivo: OK, ou o que houve.\n"
                                  "Ao terminar responde 0 se foi feita, 1 se não, e 2 sem o arquivo.\n");
        }))
        return *answered;
    QCoreApplication application(count, arguments);
    const QString file = QCoreApplication::arguments().value(1);
    const auto text = readFile(file);
    if (!text) {
        std::fprintf(stderr, "lv_ftp <arquivo de comando> [S|N]\n%s\nVeja lv_ftp --help\n",
                     qPrintable(text.error().text));
        return 2;
    }
    const auto command = parseFtpCommand(fromAnsi(*text));
    // Ctrl-C is for the program that waits for the answer: half a document would stay on the server.
    if (command && command->transfer.upload)
        std::signal(SIGINT, SIG_IGN);
    const auto done = command ? transferByFtp(command->transfer, {command->timeOut, command->timeOut, {}})
                              : Result<>(command.error());
    const QString answer = done ? QStringLiteral("OK") : done.error().text;
    const auto told = replaceFile(file, toAnsi(answer + QStringLiteral("\r\n")), Readable::ByOwner);
    return done && told ? 0 : 1;
}
