#include "output/printsettings.h"

#include "platform/text.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// Trays by page and copy: the project's list, changed by the run's items "PAGE.1=7:finish". Those that name no copy of
// a page are told.
QString trayList(const QString &items, const ProjectContent &project, QStringList &unused)
{
    if (items.isEmpty())
        return {};
    const auto two = [](int number) { return QStringLiteral("%1").arg(number, 2, 10, QChar(u'0')); };
    const QStringList stored = linesOf(project.project.trayList);
    QStringList lines;
    for (const PageContent &page : project.pages) {
        for (int copy = 1; copy <= page.page.copies; ++copy) {
            const QString key = two(page.page.code) + two(copy) + u'=';
            const auto same = stored.filter(QRegularExpression(u'^' + key));
            lines += same.isEmpty() ? key : same.first();
        }
    }
    for (const QString &item : items.split(u',')) {
        const qsizetype equals = item.indexOf(u'=');
        const QString left = item.left(equals).trimmed(), right = item.mid(equals + 1).trimmed();
        const QString page = upper(left.section(u'.', 0, -2).trimmed());
        const int copy = intOr(left.section(u'.', -1), -1), tray = intOr(right.section(u':', 0, 0), -1);
        const auto named = [&page](const PageContent &each) { return each.page.description == page; };
        const auto found = std::ranges::find_if(project.pages, named);
        if (found == project.pages.end() || copy < 1 || copy > found->page.copies || equals < 0 || tray == -1) {
            if (!item.trimmed().isEmpty())
                unused += item.trimmed();
            continue;
        }
        const QString key = two(found->page.code) + two(copy);
        for (QString &line : lines)
            if (line.startsWith(key))
                line =
                    key + u'=' + QStringLiteral("%1").arg(tray, 4, 10, QChar(u'0')) + right.section(u':', 1).trimmed();
    }
    return lines.join(QLatin1String("\r\n"));
}

} // namespace

void deriveJobSettings(Host &host, const ProjectContent &project)
{
    RunParameters &run = host.run;
    JobSettings &job = host.job;
    job.DataFileName = run.DataFile;
    job.JobSplitPages = run.SplitPages;
    job.JobFirstPage = run.FirstPage;
    job.JobLastPage = run.LastPage;
    job.JobPages = run.FirstPage == -1 && run.LastPage == -1 ? 0 : 2;
    job.JobOffsetLeft = qBound(-500, run.OffsetX, 500);
    job.JobOffsetTop = qBound(-500, run.OffsetY, 500);
    job.JobResolution = -1;
    job.HasDoubtfulPages = job.HasOutput = job.HasWaiting = job.IsServerAway = false;
    run.ObjectsMode = qMax(0, run.ObjectsMode);
    job.JobBin1 = run.Bin1;
    job.JobBin2 = run.Bin2;
    job.JobInterleave = run.Interleave;
    job.JobInterleaveCount = run.InterleaveCount;
    QStringList unused;
    job.JobTrayList = trayList(run.BonecaBin, project, unused);
    if (!unused.isEmpty() && !run.isInteractive())
        host.report(MessageKind::Warning, QStringLiteral("Bandejas sem efeito, escreva PAGINA.VIA=BANDEJA: ") +
                                              unused.join(QStringLiteral(", ")));
}
