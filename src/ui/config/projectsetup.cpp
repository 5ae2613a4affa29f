/*
 * Lets the user set up a project in a tabbed dialog and takes the result into the open project.
 * configureProject() asks about a missing driver, then gives the dialog a copy of the record. The
 * dialog changes a second copy, edited, and holds the printer choice, the offset and the PDF
 * options apart in parsed form. complete() folds these back into edited, so apply() and the timed
 * save both call it before they hand edited on. A change of driver goes through takeDriver(),
 * which carries earlier choices over, and refresh() fits lists and enabled controls to the driver.
 */
#include "config/projectsetup.h"

#include "controls/autosave.h"
#include "controls/listitems.h"
#include "engine/documentrun.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "printing/paperdialogs.h"
#include "printing/traydialogs.h"
#include "store/columns.h"

#include <QApplication>
#include <QFile>
#include <QLabel>
#include <QRegularExpressionValidator>
#include <QTabWidget>

#include <algorithm>

// project is the caller's record and is written only on Confirm or by a save; until then the
// changes gather in edited. An empty work folder means a new project: script stays empty, and the
// script, entry and PDF tabs are left out.
TFrmOpenProjectnew::TFrmOpenProjectnew(ProjectRecord &project, QWidget *owner, const OpenedProject &opened)
    : Form(opened.workFolder.isEmpty() ? QStringLiteral("Novo Projeto") : QStringLiteral("Configurar Projeto"), owner),
      project(project), edited(project), opened(opened),
      script(opened.workFolder.isEmpty() ? QString() : storedPath(opened.workFolder, "script.sct")),
      editing(opened.editing), catalogue(this), offset(ParseOffset(project.printOffset)),
      options(ParsePdfOptions(project.pdfOptions))
{
    const std::vector<PrinterDescription> printers = printSystem().printers();
    attempt([&]() -> Result<> {
        if (auto opened = catalogue.open(); !opened)
            return opened;
        // Must come before the list is read, so that the drivers it brings into the catalogue are
        // offered too.
        catalogue.IncludeAllDrivers(printers);
        for (bool more = catalogue.drivers.first(); more; more = catalogue.drivers.next())
            drivers += catalogue.drivers.text(PDRIVERS::DRIVERNAME);
        return drivers.isEmpty() ? Result<>(Error{"Nenhum Driver Selecionado"}) : Result<>();
    });
    QString wanted = project.printerDriver;
    if (wanted.isEmpty())
        for (const PrinterDescription &printer : printers)
            if (printer.isDefault)
                wanted = printer.driver.trimmed();
    // indexOf gives -1 for a driver that is not in the list, and qMax turns that into 0, the first
    // driver. With an empty list, value(0) in takeDriver() yields an empty name instead of running
    // out of range.
    takeDriver(int(qMax(0, drivers.indexOf(wanted))));

    projectTab();
    if (!script.isEmpty()) {
        scriptTab();
        entryTab();
        pdfTab();
    }
    // Can only be found once a tab has been begun; setDefaults() and apply() rely on it.
    tabs = findChild<QTabWidget *>();
    buttons();
    description->setFocus();
    // The timer gets the dialog as its owner, so no save starts once the dialog is gone.
    saveEvery(editing.saveEveryMinutes, editing.saveAsks, this,
              [this] { attempt([this] { return ApplyAndSaveProject(true); }); });
}

// What was chosen before stays as far as the driver has it.
void TFrmOpenProjectnew::takeDriver(int place)
{
    // On the first call, from the constructor, driver has no name and edited already holds the
    // stored choices. Later calls write the current choices into edited first, because chosen
    // holds places in the old driver's lists, which mean nothing in the new one's.
    if (!driver.name.isEmpty()) {
        setPrinter(edited, driver, chosen);
        edited.trayList = RemapBinCodes(drivers.value(place), edited.trayList);
    }
    // A driver the catalogue cannot give becomes an empty one without papers, and refresh() then
    // keeps Confirm off.
    driver = catalogue.driver(drivers.value(place)).value_or(Driver());
    chosen = printerChoice(driver, edited);
}

void TFrmOpenProjectnew::projectTab()
{
    beginTab("tabProjeto", "Projeto");
    beginColumns();
    description = capitals("description", "&Nome do Projeto:", edited.description, 20);
    description->setMinimumWidth(21 * fontMetrics().horizontalAdvance(u'M'));
    choice("DRIVERNAME", "&Driver de Impressão Selecionado:", drivers,
           {[this] { return int(drivers.indexOf(driver.name)); }, [this](int place) { takeDriver(place); }});
    paper();
    nextColumn();
    trays();
    sheets();
    endColumns();
    endTab();
}

