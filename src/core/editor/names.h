#pragma once

#include "platform/result.h"

#include <QStringList>

// Pages and fields are found by name, so a name is unique and begins with a letter. One that was there stays allowed.
inline Result<> checkName(const QString &name, const QString &before, const QStringList &others, const QString &what,
                          const QString &taken)
{
    if (name.trimmed().isEmpty())
        return Error{QStringLiteral("Descrição de %1 é obrigatória").arg(what)};
    if (name[0] < u'A' || name[0] > u'Z')
        return Error{QStringLiteral("Descrição de %1 inválida").arg(what)};
    if (name != before && others.contains(name))
        return Error{taken};
    return {};
}
