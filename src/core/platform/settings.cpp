#include "platform/settings.h"

#include "platform/trust.h"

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

void change(const QString &key, const QVariant &value)
{
    QSettings(inUserFolder(Name), QSettings::IniFormat).setValue(key, value);
}

} // namespace

QString Settings::text(const QString &key, const QString &fallback)
{
    const QVariant value = valueOf(key);
    return value.isValid() ? value.toString() : fallback;
}

QString Settings::trustedText(const QString &key, QString *distrusted)
{
    for (const QString &file : filesNamed(Name))
        if (const QVariant value = valueIn(file, key); value.isValid()) {
            if (isTrusted(file))
                return value.toString();
            if (distrusted && distrusted->isEmpty())
                *distrusted = file;
        }
    return {};
}

void Settings::setText(const QString &key, const QString &value)
{
    change(key, value);
}

void Settings::remove(const QString &key)
{
    QSettings(inUserFolder(Name), QSettings::IniFormat).remove(key);
    if (contains(key)) // for everybody
        change(key, QString());
}

bool Settings::contains(const QString &key)
{
    return valueOf(key).isValid();
}
