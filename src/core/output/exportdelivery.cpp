#include "exporting.h"
#include "imageexport.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

namespace {

// A part of a file's name that comes from the data.
QString nameOf(QString text)
{
    text.removeIf([](QChar letter) { return QStringView(u"\"#'*./:<>?\\|").contains(letter); });
    return text.trimmed();
}

} // namespace

bool isByDocument(const ExportTarget &target)
{
    if (const auto *mail = std::get_if<MailCommand>(&target))
        return !(fieldReference(mail->message.recipientName) + fieldReference(mail->message.recipientAddress))
                    .isEmpty();
    return std::holds_alternative<NamedDocuments>(target);
}

bool Export::findTarget()
{
    if (!std::holds_alternative<std::monostate>(target))
        return true;
    const QString &location = run.ExportLocation;
    if (!isDeliveryAddress(location))
        return !location.isEmpty();
    if (location.startsWith(QLatin1String("MAILTO:"), Qt::CaseInsensitive)) {
        if (auto mail = NormalizeMailTarget(location)) {
            // The mails go all the same: the documents are in them.
            if (const QString text = location.section(u':', 9).trimmed();
                text.startsWith(QLatin1String("$$")) && mail->message.text.isEmpty())
                WriteErrorLog(
                    run.ProjectFile,
                    QStringLiteral("As mensagens serão enviadas sem texto: %1 não foi localizado").arg(text.sliced(2)));
            target = std::move(*mail);
        }
    } else if (auto server = NormalizeFtpTarget(location, u'.' + exportExtension(run.ExportType))) {
        target = std::move(*server);
    }
    return !std::holds_alternative<std::monostate>(target);
}

Result<QStringList> Export::valuesOf(const QString &field, const std::vector<int> &pages) const
{
    QStringList values;
    if (field.isEmpty())
        return values;
    PagePainter painter = document.painter();
    for (const int page : pages) {
        const auto data = painter.ParsePage(page);
        if (!data)
            return data.error();
        const PageLayout &layout = (*data)->layout();
        const int slot = layout.slotOf(field);
        for (int record = 1; record <= layout.page.cells(); ++record) {
            const FieldValue *value = (*data)->field(record, slot);
            const QString text = value ? value->formatted.trimmed() : QString();
            if (text.isEmpty())
                continue;
            values.removeIf([&text](const QString &known) { return sameText(known, text); });
            values += text;
        }
    }
    return values;
}

Result<QStringList> Export::writeFor(PageRange part, const DeliveryFolder &folder)
{
    const QString extension = exportExtension(run.ExportType), name = folder.file(attachmentName + u'.' + extension);
    QStringList files{name};
    RunResult result = RunResult::Complete;
    if (isPicture(run.ExportType)) {
        const ExportedPictures pictures = quietly([&] {
            return exportImages(document, session, picturesByNumber(pagesOf(part), name, extension),
                                folder.file(QStringLiteral("_exports.log")));
        });
        cancelled = cancelled || pictures.isCancelled;
        result = pictures.result;
        files = pictures.files;
    } else {
        OutputFile file{name, part};
        write(file, int(qMin<size_t>(3, 1 + pagesOf(part).size() / 64)), true);
        result = quietly([this] { return output.report(); });
        if (!file.written)
            return file.written.error();
    }
    if (result == RunResult::Incomplete)
        return QStringList();
    drawn = worse(drawn, result);
    return files;
}

