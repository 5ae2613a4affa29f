#include "printing/extractionforms.h"

#include "controls/listitems.h"
#include "drivers/catalogue.h"
#include "drivers/kordexprofile.h"
#include "output/printsettings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "store/printer.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>

namespace {

constexpr int FinestDpi = 600;

// Runs work that takes a while.
template <class Work> auto patiently(Work &&work)
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const auto restored = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
    return work();
}

QString shown(const QString &path)
{
    return QDir::toNativeSeparators(path);
}

} // namespace

ExtractionForm::ExtractionForm(const QString &title, ProjectSession &open, PrintSystem &system, QWidget *owner)
    : ListForm(title, owner), session(open), project(open.content()), printers(system.printers())
{
    if (DriverCatalogue catalogue(owner); catalogue.open())
        catalogue.IncludeAllDrivers(printers);
    const QString &driver = project.project.printerDriver;
    if (const PrinterDescription *chosen = chosenPrinter(printers, {}, driver))
        printer = int(chosen - printers.data());
    else if (!printers.empty())
        printer = 0;
    else
        messages().warn(owner, QStringLiteral("Driver de Impressao %1 nao foi localizado").arg(driver));
    const std::vector<int> known = resolutions();
    if (const auto own = std::ranges::find(known, project.project.resolution); own != known.end())
        resolution = int(own - known.begin());
}

// Finer dots than these are more than the printers take that files are made for.
std::vector<int> ExtractionForm::resolutions() const
{
    std::vector<int> known;
    if (hasPrinter())
        for (const int each : {300, FinestDpi}) // in one order, so that another printer keeps the choice
            if (std::ranges::count(printers[size_t(printer)].resolutions, each))
                known.push_back(each);
    if (known.empty() && hasPrinter())
        known.push_back(FinestDpi);
    return known;
}

int ExtractionForm::dpi() const
{
    const std::vector<int> known = resolutions();
    return known.empty() ? FinestDpi : known[size_t(qBound(0, resolution, int(known.size()) - 1))];
}

PclSheet ExtractionForm::sheet() const
{
    const ProjectRecord &record = project.project;
    const QSize lies(record.widthMm, record.heightMm);
    const bool landscape = record.orientation == 2;
    return {.paper = record.paperSize,
            .tenths = landscape ? lies.transposed() : lies,
            .landscape = landscape,
            .tray = DecodeBinSource(record.binSource).Bin,
            .duplex = record.duplex};
}

QPoint ExtractionForm::corner() const
{
    if (!hasPrinter())
        return {};
    PrinterMode mode;
    mode.paper = project.project.paperSize;
    mode.landscape = project.project.orientation == 2;
    mode.customTenths = sheet().tenths;
    mode.resolution = 254; // a dot for each tenth of a millimetre
    return printerGeometry(printers[size_t(printer)], mode).printable.topLeft();
}

QString ExtractionForm::folder() const
{
    const QString &archive = session.OpenProjectFile;
    const QFileInfo info(archive);
    return archive.isEmpty() || info.path() == QLatin1String(".") ? programFolder() : info.absolutePath();
}

// Other options may be tried: only Cancel closes.
QPushButton *ExtractionForm::buttons(const Handler &extract)
{
    QPushButton *made = confirm("btnconfirma", "Con&firma", [extract]() -> Result<> {
        const auto done = extract();
        return done ? Error::givenUp() : done;
    });
    made->setToolTip("Confirma extração das Máscaras");
    cancel("btncancela", "&Cancela");
    return made;
}

void ExtractionForm::printerFields()
{
    impressoras = choice("impressoras", "&Impressora:", {}, printer);
    impressoras->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    impressoras->setMinimumContentsLength(30);
    resolucao = choice("resolucao", "&Resolução:", {}, resolution);
    showUnavailable(button("btnavancadas", "Configurações A&vançadas da Impressora", {}));
}

void ExtractionForm::refresh()
{
    QStringList names, dots;
    for (const PrinterDescription &each : printers)
        names += each.name;
    const std::vector<int> known = resolutions();
    for (const int each : known)
        dots += QStringLiteral("%1/%1").arg(each);
    resolution = qBound(0, resolution, qMax(0, int(known.size()) - 1));
    setItems(impressoras, names);
    setItems(resolucao, dots);
    resolucao->setEnabled(hasPrinter());
}

