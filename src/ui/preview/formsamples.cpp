#include "preview/formsamples.h"

#include "preview/runtimeforms.h"
#include "preview/searchforms.h"

QList<FormSample> outputForms()
{
    static TextQuery query{.text = "Ana"};
    static RecordingPrintSystem system([] {
        PrinterDescription printer;
        printer.name = "Laser do Faturamento, segundo andar";
        printer.driver = "Laser PCL 6";
        printer.isDefault = printer.duplex = true;
        printer.papers = standardPapers();
        printer.trays = {{7, "Automática", {}}, {1, "Superior", {}}};
        return std::vector{printer};
    }());
    static ProjectRecord project;
    project.printerDriver = "Laser PCL 6";
    static const PassThrough file{.file = "relatorio.txt", .isText = true};
    return sendForms() +
           QList<FormSample>{{"TFrmLocTelef1", [] { return new TFrmLocTelef1(query); }},
                             {"TFrmConfigForm", [] { return new TFrmConfigForm(project, {}, nullptr, system); }},
                             {"TFrmConfigurarPreview", [] { return new TFrmConfigurarPreview; }},
                             {"TFrmByPass", [] { return new TFrmByPass(file, nullptr, system); }}};
}
