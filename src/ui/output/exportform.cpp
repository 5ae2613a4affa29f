#include "output/exportform.h"

#include <QRadioButton>
#include <QRegularExpressionValidator>

namespace {

constexpr int BmpExport = 1, GifExport = 2, PdfExport = 3;

} // namespace

TFrmExportacao::TFrmExportacao(Host &programHost, QWidget *owner)
    : Form(QStringLiteral("Exportação"), owner), host(programHost), pages(host.job.JobPages),
      split(qMax(0, host.job.JobSplitPages)), even(host.run.PrintEven != 1), odd(host.run.PrintOdd != 1),
      type(host.run.ExportType >= 0 && host.run.ExportType <= PdfExport ? host.run.ExportType : 0),
      resolution(qBound(0, host.run.ExportResolution, 3)), palette(host.run.ExportPalette == 1 ? 1 : 0),
      password(host.run.ExportPdfPassword)
{
    const int count = host.job.DocPageCount;
    beginColumns();
    radio(
        QStringLiteral("paginas"), QStringLiteral("Páginas"),
        {QStringLiteral("&Todas as Páginas"), QStringLiteral("Página At&ual"), QStringLiteral("&Intervalo de Páginas")},
        pages);
    paginaini = number(QStringLiteral("paginaini"), QStringLiteral("Página I&nicial:"), first, 1, count);
    paginafim = number(QStringLiteral("paginafim"), QStringLiteral("Página Fina&l:"), last, 1, count);
    onLeave(paginafim, [this]() -> Result<> { return last = qMax(first, last), Result<>(); });
    paginasplit = number(QStringLiteral("paginasplit"), QStringLiteral("&Split Páginas:"), split, 0, 99999);
    paginasplit->setSpecialValueText(QStringLiteral("um arquivo"));
    check(QStringLiteral("even"), QStringLiteral("Pa&res"), even);
    check(QStringLiteral("odd"), QStringLiteral("Í&mpares"), odd);
    nextColumn();
    QWidget *tipoexp = radio(QStringLiteral("tipoexp"), QStringLiteral("Tipo de Exportacão"),
                             {QStringLiteral("Arquivo de &Dados"), QStringLiteral("Páginas no Formato BitMap"),
                              QStringLiteral("Páginas no Formato GIF"), QStringLiteral("Arquivo &PDF"),
                              QStringLiteral("Arquivo QDX File"), QStringLiteral("Arquivo QDX Dados")},
                             type);
    QWidget *vsaida = radio(QStringLiteral("vsaida"), QStringLiteral("Tipo Processamento da Saida"),
                            {QStringLiteral("Arqui&vo"), QStringLiteral("FTP")}, place, 2);
    VTSENHAPDF = text(QStringLiteral("VTSENHAPDF"), QStringLiteral("Senha PD&F:"), password, 32);
    VTSENHAPDF->setValidator(
        new QRegularExpressionValidator(QRegularExpression(QStringLiteral("[0-9A-Za-z]*")), VTSENHAPDF));
    nextColumn();
    vresolution =
        radio(QStringLiteral("vresolution"), QStringLiteral("Resolução"),
              {QStringLiteral("100% (96 pixels p/polegada)"), QStringLiteral("150% (144 pixels p/polegada)"),
               QStringLiteral("200% (192 pixels p/polegada)"), QStringLiteral("300% (288 pixels p/polegada)")},
              resolution);
    vcor = radio(QStringLiteral("vcor"), QStringLiteral("Paleta de Cor"),
                 {QStringLiteral("Colorida"), QStringLiteral("Monocrom")}, palette, 2);
    QWidget *vpdf = radio(QStringLiteral("vpdf"), QStringLiteral("Metodo de geração do PDF"),
                          {QStringLiteral("Screen"), QStringLiteral("Printer")}, method, 2);
    endColumns();
    // What is not there yet.
    for (const char *missing : {"tipoexp4", "tipoexp5"})
        tipoexp->findChild<QRadioButton *>(QLatin1String(missing))->setEnabled(false);
    vsaida->findChild<QRadioButton *>(QStringLiteral("vsaida1"))->setEnabled(false);
    vpdf->setEnabled(false);

    confirm(QStringLiteral("btnconfirma"), QStringLiteral("&Confirma"), [this] { return store(); });
    cancel(QStringLiteral("BtnCancela"), QStringLiteral("Canc&ela"));
    helpTopic(QStringLiteral("vejaexportacao"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

void TFrmExportacao::refresh()
{
    const JobSettings &job = host.job;
    const int count = job.DocPageCount;
    if (shownPages != pages) {
        shownPages = pages;
        const bool asked = pages == 2;
        last = pages == 1 ? job.DocCurrentPage : asked && job.JobLastPage > 0 ? qMin(job.JobLastPage, count) : count;
        first = pages == 1 ? job.DocCurrentPage : asked ? qBound(1, job.JobFirstPage, last) : 1;
    }
    paginaini->setEnabled(pages == 2);
    paginafim->setEnabled(pages == 2);
    VTSENHAPDF->setEnabled(type == PdfExport);
    const bool isPicture = type == BmpExport || type == GifExport;
    vresolution->setEnabled(isPicture);
    vcor->setEnabled(isPicture);
    paginasplit->setEnabled(!isPicture); // each page is a file
    if (type != PdfExport)
        password.clear();
}

Result<> TFrmExportacao::store()
{
    const Error nothing{QStringLiteral("Nenhuma página foi selecionada para Exportação")};
    if (first > last)
        return Error{QStringLiteral("Intervalo de páginas incorreto")};
    if ((!even && !odd) || (first == last && !(first % 2 == 0 ? even : odd)))
        return nothing;
    host.run.PrintEven = even ? 0 : 1;
    host.run.PrintOdd = odd ? 0 : 1;
    host.run.ExportType = type;
    host.run.ExportPdfPassword = password;
    host.run.ExportResolution = resolution;
    host.run.ExportPalette = palette;
    host.job.JobSplitPages = split;
    host.job.JobPages = pages;
    host.job.JobFirstPage = first;
    host.job.JobLastPage = last;
    return {};
}
