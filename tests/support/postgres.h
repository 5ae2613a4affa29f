#pragma once

#include "folders.h"

#include <QProcess>

// A PostgreSQL server that lives as long as the object, or as the test that owns it.
class PostgresServer
{
public:
    // The folder of its socket, which is the name of the host; empty when it could not be started.
    QString start()
    {
        server.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        server.start(QStringLiteral(SOURCE_FOLDER "/tests/support/postgres.sh"), QStringList());
        if (!server.waitForStarted() || !server.waitForReadyRead(120000))
            return {};
        return QString::fromLocal8Bit(server.readLine()).trimmed();
    }
    ~PostgresServer()
    {
        server.closeWriteChannel();
        server.waitForFinished();
    }

    static constexpr char User[] = "lumivarta", Database[] = "postgres";

private:
    QProcess server;
};