void TFrmOpenProjectnew::paper()
{
    beginGroup("Papel");
    tipopapel = choice("tipopapel", "Formato do &Papel:", {}, chosen.paper);
    // length points to QSize::width or QSize::height, so one function serves both boxes. They only
    // show the size of the chosen paper: the setter does nothing, and other sizes are entered
    // through btncustom.
    const auto side = [this](const char *name, const QString &caption, int (QSize::*length)() const) {
        constexpr int Most = 99999;
        QSpinBox *shown = number(QLatin1String(name), caption,
                                 {[this, length] { return (paperOf(driver, chosen).*length)(); }, [](int) {}}, 0, Most);
        shown->setReadOnly(true);
        shown->setButtonSymbols(QAbstractSpinBox::NoButtons);
        unit(shown, "0,1 mm");
    };
    side("tamx", "C&omprimento:", &QSize::width);
    side("tamy", "Alt&ura:", &QSize::height);
    btncustom = button("btncustom", "Custo&m", [this] { return changePaper(); });
    orientacao =
        radio("orientacao", "Orientação", {"Portrait", "Landscape"}, coded<bool>(chosen.landscape, {false, true}), 2);
    resolucao = choice("resolucao", "&Resolução:", {}, chosen.resolution);
    endGroup();
    radio("TypeProject", "Tipo de Dados", {"Formatado", "Texto"},
          {[this] { return edited.typeProject == 'F' ? 0 : 1; },
           [this](int text) { edited.typeProject = text ? 'T' : 'F'; }},
          2);
}

void TFrmOpenProjectnew::trays()
{
    beginGroup("Dispositivos de Armazenamento de Papel");
    tipobin = choice("tipobin", "&Bandeja:", {}, chosen.tray);
    check("intercala", "&Intercalar Dispositivos", chosen.interleave);
    tipobinaux = choice("tipobinaux", "com:", {}, chosen.otherTray);
    qtdintercala = number("qtdintercala", "a cada", chosen.every, 1, 9);
    unit(qtdintercala, "pagina(s)");
    // Without pages there is nothing to assign trays to, so the button is not made; refresh()
    // tests the pointer for that reason.
    if (!opened.pages.empty())
        btncustompage = button("btncustompage", "Custom Page", [this] { return changeTrays(); });
    endGroup();
}

void TFrmOpenProjectnew::sheets()
{
    // The items stand for the codes 1, 2, 3 and 255 in this order: Horizontal Duplex is item 2 and
    // has the code 3.
    duplex = radio("duplex", "Duplex", {"Simplex", "Vertical Duplex", "Horizontal Duplex", "Default Printer"},
                   coded<int>(chosen.duplex, {1, 2, 3, 255}), 2);
    // The range of 1 to 1 is only a start; refresh() widens it to what the driver can do.
    copias = number("copias", "Cópia&s:", chosen.copies, 1, 1);
    constexpr int MostOffset = 500;
    const auto ajust = [this](const char *name, const QString &caption, int &value) {
        unit(number(QLatin1String(name), caption, value, -MostOffset, MostOffset), "0,1 mm");
    };
    // ry() and rx() give references into offset, so the boxes work on its parts directly: top is
    // y, left is x. The limit of 500 steps of 0,1 mm is 50 mm either way.
    ajust("vtajttop", "Ajt.&Topo:", offset.ry());
    ajust("vtajtleft", "Ajt.&Lateral:", offset.rx());
}

void TFrmOpenProjectnew::scriptTab()
{
    beginTab("tabArquivo", "Arquivo de Dados");
    // Only a stored 1 shows as Liberada; another number shows as Bloqueada.
    radio("vtscript", "Execução de Script de converssão do Arquivo de Dados", {"Bloqueada", "Liberada"},
          {[this] { return intOr(edited.scriptAllowed, 0) == 1 ? 1 : 0; },
           [this](int allowed) { edited.scriptAllowed = QString::number(allowed); }},
          2);
    btncriarscript = button("btncriarscript", "C&riar Script", [this] { return openScript(&CreateScript); });
    btnscript = button("btnscript", "Ed&itar Script", [this] { return openScript(&EditScript); });
    btnlimpascript = button("btnlimpascript", "&Limpar Script", [this] { return clearScript(); });
    endTab();
}

