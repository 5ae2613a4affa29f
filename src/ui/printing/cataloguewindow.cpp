#include "printing/cataloguewindow.h"

#include "platform/messages.h"
#include "platform/paths.h"
#include "printing/traydialogs.h"
#include "store/columns.h"

#include <QApplication>
#include <QDesktopServices>
#include <QHeaderView>
#include <QListWidget>
#include <QScopeGuard>
#include <QUrl>

TFrmDrivers::TFrmDrivers(QWidget *owner, PrintSystem &system)
    : ListForm("Incluir Novos Drivers de Impressora", owner), printers(system.printers()),
      chosen(printers.empty() ? -1 : 0), catalogue(this)
{
    attempt([this] { return catalogue.open(); });
    beginColumns();
    lines(
        "impressoras", "Impressoras / Drivers Cadastrados neste Equipamento:",
        [this] {
            QStringList texts;
            for (const PrinterDescription &printer : printers)
                texts += QStringLiteral("%1 (Driver:%2)").arg(printer.name, printer.driver);
            return texts;
        },
        chosen);
    printerButtons();
    nextColumn();
    note("Drivers disponíveis para o Lumivarta");
    RowsView *drivers = grid("drivers", {}, catalogue.drivers, {{PDRIVERS::DRIVERNAME}});
    drivers->horizontalHeader()->hide();
    drivers->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    driverButtons();
    endColumns();
    action("Button3", "&Teste de Impressoras", [this]() -> Result<> {
        const auto written = WritePrinterDiagnostics(printers);
        if (!written)
            return written.error();
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(*written)))
            messages().inform(this, QStringLiteral("O resultado está em ") + *written);
        return {};
    });
    finish("BtnRetorna", "&Retorna");
    helpTopic("hkpInserirNovosDrivers");
    help("btnajuda", "&Ajuda");
}

void TFrmDrivers::printerButtons()
{
    beginLine();
    button("btndown", "&Incluir Driver", [this] {
        return include(&DriverCatalogue::IncludeDriver);
    })->setToolTip("Incluir Driver da Impressora selecionada no Lumivarta");
    button("btndownall", "Incluir Todos os &Drivers", [this]() -> Result<> {
        QApplication::setOverrideCursor(Qt::WaitCursor);
        const auto restored = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
        catalogue.IncludeAllDrivers(printers);
        return {};
    })->setToolTip("Inclusão de Todos os Drivers ainda não incluidos");
    button("btndownesp", "Inclusão E&special", [this] { return include(&DriverCatalogue::IncludeSpecial); })
        ->setToolTip("Utilizar esta opção somente em casos de Erro. O driver será incluido com valores "
                     "básicos, normalmente aceitos por qualquer impressora.");
    endLine();
}

void TFrmDrivers::driverButtons()
{
    beginLine();
    forDrivers = {button("btnexcluir", "&Excluir", [this] { return catalogue.DeleteDriver(); }),
                  button("btnexportar", "E&xportar", [this] { return catalogue.ExportDriver(); }),
                  button("Button2", "&Bandejas", [this] { return editTrays(); })};
    forDrivers[0]->setToolTip("Exclui Driver do Lumivarta");
    forDrivers[1]->setToolTip("Exportar Driver Selecionado");
    forDrivers[2]->setToolTip("Editar Dispositivos de Armazenamento de Papel do Driver Selecionado");
    button("btnimportar", "I&mportar", [this] { return importDriver(); })->setToolTip("Importar Driver");
    endLine();
}

void TFrmDrivers::refresh()
{
    for (QPushButton *each : forDrivers)
        each->setEnabled(!catalogue.drivers.isEmpty());
}

Result<> TFrmDrivers::include(Result<> (DriverCatalogue::*how)(const PrinterDescription &))
{
    if (chosen < 0)
        return Error{"Nenhuma Impressora Selecionada"};
    return (catalogue.*how)(printers[size_t(chosen)]);
}

Result<> TFrmDrivers::importDriver()
{
    const QString file = messages().askFile(this, {.title = "Localize o Arquivo de Driver do Lumivarta a ser Incluido",
                                                   .filter = "Arquivo de Driver do Lumivarta|*.vdr",
                                                   .folder = inProgramFolder("DRIVERS"), // where they are exported to
                                                   .extension = "vdr"});
    return file.isEmpty() ? Result<>(Error::givenUp()) : catalogue.ImportDriverFile(file);
}

Result<> TFrmDrivers::editTrays()
{
    if (auto allowed = catalogue.mayEditTrays(); !allowed)
        return allowed;
    std::vector<TrayDescription> trays = driverFrom(catalogue.drivers.row()).trays;
    return TFrmBinSourse(trays, this).exec() == Accepted ? catalogue.setTrays(trays) : Result<>(Error::givenUp());
}
