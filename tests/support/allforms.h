#pragma once

#include "config/formsamples.h"
#include "controls/formsamples.h"
#include "designer/formsamples.h"
#include "dialogs/formsamples.h"
#include "entrysample.h"
#include "folders.h"
#include "lvfiller/datasource.h"
#include "platform/paths.h"
#include "previewsample.h"
#include "printing/formsamples.h"
#include "scripted/formsamples.h"
#include "store/projecttext.h"
#include "window/formsamples.h"

// One of the samples as a project that can be opened.
inline QString sampleProject(const QString &name)
{
    const QString file = MakeTempFileName(QStringLiteral(".lvd"));
    if (const auto packed = packProjectText(QStringLiteral(SOURCE_FOLDER "/samples/") + name, file); !packed)
        qFatal("%s", qPrintable(packed.error().text));
    return file;
}

inline lvdesign::TFrmMain *designerWith(const QString &sample)
{
    auto *window = new lvdesign::TFrmMain;
    Form::attempt(window, [&] { return window->OpenProject(sampleProject(sample)); });
    return window;
}

inline QList<FormSample> fillerForms()
{
    static auto source = lvfiller::DataSource::Archive;
    return {{QStringLiteral("TFrmtipodatafile"), [] { return new lvfiller::TFrmtipodatafile(source); }}};
}

// Every window of the programs with its sample data: each part of src/ui adds its list here.
inline QList<FormSample> allForms()
{
    const auto labels = [] { return designerWith(QStringLiteral("labels")); };
    return controlsForms() + dialogsForms() + scriptedForms() + configForms() + driversForms() + windowForms() +
           previewForms() + entryWindows() + fillerForms() + lvdesign::designerForms(labels) +
           QList<FormSample>{{QStringLiteral("lvdesign"), [] { return designerWith(QStringLiteral("invoice")); }}};
}
