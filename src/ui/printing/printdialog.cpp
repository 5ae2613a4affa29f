#include "printing/printdialog.h"

#include "controls/listitems.h"
#include "printing/traydialogs.h"

#include <QLabel>
#include <QTabWidget>

#include <limits>

static constexpr int MostOffset = 500;

std::optional<PrintSettings> askPrintSettings(Host &host, const ProjectLayout &document, PrintSystem &system)
{
    if (!host.run.isInteractive())
        return confirmedPrintSettings(host, document.project, system);
    TFrmPrinter dialog(host, document, system, host.window());
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.settings) : std::nullopt;
}

TFrmPrinter::TFrmPrinter(Host &host, const ProjectLayout &document, PrintSystem &system, QWidget *owner)
    : Form(host.job.LotPrinting ? QStringLiteral("Impressão do ") + host.job.LotName : QStringLiteral("Impressão"),
           owner),
      host(host), document(document), system(system), printers(system.printers())
{
    // Without a printer the dialog opens all the same: another one can be picked.
    const auto chosen = choosePrinter(host, document.project, printers, system.outage());
    settings = proposedPrintSettings(host, document.project, chosen.value_or(PrinterDescription()));

    beginColumns();
    printerFields();
    trayFields();
    nextColumn();
    pageFields();
    maskFields();
    sheetFields();
    endColumns();
    buttons();
    impressoras->setFocus();
}

int TFrmPrinter::printerPlace() const
{
    const auto found = std::ranges::find(printers, settings.printer.name, &PrinterDescription::name);
    return found == printers.end() ? -1 : int(found - printers.begin());
}

// What has nothing to do with the printer stays as it was chosen.
void TFrmPrinter::takePrinter(int place)
{
    if (place < 0 || size_t(place) >= printers.size())
        return;
    const PrintSettings before = settings;
    settings = proposedPrintSettings(host, document.project, printers[size_t(place)]);
    settings.pages = before.pages;
    settings.firstPage = before.firstPage;
    settings.lastPage = before.lastPage;
    settings.even = before.even;
    settings.odd = before.odd;
    settings.objects = before.objects;
    settings.intoFile = before.intoFile && !before.printer.isPdf;
    settings.offset = before.offset;
    settings.mode.copies = qMin(before.mode.copies, mostCopies(settings.printer));
}

void TFrmPrinter::printerFields()
{
    beginGroup("Impressora");
    // Read only, so nothing is ever written.
    QLineEdit *driver =
        text("PRINTERDRIVER",
             "Driver do projeto:", {[this] { return document.project.printerDriver; }, [](const QString &) {}});
    driver->setReadOnly(true);
    driver->setToolTip("Driver de Impressão definido para o projeto");
    impressoras = choice("impressoras", "&Impressoras:", {},
                         {[this] { return printerPlace(); }, [this](int place) { takePrinter(place); }});
    impressoras->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    impressoras->setMinimumContentsLength(30);
    resolucao = choice("resolucao", "&Resolução:", {},
                       Value<int>(settings.mode.resolution)
                           .as<int>(
                               [this](int dpi) {
                                   const std::vector<int> &known = settings.printer.resolutions;
                                   const auto found = std::ranges::find(known, dpi);
                                   return found == known.end() ? -1 : int(found - known.begin());
                               },
                               [this](int place) { return settings.printer.resolutions[size_t(place)]; }));
    tofile = check("tofile", "Imprime em Ar&quivo", settings.intoFile);
    showUnavailable(button("btnavancadas", "Configurações A&vançadas", {}));
    endGroup();
}

void TFrmPrinter::trayFields()
{
    beginGroup("Dispositivos de Armazenamento de Papel");
    tipobin = choice("tipobin", "&Bandeja:", {}, trayValue(settings.trays.Bin, settings.printer.trays));
    intercala = check("intercala", "I&ntercalar Dispositivos", settings.trays.Interleave);
    tipobinaux = choice("tipobinaux", "com:", {}, trayValue(settings.trays.AuxBin, settings.printer.trays));
    qtdintercala = number("qtdintercala", "a cada", settings.trays.Every, 1, 9);
    unit(qtdintercala, "pagina(s)");
    btncustompage = button("btncustompage", "Custom Pa&ge", [this] { return changeTrays(); });
    btncustompage->setToolTip("Bandeja de cada via das páginas");
    endGroup();
    duplex = radio("duplex", "Duplex", {"Simplex", "Vertical Duplex", "Horizontal Duplex", "Default Printer"},
                   coded<int>(settings.mode.duplex, {1, 2, 3, 255}), 2);
}

