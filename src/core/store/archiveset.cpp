#include "archiveset.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

const QString Fresh = QStringLiteral(".salvando"), Whole = QStringLiteral(".salvo"), Old = QStringLiteral(".anterior");

// "X.lvd" gives "X.lvr": the extension alone counts, wherever the file lies.
QString beside(const QString &project, const char *extension)
{
    const bool design = project.endsWith(QStringLiteral(".lvd"), Qt::CaseInsensitive);
    return (design ? project.chopped(4) : project) + QLatin1String(extension);
}

Result<> takePlace(const QString &fresh, const QString &target)
{
    if (QFileInfo(fresh).size() > 0)
        return moveOver(fresh, target);
    if (QFileInfo::exists(target) && !QFile::remove(target))
        return Error{QStringLiteral("Não foi possível apagar %1").arg(QDir::toNativeSeparators(target))};
    QFile::remove(fresh);
    return {};
}

} // namespace

Result<ArchiveLock> ArchiveLock::take(const QString &archive)
{
    static const QRegularExpression kind(QStringLiteral("\\.lv[df]$"), QRegularExpression::CaseInsensitiveOption);
    const QString file = QString(archive).remove(kind) + QStringLiteral(".lock");
    auto lock = LockFile::take(file, 10000);
    if (!lock)
        return Error{
            QString(lock.error().text).replace(QDir::toNativeSeparators(file), QDir::toNativeSeparators(archive))};
    return ArchiveLock(file, std::move(*lock));
}

ArchiveLock::~ArchiveLock()
{
    if (lock.held())
        QFile::remove(file);
}

Question aboutOthersChanges(const QString &file)
{
    return {.text = QStringLiteral("O arquivo %1 foi alterado por outro programa desde que foi aberto aqui.\n\n"
                                   "Deseja substituí-lo?")
                        .arg(QDir::toNativeSeparators(file)),
            .costsWork = true};
}

void tellOfKept(Host &host, const QString &kept)
{
    if (!kept.isEmpty())
        host.report(
            MessageKind::Information,
            QStringLiteral("O arquivo do outro programa foi guardado em %1").arg(QDir::toNativeSeparators(kept)));
}

ArchiveSet::ArchiveSet(const QString &project, ArchiveLock &&taken) : lock(std::move(taken))
{
    const QFileInfo file(project);
    targets = {beside(project, ".lvr"), beside(project, ".lvf"),
               file.path() + u'/' + file.fileName().section(u'.', 0, 0) + QStringLiteral(".bak"), project};
}

ArchiveSet::~ArchiveSet()
{
    if (lock.held())
        removeUnfinished();
}

void ArchiveSet::removeUnfinished() const
{
    // A file that was being written may have a number behind its name.
    const QString folder = QFileInfo(project()).path();
    for (const QString &name : filesIn(folder, QStringLiteral("*.*")))
        for (const QString &target : targets)
            for (const QString &end : {Fresh, Old})
                if (name.startsWith(QFileInfo(target).fileName() + end))
                    QFile::remove(folder + u'/' + name);
}

QString ArchiveSet::fresh(const QString &target)
{
    return target + Fresh;
}

Result<ArchiveSet> ArchiveSet::begin(const QString &project)
{
    auto lock = ArchiveLock::take(project);
    if (!lock)
        return lock.error();
    ArchiveSet set(project, std::move(*lock));
    set.takePlaces();
    set.removeUnfinished();
    return set;
}

void ArchiveSet::finish(const QString &project)
{
    if (QFileInfo::exists(project + Whole))
        (void)begin(project);
}

// After a kill between the first and the last.
void ArchiveSet::takePlaces()
{
    const QFileInfo whole(project() + Whole), now(project());
    if (!whole.exists())
        return;
    // Somebody has brought another project since.
    if (now.exists() && now.lastModified() > whole.lastModified()) {
        QFile::remove(whole.filePath());
        return;
    }
    for (const QString &target : targets)
        if (const QString fresh = target + (target == project() ? Whole : Fresh); QFileInfo::exists(fresh))
            if (!takePlace(fresh, target))
                return;
}

Result<> ArchiveSet::replace()
{
    if (auto noted = moveOver(fresh(project()), project() + Whole); !noted)
        return noted;
    // What was replaced comes back when a later one can't be.
    struct Done
    {
        QString target;
        bool wasThere, isKept;
    };
    std::vector<Done> done;
    Result<> outcome;
    for (const QString &target : targets) {
        const QString fresh = target + (target == project() ? Whole : Fresh);
        if (!QFileInfo::exists(fresh))
            continue;
        const bool wasThere = QFileInfo::exists(target);
        done.push_back({target, wasThere, wasThere && keepAs(target, target + Old)});
        outcome = takePlace(fresh, target);
        if (!outcome) {
            done.pop_back();
            break;
        }
    }
    if (!outcome) {
        QFile::remove(project() + Whole);
        for (const Done &one : done) {
            if (one.isKept)
                (void)moveOver(one.target + Old, one.target);
            else if (!one.wasThere)
                QFile::remove(one.target);
        }
    }
    return outcome;
}
