#include "preview/exportform.h"
#include "preview/formsamples.h"

QList<FormSample> sendForms()
{
    static Host host;
    host.job.DocPageCount = 12;
    host.job.DocCurrentPage = 3;
    static const ProjectContent project = [] {
        FieldRecord name, address;
        name.description = "NOME";
        address.description = "EMAIL";
        ProjectContent content;
        content.project.description = "FATURA";
        content.pages = {{{}, {name, address}, {}}};
        return content;
    }();
    static MailCommand mail;
    static FtpCommand server;
    static QString text;
    return {{"TFrmExportacao", [] { return new TFrmExportacao(host, project); }},
            {"TFrmEmailFields", [] { return new TFrmEmailFields("Email Destinatário", project, text); }},
            {"TFrmConfigEmail", [] { return new TFrmConfigEmail; }},
            {"TFrmEmailset", [] { return new TFrmEmailset(ExportFormat::Pdf, mail, project); }},
            {"TFrmFtpset", [] { return new TFrmFtpset(ExportFormat::Pdf, server); }},
            {"TFrmConfigNomeArquivo", [] { return new TFrmConfigNomeArquivo("NOTA", text, text); }},
            {"TFrmEnviarEmail", [] { return new TFrmEnviarEmail(host, project, false, true); }},
            {"TFrmEnviarEmail_arquivos", [] { return new TFrmEnviarEmail(host, project, true, true); }}};
}
