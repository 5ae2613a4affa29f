#include "output/formsamples.h"

#include "output/exportform.h"
#include "output/searchforms.h"

QList<FormSample> outputForms()
{
    static TextQuery query{.text = QStringLiteral("Ana")};
    static Host host;
    host.job.DocPageCount = 12;
    host.job.DocCurrentPage = 3;
    return {{QStringLiteral("TFrmLocTelef1"), [] { return new TFrmLocTelef1(query); }},
            {QStringLiteral("TFrmExportacao"), [] { return new TFrmExportacao(host); }}};
}
