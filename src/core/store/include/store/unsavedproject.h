#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QList>

// What was drawn and not saved when its program ended by itself: a project archive in TEMP, for its owner alone. While
// the program runs it lies beside the work folder (ProjectSession::keepUnsaved). Whoever empties that folder after a
// kill puts it aside first, and the next one who starts the program or opens the project is asked.
struct UnsavedProject
{
    QString archive{}; // that it belongs to; empty when it was never saved
    QByteArray seen{}; // fingerprint of that one as it was opened or saved last
    QString description{};
    QString program{}; // the same one offers it

    QString file{};
    QDateTime kept{};

    static QList<UnsavedProject> left(); // the newest first

    static QString beside(const QString &workFolder);
    static bool putAside(const QString &workFolder); // by the one who holds the folder's lock

    // An entry of the archive says all this.
    static constexpr QLatin1String Note{"naosalvo.json"};
    QByteArray note() const;
};
