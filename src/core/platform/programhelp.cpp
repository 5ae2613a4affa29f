#include "platform/programhelp.h"

#include "platform/paths.h"

#include <QFileInfo>

#include <cstdio>

std::optional<int> answerHelp(int count, char **arguments, const std::function<QString()> &help)
{
    for (int i = 1; i < count; ++i) {
        const QByteArray word(arguments[i]);
        if (word == "--help" || (word == "-h" && count == 2)) {
            std::printf("%s", qPrintable(help()));
            return 0;
        }
        if (word == "--version") {
            std::printf("%s %s\n", qPrintable(QFileInfo(QString::fromLocal8Bit(arguments[0])).completeBaseName()),
                        LUMIVARTA_VERSION);
            return 0;
        }
    }
    return {};
}

bool isWrongStart(const QString &word)
{
    if (!word.startsWith(u'-') || QFileInfo::exists(absoluteName(word)))
        return false;
    const QString program = programName().section(u'.', 0, 0);
    std::fprintf(stderr, "%s: %s não é um arquivo. Veja %s --help\n", qPrintable(program), qPrintable(word),
                 qPrintable(program));
    return true;
}
