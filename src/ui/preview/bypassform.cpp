#include "controls/progress.h"
#include "platform/messages.h"
#include "preview/runtimeforms.h"

#include <QFileInfo>
#include <QListWidget>
#include <QScopeGuard>

TFrmByPass::TFrmByPass(const PassThrough &what, QWidget *owner, PrintSystem &system)
    : ListForm("Impressão", owner), what(what), system(system), printers(printersFor(what, system))
{
    const auto usual = std::ranges::find_if(printers, &PrinterDescription::isDefault);
    chosen = usual == printers.end() ? -1 : int(usual - printers.begin());
    QListWidget *list = lines(
        "ListBox1", "Impressras disponíveis:",
        [this] {
            QStringList names;
            for (const PrinterDescription &printer : printers)
                names += printer.name;
            return names;
        },
        chosen);
    if (what.isText)
        copias = number("copias", "Có&pias:", copies, 1, 1);
    BitBtn1 = confirm("BitBtn1", "&OK", [this] { return print(); });
    BitBtn1->setToolTip("Confirma a Impressão");
    connect(list, &QListWidget::itemDoubleClicked, BitBtn1, &QPushButton::click);
    cancel("BitBtn2", "&Cancela");
    findChild<QPushButton *>("BitBtn2")->setToolTip("Cancela a Impressão");
    list->setFocus();
}

void TFrmByPass::refresh()
{
    BitBtn1->setEnabled(chosen >= 0);
    if (copias)
        copias->setRange(1, chosen < 0 ? 1 : qMax(1, printers[size_t(chosen)].maxCopies));
}

Result<> TFrmByPass::print()
{
    const PrinterDescription &printer = printers[size_t(chosen)];
    PassThroughJob job{.printer = printer, .copies = copies};
    if (printer.isPdf) {
        job.pdfFile = messages().askFile(this, {.title = "Imprimir em Arquivo",
                                                .filter = "Arquivos PDF (*.pdf)|*.pdf",
                                                .folder = QFileInfo(what.file).path(),
                                                .name = QFileInfo(what.file).completeBaseName(),
                                                .extension = "pdf",
                                                .save = true});
        if (job.pdfFile.isEmpty())
            return Error::givenUp();
    }
    showProgressWindow(this, {.caption = "Impressão", .title = QFileInfo(what.file).fileName(), .cancellable = true});
    const auto hidden = qScopeGuard(hideProgressWindow);
    job.givenUp = [] { return progressCancelled() || stopRequested(); };
    return printPassThrough(what, job, system);
}

// Who asked for the file to be deleted wants it to go also when the printing is cancelled. Another end of the window,
// or of the program, says nothing about it.
void TFrmByPass::reject()
{
    if (what.deleteFile && !isClosing)
        QFile::remove(what.file);
    ListForm::reject();
}

void TFrmByPass::closeEvent(QCloseEvent *event)
{
    isClosing = true;
    ListForm::closeEvent(event);
}