Result<> Export::deliverNamed(const NamedDocuments &named, const std::vector<int> &pages, const QString &file) const
{
    const auto values = valuesOf(fieldReference(named.field), pages);
    if (!values)
        return values.error();
    QString name = values->isEmpty() ? QString() : nameOf(values->last().section(u'.', 0, 0));
    if (name.isEmpty())
        return Error{QStringLiteral("Nome do arquivo para exportação não foi informado.")};
    name = nameOf(named.prefix.trimmed() + name) + QLatin1String(".PDF");
    if (named.server) {
        FtpCommand command = *named.server;
        const QString &folder = named.server->transfer.remotePath;
        command.transfer.remotePath = folder.isEmpty() ? name : folder + u'/' + name;
        command.transfer.localFile = file;
        return SendFileByFtp(host, command);
    }
    if (named.folder.isEmpty())
        return Error{QStringLiteral("Pasta para Armazenamento dos Arquivos não foi informada.")};
    if (!QFileInfo(named.folder).isDir())
        return Error{
            QStringLiteral("Pasta para Armazenamento dos Arquivos \"%1\" não foi localizada.").arg(named.folder)};
    const QString path = named.folder + u'/' + name;
    if (auto free = mayReplace(host, session.workFolder(), path); !free)
        return free;
    if (!moveOver(file, path))
        return Error{QStringLiteral("Não foi possível copiar o arquivo \"%1\".").arg(QDir::toNativeSeparators(path))};
    return {};
}

Export::Outcome Export::deliverDocument(PageRange part, const DeliveryFolder &folder)
{
    const std::vector<int> pages = pagesOf(part);
    // What the document lacks is no fault of the others.
    MailCommand mail;
    if (const auto *asked = std::get_if<MailCommand>(&target)) {
        mail = *asked;
        if (const QString field = fieldReference(asked->message.recipientName); !field.isEmpty()) {
            const auto names = valuesOf(field, pages);
            if (!names)
                return {Outcome::Skipped, names.error().text};
            mail.message.recipientName = names->isEmpty() ? QString() : names->last();
        }
        if (const QString field = fieldReference(asked->message.recipientAddress); !field.isEmpty()) {
            const auto addresses = valuesOf(field, pages);
            if (!addresses)
                return {Outcome::Skipped, addresses.error().text};
            if (addresses->size() != 1)
                return {Outcome::Skipped, addresses->isEmpty() ? QStringLiteral("Documento sem endereço de email")
                                                               : QStringLiteral("Documento com vários endereços")};
            mail.message.recipientAddress = addresses->first();
        }
    }
    if (run.ExportType == PdfExport)
        if (const auto options = pdfOptions(part.first); !options)
            return {Outcome::Skipped, options.error().text};
    const auto files = writeFor(part, folder);
    if (!files)
        return {Outcome::Refused, files.error().text};
    const auto removed = qScopeGuard([&files] {
        for (const QString &file : *files)
            QFile::remove(file);
    });
    if (files->isEmpty())
        return {Outcome::Skipped, QStringLiteral("Documento incompleto, não enviado")};

    Result<> sent;
    if (const auto *named = std::get_if<NamedDocuments>(&target)) {
        sent = deliverNamed(*named, pages, files->first());
    } else if (const auto *server = std::get_if<FtpCommand>(&target)) {
        FtpCommand command = *server;
        const QString path = command.transfer.remotePath;
        for (qsizetype i = 0; i < files->size() && sent; ++i) {
            const QFileInfo file(files->at(i));
            if (isPicture(run.ExportType)) { // numbered behind the name that was asked for
                const qsizetype dot = path.indexOf(u'.', path.lastIndexOf(u'/') + 1);
                command.transfer.remotePath = QStringLiteral("%1_%2.%3")
                                                  .arg(path.left(dot < 0 ? path.size() : dot))
                                                  .arg(i + 1)
                                                  .arg(file.suffix());
            }
            command.transfer.localFile = file.filePath();
            sent = SendFileByFtp(host, command);
        }
    } else {
        mail.message.attachments = *files;
        // A link there may be somebody else's, to a file that he can't read himself.
        const QFileInfo picture(inProgramFolder(QStringLiteral("TEMP/message.gif")));
        if (isHtmlMessage(mail.message.text) && picture.exists() &&
            (!picture.isSymLink() || isTrusted(picture.filePath())))
            mail.message.attachments.prepend(picture.filePath());
        sent = SendMailByHelper(host, mail);
    }
    return sent ? Outcome{} : Outcome{Outcome::Refused, sent.error().text};
}

