#pragma once

#include "folders.h"
#include "lvrun/mainwindow.h"
#include "output/formsamples.h"
#include "output/previewwindow.h"
#include "output/searchforms.h"
#include "store/projecttext.h"

// One of the samples in the preview, with all that it stands on.
struct PreviewSample : QObject
{
    WindowHost host;
    ProjectSession session{host};
    std::unique_ptr<DocumentRun> document;

    PreviewSample(const QString &folder, const QString &dataFile)
    {
        if (const auto opened = openProjectText(session, folder); !opened)
            qFatal("%s", qPrintable(opened.error().text));
        host.run.DataFile = host.job.DataFileName = dataFile;
        document = std::make_unique<DocumentRun>(session);
    }

    // The windows own their sample.
    static TFrmPreview *preview(const QString &folder, const QString &dataFile, const QString &archive = {})
    {
        auto *sample = new PreviewSample(folder, dataFile);
        sample->host.run.ProjectFile = archive;
        auto *window = new TFrmPreview(*sample->document, sample->session, sample->host);
        sample->setParent(window);
        window->StartRun();
        return window;
    }
    static TFrmLocPage *pageSearch(const QString &folder, const QString &dataFile)
    {
        auto *sample = new PreviewSample(folder, dataFile);
        sample->document->StartRun();
        auto *form = new TFrmLocPage(*sample->document, sample->host);
        sample->setParent(form);
        return form;
    }
};

inline QList<FormSample> previewForms()
{
    static const QString folder = QStringLiteral(SOURCE_FOLDER "/samples/invoice"),
                         data = folder + QStringLiteral("/data.txt");
    static WindowHost host;
    return outputForms() +
           QList<FormSample>{{QStringLiteral("TFrmPreview"), [] { return PreviewSample::preview(folder, data); }},
                             {QStringLiteral("TFrmLocPage"), [] { return PreviewSample::pageSearch(folder, data); }},
                             {QStringLiteral("lvrun"), [] { return new lvrun::TFrmMain(host); }}};
}