void TFrmOpenProjectnew::entryTab()
{
    beginTab("tabEntrada", "Entrada de Dados");
    radio("xcollate", "Este Projeto permite Entrada de Dados?", {"Sim", "Não", "Custom"}, edited.dataEntry);
    endTab();
}

void TFrmOpenProjectnew::pdfTab()
{
    beginTab("tabPDF", "Exportação PDF");
    beginGroup("Configuração de exportação PDF");
    QLabel *where = note("A senha que protege o PDF é informada ao exportar: na janela de exportação ou "
                         "com -R na linha de comando. As senhas abaixo não protegem o arquivo.");
    where->setWordWrap(true);
    QFont bold = where->font();
    bold.setBold(true);
    where->setFont(bold);
    check("vtencrypt", "C&riptografar Arquivo PDF", options.Encrypt);
    check("vtprint", "Permitir &Impressão do Arquivo", options.AllowPrint);
    check("vtselect", "Permitir &Seleção de Texto/Imagem", options.AllowSelect);
    check("vtembfont", "Carregar f&ontes p/ arquivo PDF", options.EmbedFonts);
    choice("vtcompress", "Co&mpressão:", {"Nenhuma", "Baixa Compressão", "Média Compressão", "Alta Compressão"},
           options.Compression);
    // "@" parts the options where they are stored.
    static const QRegularExpression storable("[^@]*");
    for (QLineEdit *edit : {password("vtownerpass", "Senha p/ &Dono do Arquivo:", options.OwnerPassword, 6),
                            password("vtuserpass", "Senha para outros &usuários:", options.UserPassword, 6)})
        edit->setValidator(new QRegularExpressionValidator(storable, edit));
    endGroup();
    endTab();
}

void TFrmOpenProjectnew::buttons()
{
    btnconfirma = confirm("btnconfirma", "Con&firma", [this] { return apply(); });
    cancel("btncancela", "&Cancela");
    action("btndefault", "D&efault", [this] { return setDefaults(); });
    helpTopic("hkpmConfigurarProjeto");
    help("btnajuda", "&Ajuda");
}

void TFrmOpenProjectnew::refresh()
{
    QStringList papers;
    const QStringList trays = trayNames(driver.trays);
    for (const DriverPaper &paper : driver.papers)
        papers += paper.name;
    setItems(tipopapel, papers);
    setItems(tipobin, trays);
    setItems(tipobinaux, trays);
    setItems(resolucao, resolutionNames(driver));

    btncustom->setEnabled(ownPaper() >= 0);
    orientacao->setEnabled(driver.landscape != 0);
    tipobinaux->setEnabled(chosen.interleave);
    qtdintercala->setEnabled(chosen.interleave);
    if (btncustompage)
        btncustompage->setEnabled(!trays.isEmpty() && !chosen.interleave);
    duplex->setEnabled(driver.duplex);
    // qMax keeps the range valid for a driver that reports 0 copies: the box then offers 1 to 1.
    copias->setRange(1, qMax(1, driver.copies));
    // These three buttons exist only with the script tab. Creating is offered only while there is
    // no file, editing and clearing only while there is one.
    if (btnlimpascript) {
        const bool exists = QFile::exists(script);
        btncriarscript->setEnabled(!exists);
        btnscript->setEnabled(exists);
        btnlimpascript->setEnabled(exists);
    }
    // ApplyAndSaveProject() reads this state too, so the condition also decides whether a timed
    // save may store anything.
    btnconfirma->setEnabled(!driver.papers.empty() && !driver.resolutions.empty());
}

// Where the driver has the paper whose size the user chooses.
int TFrmOpenProjectnew::ownPaper() const
{
    // The result is an index into driver.papers, as chosen.paper is, or -1 without such a paper.
    // refresh() turns btncustom off at -1, so changePaper() can use the index as it comes.
    const auto own = std::ranges::find(driver.papers, CustomPaper, &DriverPaper::code);
    return own == driver.papers.end() ? -1 : int(own - driver.papers.begin());
}

