#pragma once

#include "controls/form.h"
#include "store/projectsession.h"
#include "transfer/mail.h"

#include <atomic>

// Sends the data file that somebody has filled in to another installation, or saves it for later.
class TFrmEmail : public Form
{
public:
    TFrmEmail(const ProjectSession &session, const QString &dataFile, QWidget *owner = nullptr);

    void reject() override;

protected:
    void refresh() override;

private:
    enum class State { Disconnected, Busy, Connected };

    Result<> connectOrLeave();
    Result<> send();
    Result<> save();
    // Runs beside the window, which stays alive and may stop it.
    Result<> beside(const std::function<Result<>(const TransferLimits &)> &work);
    void say(const QString &text);

    const ProjectSession &session;
    const QString dataFile;
    MailAccount account;
    FileMessage message;
    QString returnFile; // its name
    State state = State::Disconnected;
    std::atomic<bool> stopped = false;
    std::atomic<qint64> sent = 0, total = 0;

    QLineEdit *eSMTPServer, *eHomeAddr;
    QPushButton *SMTPConnectBtn, *SendBtn;
    QLabel *SMTPStatus;
};
