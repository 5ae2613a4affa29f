#pragma once

#include <QString>

#include <functional>

// What every transfer respects: nobody waits for a server without an end, and whoever started it can stop it.
struct TransferLimits
{
    int connectSeconds = 30;
    int stallSeconds = 60;           // without a single byte in either direction
    std::function<bool()> stopped{}; // asked about once a second and at every block
    std::function<void(qint64 sent, qint64 total)> progress{};
};

// Certificates of a server of one's own, beside those that the system trusts: a PEM file named in the settings.
QString extraCertificates();

// Whom the answer of a transfer concerns: this message or file alone, for good or for now, or everything that goes to
// the same server.
enum class Trouble { Message, ForNow, Login, Server };
Trouble troubleOf(const QString &answer);
// The server had the whole message and broke off before it took it over: nobody knows whether it went on.
bool mayHaveArrived(const QString &answer);