TFrmGeraKordex::TFrmGeraKordex(ProjectSession &open, QWidget *owner, PrintSystem &system)
    : ExtractionForm("Extração de Máscaras no Formato PCL", open, system, owner)
{
    if (auto planned = planExtraction(project))
        plan = std::move(*planned);
    else
        unusable = planned.error();
    const QString name = QFileInfo(open.OpenProjectFile).fileName();
    const qsizetype end = name.indexOf(QLatin1String(".lvd"));
    plan.folder = folder() + u'/' + (end < 0 ? QString() : name.first(end)) + QLatin1String("_masc");

    files();
    beginColumns();
    choices();
    nextColumn();
    beginGroup("Configuração da Impressora");
    printerFields();
    endGroup();
    endColumns();
    btnconfirma = buttons([this] { return extract(); });
}

void TFrmGeraKordex::files()
{
    beginLine("Diretório para criação das Máscaras:");
    QLineEdit *place = text("vdirkordex", {}, {[this] { return shown(plan.folder); }, [](const QString &) {}});
    place->setReadOnly(true);
    place->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    button("btnkordex", "...", [this] { return chooseFolder(); })->setToolTip("Escolher a pasta");
    endLine();
    const auto listed = [](const auto &entries) {
        QStringList texts;
        for (const auto &each : entries)
            texts += each.listed();
        return texts;
    };
    beginColumns();
    lines(
        "vmasc", "Máscaras de Páginas:", [=, this] { return listed(plan.masks); }, page);
    nextColumn();
    lines(
        "vsoftfonte", "SoftFontes de campos de preenchimento / ImageList:", [=, this] { return listed(plan.items); },
        item);
    endColumns();
}

void TFrmGeraKordex::choices()
{
    const auto own = [this](const char *name, const QString &caption, bool &value) {
        ownFormat.push_back(check(QLatin1String(name), caption, value));
    };
    own("vinicio", "Deseja Criar arquivo Inicio documento (inicio.prn)", options.start);
    own("vfim", "Deseja Criar arquivo Fim de documento (fim.prn)", options.end);
    own("vff", "Incluir FormFeed no Final da Máscara da Página", options.formFeed);
    own("vdiv", "Gera Máscaras de Páginas com todas as Divisões", options.allLabels);
    own("vcarga", "Incluir Instruções de carga p/ Máscaras das Páginas", options.loadMasks);
    check("vextsoft", "Deseja Extrair SoftFontes", options.softFonts);
    own("vcargasoft", "Incluir Instruções de carga p/ os SoftFontes", options.loadItems);
    check("vkordex", "Formato KORDEX",
          {[this] { return options.kordex; },
           [this](const bool &kordex) { // its profile loads the files itself
               options.kordex = kordex;
               options.start = options.end = true;
               options.formFeed = options.allLabels = options.loadMasks = options.softFonts = options.loadItems =
                   !kordex;
           }});
}

void TFrmGeraKordex::refresh()
{
    ExtractionForm::refresh();
    for (QWidget *each : ownFormat)
        each->setEnabled(!options.kordex);
    btnconfirma->setEnabled(hasPrinter());
}

// A folder that can't be made gives way to that of the project.
Result<> TFrmGeraKordex::makeFolder()
{
    if (!QFileInfo(plan.folder).isDir() && !QDir().mkpath(plan.folder))
        plan.folder = folder();
    return {};
}

Result<> TFrmGeraKordex::chooseFolder()
{
    if (auto made = makeFolder(); !made)
        return made;
    const QString chosen =
        messages().askFile(this, {.title = windowTitle(), .folder = plan.folder, .chooseFolder = true});
    if (chosen.isEmpty())
        return Error::givenUp();
    plan.folder = chosen;
    return {};
}

Result<> TFrmGeraKordex::extract()
{
    if (!unusable.text.isEmpty())
        return unusable;
    if (auto made = makeFolder(); !made)
        return made;
    options.sheet = sheet();
    options.corner = corner();
    options.dpi = dpi();
    plan.softFonts = options.softFonts;
    const auto extracted =
        patiently([this] { return extractProject(project, session.workFolder(), plan, options, session.host); });
    if (!extracted)
        return extracted;
    if (options.kordex)
        return writeKordexFiles();
    messages().inform(this, options.softFonts
                                ? QStringLiteral("Extração das Máscaras, SoftFontes e ImageList realizada com sucesso!")
                                : QStringLiteral("Extração das Máscaras e ImageList realizada com sucesso!"));
    return {};
}

