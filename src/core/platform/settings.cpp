#include "platform/settings.h"

#include "platform/paths.h"
#include "platform/trust.h"

#include <QFile>
#include <QSettings>

namespace {

const QString Name = QStringLiteral("lumivarta.ini");

QVariant valueIn(const QString &file, const QString &key)
{
    const QVariant value = QSettings(file, QSettings::IniFormat).value(key);
    // The file's format splits an unquoted text with commas, as a person may write it, into a list.
    return value.typeId() == QMetaType::QStringList ? value.toStringList().join(QLatin1String(", ")) : value;
}

QVariant valueOf(const QString &key)
{
    QVariant value;
    for (const QString &file : filesNamed(Name))
        if (!value.isValid())
            value = valueIn(file, key);
    return value;
}

} // namespace

QString Settings::text(const QString &key, const QString &fallback)
{
    const QVariant value = valueOf(key);
    return value.isValid() ? value.toString() : fallback;
}

void Settings::setText(const QString &key, const QString &value)
{
    QFile made(inProgramFolder(Name)); // it may hold passwords
    if (made.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        shareWithFolder(made.handle(), made.fileName());
    QSettings(made.fileName(), QSettings::IniFormat).setValue(key, value);
}

void Settings::remove(const QString &key)
{
    QSettings(inProgramFolder(Name), QSettings::IniFormat).remove(key);
    if (contains(key)) // for everybody
        setText(key, {});
}

bool Settings::contains(const QString &key)
{
    return valueOf(key).isValid();
}
