#include "preview/formsamples.h"

#include "preview/runtimeforms.h"
#include "preview/searchforms.h"

QList<FormSample> outputForms()
{
    static TextQuery query{.text = QStringLiteral("Ana")};
    static RecordingPrintSystem system([] {
        PrinterDescription printer;
        printer.name = QStringLiteral("Laser do Faturamento, segundo andar");
        printer.driver = QStringLiteral("Laser PCL 6");
        printer.isDefault = printer.duplex = true;
        printer.papers = standardPapers();
        printer.trays = {{7, QStringLiteral("Automática"), {}}, {1, QStringLiteral("Superior"), {}}};
        return std::vector{printer};
    }());
    static ProjectRecord project;
    project.printerDriver = QStringLiteral("Laser PCL 6");
    static const PassThrough file{.file = QStringLiteral("relatorio.txt"), .isText = true};
    return sendForms() +
           QList<FormSample>{
               {QStringLiteral("TFrmLocTelef1"), [] { return new TFrmLocTelef1(query); }},
               {QStringLiteral("TFrmConfigForm"), [] { return new TFrmConfigForm(project, {}, nullptr, system); }},
               {QStringLiteral("TFrmConfigurarPreview"), [] { return new TFrmConfigurarPreview; }},
               {QStringLiteral("TFrmByPass"), [] { return new TFrmByPass(file, nullptr, system); }}};
}