Result<> TFrmGeraKordex::writeKordexFiles()
{
    const QString profile = plan.folder + QLatin1String("/profile.txt"),
                  sample = plan.folder + QLatin1String("/relat.txt"), batch = plan.folder + QLatin1String("/demo.bat");
    const Question question{.text = "Arquivo profile.txt já existe, deseja substitui-lo?", .replacesFile = true};
    if (QFileInfo::exists(profile) && messages().ask(this, question) != Answer::Yes)
        return Error::givenUp();
    Host &host = session.host;
    host.showProgress(
        {.caption = "Gerando Profile ...", .title = "Gerando Profile ...", .minimum = 1, .maximum = 10, .position = 5});
    const auto written = patiently([&] {
        const auto texts = WriteProfile(project, plan, profile, sample);
        return texts ? WriteDemoBatch(plan, batch) : texts;
    });
    host.hideProgress();
    if (!written)
        return written;
#ifdef Q_OS_WIN
    return messages().confirm(this, "Arquivos gerados com sucesso. Deseja executar o arquivo demo.bat?")
               ? RunDemoBatch(batch)
               : Result<>();
#else
    messages().inform(this, "Arquivos gerados com sucesso.");
    return {};
#endif
}

TFrmGeraImagePcl::TFrmGeraImagePcl(ProjectSession &open, const ObjectRecord &picture, QWidget *owner,
                                   PrintSystem &system)
    : ExtractionForm("Extração de Imagem no Formato PCL", open, system, owner), object(picture)
{
    // A description may hold what a file name can't.
    static const QRegularExpression bad(QStringLiteral(R"([\\/:*?"<>|\x00-\x1F])"));
    const QString name = QString(object.description).remove(bad).trimmed();
    file = folder() + u'/' + (name.isEmpty() ? QStringLiteral("imagem") : name) + QLatin1String(".prn");

    beginLine("Nome do Arquivo PCL:");
    QLineEdit *shownFile = text("vdirkordex", {}, {[this] { return shown(file); }, [](const QString &) {}});
    shownFile->setReadOnly(true);
    shownFile->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    button("btnkordex", "...", [this] { return chooseFile(); })->setToolTip("Escolher o arquivo");
    endLine();
    beginGroup("Instruções de Carga");
    check("vcarga", "Incluir Instruções de carga ", options.load);
    vmemoria = number("vmemoria", "Endereço de Memória da Impressora p/ Carga da Imagem:", options.macro, 1, 32000);
    check("vresolucao", "Incluir Instruções de resolução", options.resolution);
    endGroup();
    radio("vposicao", "Posição da Imagem", {"Utilizar a posição da imagem na página", "Utilizar a posição 0 x 0"},
          {[this] { return options.inPlace ? 0 : 1; }, [this](int now) { options.inPlace = now == 0; }});
    beginGroup("Configuração da Impressora");
    printerFields();
    endGroup();
    btnconfirma = buttons([this] { return extract(); });
}

void TFrmGeraImagePcl::refresh()
{
    ExtractionForm::refresh();
    vmemoria->setEnabled(options.load);
    btnconfirma->setEnabled(hasPrinter());
}

Result<> TFrmGeraImagePcl::chooseFile()
{
    const QString chosen = messages().askFile(this, {.title = "Arquivo Formato PCL",
                                                     .filter = "*.prn|*.prn",
                                                     .folder = QFileInfo(file).absolutePath(),
                                                     .name = QFileInfo(file).fileName(),
                                                     .extension = "prn",
                                                     .save = true,
                                                     .mayExist = true});
    if (chosen.isEmpty())
        return Error::givenUp();
    file = chosen;
    return {};
}

Result<> TFrmGeraImagePcl::extract()
{
    if (QFileInfo::exists(file) && !messages().mayReplace(this, file))
        return Error::givenUp();
    options.sheet = sheet();
    options.corner = corner();
    options.dpi = dpi();
    if (auto written =
            patiently([this] { return extractPicture(project, session.workFolder(), object, options, file); });
        !written)
        return Error{QStringLiteral("Erro na Geração da Imagem: ") + written.error().text};
    messages().inform(this, QStringLiteral("Arquivo %1 gerado com sucesso.").arg(shown(file)));
    return {};
}