void TFrmPrinter::pageFields()
{
    beginTab("tabPaginas", "Impressão de Páginas");
    paginas = radio("paginas", "Páginas", {"T&odas as Páginas", "Página At&ual", "Intervalo de Página&s"},
                    {[this] { return settings.pages; }, [this](int now) { choosePages(settings, host.job, now); }});
    const int least = heldPage(host.job, std::numeric_limits<int>::min()),
              most = heldPage(host.job, std::numeric_limits<int>::max());
    paginaini = number("paginaini", "Página Inicial:", settings.firstPage, least, most);
    paginafim = number("paginafim", "Página Final:", settings.lastPage, least, most);
    onLeave(paginafim, [this]() -> Result<> {
        settings.lastPage = heldPage(host.job, qMax(settings.firstPage, settings.lastPage));
        return {};
    });
    beginLine();
    parity = {check("even", "Par&es", settings.even), check("odd", "I&mpares", settings.odd)};
    endLine();
    radio("vtobjetos", "Objetos a serem impressos", {"Todos os Objetos", "Somente Objetos Variáveis", "PCL5 Overlay"},
          settings.objects);
    note("PCL5 Overlay, em impressoras PCL: a parte fixa\ndas páginas é enviada uma só vez, e depois só\n"
         "os dados.");
    endTab();
}

void TFrmPrinter::sheetFields()
{
    copias = number("copias", "Có&pias:", settings.mode.copies, 1, 1);
    const auto shift = [this](const char *name, const QString &caption, int &value) {
        unit(number(QLatin1String(name), caption, value, -MostOffset, MostOffset), "0,1 mm");
    };
    shift("vtajttop", "Ajt.&Topo:", settings.offset.ry());
    shift("vtajtleft", "Ajt.&Lateral:", settings.offset.rx());
}

void TFrmPrinter::buttons()
{
    BtnConfirma = confirm("BtnConfirma", "Con&firma", [this] { return apply(); });
    cancel("BtnCancela", "&Cancela");
    Btndefault = action("Btndefault", "&Default", [this] { return setDefaults(); });
    Btndefault->setToolTip("Retorna valores originais");
    helpTopic("vejaprinter");
    help("btnajuda", "&Ajuda");
}

void TFrmPrinter::refresh()
{
    const PrinterDescription &printer = settings.printer;
    QStringList names, resolutions;
    for (const PrinterDescription &each : printers)
        names += each.name;
    for (const int dpi : printer.resolutions)
        resolutions += QStringLiteral("%1/%1").arg(dpi);
    const QStringList trays = trayNames(printer.trays);
    setItems(impressoras, names);
    setItems(resolucao, resolutions);
    setItems(tipobin, trays);
    setItems(tipobinaux, trays);
    copias->setRange(1, mostCopies(printer));
    if (printer.isPdf) // it has nothing else to print on
        settings.intoFile = true;

    const bool isHere = printerPlace() >= 0, byTurns = settings.trays.Interleave;
    for (QWidget *control : std::initializer_list<QWidget *>{resolucao, copias, Btndefault, BtnConfirma})
        control->setEnabled(isHere);
    tofile->setEnabled(isHere && !printer.isPdf);
    const bool hasTrays = isHere && !trays.isEmpty();
    tipobin->setEnabled(hasTrays);
    intercala->setEnabled(hasTrays);
    tipobinaux->setEnabled(hasTrays && byTurns);
    qtdintercala->setEnabled(hasTrays && byTurns);
    btncustompage->setEnabled(hasTrays && !byTurns);
    duplex->setEnabled(isHere && printer.duplex);
    const bool isLot = host.job.LotPrinting;
    paginas->setEnabled(!isLot);
    for (QWidget *each : parity)
        each->setEnabled(!isLot);
    tabs->setTabEnabled(1, !isLot);
    refreshMasks();
    paginaini->setEnabled(settings.pages == 2);
    paginafim->setEnabled(settings.pages == 2);
}

Result<> TFrmPrinter::setDefaults()
{
    settings = proposedPrintSettings(host, document.project, settings.printer);
    settings.offset = ParseOffset(document.project.printOffset);
    return {};
}

Result<> TFrmPrinter::changeTrays()
{
    std::vector<PageRecord> pages;
    for (const PageLayout &page : document.pages)
        pages.push_back(page.page);
    return TFrmBandejas(settings.trayList, pages, settings.printer.trays, this).exec() == Accepted
               ? Result<>()
               : Result<>(Error::givenUp());
}

Result<> TFrmPrinter::apply()
{
    printers = system.printers(); // one can go away while the dialog is open
    if (printerPlace() < 0)
        return Error{system.outage().isEmpty()
                         ? QStringLiteral("Impressora %1 não foi localizada").arg(settings.printer.name)
                         : system.outage()};
    settings.masks = tabs->currentIndex() == 1;
    settings.MaskPages = maskPages;
    settings.allCopies = allCopies;
    return confirmPrintSettings(host, document.project, settings) ? Result<>() : Result<>(Error::givenUp());
}
