#include "output/exportrun.h"
#include "output/saveas.h"
#include "preview/exportform.h"
#include "preview/lotforms.h"
#include "preview/previewwindow.h"
#include "preview/sheetform.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

Result<> TFrmPreview::saveAs()
{
    const QString &archive = host.run.ProjectFile;
    const QFileInfo proposed(proposedCopy(archive, savedIn.isEmpty() ? QFileInfo(archive).path() : savedIn));
    const QString file = messages().askFile(this, {.title = "Arquivo QDX (Lumivarta Viewer)",
                                                   .filter = "Documentos (*.qdx)|*.qdx",
                                                   .folder = proposed.path(),
                                                   .name = proposed.fileName(),
                                                   .extension = "qdx",
                                                   .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    savedIn = QFileInfo(file).path();
    return saveDocumentAs(archive, file);
}

Result<> TFrmPreview::print()
{
    if (hasOtherData())
        return Error{"O Arquivo de Dados foi alterado. Nada foi impresso: abra-o outra vez e imprima de novo."};
    host.job.DocPageCount = pageCount();
    host.job.DocCurrentPage = CurrentPage;
    bool isAsked = false; // who leaves the dialog misses nothing
    const auto ask = [this, &isAsked](Host &asking, const ProjectLayout &project, PrintSystem &system) {
        auto settings = askPrintSettings(asking, project, system);
        isAsked = settings.has_value();
        return settings;
    };
    const RunResult result = printDocument(document, session, printSystem(), ask); // it has told what went wrong
    if (isAsked)
        lacksSheets = result == RunResult::Incomplete;
    return {};
}

Result<> TFrmPreview::exportPages()
{
    host.job.DocPageCount = pageCount();
    host.job.DocCurrentPage = CurrentPage;
    return chooseAndExport(document, session, this);
}

Result<> TFrmPreview::printByLots()
{
    Tfrmprintprog lots(document, session, askPrintSettings, this);
    host.setWindow(&lots);
    const auto restored = qScopeGuard([this] { host.setWindow(this); });
    lots.exec();
    return {};
}

Result<> TFrmPreview::exportSheets()
{
    SheetFormat format;
    QString target;
    if (TFrmConvFormato(session.content(), host.run.ProjectFile, format, target, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    (void)exportOnSheets(document, session, format, target); // it has told what went wrong
    return {};
}
