#include "preview/exportform.h"
#include "preview/formsamples.h"

QList<FormSample> sendForms()
{
    static Host host;
    host.job.DocPageCount = 12;
    host.job.DocCurrentPage = 3;
    static const ProjectContent project = [] {
        FieldRecord name, address;
        name.description = QStringLiteral("NOME");
        address.description = QStringLiteral("EMAIL");
        ProjectContent content;
        content.project.description = QStringLiteral("FATURA");
        content.pages = {{{}, {name, address}, {}}};
        return content;
    }();
    static MailCommand mail;
    static FtpCommand server;
    static QString text;
    return {
        {QStringLiteral("TFrmExportacao"), [] { return new TFrmExportacao(host, project); }},
        {QStringLiteral("TFrmEmailFields"),
         [] { return new TFrmEmailFields(QStringLiteral("Email Destinatário"), project, text); }},
        {QStringLiteral("TFrmConfigEmail"), [] { return new TFrmConfigEmail; }},
        {QStringLiteral("TFrmEmailset"), [] { return new TFrmEmailset(ExportFormat::Pdf, mail, project); }},
        {QStringLiteral("TFrmFtpset"), [] { return new TFrmFtpset(ExportFormat::Pdf, server); }},
        {QStringLiteral("TFrmConfigNomeArquivo"),
         [] { return new TFrmConfigNomeArquivo(QStringLiteral("NOTA"), text, text); }},
        {QStringLiteral("TFrmEnviarEmail"), [] { return new TFrmEnviarEmail(host, project, false, true); }},
        {QStringLiteral("TFrmEnviarEmail_arquivos"), [] { return new TFrmEnviarEmail(host, project, true, true); }}};
}
