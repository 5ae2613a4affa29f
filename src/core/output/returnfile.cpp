#include "output/returnfile.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <QDateTime>

constexpr int Shift = 3;

Result<> BuildReturnFile(const ProjectRecord &project, const QString &dataFile, const QString &target)
{
    const auto data = readFile(dataFile);
    if (!data)
        return data.error();
    const QString head =
        QStringLiteral("@BF\r\n@DESCRIPTION: %1\r\n@PASSWD: %2\r\n@DIRRET: \r\n@COMMAND: %3\r\n@COMPANY: %4\r\n"
                       "@NAME: %5\r\n@DATE: %6\r\n")
            .arg(project.description, project.scriptAllowed, project.printOffset,
                 Settings::text(QStringLiteral("Installation/Company")),
                 Settings::text(QStringLiteral("Installation/Name")),
                 QDateTime::currentDateTime().toString(QStringLiteral("dd/MM/yyyy hh:mm:ss")));
    QByteArray text = toAnsi(head) + *data;
    if (!text.endsWith('\n'))
        text += "\r\n";
    text += "@EF\r\n";
    for (char &byte : text)
        if (byte != '\r' && byte != '\n')
            byte = char(byte + Shift);
    return replaceFile(target, text);
}
