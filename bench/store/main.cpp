#include "figure.h"
#include "platform/paths.h"
#include "store/projectsession.h"

#include <QCoreApplication>
#include <QTemporaryDir>

// A project of 32 pages with 300 objects each, saved with its compiled archives and opened again.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir home;
    setProgramFolder(home.path());

    ProjectContent project;
    project.project.dataEntry = 0;
    for (int number = 1; number <= 32; ++number) {
        PageContent page;
        page.page.code = page.page.order = number;
        for (int i = 1; i <= 300; ++i) {
            ObjectRecord object;
            object.page = number;
            object.code = i;
            object.order = 16000 + i;
            object.type = ObjectKind::Label;
            object.description = QStringLiteral("Label%1").arg(i);
            object.text = QStringLiteral("Texto %1 da página %2").arg(i).arg(number);
            object.left = i % 10 * 75;
            object.top = i / 10 * 36;
            page.objects.push_back(object);
        }
        project.pages.push_back(page);
    }

    Host host;
    ProjectSession session(host);
    bool good = session.CreateProjectTables() && fillTables(session.tables(), project) && session.OpenProjectTables();
    const QString archive = home.filePath(QStringLiteral("grande.lvd"));
    const double saving = shortestRun(3, [&] { good = good && session.SaveProject(archive); });
    const double opening = shortestRun(3, [&] {
        good =
            good && session.UnpackProject(archive) && session.OpenProjectTables() && !session.content().pages.empty();
    });
    if (!good)
        return 1;
    figureAtMost("save 32 pages of 300 objects, three archives", saving, 0.5, "s");
    figureAtMost("open it", opening, 0.5, "s");
    return 0;
}