Result<> TFrmOpenProjectnew::changePaper()
{
    // Works on a copy, so that giving up leaves chosen as it was. Any other paper is first
    // switched to the custom one, whose size is then the starting point.
    PrinterChoice next = chosen;
    if (!isCustom(driver, chosen))
        next.paper = ownPaper();
    QSize size = paperOf(driver, next);
    if (TFrmCustom(size, customLimits(driver, next.landscape), this).exec() != Accepted)
        return Error::givenUp();
    // The size is entered as the page lies but kept upright: 2970 by 2100 in landscape is stored
    // as 2100 by 2970.
    next.custom = next.landscape ? size.transposed() : size;
    chosen = next;
    return {};
}

Result<> TFrmOpenProjectnew::changeTrays()
{
    return TFrmBandejas(edited.trayList, opened.pages, driver.trays, this).exec() == Accepted
               ? Result<>()
               : Result<>(Error::givenUp());
}

// Of the tab in front.
Result<> TFrmOpenProjectnew::setDefaults()
{
    // The tabs are told apart by the names given to beginTab(), so renaming one there means
    // renaming it here. On the project tab only the printer choice goes back, while name, data
    // type and offsets stay. The script tab has no defaults.
    const QString tab = tabs->currentWidget()->objectName();
    if (tab == QLatin1String("tabProjeto"))
        chosen = printerChoice(driver, {});
    else if (tab == QLatin1String("tabEntrada"))
        edited.dataEntry = ProjectRecord().dataEntry;
    else if (tab == QLatin1String("tabPDF"))
        options = {};
    return {};
}

Result<> TFrmOpenProjectnew::clearScript()
{
    if (!messages().confirm(this, "Confirma limpeza do script de conversão"))
        return Error::givenUp();
    if (!QFile::remove(script))
        return Error{"O script de conversão não pôde ser excluído"};
    // The file is already gone, whatever button closes the dialog later, so the project counts as
    // changed from here on.
    if (editing.projectChanged)
        editing.projectChanged();
    return {};
}

Result<> TFrmOpenProjectnew::openScript(Result<bool> (*open)(const ScriptEditing &, QWidget *))
{
    // The copy gets a saveProject that stores the dialog's state and then calls the one in
    // editing. Replacing it in editing itself would make ApplyAndSaveProject() call itself without
    // end.
    ScriptEditing here = editing;
    here.ScriptFile = script;
    if (editing.saveProject) // with what stands in this dialog; the editor has asked already
        here.saveProject = [this] { return ApplyAndSaveProject(false); };
    // The bool in the result is not needed here; only an error is passed on.
    const auto stored = open(here, this);
    return stored ? Result<>() : stored.error();
}

// The script lies in the work folder and goes into the archive with the project's next save.
static ScriptEditing scriptOf(PageEditor &editor)
{
    // The functions set below hold a reference to this session, so the returned object must not
    // outlive it.
    ProjectSession &project = editor.project;
    ScriptEditing editing;
    editing.DescFile = storedPath(project.workFolder(), "lvwdefault.idw");
    editing.WorkDir = project.OpenProjectFile;
    editing.WrapText = textWrapper(project);
    editing.projectChanged = [&project] { project.Modified = true; };
    editing.isProjectModified = [&project] { return project.Modified; };
    if (editor.settings.AutoSaveEnabled && !editing.WorkDir.isEmpty()) { // a project without a name waits for one
        editing.saveProject = [&project, asks = editor.settings.AutoSaveConfirm]() -> Result<> {
            // When no question may be asked, a file that must not be replaced unasked is left
            // alone, and this counts as success.
            if (!asks && !project.mayReplaceUnasked())
                return {};
            if (auto saved = project.SaveProject(project.OpenProjectFile); !saved)
                return saved;
            // Cleared only after a save that worked; after a failed one the project still counts
            // as modified and the next turn tries again.
            project.Modified = false;
            return {};
        };
        editing.saveEveryMinutes = editor.settings.AutoSaveMinutes;
        editing.saveAsks = editor.settings.AutoSaveConfirm;
    }
    return editing;
}

bool TFrmOpenProjectnew::complete()
{
    // Has to run before edited is compared, stored or handed over, since offset, options and
    // chosen are not in it until then. The result is that of setPrinter(); apply() takes false to
    // mean that the margins are not known.
    edited.printOffset = FormatOffset(offset);
    edited.pdfOptions = FormatPdfOptions(options);
    return setPrinter(edited, driver, chosen);
}

