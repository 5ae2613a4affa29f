#include "figure.h"
#include "figures.h"
#include "folders.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "store/projecttext.h"

#include <QDir>
#include <QFileInfo>

// From the start of the program until its first mail leaves, when each page of a long data file has its own.
bool deliveryFigures(const QString &home)
{
    constexpr int Documents = 200000;
    const QString sender = home + QStringLiteral("/lv_email1"), data = home + QStringLiteral("/avisos.txt"),
                  project = home + QStringLiteral("/aviso.lvr");
    QByteArray pages;
    for (int i = 1; i <= Documents; ++i) {
        const QByteArray number = QByteArray::number(i);
        pages += "@BEGIN_PAGE AVISO\r\n" + number + "\r\nCliente " + number + "\r\nc" + number +
                 "@exemplo.com\r\n\r\n@END_PAGE\r\n";
    }
    // The mail program ends the run that asked it.
    if (!packProjectText(QStringLiteral(SOURCE_FOLDER "/tests/programs/aviso"), project) || !replaceFile(data, pages) ||
        !replaceFile(sender, "#!/bin/sh\nkill -9 $PPID\n") ||
        !QFile::setPermissions(sender, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner))
        return false;
    const QString target =
        QStringLiteral("-TMAILTO:localhost:ana|senha|S:25:Loja:loja@exemplo.com:[NOME]:[EMAIL]:Aviso:");
    const double seconds = shortestRun(3, [&] {
        (void)runProgram(QStringLiteral(BUILD_FOLDER "/bin/lvrun"),
                         {QStringLiteral("EXPORT"), QStringLiteral("-P") + project, QStringLiteral("-D") + data,
                          QStringLiteral("-X3"), QStringLiteral("-YS"), target},
                         home);
    });
    figureAtMost("200,000 documents, until the first mail leaves", seconds, 3, "s");
    return !filesIn(home + QStringLiteral("/TEMP/ENVIOS"), QStringLiteral("*")).isEmpty();
}