QByteArray Export::job() const
{
    const QFileInfo data(run.DataFile);
    const QStringList parts{run.ProjectFile,
                            data.absoluteFilePath(),
                            QString::number(data.size()),
                            data.lastModified().toString(Qt::ISODateWithMs),
                            run.ExportLocation,
                            QString::number(run.ExportType),
                            QStringLiteral("%1 %2 %3 %4").arg(range.first).arg(range.last).arg(even).arg(odd)};
    return QCryptographicHash::hash(parts.join(u'\n').toUtf8(), QCryptographicHash::Sha1).toHex();
}

// By these numbers the rest can be sent later, and nobody gets his document twice.
void Export::logUnsent(const std::vector<PageRange> &unsent) const
{
    for (const PageRange &part : unsent)
        WriteErrorLog(run.ProjectFile,
                      QStringLiteral("Paginas nao enviadas: -I%1 -J%2").arg(part.first).arg(part.last));
}

RunResult Export::deliver()
{
    isBatch = isByDocument(target);
    const std::vector<PageRange> documents = isBatch ? documentsByKey(document.index(), range) : std::vector{range};
    const DeliveryFolder folder;
    if (!folder.isValid())
        return fail(QStringLiteral("A pasta de trabalho não pode ser gravada"),
                    QStringLiteral("A pasta de trabalho nao pode ser gravada"));
    if (auto ready = prepare(); !ready)
        return failedToWrite(ready.error().text);
    if (attachmentName.isEmpty())
        attachmentName = nameOf(document.layout().project.description);
    if (attachmentName.isEmpty())
        attachmentName = QStringLiteral("documento");

    if (run.ExportType == PdfExport && fieldReference(run.ExportPdfPassword).isEmpty())
        if (const auto options = pdfOptions(range.first); !options)
            return failedToWrite(options.error().text);

    const QByteArray sending = isBatch ? job() : QByteArray();
    if (const int sent = isBatch ? DeliveryFolder::takeInterrupted(sending) : 0) {
        const QString rest = QStringLiteral("-I%1 -J%2").arg(sent + 1).arg(range.last);
        return fail(
            QStringLiteral("O envio anterior foi interrompido: os documentos até a página %1 já foram enviados, "
                           "e o seguinte pode ter chegado. Continue com %2, ou repita a execução para enviar "
                           "tudo outra vez.")
                .arg(sent)
                .arg(rest),
            QStringLiteral("Envio anterior interrompido. Paginas nao enviadas: ") + rest);
    }

    const bool goesOn = goesOnSilently();
    std::vector<PageRange> unsent;
    const auto note = [&unsent](PageRange part) {
        if (!unsent.empty() && unsent.back().last + 1 == part.first)
            unsent.back().last = part.last;
        else
            unsent.push_back(part);
    };
    QString refusal;
    for (const PageRange &part : documents) {
        if (pagesOf(part).empty())
            continue;
        if (cancelled || !refusal.isEmpty() || !showProgress(attachmentName, part.first)) {
            note(part);
            continue;
        }
        const Outcome outcome = deliverDocument(part, folder);
        if (outcome.fate == Outcome::Sent) {
            if (isBatch)
                folder.noteSent(sending, part.last);
            continue;
        }
        note(part);
        cancelled = cancelled || host.cancelRequested();
        if (cancelled)
            continue;
        const QString reason = QStringLiteral("%1 (Pagina %2)").arg(outcome.reason).arg(part.first);
        const bool isHopeless = document.index().data->hasChanged(); // no other document can be right
        if (isHopeless || (outcome.fate == Outcome::Refused && !goesOn))
            refusal = reason;
        else
            quietly([&] { return fail(reason); });
    }
    host.hideProgress();
    logUnsent(unsent); // first, since the last entry is shown to whoever started the run
    if (!refusal.isEmpty())
        fail(QStringLiteral("Operação de exportação foi interrompida com erro. \n\r\n\r") + refusal, refusal);
    if (unsent.empty())
        return drawn;
    if (refusal.isEmpty() && isBatch && run.isInteractive())
        host.report(MessageKind::Information,
                    QStringLiteral("Operação de exportação Finalizada. Verifique o arquivo \"%1\" para identificar a "
                                   "ocorrencia de erros.")
                        .arg(QDir::toNativeSeparators(inProgramFolder(QStringLiteral("lvrun.log")))));
    return RunResult::Incomplete;
}
