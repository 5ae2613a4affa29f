#pragma once

#include "engine/pagepainter.h"
#include "platform/files.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QTemporaryDir>

// A project as text (tools/README.md) and its data file, ready to be drawn.
struct TestDocument
{
    // The folder holds project.txt and data.txt.
    explicit TestDocument(const QString &from) : folder(from) { load(); }
    // An empty page "P" stands before a text that has none of its own.
    TestDocument(const QString &project, const QString &data, bool validated = true)
        : folder(own.path()), validate(validated)
    {
        write("project.txt", (project.contains("page ") ? project : "project Teste\npage P\n" + project).toUtf8());
        write("data.txt", toAnsi(withCrLf(data)));
        load();
    }

    void write(const char *name, const QByteArray &bytes) const
    {
        if (!replaceFile(folder + '/' + name, bytes))
            qFatal("%s can't be written", name);
    }
    PagePainter painter() { return PagePainter(*layout, index, pictures); }
    PageOutcome draw(Canvas &canvas, int page = 0, PageView view = {})
    {
        view.dpiX = canvas.dpiX();
        view.dpiY = canvas.dpiY();
        const auto drawn = painter().DrawPage(page, view, canvas);
        if (!drawn)
            qFatal("%s", qPrintable(drawn.error().text));
        return *drawn;
    }

    QTemporaryDir own;
    QString folder;
    const bool validate = true;
    Host host;
    std::unique_ptr<ProjectLayout> layout;
    PageIndex index;
    PictureFiles pictures;

private:
    void load()
    {
        auto content = readProjectText(folder);
        if (!content)
            qFatal("%s", qPrintable(content.error().text));
        layout = std::make_unique<ProjectLayout>(std::move(*content), folder);
        auto found = indexDataFile(SourceFile::open(folder + "/data.txt"), *layout, host, validate);
        if (!found)
            qFatal("The data file is wrong");
        index = std::move(*found);
    }
};
