#include "platform/settings.h"

#include "platform/paths.h"
#include "platform/trust.h"

#include <QSettings>

namespace {

QSettings opened()
{
    return QSettings(behindLinks(inProgramFolder(QStringLiteral("lumivarta.ini"))), QSettings::IniFormat);
}

} // namespace

QString Settings::text(const QString &key, const QString &fallback)
{
    const QVariant value = opened().value(key);
    // The file's format splits an unquoted text with commas, as a person may write it, into a list.
    if (value.typeId() == QMetaType::QStringList)
        return value.toStringList().join(QLatin1String(", "));
    return value.isValid() ? value.toString() : fallback;
}

void Settings::setText(const QString &key, const QString &value)
{
    opened().setValue(key, value);
}

void Settings::remove(const QString &key)
{
    opened().remove(key);
}

bool Settings::contains(const QString &key)
{
    return opened().contains(key);
}
