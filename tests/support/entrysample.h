#pragma once

#include "folders.h"
#include "platform/paths.h"
#include "store/projecttext.h"
#include "typing/datafileform.h"
#include "typing/entrywindow.h"
#include "typing/formsamples.h"

// The project is typed as in a program that keeps its data, without one.
struct EntrySample : QObject, EntryHost
{
    WindowHost host;
    ProjectSession session{host};
    QStringList calls; // what the window asked for
    bool modified = false;

    explicit EntrySample(const QString &folder)
    {
        if (const auto opened = openProjectText(session, folder); !opened)
            qFatal("%s", qPrintable(opened.error().text));
        if (const auto written = session.WriteSampleDataFile(session.workFolder()); !written)
            qFatal("%s", qPrintable(written.error().text));
        DataFile = storedPath(session.workFolder(), QStringLiteral("default.txt"));
    }
    Result<> OpenProject(const QString &) override { return calls += "open", Result<>(); }
    Result<> SaveProject() override { return calls += "save", modified = false, Result<>(); }
    Result<> SaveProjectAs() override { return SaveProject(); }
    void CloseProject() override { calls += "close"; }
    void setDataModified(bool now) override { modified = now; }
    bool DataModified() const override { return modified; }

    // The window owns its sample.
    static TFrmEntry *window(const QString &folder)
    {
        auto *sample = new EntrySample(folder);
        auto *window = new TFrmEntry(sample->session, sample->host, sample);
        sample->setParent(window);
        window->OpenDataFile();
        return window;
    }
};

inline QList<FormSample> entryWindows()
{
    static const QString folder = QStringLiteral(SOURCE_FOLDER "/samples/registration");
    const auto dataFile = []() -> QWidget * {
        auto *sample = new EntrySample(folder);
        auto *form = new TFrmDataFile(sample->session, {});
        sample->setParent(form);
        return form;
    };
    return entryForms() + QList<FormSample>{{QStringLiteral("TFrmEntry"), [] { return EntrySample::window(folder); }},
                                            {QStringLiteral("TFrmDataFile"), dataFile}};
}
