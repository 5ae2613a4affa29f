#include "printing/formsamples.h"

#include "printing/cataloguewindow.h"
#include "printing/extractionforms.h"
#include "printing/paperdialogs.h"
#include "printing/printdialog.h"
#include "printing/traydialogs.h"

static PrinterDescription samplePrinter()
{
    PrinterDescription printer;
    printer.name = "Laser do Faturamento, segundo andar";
    printer.driver = "Laser PCL 6";
    printer.isDefault = printer.duplex = true;
    printer.papers = standardPapers();
    printer.trays = {{7, "Automática", {}}, {1, "Superior", {}}, {2, "Inferior, papel timbrado", {}}};
    return printer;
}

namespace {

// A new project with a picture, which lives as long as its form.
struct SampleProject
{
    SampleProject()
    {
        Form::attempt(nullptr, [this]() -> Result<> {
            if (auto created = project.CreateProjectTables(); !created)
                return created;
            project.OpenProjectFile = "/projetos/boleto.lvd";
            return project.addFirstRows({});
        });
        picture.page = 1;
        picture.type = ObjectKind::Image;
        picture.description = "LOGOTIPO";
    }
    Host host;
    ProjectSession project{host};
    ObjectRecord picture;
};

struct MaskSample : SampleProject, TFrmGeraKordex
{
    explicit MaskSample(PrintSystem &system) : TFrmGeraKordex(SampleProject::project, nullptr, system) {}
};

struct PictureSample : SampleProject, TFrmGeraImagePcl
{
    explicit PictureSample(PrintSystem &system) : TFrmGeraImagePcl(SampleProject::project, picture, nullptr, system) {}
};

} // namespace

// What the dialogs change lives as long as the program.
QList<FormSample> driversForms()
{
    static const PrinterDescription printer = samplePrinter();
    static RecordingPrintSystem system({printer});
    static const auto document = [] {
        ProjectContent content;
        content.project.description = "BOLETO";
        content.project.printerDriver = printer.driver;
        for (const auto &[name, copies] : {std::pair("CAPA", 1), std::pair("BOLETO", 3)}) {
            PageContent page;
            page.page.code = int(content.pages.size()) + 1;
            page.page.description = QString::fromLatin1(name);
            page.page.copies = copies;
            content.pages.push_back(page);
        }
        return std::make_unique<ProjectLayout>(content);
    }();
    static Host host;
    host.job.DocPageCount = 250;
    host.job.DocCurrentPage = 3;
    static QString trayList = "0201=0002&l1T\r\n", driver = QString::fromLatin1(DefaultDriverName);
    static std::vector<TrayDescription> trays = printer.trays;
    static QSize paper(2100, 2970);
    static std::vector<PageRecord> pages;
    pages.clear();
    for (const PageLayout &page : document->pages)
        pages.push_back(page.page);

    return {{"TFrmPrinter", [] { return new TFrmPrinter(host, *document, system); }},
            {"TFrmBandejas", [] { return new TFrmBandejas(trayList, pages, printer.trays); }},
            {"TFrmCustom", [] { return new TFrmCustom(paper, customLimits({}, false)); }},
            {"TFrmSelDriver", [] { return new TFrmSelDriver(driver); }},
            {"TFrmGeraKordex", [] { return new MaskSample(system); }},
            {"TFrmGeraImagePcl", [] { return new PictureSample(system); }},
            {"TFrmDrivers", [] { return new TFrmDrivers(nullptr, system); }},
            {"TFrmBinSourse", [] { return new TFrmBinSourse(trays); }},
            {"TFrmAltBinSource", [] { return new TFrmAltBinSource(trays, 1); }}};
}
