#include "engine/documentrun.h"
#include "fieldeditor.h"
#include "output/printjob.h"
#include "pageforms.h"
#include "platform/paths.h"
#include "preview/exportform.h"
#include "preview/mailwindow.h"
#include "typing/entrywindow.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryDir>

// What the menus do with the project, its pages and its documents.

Result<> TFrmEntry::open(const QString &fileName)
{
    if (document)
        return Error::givenUp();
    if (auto opened = files->OpenProject(fileName); !opened)
        return opened;
    if (!OpenDataFile())
        files->CloseProject();
    return {};
}

Result<> TFrmEntry::save(bool as)
{
    takeWhatFits();
    auto saved = as ? files->SaveProjectAs() : files->SaveProject();
    if (editor && editor->isChanged()) // it is still to be put right
        typed();
    UpdateMenus();
    return saved;
}

Result<> TFrmEntry::CloseProject()
{
    if (!document)
        return {};
    if (files) {
        takeWhatFits();
        if (files->DataModified()) {
            const Answer answer = messages().ask(this, {.text = "Deseja salvar as alterações realizadas?",
                                                        .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                                                        .safe = Answer::Cancel});
            if (answer == Answer::Cancel)
                return Error::givenUp();
            if (answer == Answer::Yes) {
                if (auto saved = files->SaveProject(); !saved)
                    return saved;
                UpdateMenus();
                if (files->DataModified()) // they are not where they came from, which has been told
                    return Error::givenUp();
            }
        }
    }
    clear();
    if (files)
        files->CloseProject();
    UpdateMenus();
    return {};
}

Result<> TFrmEntry::insertPage()
{
    if (auto left = leavePage(); !left)
        return left;
    QStringList kinds;
    if (!document->hasWholeDocuments())
        for (const PageLayout &kind : document->layout().pages)
            kinds += kind.page.description;
    auto *question = new TFrmInserePagina(kinds, document->layoutPage(at.page), this);
    question->ask([this, question]() -> Result<> {
        typed();
        const int before = question->isBefore ? at.page : document->behind(at.page);
        const auto inserted = document->insertPage(before, question->kind);
        if (!inserted)
            return inserted.error();
        at = {*inserted, 1, -1};
        drawPage();
        return {};
    });
    return {};
}

Result<> TFrmEntry::deletePage()
{
    const QString question = document->hasWholeDocuments()
                                 ? QStringLiteral("Confirma a exclusão do documento da página %1?")
                                 : QStringLiteral("Confirma a exclusão da página %1?");
    if (messages().ask(this, {.text = question.arg(at.page + 1), .costsWork = true}) != Answer::Yes)
        return Error::givenUp();
    typed();
    if (auto done = document->deletePage(at.page); !done)
        return done;
    at = {qMin(at.page, pageCount() - 1), 1, -1};
    drawPage();
    return {};
}

Result<> TFrmEntry::choosePage()
{
    auto *question = new TFrmLocalizaPagina(at.page + 1, pageCount(), this);
    question->ask([this, question] { return showPage(question->page - 1); });
    return {};
}

Result<> TFrmEntry::checkAll()
{
    if (auto left = leavePage(); !left)
        return left;
    constexpr int Often = 200; // pages between two looks at the progress window
    bool stopped = false;
    const auto fault = faultInDocument(*document, [&](int number) {
        if (number % Often == Often - 1) {
            host.showProgress({.caption = "Verificando os dados ...",
                               .maximum = pageCount(),
                               .position = number,
                               .cancellable = true});
            stopped = host.cancelRequested();
        }
        return !stopped;
    });
    host.hideProgress();
    if (stopped)
        return Error::givenUp();
    return fault ? refuse(*fault) : Result<>();
}

// The data that leave the program: without the labels that nobody filled in.
Result<> TFrmEntry::withFilled(const std::function<Result<>(const QString &dataFile)> &work)
{
    if (auto right = checkAll(); !right)
        return right;
    const QTemporaryDir folder(GetTempWorkFolder() + QLatin1String("/LV_XXXXXX"));
    const QString copy = folder.filePath(QFileInfo(document->dataFile()).fileName());
    const auto written = document->writeFilled(copy);
    return written ? work(*written ? copy : document->dataFile()) : Result<>(written.error());
}

// The documents with the copies of their pages.
Result<> TFrmEntry::withDocument(const std::function<Result<>(DocumentRun &run)> &work)
{
    return withFilled([&](const QString &dataFile) { return runDocument(dataFile, work); });
}

Result<> TFrmEntry::runDocument(const QString &dataFile, const std::function<Result<>(DocumentRun &run)> &work)
{
    host.run.RunMode = 0;
    host.run.DataFile = host.job.DataFileName = dataFile;
    host.run.DataFileFolder = QFileInfo(host.run.ProjectFile).path(); // and not that of the work folder
    // What is proposed for printing again must not leave out the pages that were typed since, or replace a file.
    host.run.PrintEven = host.run.PrintOdd = {};
    host.run.PrintFileName.clear();
    host.job.JobFirstPage = host.job.JobLastPage = -1;
    DocumentRun run(session);
    if (!run.LoadDataFile(false))
        return Error::givenUp();
    host.job.DocPageCount = run.pageCount();
    host.job.DocCurrentPage = document->printedPage(at.page);
    return work(run);
}

Result<> TFrmEntry::print()
{
    return withDocument([this](DocumentRun &run) -> Result<> {
        // An overlay has no data, and data are all that is new here: it is printed with them.
        const AskPrintSettings ask = [this](Host &asking, const ProjectLayout &layout, PrintSystem &system) {
            auto settings = askPrintSettings(asking, layout, system);
            if (settings && settings->objects == 2)
                settings->objects = 0;
            return settings;
        };
        (void)printDocument(run, session, printSystem(), ask); // it has told what went wrong
        return {};
    });
}

Result<> TFrmEntry::exportPages()
{
    return withDocument([this](DocumentRun &run) {
        const auto restore = qScopeGuard([this, printed = host.run, job = host.job] {
            host.run = printed;
            host.job = job;
        });
        host.job.JobPages = 0; // who prints each page when it is typed exports them all in the evening
        return chooseAndExport(run, session, this, true);
    });
}

Result<> TFrmEntry::sendData()
{
    return withFilled([this](const QString &dataFile) -> Result<> {
        TFrmEmail(session, dataFile, this).exec();
        return {};
    });
}
