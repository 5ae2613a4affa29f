#pragma once

#include "platform/result.h"
#include "transfer/session.h"

// One file to or from an FTP server.
struct FtpTransfer
{
    bool upload = false;
    QString user, password, host;
    int port = 21;
    QString remotePath; // from the folder of the login, or from the root when it begins with "/"
    QString localFile;
    bool binary = true;
};

// A file that is fetched appears whole under its name or not at all.
Result<> transferByFtp(const FtpTransfer &transfer, const TransferLimits &limits = {});

// The command file of the FTP program: ten lines, the ninth being the seconds that a silent server is given.
struct FtpCommand
{
    FtpTransfer transfer;
    int timeOut = 20;
};
Result<FtpCommand> parseFtpCommand(const QString &text);
QString ftpCommandText(const FtpCommand &command);
