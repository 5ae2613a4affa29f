#include "output/saveas.h"

#include "platform/files.h"
#include "platform/text.h"

#include <QDir>
#include <QFileInfo>

namespace {

bool isSameFile(const QString &a, const QString &b)
{
    return sameText(QDir::cleanPath(a), QDir::cleanPath(b)) || (QFileInfo::exists(b) && QFileInfo(a) == QFileInfo(b));
}

} // namespace

Result<> saveDocumentAs(const QString &archive, const QString &target)
{
    if (isSameFile(archive, target))
        return Error{QStringLiteral("Arquivo original não pode ser regravado")};
    if (!copyOver(archive, target))
        return Error{QStringLiteral("Arquivo %1 protegido para gravação").arg(QDir::toNativeSeparators(target))};
    return {};
}

QString proposedCopy(const QString &archive, const QString &folder)
{
    const QString name = QFileInfo(archive).fileName(), path = folder + u'/' + name;
    return isSameFile(archive, path) ? folder + QLatin1String("/bk_") + name : path;
}
