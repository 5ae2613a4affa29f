#include "printing/cataloguewindow.h"

#include "printing/traydialogs.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "store/columns.h"

#include <QApplication>
#include <QDesktopServices>
#include <QHeaderView>
#include <QListWidget>
#include <QScopeGuard>
#include <QUrl>

TFrmDrivers::TFrmDrivers(QWidget *owner, PrintSystem &system)
    : ListForm(QStringLiteral("Incluir Novos Drivers de Impressora"), owner), printers(system.printers()),
      chosen(printers.empty() ? -1 : 0), catalogue(this)
{
    attempt([this] { return catalogue.open(); });
    beginColumns();
    lines(
        QStringLiteral("impressoras"), QStringLiteral("Impressoras / Drivers Cadastrados neste Equipamento:"),
        [this] {
            QStringList texts;
            for (const PrinterDescription &printer : printers)
                texts += QStringLiteral("%1 (Driver:%2)").arg(printer.name, printer.driver);
            return texts;
        },
        chosen);
    printerButtons();
    nextColumn();
    note(QStringLiteral("Drivers disponíveis para o Lumivarta"));
    RowsView *drivers = grid(QStringLiteral("drivers"), {}, catalogue.drivers, {{PDRIVERS::DRIVERNAME}});
    drivers->horizontalHeader()->hide();
    drivers->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    driverButtons();
    endColumns();
    action(QStringLiteral("Button3"), QStringLiteral("&Teste de Impressoras"), [this]() -> Result<> {
        const auto written = WritePrinterDiagnostics(printers);
        if (!written)
            return written.error();
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(*written)))
            messages().inform(this, QStringLiteral("O resultado está em ") + *written);
        return {};
    });
    finish(QStringLiteral("BtnRetorna"), QStringLiteral("&Retorna"));
    helpTopic(QStringLiteral("hkpInserirNovosDrivers"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

void TFrmDrivers::printerButtons()
{
    beginLine();
    button(QStringLiteral("btndown"), QStringLiteral("&Incluir Driver"), [this] {
        return include(&DriverCatalogue::IncludeDriver);
    })->setToolTip(QStringLiteral("Incluir Driver da Impressora selecionada no Lumivarta"));
    button(QStringLiteral("btndownall"), QStringLiteral("Incluir Todos os &Drivers"), [this]() -> Result<> {
        QApplication::setOverrideCursor(Qt::WaitCursor);
        const auto restored = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
        catalogue.IncludeAllDrivers(printers);
        return {};
    })->setToolTip(QStringLiteral("Inclusão de Todos os Drivers ainda não incluidos"));
    button(QStringLiteral("btndownesp"), QStringLiteral("Inclusão E&special"),
           [this] { return include(&DriverCatalogue::IncludeSpecial); })
        ->setToolTip(QStringLiteral("Utilizar esta opção somente em casos de Erro. O driver será incluido com valores "
                                    "básicos, normalmente aceitos por qualquer impressora."));
    endLine();
}

void TFrmDrivers::driverButtons()
{
    beginLine();
    forDrivers = {
        button(QStringLiteral("btnexcluir"), QStringLiteral("&Excluir"), [this] { return catalogue.DeleteDriver(); }),
        button(QStringLiteral("btnexportar"), QStringLiteral("E&xportar"), [this] { return catalogue.ExportDriver(); }),
        button(QStringLiteral("Button2"), QStringLiteral("&Bandejas"), [this] { return editTrays(); })};
    forDrivers[0]->setToolTip(QStringLiteral("Exclui Driver do Lumivarta"));
    forDrivers[1]->setToolTip(QStringLiteral("Exportar Driver Selecionado"));
    forDrivers[2]->setToolTip(QStringLiteral("Editar Dispositivos de Armazenamento de Papel do Driver Selecionado"));
    button(QStringLiteral("btnimportar"), QStringLiteral("I&mportar"), [this] {
        return importDriver();
    })->setToolTip(QStringLiteral("Importar Driver"));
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
        return Error{QStringLiteral("Nenhuma Impressora Selecionada")};
    return (catalogue.*how)(printers[size_t(chosen)]);
}

Result<> TFrmDrivers::importDriver()
{
    const QString file =
        messages().askFile(this, {.title = QStringLiteral("Localize o Arquivo de Driver do Lumivarta a ser Incluido"),
                                  .filter = QStringLiteral("Arquivo de Driver do Lumivarta|*.vdr"),
                                  .folder = inProgramFolder(QStringLiteral("DRIVERS")), // where they are exported to
                                  .extension = QStringLiteral("vdr")});
    return file.isEmpty() ? Result<>(Error::givenUp()) : catalogue.ImportDriverFile(file);
}

Result<> TFrmDrivers::editTrays()
{
    if (auto allowed = catalogue.mayEditTrays(); !allowed)
        return allowed;
    std::vector<TrayDescription> trays = driverFrom(catalogue.drivers.row()).trays;
    return TFrmBinSourse(trays, this).exec() == Accepted ? catalogue.setTrays(trays) : Result<>(Error::givenUp());
}
