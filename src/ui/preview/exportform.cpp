#include "preview/exportform.h"

#include "host/exportformats.h"
#include "platform/messages.h"

#include <QLabel>

static QStringList formatChoices()
{
    QStringList choices;
    for (const ExportFormatRow &row : exportFormats)
        choices += QString::fromUtf16(row.choice);
    return choices;
}

TFrmExportacao::TFrmExportacao(Host &programHost, const ProjectContent &content, QWidget *owner)
    : PagesForm("Exportação", programHost, owner), project(content), split(qMax(0, host.job.JobSplitPages)),
      type(int(rowOf(host.run.ExportType).format)), resolution(qBound(0, host.run.ExportResolution, 3)),
      palette(host.run.ExportPalette == 1 ? 1 : 0), password(host.run.ExportPdfPassword)
{
    beginColumns();
    choosePages();
    paginasplit = number("paginasplit", "&Split Páginas:", split, 0, 99999);
    paginasplit->setSpecialValueText("um arquivo");
    chooseParity();
    nextColumn();
    radio("tipoexp", "Tipo de Exportacão", formatChoices(), type);
    contents = note(QString());
    radio("vsaida", "Tipo Processamento da Saida", {"Arqui&vo", "FTP"}, place, 2);
    beginLine("Senha PDF:");
    VTSENHAPDF = text("VTSENHAPDF", {}, password, 32);
    limitToPdfPassword(VTSENHAPDF);
    btnsenhapdf = fieldButton("btnsenhapdf", "Campo para Senha Arquivo PDF", password, TFrmEmailFields::OnEveryPage);
    beside(VTSENHAPDF, btnsenhapdf, 14)->setToolTip("Escolher o campo com a senha");
    endLine();
    nextColumn();
    vresolution = radio("vresolution", "Resolução",
                        {"100% (96 pixels p/polegada)", "150% (144 pixels p/polegada)", "200% (192 pixels p/polegada)",
                         "300% (288 pixels p/polegada)"},
                        resolution);
    vcor = radio("vcor", "Paleta de Cor", {"Colorida", "Monocrom"}, palette, 2);
    QLabel *caption = note("Campo para nomear Arquivos:");
    beginLine();
    vtfield = text("vtfield", {}, naming);
    caption->setBuddy(vtfield);
    vtfield->setReadOnly(true);
    vtfield->setPlaceholderText("número da página");
    btfield = fieldButton("btfield", "Campo para nomear Arquivos", naming, TFrmEmailFields::Qualified);
    beside(vtfield, btfield, 20)->setToolTip("Escolher o campo que dá nome aos arquivos");
    endLine();
    // Both names mean the same drawing here.
    radio("vpdf", "Metodo de geração do PDF", {"Screen", "Printer"}, method, 2)->setEnabled(false);
    endColumns();

    confirm("btnconfirma", "Con&firma", [this] { return store(); });
    cancel("BtnCancela", "&Cancela");
    helpTopic("vejaexportacao");
    help("btnajuda", "&Ajuda");
}

void TFrmExportacao::offerFilesOnly()
{
    type = qMin(type, int(ExportFormat::Qdx));
    for (const char *name : {"vsaida", "btnsenhapdf", "tipoexp5"})
        findChild<QWidget *>(QLatin1String(name))->hide();
}

QPushButton *TFrmExportacao::fieldButton(const QString &name, const QString &caption, QString &field,
                                         TFrmEmailFields::Kind kind)
{
    return button(name, "...", [this, caption, &field, kind]() -> Result<> {
        const bool isNaming = kind == TFrmEmailFields::Qualified;
        if (TFrmEmailFields(caption, project, field, kind, this).exec() != Accepted) {
            if (isNaming)
                field.clear();
        } else if (isNaming) {
            messages().inform(this, QStringLiteral("Somente serão exportadas as páginas do tipo \"%1\", e cujo campo "
                                                   "\"%2\" tenha conteúdo.")
                                        .arg(field.section(u'.', 0, 0), field.section(u'.', 1)));
        }
        return {};
    });
}

void TFrmExportacao::refresh()
{
    PagesForm::refresh();
    contents->setText(ExportFormat(type) == ExportFormat::Qdx       ? "Sem as imagens de campos FileImage"
                      : ExportFormat(type) == ExportFormat::QdxData ? "Só os dados, sem o projeto"
                                                                    : "");
    const bool isPdf = ExportFormat(type) == ExportFormat::Pdf;
    VTSENHAPDF->setEnabled(isPdf);
    btnsenhapdf->setEnabled(isPdf);
    const bool isPicture = rowOf(ExportFormat(type)).isPicture(), isNamed = isPicture && place == 0;
    vresolution->setEnabled(isPicture);
    vcor->setEnabled(isPicture);
    vtfield->setEnabled(isNamed);
    btfield->setEnabled(isNamed);
    paginasplit->setEnabled(!isPicture && place == 0); // each page is a file, or all of them are sent as one
    if (!isNamed)
        naming.clear();
    if (isPicture || place == 1)
        split = 0;
}

Result<> TFrmExportacao::store()
{
    if (auto checked = choice.check("Nenhuma página foi selecionada para Exportação"); !checked)
        return checked;
    choice.store(host);
    host.run.ExportType = ExportFormat(type);
    host.run.ExportPdfPassword = ExportFormat(type) == ExportFormat::Pdf ? password : QString();
    host.run.ExportResolution = resolution;
    host.run.ExportPalette = palette;
    host.job.JobSplitPages = split;
    return {};
}