Result<> TFrmOpenProjectnew::ApplyAndSaveProject(bool ask)
{
    const QWidget *front = QApplication::activeModalWidget();
    edited.description = edited.description.trimmed();
    // The timed save passes ask as true and keeps still while another modal window, such as the
    // paper dialog, is in front. A save from the script editor passes false and skips that test. A
    // missing name or a disabled Confirm ends the call as a success, so the timer raises no error
    // while the user is still typing.
    if ((ask && front && front != this) || edited.description.isEmpty() || !btnconfirma->isEnabled())
        return {};
    complete();
    if (!shortenTrayList(edited.trayList)) // Confirm says so
        return {};
    // isModified() covers changes made outside these fields, such as a cleared script, which the
    // comparison of cells would not show.
    if (!opened.isModified() && cellsOf(edited) == cellsOf(project))
        return {};
    if (ask && editing.saveAsks &&
        !messages().confirm(this, "Exitem alterações pendêntes no projeto ainda não salvas. Deseja "
                                  "salvar o projeto?"))
        return {};
    if (auto stored = opened.store(edited); !stored)
        return stored;
    // From now on this is what the next turn compares with. Set before a failed store, it would
    // make the unsaved changes look stored.
    project = edited;
    return editing.saveProject();
}

Result<> TFrmOpenProjectnew::apply()
{
    edited.description = edited.description.trimmed();
    if (edited.description.isEmpty()) {
        // The tab comes to the front first, because a field on a hidden tab cannot take the focus
        // visibly.
        tabs->setCurrentIndex(0);
        description->setFocus();
        return Error{"Nome do Projeto é Obrigatório"};
    }
    // The answer is kept until the tray list has passed, so the message about margins appears only
    // when nothing else can stop the dialog.
    const bool knowsMargins = complete();
    if (auto fits = shortenTrayList(edited.trayList); !fits)
        return fits;
    if (!knowsMargins)
        messages().inform(this, "Nenhuma Impressora foi localizada neste equipamento para o Driver "
                                "selecionado. As Margens mínimas do Formulário serão inicializadas com "
                                "1/4 de polegada.");
    project = edited;
    return {};
}

static Result<> askAboutDriver(const QString &name, QWidget *owner)
{
    DriverCatalogue catalogue(owner);
    if (auto opened = catalogue.open(); !opened)
        return opened;
    // The printers' drivers are added only if the catalogue does not know the name as it stands. A
    // yes to the question changes nothing yet: the dialog will not find the name in its list and
    // starts with the first driver.
    if (name.isEmpty() || catalogue.driver(name))
        return {};
    catalogue.IncludeAllDrivers(printSystem().printers());
    if (catalogue.driver(name) ||
        messages().confirm(owner, QStringLiteral("A Driver (%1), atualmente alocado ao Projeto não foi localizado em "
                                                 "seu equipamento. Deseja Trocar de Driver?")
                                      .arg(name)))
        return {};
    return Error::givenUp();
}

Result<> configureProject(PageEditor &editor, QWidget *owner)
{
    // before stays untouched, as the undo of a timed save and the question about the reduced area
    // both need it; now is what the dialog writes to.
    const ProjectRecord before = editor.projectRecord();
    ProjectRecord now = before;
    if (auto asked = askAboutDriver(before.printerDriver, owner); !asked)
        return asked;
    // The editors of scripts offer the fields as they are now.
    if (auto written = editor.project.WriteLayoutIndex(); !written)
        return written;
    OpenedProject opened{.workFolder = editor.project.workFolder(), .editing = scriptOf(editor)};
    for (const PageContent &page : editor.project.content().pages)
        opened.pages.push_back(page.page);
    bool wasSaved = false; // by itself, with what stood in the dialog
    // Both functions refer to locals of this call, which works because they are used only while
    // exec() runs.
    opened.isModified = [&] { return editor.project.Modified; };
    opened.store = [&](const ProjectRecord &record) {
        wasSaved = true;
        return editor.project.changeProject(record);
    };
    if (TFrmOpenProjectnew(now, owner, opened).exec() != QDialog::Accepted) {
        // A save during the dialog has already changed the project, so cancelling puts the earlier
        // record back. now cannot serve for this, since that same save overwrote it.
        if (wasSaved)
            if (auto restored = editor.project.changeProject(before); !restored)
                return restored;
        return Error::givenUp();
    }
    const QString question = reducedAreaQuestion(before, now);
    if (!question.isEmpty() && !messages().confirm(owner, question))
        return Error::givenUp();
    return editor.project.changeProject(now);
}
