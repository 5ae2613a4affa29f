#include "figure.h"
#include "figures.h"
#include "folders.h"
#include "host/lvr.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "store/projecttext.h"

#include <QFileInfo>

#include <thread>

// From the moment that the step stands there until the runtime has deleted it: one page as PDF.
bool stepFigures(const QString &home)
{
    const QString folder = QStringLiteral(SOURCE_FOLDER "/samples/invoice");
    TLvR run;
    run.LVProjeto = home + QStringLiteral("/invoice.lvr");
    run.LVDatafile = folder + QStringLiteral("/data.txt");
    run.LVTipoCmd = TLvR::cexport;
    run.LVTipoExportacao = TLvR::PDF;
    run.LVArquivoExportacao = home + QStringLiteral("/page.pdf");
    run.LVpgInicial = run.LVpgFinal = 1;
    run.StepMode = true;
    Settings::setText(QStringLiteral("SOFTWARE/Classes/LVRUN_FILE/shell/open/command"),
                      QStringLiteral(BUILD_FOLDER "/bin/lvrun"));
    if (!packProjectText(folder, run.LVProjeto) || !run.Execute())
        return false;
    const QString step = run.StepFile(), prepared = home + QStringLiteral("/next.res");
    bool ran = true;
    constexpr int Steps = 20; // the runtime may look at once, or not for some time
    const double seconds = shortestRun(3, [&] {
        for (int i = 0; i < Steps; ++i) {
            ran = ran && run.SendStep(prepared) && moveOver(prepared, step);
            while (ran && QFileInfo::exists(step))
                std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    });
    figureAtMost("step mode, one page of the invoice as PDF", 1000 * seconds / Steps, 30, "ms");
    return ran && run.SendClose() && QFileInfo::exists(run.LVArquivoExportacao);
}
