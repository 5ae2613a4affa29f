#include "platform/secrets.h"

#include "platform/trust.h"

#include <QDir>
#include <QFile>
#include <QMessageAuthenticationCode>
#include <QRandomGenerator>
#include <QStandardPaths>
#include <QThread>

namespace {

constexpr qsizetype KeyLength = 32, SeedLength = 16, SealLength = 16;
const QString Mark = QStringLiteral("{LV1}");

QByteArray randomBytes(qsizetype count)
{
    QByteArray bytes(count, Qt::Uninitialized);
    for (char &byte : bytes)
        byte = char(QRandomGenerator::system()->bounded(256));
    return bytes;
}

// Made once for each user; empty when it can neither be read nor made.
QByteArray userKey()
{
    const QString folder = atHome(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation));
    QFile file(folder + QLatin1String("/lumivarta.key"));
    if (!file.exists() && QDir().mkpath(folder) &&
        file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner)) {
        const bool isWhole = file.write(randomBytes(KeyLength)) == KeyLength && file.flush();
        file.close();
        if (!isWhole) // else no password would ever be kept
            file.remove();
    }
    for (int patience = 0; patience < 20; ++patience, QThread::msleep(10)) { // another program may be writing it
        if (!file.open(QIODevice::ReadOnly))
            return {};
        const QByteArray key = file.read(KeyLength);
        file.close();
        if (key.size() == KeyLength)
            return key;
    }
    return {};
}

QByteArray mixed(const QByteArray &key, const QByteArray &purpose, const QByteArray &bytes)
{
    return QMessageAuthenticationCode::hash(purpose + bytes, key, QCryptographicHash::Sha256);
}

// The same call hides and reveals.
QByteArray masked(const QByteArray &key, const QByteArray &seed, QByteArray bytes)
{
    QByteArray mask;
    for (int block = 0; mask.size() < bytes.size(); ++block)
        mask += mixed(key, "mask", seed + QByteArray::number(block));
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(bytes[i] ^ mask[i]);
    return bytes;
}

} // namespace

QString protectSecret(const QString &secret)
{
    const QByteArray key = secret.isEmpty() ? QByteArray() : userKey();
    if (key.isEmpty())
        return {};
    const QByteArray seed = randomBytes(SeedLength), hidden = seed + masked(key, seed, secret.toUtf8());
    return Mark + QString::fromLatin1((hidden + mixed(key, "seal", hidden).first(SealLength))
                                          .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals));
}

QString revealSecret(const QString &stored)
{
    if (!stored.startsWith(Mark))
        return stored;
    const QByteArray key = userKey(),
                     all = QByteArray::fromBase64(stored.sliced(Mark.size()).toLatin1(), QByteArray::Base64UrlEncoding);
    if (key.isEmpty() || all.size() < SeedLength + SealLength)
        return {};
    const QByteArray hidden = all.chopped(SealLength);
    if (mixed(key, "seal", hidden).first(SealLength) != all.last(SealLength))
        return {};
    return QString::fromUtf8(masked(key, hidden.first(SeedLength), hidden.sliced(SeedLength)));
}
