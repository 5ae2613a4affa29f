#include "platform/files.h"
#include "platform/paths.h"
#include "preview/exportform.h"
#include "preview/previewwindow.h"

#include <QFileInfo>
#include <QScopeGuard>

Result<> TFrmPreview::SendDocuments(bool MultiFile)
{
    host.job.DocPageCount = pageCount();
    host.job.DocCurrentPage = CurrentPage;
    const bool HasPageKey = document.readKeys();
    if (MultiFile && !HasPageKey)
        return Error{"Primary Key não foi definida para este Formulário"};
    if (!MultiFile && !readMailSettings().isComplete()) {
        messages().inform(this, "Parâmetros de configuração de Email incompletos. Informe os parâmetros "
                                "de configuração de Email corretamente para executar envio de Email.");
        TFrmConfigEmail(this).exec();
        return {};
    }
    const ProjectContent project = session.content();
    // It opens what one person gets: with the first one's, nobody else could read an export of them all.
    const auto restored =
        qScopeGuard([this, before = host.run.ExportPdfPassword] { host.run.ExportPdfPassword = before; });
    TFrmEnviarEmail form(host, project, MultiFile, HasPageKey, this);
    if (form.exec() != QDialog::Accepted)
        return Error::givenUp();
    const ExportTarget target = form.target();
    if (goesOnSilently() && isByDocument(target)) {
        const QString log = inProgramFolder("lvrun.log");
        const Answer answer = messages().ask(
            this, {.text = MultiFile ? QStringLiteral("Deseja esvaziar o arquivo lvrun.log antes de iniciar a operação "
                                                      "de exportação de arquivos?")
                                     : QStringLiteral("Deseja esvaziar o arquivo lvrun.log antes de iniciar a operação "
                                                      "de envio de e-mails?"),
                   .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                   .safe = Answer::No});
        if (answer == Answer::Cancel)
            return Error::givenUp();
        if (answer == Answer::Yes)
            (void)replaceFile(log, QByteArray());
    }
    return exportAndSend(document, session, target, form.attachmentName());
}

Result<> TFrmPreview::fetchDataFile()
{
    if (dataServer.transfer.host.isEmpty()) {
        dataServer = readFtpSettings();
        dataServer.transfer.binary = false;
    }
    if (TFrmFtpset(ExportFormat::None, dataServer, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    const QString folder =
        host.run.ProjectFile.isEmpty() ? GetTempWorkFolder() : QFileInfo(host.run.ProjectFile).path();
    dataServer.transfer.localFile = folder + QLatin1String("/file_ftp.txt");
    host.showProgress(
        {.caption = "Carga de Arquivo de Dados Via FTP", .title = dataServer.transfer.host, .cancellable = true});
    const auto fetched = FetchFileByFtp(host, dataServer);
    host.hideProgress();
    return fetched ? openDataFile(dataServer.transfer.localFile) : fetched;
}

Result<> TFrmPreview::configureMail()
{
    TFrmConfigEmail(this).exec();
    return {};
}
