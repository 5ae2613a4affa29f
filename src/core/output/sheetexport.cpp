#include "output/sheetformat.h"
#include "platform/paths.h"
#include "platform/processes.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

bool exportOnSheets(DocumentRun &document, ProjectSession &session, const SheetFormat &format, const QString &target)
{
    Host &host = session.host;
    const QString data = MakeTempFileName(QStringLiteral(".txt")), project = MakeTempFileName(QStringLiteral(".lvr"));
    const auto done = qScopeGuard([&] {
        QFile::remove(data);
        QFile::remove(project);
        host.hideProgress();
    });
    const auto show = [&](int position) {
        host.showProgress({.caption = QStringLiteral("Exportando ..."),
                           .title = document.layout().project.paperSize == 9
                                        ? QStringLiteral("Gerando Arquivo QDX Formato A3 ...")
                                        : QStringLiteral("Gerando Arquivo QDX Formato A4 ..."),
                           .minimum = 1,
                           .maximum = 10,
                           .position = position,
                           .cancellable = true});
    };
    const auto failed = [&host](const QString &text) {
        host.hideProgress();
        host.report(MessageKind::Error, text);
        return false;
    };
    const auto internal = [](int number, const QString &why) {
        return QStringLiteral("Internal Error: Não foi possível exportar documentos (%1).\n%2").arg(number).arg(why);
    };
    show(2);
    if (auto written = writeSheetData(document, format, data, [&host](int) { return !host.cancelRequested(); });
        !written)
        return !written.error().silent &&
               failed(written.error().text.startsWith(QLatin1String("Internal Error"))
                          ? written.error().text
                          : QStringLiteral("Internal Error: Não foi possível criar arquivo auxiliar \"%1\".\n%2")
                                .arg(QDir::toNativeSeparators(data), written.error().text));
    show(5);
    if (auto written = writeSheetProject(session, format, project); !written)
        return failed(internal(1, written.error().text));
    show(7);
    const auto run =
        runProgram(findProgram(QStringLiteral("lvrun.exe")),
                   {QStringLiteral("export"), QStringLiteral("-x4"), QStringLiteral("-ys"),
                    QLatin1String("-p") + project, QLatin1String("-d") + data, QLatin1String("-t") + target},
                   programFolder(), -1, [&host] { return host.cancelRequested(); });
    if (!run)
        return !run.error().silent && failed(internal(2, run.error().text));
    if (run->exitCode != 0 || !QFileInfo::exists(target))
        return failed(internal(3, QString::fromUtf8(run->output).trimmed()));
    show(10);
    host.hideProgress();
    host.report(MessageKind::Information, QStringLiteral("Arquivo exportado com sucesso"));
    return true;
}
