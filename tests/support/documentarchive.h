#pragma once

#include "engine/documentrun.h"
#include "platform/files.h"
#include "store/projecttext.h"

// A document archive: a project, its data, and the index of their pages.
inline Result<> writeDocument(const QString &archive, const QString &project, const QByteArray &data)
{
    Host host;
    host.run.ShowMessages = 0;
    ProjectSession session(host);
    if (auto opened = openProjectText(session, project); !opened)
        return opened;
    const QString file = session.workFolder() + QStringLiteral("/lvwdefault");
    if (auto written = replaceFile(file + QStringLiteral(".txt"), data); !written)
        return written;
    host.job.DataFileName = file + QStringLiteral(".txt");
    DocumentRun document(session);
    if (!document.StartRun())
        return Error{QStringLiteral("no pages")};
    QByteArray index;
    for (const TFileIndex &entry : document.index().entries) {
        const PageRecord &page = document.layout().pages[entry.Page].page;
        index += indexLine(page.code, page.order, entry);
    }
    if (auto written = replaceFile(file + QStringLiteral(".idx"), index); !written)
        return written;
    return session.packWorkFolder(archive, ArchiveKind::Document);
}
