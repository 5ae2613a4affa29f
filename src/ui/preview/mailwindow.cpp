#include "preview/mailwindow.h"

#include "output/sendsettings.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "store/returnfile.h"

#include <QFileInfo>
#include <QLabel>
#include <QTemporaryDir>

#include <thread>

TFrmEmail::TFrmEmail(const ProjectSession &open, const QString &data, QWidget *owner)
    : Form("Envio do Arquivo de Dados via Email", owner), session(open), dataFile(data)
{
    const ProjectRecord project = session.content().project;
    const MailSettings known = readMailSettings();
    account = known.mail.account;
    message.sender = known.mail.message.senderAddress;
    message.recipient = project.printerName;
    message.subject = QStringLiteral("Envio de dados Projeto: ") + project.description;
    message.type = "application/ret";
    returnFile = QFileInfo(session.OpenProjectFile).completeBaseName() + QLatin1String(".ret");

    beginGroup("Destinatário:");
    text("eTo", "&Para:", message.recipient)->setMinimumWidth(44 * fontMetrics().averageCharWidth());
    text("eSubject", "Ass&unto:", message.subject);
    text("cbsendfileret", "Arquivo de Dados:", returnFile)->setReadOnly(true);
    beginLine();
    SendBtn = button("SendBtn", "&Enviar", [this] { return send(); });
    SendBtn->setToolTip("Enviar Mensagem");
    button("btnsalvar", "&Salvar", [this] {
        return save();
    })->setToolTip("Salvar Arquivo de Dados para envio posterior");
    endLine();
    endGroup();
    beginGroup("Dados de Conexão:");
    beginLine("Servidor de EMail:");
    eSMTPServer = text("eSMTPServer", {}, account.server);
    SMTPConnectBtn = button("SMTPConnectBtn", "&Disconectar", [this] { return connectOrLeave(); });
    endLine();
    eHomeAddr = text("eHomeAddr", "Endereço de Retorno de Mensagens:", message.sender);
    endGroup();
    SMTPStatus = note({});
    SMTPStatus->setObjectName("SMTPStatus");
    helpTopic("vejaemail");
    cancel("btnretorna", "&Retorna");
}

void TFrmEmail::refresh()
{
    const bool isConnected = state == State::Connected, isFree = state == State::Disconnected;
    SMTPConnectBtn->setText(isConnected ? QStringLiteral("&Disconectar") : QStringLiteral("&Conectar"));
    SMTPConnectBtn->setToolTip(isConnected ? QStringLiteral("Disconectar do Servidor de EMail")
                                           : QStringLiteral("Conectar com o Servidor de EMail"));
    SMTPConnectBtn->setEnabled(state != State::Busy && !account.server.trimmed().isEmpty());
    SendBtn->setEnabled(isConnected);
    eSMTPServer->setEnabled(isFree);
    eHomeAddr->setEnabled(isFree);
}

void TFrmEmail::say(const QString &text)
{
    SMTPStatus->setText(text);
}

void TFrmEmail::reject()
{
    stopped = true; // what is under way ends first
    Form::reject();
}

Result<> TFrmEmail::beside(const std::function<Result<>(const TransferLimits &)> &work)
{
    const State before = std::exchange(state, State::Busy);
    changed();
    Result<> result;
    std::atomic<bool> isDone = false;
    sent = total = 0;
    TransferLimits limits;
    limits.stopped = [this] { return stopped.load(); };
    limits.progress = [this](qint64 now, qint64 all) {
        sent = now;
        total = all;
    };
    std::thread thread([&] {
        result = work(limits);
        isDone = true;
    });
    while (!waitFor(200, [&isDone] { return isDone.load(); }))
        if (const qint64 all = total; all > 0)
            say(QStringLiteral("Enviando Dados: %1 de %2 bytes (%3%)").arg(sent).arg(all).arg(sent * 100 / all));
    thread.join();
    state = before;
    if (stopped)
        return Error::givenUp();
    changed();
    return result;
}

Result<> TFrmEmail::connectOrLeave()
{
    account.server = account.server.trimmed();
    if (state == State::Connected) {
        state = State::Disconnected;
        say(QStringLiteral("Disconectado do Servidor de EMail: ") + account.server);
        return {};
    }
    say(QStringLiteral("Conectando no Servidor de EMail: %1...").arg(account.server));
    if (auto reached = beside([this](const TransferLimits &limits) { return reachMailServer(account, limits); });
        !reached) {
        say(QStringLiteral("Disconectado do Servidor de EMail: ") + account.server);
        return reached;
    }
    state = State::Connected;
    say(QStringLiteral("Conectado no Servidor de EMail: ") + account.server);
    changed();
    return send();
}

Result<> TFrmEmail::send()
{
    if (state != State::Connected)
        return Error{"Não conectado no Servidor de EMail"};
    if (messages().ask(this, {.text = "Vão os dados de todas as páginas, que só outro Lumivarta abre. Para um cliente, "
                                      "exporte (F5) só as páginas dele, como Arquivo PDF.\n\n"
                                      "Conectado no Servidor de EMail - Confirma o envio da Mensagem?",
                              .costsWork = true}) != Answer::Yes) {
        SendBtn->setFocus();
        return {};
    }
    const QTemporaryDir folder(GetTempWorkFolder() + QLatin1String("/LV_XXXXXX"));
    message.file = folder.filePath(returnFile);
    message.sender = message.sender.trimmed();
    message.recipient = message.recipient.trimmed();
    if (auto built = BuildReturnFile(session.content().project, dataFile, message.file); !built)
        return built;
    say("Iniciando a transferência do Documento");
    if (auto done = beside([this](const TransferLimits &limits) { return sendFileMessage(account, message, limits); });
        !done) {
        say("Transferência Interrompida");
        return done.error().silent ? done : Error{QStringLiteral("Transferência Interrompida: ") + done.error().text};
    }
    say(QStringLiteral("Mensagem enviada para %1 (%2 bytes de dados)").arg(message.recipient).arg(sent));
    messages().inform(this, "Mensagem enviada com sucesso!");
    accept();
    return {};
}

Result<> TFrmEmail::save()
{
    const QString file = messages().askFile(this, {.title = "Arquivo de Dados",
                                                   .filter = "*.ret|*.ret",
                                                   .folder = QFileInfo(session.OpenProjectFile).path(),
                                                   .name = returnFile,
                                                   .extension = "ret",
                                                   .save = true});
    return file.isEmpty() ? Result<>(Error::givenUp()) : BuildReturnFile(session.content().project, dataFile, file);
}
