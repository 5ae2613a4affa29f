#include "output/exportform.h"
#include "output/exportrun.h"
#include "output/lotforms.h"
#include "output/previewwindow.h"
#include "output/saveas.h"
#include "output/sheetform.h"
#include "platform/paths.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

Result<> TFrmPreview::saveAs()
{
    const QString &archive = host.run.ProjectFile;
    const QFileInfo proposed(proposedCopy(archive, savedIn.isEmpty() ? GetTempWorkFolder() : savedIn));
    const QString file = messages().askFile(this, {.title = QStringLiteral("Arquivo QDX (Lumivarta Viewer)"),
                                                   .filter = QStringLiteral("Documentos (*.qdx)|*.qdx"),
                                                   .folder = proposed.path(),
                                                   .name = proposed.fileName(),
                                                   .extension = QStringLiteral("qdx"),
                                                   .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    savedIn = QFileInfo(file).path();
    return saveDocumentAs(archive, file);
}

Result<> TFrmPreview::print()
{
    host.job.DocPageCount = pageCount();
    host.job.DocCurrentPage = CurrentPage;
    (void)printDocument(document, session, printSystem(), askPrintSettings); // it has told what went wrong
    return {};
}

Result<> TFrmPreview::exportPages()
{
    host.job.DocPageCount = pageCount();
    host.job.DocCurrentPage = CurrentPage;
    return chooseAndExport(document, session, this);
}

Result<> chooseAndExport(DocumentRun &document, ProjectSession &session, QWidget *window)
{
    Host &host = session.host;
    if (TFrmExportacao(host, window).exec() != QDialog::Accepted)
        return Error::givenUp();
    // By type: data, BMP, GIF, PDF. Of pictures the beginning of their names is asked for.
    static const struct
    {
        QString extension, title, filter;
    } kinds[] = {
        {QStringLiteral("txt"), QStringLiteral("Arquivo de Exportação"),
         QStringLiteral("Arquivos de Dados (*.txt)|*.txt")},
        {QStringLiteral("bmp"), QStringLiteral("Prefixo do Arquivo de Exportação (BMP)"),
         QStringLiteral("*.bmp|*.bmp")},
        {QStringLiteral("gif"), QStringLiteral("Prefixo Arquivo de Exportação (GIF)"), QStringLiteral("*.gif|*.gif")},
        {QStringLiteral("pdf"), QStringLiteral("Arquivo de Exportação (PDF)"),
         QStringLiteral("Arquivos PDF (*.pdf)|*.pdf")}};
    const auto &kind = kinds[qBound(0, host.run.ExportType, 3)];
    const bool isPdf = host.run.ExportType == 3, isPicture = host.run.ExportType == 1 || host.run.ExportType == 2;
    const QString &extension = kind.extension;
    const QFileInfo before(host.run.ExportLocation);
    const QString chosen = messages().askFile(
        window, {.title = kind.title,
                 .filter = kind.filter,
                 .folder = host.run.ExportLocation.isEmpty() ? host.run.DataFileFolder : before.path(),
                 .name = before.completeBaseName(),
                 .extension = extension,
                 .save = true});
    if (chosen.isEmpty())
        return Error::givenUp();
    const QString file = withExtension(chosen, extension); // the dialog has asked about the name that it knew
    if (file != chosen && QFileInfo::exists(file) &&
        host.ask({.text = QStringLiteral("O arquivo %1 já existe.\r\nDeseja substituí-lo?")
                              .arg(QDir::toNativeSeparators(file))}) != Answer::Yes)
        return Error::givenUp();
    host.run.ExportLocation = file;
    if (exportDocument(document, session) == RunResult::Incomplete)
        return {};
    if (isPicture)
        host.report(MessageKind::Information, QStringLiteral("Páginas exportadas com sucesso!"));
    else if (host.job.JobSplitPages > 0)
        host.report(MessageKind::Information, QStringLiteral("Arquivos exportados com sucesso!"));
    else if (!isPdf)
        host.report(MessageKind::Information, QStringLiteral("Arquivo de dados exportado com sucesso!"));
    return {};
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
