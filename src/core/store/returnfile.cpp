#include "store/returnfile.h"

#include "formats/datafile.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <QDateTime>

namespace {

constexpr int Shift = 3;

void shift(QByteArray &text, int by)
{
    for (char &byte : text)
        if (byte != '\r' && byte != '\n')
            byte = char(byte + by);
}

QByteArray plainText(const SourceFile &file, qint64 length)
{
    QByteArray text(length, Qt::Uninitialized);
    text.truncate(qMax<qint64>(0, file.read(0, text.data(), length)));
    shift(text, -Shift);
    return text;
}

} // namespace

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
    shift(text, Shift);
    return replaceFile(target, text);
}

Result<bool> ReadReturnFile(const SourceFile &file, const QString &target)
{
    constexpr QByteArrayView Start = "@BF\n@DESCRIPTION: ";
    // Some mail programs change the line ends.
    if (!plainText(file, Start.size() + 4).replace('\r', "").startsWith(Start))
        return false;
    const QByteArray text = plainText(file, file.size()).trimmed();
    const qsizetype date = text.indexOf("\n@DATE: ") + 1;
    if (date == 0 || !text.endsWith("\n@EF"))
        return Error{QStringLiteral("O Arquivo de Dados recebido está incompleto. Peça que seja enviado outra vez.")};
    QByteArray data = text.sliced(text.indexOf('\n', date) + 1).chopped(3), spare;
    const auto first = [&] { return DataFile::cleaned(QByteArrayView(data).first(data.indexOf('\n') + 1), spare); };
    while (first().toByteArray().toUpper().contains(DataFile::Command))
        data.remove(0, data.indexOf('\n') + 1);
    const auto written = replaceFile(target, data);
    return written ? Result<bool>(true) : written.error();
}
