#pragma once

#include "engine/layout.h"
#include "formats/misreadlines.h"
#include "host/host.h"
#include "platform/sourcefile.h"
#include "render/drawingcommands.h"

#include <QByteArray>

#include <vector>

// One page of the loaded document. Copies of a page share its block of the data file.
struct TFileIndex
{
    qint64 Offset = 0;    // of the page's block in the data file
    qint64 KeyOffset = 0; // of its key in the index's own store
    quint32 Length = 0;
    quint32 KeyLength = 0;
    quint32 Commands = 0; // what the drawing commands of all pages before it left
    quint32 Line = 0;     // where the page begins, from 1; 0 in a document archive
    quint16 Page = 0;     // position in ProjectLayout::pages
    quint16 Via = 1;      // copy, from 1
    quint8 Status = 0;    // 1 cancelled
};

// Where each page of a document lies in its data file. Nothing else of the file is held.
class PageIndex
{
public:
    static constexpr int MaximumPages = 500000;

    int count() const { return int(entries.size()); }
    const TFileIndex &operator[](int page) const { return entries[size_t(page)]; } // from 0
    QString key(int page) const; // the values of the key field, each followed by "@"
    const DrawCommandState &commandsBefore(int page) const { return states[entries[size_t(page)].Commands]; }

    std::shared_ptr<const SourceFile> data;      // the data file itself
    std::shared_ptr<const MisreadLines> misread; // of it, where a script has written it
    std::vector<TFileIndex> entries;
    QByteArray keys; // Windows-1252
    std::vector<DrawCommandState> states{1};
};

// Reads the structure of a data file once, and with validation every value. What is wrong is reported to the host,
// with its line, or with its customer where a script has written the file; the answer is a silent error then. The host
// sees the progress and may stop it. A file that is null couldn't be opened.
Result<PageIndex> indexDataFile(std::shared_ptr<const SourceFile> file, const ProjectLayout &layout, Host &host,
                                bool validate, std::shared_ptr<const MisreadLines> misread = nullptr);

// The index file that a document archive carries beside its data file: one line for each page.
Result<PageIndex> readIndexFile(const QString &path, std::shared_ptr<const SourceFile> data,
                                const ProjectLayout &layout, Host &host);
QByteArray indexLine(int codPage, int pageOrder, const TFileIndex &entry, QByteArrayView key = {});
