#include "host/exportformats.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "preview/exportform.h"
#include "store/projectsession.h"

#include <QFileInfo>

namespace {

bool chooseExportFile(Host &host, QWidget *window)
{
    const ExportFormatRow &format = rowOf(host.run.ExportType);
    const QString extension = exportExtension(host.run.ExportType);
    const QFileInfo before(host.run.ExportLocation);
    const QString chosen = messages().askFile(
        window, {.title = QString::fromUtf16(format.title),
                 .filter = QString::fromUtf16(format.filter),
                 .folder = host.run.ExportLocation.isEmpty() ? host.run.DataFileFolder : before.path(),
                 .name = before.completeBaseName(),
                 .extension = extension,
                 .save = true});
    if (chosen.isEmpty())
        return false;
    const QString file = withExtension(chosen, extension); // the dialog has asked about the name that it knew
    if (file != chosen && QFileInfo::exists(file) && host.ask(Question::replacing(file)) != Answer::Yes)
        return false;
    host.run.ExportLocation = file;
    return true;
}

} // namespace

Result<> exportAndSend(DocumentRun &document, ProjectSession &session, const ExportTarget &target,
                       const QString &attachmentName)
{
    if (exportDocument(document, session, target, attachmentName) != RunResult::Incomplete)
        session.host.report(MessageKind::Information, QString::fromUtf16(rowOf(session.host.run.ExportType).kind.sent));
    return {};
}

Result<> chooseAndExport(DocumentRun &document, ProjectSession &session, QWidget *window, bool filesOnly)
{
    Host &host = session.host;
    const ProjectContent project = session.content();
    TFrmExportacao form(host, project, window);
    if (filesOnly)
        form.offerFilesOnly();
    if (form.exec() != QDialog::Accepted)
        return Error::givenUp();
    if (form.isByFtp()) {
        const auto server = AskFtpTarget(host.run.ExportType, window);
        return server ? exportAndSend(document, session, *server) : Result<>(Error::givenUp());
    }
    ExportTarget target;
    if (const QString field = form.namingField(); !field.isEmpty()) {
        NamedPages names{field.section(u'.', 0, 0), field.section(u'.', 1), {}};
        QString folder = QFileInfo(host.run.ExportLocation).path();
        if (TFrmConfigNomeArquivo(names.page, folder, names.prefix, window).exec() != QDialog::Accepted)
            return Error::givenUp();
        host.run.ExportLocation = folder + u'/' + names.field;
        target = names;
    } else if (!chooseExportFile(host, window)) {
        return Error::givenUp();
    }
    if (exportDocument(document, session, target) == RunResult::Incomplete)
        return {};
    const QString text = host.job.JobSplitPages > 0 ? QStringLiteral("Arquivos exportados com sucesso!")
                         : std::holds_alternative<NamedPages>(target) // has told how many there are
                             ? QString()
                             : QString::fromUtf16(rowOf(host.run.ExportType).kind.done);
    if (!text.isEmpty())
        host.report(MessageKind::Information, text);
    return {};
}
