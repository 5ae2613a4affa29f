#pragma once

#include "folders.h"
#include "platform/files.h"
#include "platform/processes.h"

#include <QDir>
#include <QProcess>

// Real servers for mail and FTP on this machine, see deliveries.py. What arrives lies in their folder.
class DeliveryServers
{
public:
    int smtp = 0, tls = 0, ftp = 0; // their ports

    ~DeliveryServers()
    {
        process.closeWriteChannel();
        process.waitForFinished();
    }

    bool start(const QString &where)
    {
        folder = where;
        const auto made = runProgram("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj",
                                                 "/CN=localhost", "-addext", "subjectAltName=DNS:localhost", "-keyout",
                                                 at("key.pem"), "-out", at("certificate.pem")});
        if (!made || made->exitCode != 0 ||
            !replaceFile(at("server.pem"), *readFile(at("key.pem")) + *readFile(at("certificate.pem"))))
            return false;
        process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process.start("/usr/bin/python3", {SOURCE_FOLDER "/tests/support/deliveries.py", folder, at("server.pem")});
        const QString ports = process.waitForReadyRead(60000) ? process.readLine().trimmed() : QByteArray();
        return std::sscanf(qPrintable(ports), "smtp=%d tls=%d ftp=%d", &smtp, &tls, &ftp) == 3;
    }

    QString at(const QString &name) const { return folder + u'/' + name; }

    void forgetMails() const
    {
        for (const QString &mail : QDir(folder).entryList({"*.eml"}))
            QFile::remove(at(mail));
    }

    // The mails that arrived, read by a mail library of another make: a line for each header asked for, and for each
    // part.
    QStringList arrived() const
    {
        static const QString reader = R"(
import email, email.policy, glob, sys
for name in sorted(glob.glob(sys.argv[1] + "/*.eml")):
    mail = email.message_from_binary_file(open(name, "rb"), policy=email.policy.default)
    for header in ("X-Envelope", "From", "To", "Subject"):
        print(header + ": " + str(mail[header]))
    for part in mail.walk():
        if not part.is_multipart():
            body = part.get_content()
            body = body if isinstance(body, str) else body.decode("latin-1")
            print(part.get_content_type(), part.get_filename(), part["Content-ID"], repr(body))
)";
        const auto read = runProgram("/usr/bin/python3", {"-c", reader, folder});
        return read ? QString::fromUtf8(read->output).split('\n', Qt::SkipEmptyParts) : QStringList();
    }

private:
    QString folder;
    QProcess process;
};
