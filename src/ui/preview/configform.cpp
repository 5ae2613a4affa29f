#include "controls/listitems.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/trust.h"
#include "preview/runtimeforms.h"
#include "printing/paperdialogs.h"
#include "printing/traydialogs.h"
#include "store/columns.h"

#include <QFileInfo>

static constexpr int MostOffset = 500;

TFrmConfigForm::TFrmConfigForm(ProjectRecord &project, const std::vector<PageRecord> &pages, QWidget *owner,
                               PrintSystem &system)
    : Form("Configurar Parâmetros de Impressão do Formulário", owner), project(project), pages(pages), catalogue(this),
      trays(DecodeBinSource(project.binSource)), trayList(project.trayList), offset(ParseOffset(project.printOffset)),
      sides(project.duplex)
{
    hasDriver = findDriver(system);

    beginLine();
    // Read only, so nothing is ever written.
    QLineEdit *name = text(
        "DRIVERNAME", "Driver de Impressão Selecionado:", {[this] { return driver.name; }, [](const QString &) {}});
    name->setReadOnly(true);
    name->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    forDriver = {name, button("btndriver", "&Driver", [this] { return changeDriver(); })};
    endLine();

    beginColumns();
    beginGroup("Seleção de Dispositivos de Armazenamento de Papel");
    tipobin = choice("tipobin", "Disp. &Armazenamento de Papel:", {}, trayValue(trays.Bin, driver.trays));
    QCheckBox *intercala = check("intercala", "&Intercalar Dispositivos ", trays.Interleave);
    tipobinaux = choice("tipobinaux", "com:", {}, trayValue(trays.AuxBin, driver.trays));
    qtdintercala = number("qtdintercala", "a cada ", trays.Every, 1, 9);
    unit(qtdintercala, "pagina(s)");
    btncustompage = button("btncustompage", "Custom Pa&ge", [this] { return changeTrays(); });
    btncustompage->setToolTip("Bandeja de cada via das páginas");
    endGroup();
    nextColumn();
    beginGroup("Outros Ajustes");
    QWidget *top = number("vtajttop", "Ajt.&Topo (0,1mm)", offset.ry(), -MostOffset, MostOffset),
            *left = number("vtajtleft", "Ajt.&Lateral", offset.rx(), -MostOffset, MostOffset);
    duplex = radio("duplex", "Duplex", {"Simplex", "Vertical Duplex", "Horizontal Duplex", "Default Printer"},
                   coded<int>(sides, {1, 2, 3, 255}));
    endGroup();
    endColumns();
    forDriver += {tipobin, intercala, top, left};
    for (QComboBox *list : {tipobin, tipobinaux})
        list->setSizeAdjustPolicy(QComboBox::AdjustToContents); // another driver has other trays

    BtnConfirma = confirm("BtnConfirma", "Con&firma", [this]() -> Result<> {
        if (auto fits = shortenTrayList(trayList); !fits)
            return fits;
        store();
        return {};
    });
    cancel("BtnCancela", "&Cancela");
    helpTopic("lvrun");
}

// The project's driver; without one that of the default printer, else the first that there is.
bool TFrmConfigForm::findDriver(PrintSystem &system)
{
    const std::vector<PrinterDescription> printers = system.printers();
    if (auto opened = catalogue.open(); opened)
        catalogue.IncludeAllDrivers(printers);
    if (!catalogue.drivers.first()) {
        messages().warn(parentWidget(), "Nenhum Driver Selecionado");
        return false;
    }
    const QString first = catalogue.drivers.text(PDRIVERS::DRIVERNAME);
    QString wanted = project.printerDriver;
    if (wanted.isEmpty()) {
        const auto usual = std::ranges::find_if(printers, &PrinterDescription::isDefault);
        wanted = usual == printers.end() ? QString() : usual->driver.trimmed();
    } else if (!catalogue.driver(wanted) &&
               !messages().confirm(parentWidget(),
                                   QStringLiteral("A Driver (%1), atualmente alocado ao Projeto não foi localizado em "
                                                  "seu equipamento. Deseja Trocar de Driver?")
                                       .arg(wanted))) {
        return false;
    }
    takeDriver(catalogue.driver(wanted) ? wanted : first);
    return true;
}

// What was chosen before stays as far as the driver has it.
void TFrmConfigForm::takeDriver(const QString &name)
{
    driver = catalogue.driver(name).value_or(Driver());
    for (int *tray : {&trays.Bin, &trays.AuxBin})
        if (trayPlace(driver.trays, *tray) < 0)
            *tray = driver.trays.empty() ? 0 : driver.trays.front().code;
    if (!driver.duplex || sides < 1 || sides > 3)
        sides = 255;
}

void TFrmConfigForm::refresh()
{
    const QStringList names = trayNames(driver.trays);
    setItems(tipobin, names);
    setItems(tipobinaux, names);
    for (QWidget *control : forDriver)
        control->setEnabled(hasDriver);
    BtnConfirma->setEnabled(hasDriver);
    tipobinaux->setEnabled(hasDriver && trays.Interleave);
    qtdintercala->setEnabled(hasDriver && trays.Interleave);
    btncustompage->setEnabled(hasDriver && !trays.Interleave);
    duplex->setEnabled(hasDriver && driver.duplex);
}

Result<> TFrmConfigForm::changeDriver()
{
    QString name = driver.name;
    if (TFrmSelDriver(name, this).exec() != Accepted || name == driver.name || !catalogue.driver(name))
        return Error::givenUp();
    takeDriver(name);
    trayList = RemapBinCodes(name, trayList);
    return {};
}

Result<> TFrmConfigForm::changeTrays()
{
    return TFrmBandejas(trayList, pages, driver.trays, this).exec() == Accepted ? Result<>()
                                                                                : Result<>(Error::givenUp());
}

void TFrmConfigForm::store()
{
    project.printerDriver = driver.name;
    project.printOffset = FormatOffset(offset);
    project.binSource = EncodeBinSource(trays);
    project.trayList = trayList;
    project.duplex = sides;
}

TFrmConfigurarPreview::TFrmConfigurarPreview(QWidget *owner) : Form("Configurar Preview", owner)
{
    const QString marker = "pdffiles.inc";
    asPdf = !filesNamed(marker).isEmpty();
    radio("RadioGroup1", "Utilitário para Preview", {"Interface do Lumivarta", "PDF Files"},
          coded<bool>(asPdf, {false, true}));
    confirm("Button1", "Con&Firma", [this, marker]() -> Result<> {
        const QStringList files = filesNamed(marker);
        if (asPdf)
            return files.isEmpty() ? replaceFile(inProgramFolder(marker), QByteArray()) : Result<>();
        for (const QString &file : files)
            if (!QFile::remove(file))
                return cannotWrite(file, qt_error_string());
        return {};
    });
    cancel("Button2", "&Cancela");
    helpTopic("lvrun");
}
