#pragma once

#include "documentarchive.h"
#include "folders.h"
#include "lvrun/mainwindow.h"
#include "platform/paths.h"
#include "preview/formsamples.h"
#include "preview/lotforms.h"
#include "preview/mailwindow.h"
#include "preview/previewwindow.h"
#include "preview/searchforms.h"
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
    static TFrmPreview *preview(const QString &folder, const QString &dataFile, const QString &archive = {},
                                std::optional<bool> keepsData = {})
    {
        auto *sample = new PreviewSample(folder, dataFile);
        sample->host.run.ProjectFile = archive;
        sample->host.run.KeepDataFile = keepsData;
        auto *window = new TFrmPreview(*sample->document, sample->session, sample->host);
        sample->setParent(window);
        window->StartRun();
        return window;
    }
    static WindowHost &hostOf(const TFrmPreview &preview)
    {
        for (QObject *child : preview.children())
            if (auto *sample = dynamic_cast<PreviewSample *>(child))
                return sample->host;
        qFatal("A preview without its sample.");
    }
    static Tfrmprintprog *lots(const QString &folder, const QString &dataFile)
    {
        auto *sample = new PreviewSample(folder, dataFile);
        const QString archive = MakeTempFileName(QStringLiteral(".qdx"));
        const auto written = writeDocument(archive, folder, readFile(dataFile) ? *readFile(dataFile) : QByteArray());
        if (!written || !sample->document->StartRun())
            qFatal("%s cannot be packed.", qPrintable(folder));
        sample->host.run.ProjectFile = archive;
        DocumentLots lots(archive, dataFile);
        LotHistory history;
        history.divide(sample->document->pageCount(), 4);
        history.add({QStringLiteral("Lote 001"), 1, 4, QStringLiteral("05/03/2024 10:15:02"),
                     QStringLiteral("05/03/2024 10:21:40"), QStringLiteral("LASER DO FATURAMENTO")});
        if (!lots.write(history) || !lots.takePlace())
            qFatal("%s cannot be written.", qPrintable(archive));
        auto *form = new Tfrmprintprog(*sample->document, sample->session, &askPrintSettings);
        sample->setParent(form);
        return form;
    }
    static TFrmLocPage *pageSearch(const QString &folder, const QString &dataFile)
    {
        auto *sample = new PreviewSample(folder, dataFile);
        sample->document->StartRun();
        auto *form = new TFrmLocPage(*sample->document, sample->host);
        sample->setParent(form);
        return form;
    }
    static TFrmEmail *mailWindow(const QString &folder, const QString &dataFile)
    {
        auto *sample = new PreviewSample(folder, dataFile);
        auto *form = new TFrmEmail(sample->session, dataFile);
        sample->setParent(form);
        return form;
    }
};

inline QList<FormSample> previewForms()
{
    static const QString folder = QStringLiteral(SOURCE_FOLDER "/samples/invoice"),
                         data = folder + QStringLiteral("/data.txt");
    static WindowHost host;
    return outputForms() + lotForms() +
           QList<FormSample>{{QStringLiteral("TFrmPreview"), [] { return PreviewSample::preview(folder, data); }},
                             {QStringLiteral("Tfrmprintprog"), [] { return PreviewSample::lots(folder, data); }},
                             {QStringLiteral("TFrmLocPage"), [] { return PreviewSample::pageSearch(folder, data); }},
                             {QStringLiteral("TFrmEmail"), [] { return PreviewSample::mailWindow(folder, data); }},
                             {QStringLiteral("lvrun"), [] { return new lvrun::TFrmMain(host); }}};
}
