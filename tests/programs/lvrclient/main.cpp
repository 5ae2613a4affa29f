// Exports one data file after the other with a single runtime: lvrclient PROJECT FOLDER DATA ...
#include "host/lvr.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <cstdio>

int main(int count, char **arguments)
{
    const QCoreApplication application(count, arguments);
    const QStringList names = QCoreApplication::arguments();
    TLvR run;
    run.LVProjeto = names.value(1);
    run.LVTipoCmd = TLvR::cexport;
    run.LVTipoExportacao = TLvR::PDF;
    run.StepMode = true;
    int failed = 0;
    for (const QString &data : names.mid(3)) {
        run.LVDatafile = data;
        run.LVArquivoExportacao = names.value(2) + u'/' + QFileInfo(data).completeBaseName() + ".pdf";
        const bool done = run.StepActive ? run.Step() : run.Execute();
        std::printf("%lld %s %s\n", run.ProcessId, done ? "done" : "failed", qPrintable(data));
        std::fflush(stdout);
        failed += !done;
    }
    return failed;
}
