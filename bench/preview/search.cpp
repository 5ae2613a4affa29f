#include "figure.h"
#include "figures.h"
#include "output/pagesearch.h"
#include "output/textsearch.h"
#include "platform/paths.h"
#include "referencepage.h"
#include "store/projecttext.h"

#include <QApplication>
#include <QTemporaryDir>

int main(int argc, char **argv)
{
    const QApplication app(argc, argv);
    const QTemporaryDir folder;
    setProgramFolder(folder.path());
    Host host;
    host.run.ShowMessages = 0;
    host.job.DataFileName = folder.filePath(QStringLiteral("data.txt"));
    writeReferencePages(host.job.DataFileName, 50000);
    ProjectSession session(host);
    if (const auto opened = openProjectText(session, ReferencePage); !opened) {
        std::puts(qPrintable(opened.error().text));
        return 1;
    }
    DocumentRun document(session);
    if (!document.StartRun())
        return 1;

    const auto always = [](int, auto...) { return true; };
    for (const bool variableOnly : {true, false}) {
        const TextQuery query{.text = QStringLiteral("nada"), .variableOnly = variableOnly};
        int page = 0;
        const double seconds = shortestRun(3, [&] { page = *findText(document, query, 0, always); });
        if (page != -1)
            return 1;
        figureAtMost(variableOnly ? "a text that the data of 50,000 pages don't hold"
                                  : "a text that 50,000 pages don't show",
                     seconds, 3, "s");
    }
    const PageCondition condition{.field = 20, .sign = PageCondition::Equal, .text = QStringLiteral("nada")};
    const double seconds = shortestRun(3, [&] { (void)findPages(document, condition, always); });
    figureAtMost("a condition on a field of 50,000 pages", seconds, 1, "s");
    turnPages(folder.path());
}
