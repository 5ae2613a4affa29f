#include "controls/savename.h"
#include "platform/messages.h"
#include "platform/stop.h"
#include "preview/lotforms.h"
#include "window/pagecanvas.h"

#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>

TFrmRelatPrintProg::TFrmRelatPrintProg(const LotReport &pages, QWidget *owner, PrintSystem &on)
    : Form("Histórico de Impressão dos Lotes", owner), report(pages), system(on), printers(system.printers())
{
    const auto usual = std::ranges::find(printers, true, &PrinterDescription::isDefault);
    printer = printers.empty() ? -1 : usual == printers.end() ? 0 : int(usual - printers.begin());

    beginLine();
    prior = button("btnpriorpage", "Página &Anterior", [this]() -> Result<> { return --page, Result<>(); });
    next = button("btnnextpage", "&Próxima Página", [this]() -> Result<> { return ++page, Result<>(); });
    place = note({});
    QStringList names;
    for (const PrinterDescription &each : printers)
        names += each.name;
    choice("impressoras", "Impre&ssora:", names, printer);
    BtnImprime = button("btnprint", "&Imprimir", [this] { return print(); });
    endLine();
    auto *paper = new QScrollArea(this);
    canvas = new PageCanvas;
    canvas->setContentsMargins(8, 8, 8, 8);
    paper->setBackgroundRole(QPalette::Dark);
    paper->setAlignment(Qt::AlignCenter);
    paper->setWidget(canvas);
    paper->setMinimumSize(794 + 16 + paper->verticalScrollBar()->sizeHint().width() + 4, 600);
    field("fundo", {}, paper);
    finish("BtnRetorna", "&Retorna");
}

void TFrmRelatPrintProg::refresh()
{
    page = qBound(0, page, report.pageCount() - 1);
    prior->setEnabled(page > 0);
    next->setEnabled(page + 1 < report.pageCount());
    BtnImprime->setEnabled(printer >= 0);
    place->setText(QStringLiteral("%1 de %2").arg(page + 1).arg(report.pageCount()));
    if (shown == page)
        return;
    shown = page;
    canvas->setPage(QSize(794, 1123), [this](Canvas &target) {
        target.fill(QRect(QPoint(), target.size()), White);
        report.draw(shown, target);
    });
}

Result<> TFrmRelatPrintProg::print()
{
    const PrinterDescription &chosen = printers[size_t(printer)];
    QString file;
    if (chosen.isPdf) {
        file = askSaveName(
            this, {.title = "Arquivo de Impressão", .filter = "*.pdf|*.pdf", .extension = "pdf", .save = true});
        if (file.isEmpty())
            return Error::givenUp();
    }
    return printPages(report.source(), windowTitle(), chosen, file, system, stopRequested);
}
