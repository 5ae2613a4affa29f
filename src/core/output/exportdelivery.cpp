#include "documentdigests.h"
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
#include <QSet>

#include <algorithm>
#include <span>

namespace {

const QString DeliveryTime = QStringLiteral("dd/MM 'às' HH:mm");

// A part of a file's name that comes from the data.
QString nameOf(QString text)
{
    text.removeIf([](QChar letter) { return letter == u'.' || NotInFileNames.contains(letter); });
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

Result<QStringList> Export::valuesOf(const QString &field, const std::vector<int> &pages)
{
    QStringList values;
    if (field.isEmpty())
        return values;
    if (!reader)
        reader.emplace(document.painter());
    for (const int page : pages) {
        const auto data = reader->ParsePage(page);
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

Result<QStringList> Export::writeFor(PageRange part, const TempFolder &folder)
{
    const QString extension = exportExtension(run.ExportType), name = folder.file(attachmentName + u'.' + extension);
    QStringList files{name};
    RunResult result = RunResult::Complete;
    FaultsByPage faults;
    if (isPicture()) {
        const ExportedPictures pictures = quietly([&] {
            return exportImages(document, session, picturesByNumber(pagesOf(part), name, extension),
                                folder.file(QStringLiteral("_exports.log")));
        });
        cancelled = cancelled || pictures.isCancelled;
        result = pictures.result;
        files = pictures.files;
        faults = pictures.faults;
    } else {
        OutputFile file{name, part};
        write(file, int(qMin<size_t>(3, 1 + pagesOf(part).size() / 64)), true);
        faults = output.faults();
        result = quietly([this] { return output.report(); });
        if (!file.written)
            return file.written.error();
    }
    const auto *named = std::get_if<NamedDocuments>(&target);
    const bool isForOne = isBatch && !(named && !named->server); // person, who would take it for right
    const bool isKept = result == RunResult::Incomplete || (isForOne && isHeldBack(faults));
    (isKept ? heldBack : faulty).merge(faults);
    if (isKept)
        return QStringList();
    drawn = worse(drawn, result);
    return files;
}

Result<> Export::putIntoFolder(const QString &file, const QString &folder, const QString &name) const
{
    if (folder.isEmpty())
        return Error{QStringLiteral("Pasta para Armazenamento dos Arquivos não foi informada.")};
    if (!QFileInfo(folder).isDir())
        return Error{QStringLiteral("Pasta para Armazenamento dos Arquivos \"%1\" não foi localizada.").arg(folder)};
    const QString path = folder + u'/' + name;
    if (auto free = mayReplace(host, session.workFolder(), path); !free)
        return free;
    if (!moveOver(file, path))
        return Error{QStringLiteral("Não foi possível copiar o arquivo \"%1\".").arg(QDir::toNativeSeparators(path))};
    return {};
}

void Export::addressMail(Parcel &parcel, const MailCommand &mail)
{
    parcel.recipient = mail.message.recipientAddress.trimmed();
    if (const QString field = fieldReference(parcel.recipient); !field.isEmpty()) {
        parcel.recipient.clear();
        const auto addresses = valuesOf(field, pagesOf(parcel.pages));
        if (!addresses)
            parcel.problem = addresses.error().text;
        else if (addresses->size() > 1)
            parcel.problem = QStringLiteral("Documento com vários endereços");
        else if (addresses->isEmpty())
            parcel.problem = QStringLiteral("Documento sem endereço de email");
        else
            parcel.recipient = addresses->first();
    }
    if (parcel.problem.isEmpty() && !isMailAddress(parcel.recipient))
        parcel.problem = QStringLiteral("O endereço de email \"%1\" não é válido").arg(parcel.recipient);
}

// Two customers of one name have a file each.
void Export::nameFile(Parcel &parcel, const NamedDocuments &named, QSet<QString> &taken)
{
    const auto values = valuesOf(fieldReference(named.field), pagesOf(parcel.pages));
    if (!values) {
        parcel.problem = values.error().text;
        return;
    }
    QString name = values->isEmpty() ? QString() : nameOf(values->last().section(u'.', 0, 0));
    if (name.isEmpty()) {
        parcel.problem = QStringLiteral("Nome do arquivo para exportação não foi informado.");
        return;
    }
    name = nameOf(named.prefix.trimmed() + name);
    parcel.recipient = name;
    parcel.hasNumber = taken.contains(upper(name));
    for (int number = 2; taken.contains(upper(parcel.recipient)); ++number)
        parcel.recipient = name + u'_' + QString::number(number);
    taken.insert(upper(parcel.recipient));
    parcel.recipient += QLatin1String(".PDF");
}

bool Export::mayReplaceAll(const std::vector<Parcel> &documents, const NamedDocuments &named,
                           const TempFolder &folder) const
{
    constexpr qsizetype MostShown = 10;
    if (!run.isInteractive())
        return true;
    const QSet<QString> remote = named.server ? FilesByFtp(host, *named.server, folder) : QSet<QString>();
    const auto isThere = [&](const Parcel &parcel) {
        return named.server ? remote.contains(lower(parcel.recipient))
                            : QFileInfo::exists(named.folder + u'/' + parcel.recipient);
    };
    QStringList there;
    for (const Parcel &parcel : documents) // what an earlier start has left half is no namesake's
        if (parcel.problem.isEmpty() && parcel.fate != DocumentFate::Sent && parcel.fate != DocumentFate::UnderWay &&
            isThere(parcel))
            there += parcel.recipient;
    if (there.isEmpty())
        return true;
    const QString question = there.size() == 1
                                 ? QStringLiteral("1 arquivo já existe: substituir?")
                                 : QStringLiteral("%1 arquivos já existem: substituir?").arg(there.size());
    QStringList shown = there.first(qMin(MostShown, there.size()));
    if (shown.size() < there.size())
        shown += QStringLiteral("...");
    return host.ask({.text = question + QStringLiteral("\n\n") + shown.join(u'\n'), .costsWork = true}) == Answer::Yes;
}

// Each document would only say that it lacks what nobody has.
Result<> Export::findFields() const
{
    const auto *mail = std::get_if<MailCommand>(&target);
    const auto *named = std::get_if<NamedDocuments>(&target);
    const QString password = run.ExportType == ExportFormat::Pdf ? run.ExportPdfPassword : QString();
    for (const QString &asked :
         {mail ? mail->message.recipientAddress : QString(), named ? named->field : QString(), password})
        if (const QString field = fieldReference(asked);
            !field.isEmpty() && std::ranges::none_of(document.layout().pages, [&field](const PageLayout &page) {
                return page.slotOf(field) >= 0;
            }))
            return Error{QStringLiteral("O campo %1 não existe no projeto").arg(field)};
    const QString words = mail ? mail->message.subject + u'\n' + mail->message.text : QString();
    for (const PageLayout &page : document.layout().pages)
        for (const FieldLayout &field : page.fields)
            if (const QString name = u'[' + field.record.description + u']'; words.contains(name, Qt::CaseInsensitive))
                return Error{QStringLiteral("%1 não vale no assunto nem no texto do email").arg(name)};
    return {};
}

std::vector<Export::Parcel> Export::parcels(PageRange of)
{
    const auto *mail = std::get_if<MailCommand>(&target);
    const auto *named = std::get_if<NamedDocuments>(&target);
    const QString field = fieldReference(mail ? mail->message.recipientAddress : named ? named->field : QString());
    const auto isAddressedAsBefore = [&](int page) {
        if (document.layout().pages[document.index()[page - 1].Page].slotOf(field) <
            0) // it goes on with the one before
            return true;
        const auto own = valuesOf(field, {page - 1}), before = valuesOf(field, {page - 2});
        return own && before && !own->isEmpty() && *own == *before;
    };
    QSet<QString> taken;
    // A name is the same whatever pages are chosen, so that no part of a lot replaces files of another one.
    if (named && of.first > 1)
        for (const PageRange &part : documentsByKey(document.index(), {1, of.first - 1}, isAddressedAsBefore)) {
            Parcel before{part};
            nameFile(before, *named, taken);
        }
    std::vector<Parcel> all;
    for (const PageRange &part :
         isBatch ? documentsByKey(document.index(), of, isAddressedAsBefore) : std::vector{of}) {
        if (pagesOf(part).empty())
            continue;
        Parcel &parcel = all.emplace_back(part);
        if (mail)
            addressMail(parcel, *mail);
        else if (named)
            nameFile(parcel, *named, taken);
    }
    return all;
}

Export::Outcome Export::deliverDocument(const Parcel &parcel, const TempFolder &folder)
{
    if (!parcel.problem.isEmpty()) // a file without a name stops the others, as it always did
        return {std::holds_alternative<NamedDocuments>(target) ? Outcome::Refused : Outcome::Skipped, parcel.problem};
    MailCommand mail;
    if (const auto *asked = std::get_if<MailCommand>(&target)) {
        mail = *asked;
        mail.message.recipientAddress = parcel.recipient;
        if (const QString field = fieldReference(asked->message.recipientName); !field.isEmpty()) {
            const auto names = valuesOf(field, pagesOf(parcel.pages));
            if (!names)
                return {Outcome::Skipped, names.error().text};
            mail.message.recipientName = names->isEmpty() ? QString() : names->last();
        }
    }
    if (run.ExportType == ExportFormat::Pdf)
        if (const auto options = pdfOptions(parcel.pages.first); !options)
            return {Outcome::Skipped, options.error().text};
    const auto files = writeFor(parcel.pages, folder);
    if (!files)
        return {Outcome::Refused, files.error().text};
    const auto removed = qScopeGuard([&files] {
        for (const QString &file : *files)
            QFile::remove(file);
    });
    if (files->isEmpty())
        return {Outcome::HeldBack, QStringLiteral("Documento incompleto, não enviado")};
    const auto *named = std::get_if<NamedDocuments>(&target);
    if (named && !named->server) {
        const auto put = putIntoFolder(files->first(), named->folder, parcel.recipient);
        return put ? Outcome{} : Outcome{Outcome::Refused, put.error().text};
    }

    if (note.isOpen())
        if (auto noted = note.write(parcel.mark, DocumentFate::UnderWay); !noted)
            return {Outcome::Refused, noted.error().text};
    Result<> sent;
    if (named) {
        FtpCommand command = *named->server;
        const QString &remote = named->server->transfer.remotePath;
        command.transfer.remotePath = remote.isEmpty() ? parcel.recipient : remote + u'/' + parcel.recipient;
        command.transfer.localFile = files->first();
        sent = SendFileByFtp(host, command, &folder);
    } else if (const auto *server = std::get_if<FtpCommand>(&target)) {
        FtpCommand command = *server;
        const QString path = command.transfer.remotePath;
        for (qsizetype i = 0; i < files->size() && sent; ++i) {
            const QFileInfo file(files->at(i));
            if (isPicture()) { // numbered behind the name that was asked for
                const qsizetype dot = path.indexOf(u'.', path.lastIndexOf(u'/') + 1);
                command.transfer.remotePath = QStringLiteral("%1_%2.%3")
                                                  .arg(path.left(dot < 0 ? path.size() : dot))
                                                  .arg(i + 1)
                                                  .arg(file.suffix());
            }
            command.transfer.localFile = file.filePath();
            sent = SendFileByFtp(host, command, &folder);
        }
    } else {
        mail.message.attachments = *files;
        const QFileInfo picture(fileNamed(QStringLiteral("TEMP/message.gif")));
        if (isHtmlMessage(mail.message.text) && picture.exists())
            mail.message.attachments.prepend(picture.filePath());
        sent = SendMailByHelper(host, mail, &folder);
    }
    if (sent)
        return {};
    const QString &reason = sent.error().text;
    if (folder.isUnanswered() || mayHaveArrived(reason))
        return {Outcome::Unknown, reason};
    if (!QFileInfo::exists(folder.commandFile())) // nobody was asked
        return {Outcome::Unreached, reason};
    const Trouble trouble = troubleOf(reason);
    return {trouble == Trouble::Message  ? Outcome::Refused
            : trouble == Trouble::ForNow ? Outcome::PutOff
                                         : Outcome::Unreached,
            reason};
}

void Export::mark(std::vector<Parcel> &documents) const
{
    std::vector<PageRange> parts;
    for (const Parcel &parcel : documents)
        parts.push_back(parcel.pages);
    const std::vector<quint64> digests = digestsOf(document, parts);
    for (size_t i = 0; i < documents.size(); ++i) {
        const Parcel &parcel = documents[i];
        const quint64 recipient = parcel.problem.isEmpty() ? digestOf(lower(parcel.recipient).toUtf8()) : 0;
        documents[i].mark = {parcel.pages.first, recipient, digests[i]};
    }
}

// The mail server is no part of what was asked for, since a wrong password may be what the first start stopped at.
DeliveryRequest Export::request(const std::vector<Parcel> &documents) const
{
    const auto number = [](const QStringList &parts) { return digestOf(parts.join(QChar(0)).toUtf8()); };
    const QFileInfo project(run.ProjectFile);
    const QString data = writtenFile(document.givenFile());
    QStringList words{QString::number(int(run.ExportType)), QStringLiteral("%1 %2").arg(even).arg(odd)};
    words += document.conversionInput().parameters;
    DeliveryRequest request{.time = QDateTime::currentDateTime(),
                            .road = number({QStringLiteral("MAILTO")}),
                            .projectFile = number({project.canonicalPath(), project.completeBaseName()}),
                            .dataFile = data};
    if (const auto *mail = std::get_if<MailCommand>(&target)) {
        request.recipient = number({lower(mail->message.recipientAddress.trimmed())});
        words += {mail->message.subject.trimmed(), mail->message.text.trimmed()};
    } else {
        const auto *named = std::get_if<NamedDocuments>(&target);
        const FtpTransfer &server = (named ? *named->server : std::get<FtpCommand>(target)).transfer;
        request.road = number({QStringLiteral("FTP"), lower(server.host), QString::number(server.port), server.user,
                               named ? server.remotePath : QString()});
        if (!named && host.job.JobPages == 0) // each part of a lot has its own file
            words += server.remotePath;
    }
    request.ask(words);
    for (const Parcel &parcel : documents)
        request.documents.push_back(parcel.mark);
    const JobSettings &job = host.job;
    const bool deletes = run.KeepDataFile == false;
    request.isLeftover = (deletes || job.JobPages == 0) && // chosen pages are sent
                         (isAside(document.givenFile()) || DataFileTurn::isLeft(document.givenFile(), deletes));
    const auto page = [](int chosen) { return chosen < 0 ? QString() : QString::number(chosen); };
    if (job.JobPages != 0)
        request.pages =
            job.JobPages == 1 ? page(job.DocCurrentPage) : page(job.JobFirstPage) + u'-' + page(job.JobLastPage);
    return request;
}

// Whether those who have theirs are left out.
Result<bool> Export::askWhoGetsIt(const DeliveryNote::Earlier &earlier, const std::vector<Parcel> &documents,
                                  const QStringList &doubtful)
{
    const auto sent = std::ranges::count(documents, DocumentFate::Sent, &Parcel::fate);
    const bool isAll = sent == qsizetype(documents.size()),
               isRepeated = isAll && (earlier.goesOn || earlier.isSameCommand), isNew = !earlier.goesOn && !isRepeated;
    const QString date = earlier.firstMail.toString(DeliveryTime);
    QString text;
    if (isRepeated)
        text = QStringLiteral("Estes documentos já foram enviados em %1.\n\nEnviar todos outra vez?").arg(date);
    else if (isNew)
        text =
            QStringLiteral("Este envio é novo, mas %1 de %2 já receberam os mesmos dados em %3.\n\nEnviar a todos?%4")
                .arg(sent)
                .arg(documents.size())
                .arg(date, isAll ? QString() : QStringLiteral(" Com Não, só os outros recebem."));
    else
        text = QStringLiteral("Documentos já enviados em %1: %2 de %3.\n%4\n\n"
                              "Enviar só os que faltam? Com Não, todos recebem outra vez.")
                   .arg(date)
                   .arg(sent)
                   .arg(documents.size())
                   .arg(notSentText(pagesOf(documents, false)));
    if (!doubtful.isEmpty())
        text += QStringLiteral("\n\nNinguém sabe se já chegou:\n") + doubtful.join(u'\n');
    QList<Answer> answers{Answer::Yes, Answer::No};
    if (!isAll)
        answers += Answer::Cancel;
    // Whoever presses Enter once too often mustn't send everybody a second mail.
    const Answer nobody = isAll ? Answer::No : Answer::Cancel;
    const Answer answer = host.ask({.text = text, .answers = answers, .safe = nobody, .costsWork = isRepeated});
    if (answer == nobody)
        return Error::givenUp();
    return !isAll && answer == (isNew ? Answer::No : Answer::Yes);
}

// Whoever has his document from an earlier delivery is left out when this one goes on with it.
Result<> Export::goOnByNote(std::vector<Parcel> &documents, const DeliveryRequest &asked, const TempFolder &folder)
{
    const auto earlier = note.open(host, asked, folder.name());
    if (!earlier)
        return earlier.error();

    QStringList doubtful;
    for (size_t i = 0; i < earlier->known.size(); ++i) {
        Parcel &parcel = documents[i];
        parcel.fate = earlier->known[i].fate;
        parcel.lastTry = earlier->known[i].line;
        if (earlier->goesOn && parcel.fate == DocumentFate::UnderWay &&
            std::holds_alternative<MailCommand>(target)) // a file is replaced
            doubtful +=
                QStringLiteral("Página %1 pode chegar duas vezes a %2").arg(parcel.pages.first).arg(parcel.recipient);
    }
    const auto sent = std::ranges::count(documents, DocumentFate::Sent, &Parcel::fate);
    bool leavesOut = earlier->goesOn;
    if (run.isInteractive() && (sent > 0 || !doubtful.isEmpty()) && (leavesOut || documents.size() > 1)) {
        const auto answer = askWhoGetsIt(*earlier, documents, doubtful);
        if (!answer)
            return answer.error();
        leavesOut = *answer;
    }
    const QString date = earlier->firstMail.toString(DeliveryTime);
    QStringList told;
    if (leavesOut) {
        if (sent > 0 && asked.pages.isEmpty())
            told += QStringLiteral("Para enviar todos outra vez: -I1 sem -KS");
        told += doubtful;
        if (sent > 0)
            told += QStringLiteral("Segue o envio de %1: enviados %2, faltam %3")
                        .arg(date)
                        .arg(sent)
                        .arg(qsizetype(documents.size()) - sent);
    } else {
        if (sent > 0)
            told += QStringLiteral("Outra vez os documentos de %1: %2").arg(date).arg(sent);
        for (Parcel &parcel : documents) {
            parcel.fate = DocumentFate::Untried;
            parcel.lastTry = 0;
        }
    }
    for (Parcel &parcel : documents)
        parcel.turn = earlier->turns.value(parcel.mark.recipient);
    if (const auto *named = std::get_if<NamedDocuments>(&target); named && !mayReplaceAll(documents, *named, folder))
        return Error::givenUp();
    const auto due =
        std::ranges::count_if(documents, [](const Parcel &parcel) { return parcel.fate != DocumentFate::Sent; });
    if (auto begun = note.begin(int(due), leavesOut); !begun)
        return begun;
    for (const QString &text : std::as_const(told))
        WriteErrorLog(run.ProjectFile, text);
    return {};
}

Result<> Export::tell(Parcel &parcel, DocumentFate fate)
{
    parcel.fate = fate;
    return note.isOpen() ? note.write(parcel.mark, fate) : Result<>();
}

// Sends what is left: what was never tried, then once more what was refused. Answers why it had to stop.
QString Export::sendLeft(std::vector<Parcel> &documents, const TempFolder &folder)
{
    constexpr size_t MostUnreached = 3, MostTurnedAway = 10, FewClosed = 2; // in a row
    const bool goesOn = goesOnSilently();
    std::vector<Parcel *> left;
    for (Parcel &parcel : documents)
        if (parcel.fate != DocumentFate::Sent)
            left.push_back(&parcel);
    // Whoever was refused comes last, and so does what was tried: where it stops each run, the same people would lack
    // every letter.
    std::ranges::stable_sort(left, {}, [](const Parcel *parcel) {
        return std::tuple(parcel->turn.isRefused(), parcel->turn.lastMail, parcel->lastTry);
    });
    size_t unreached = 0, putOff = 0; // in a row
    std::vector<Parcel *> turnedAway; // since the last one that went out
    for (Parcel *parcel : left) {
        if (!showProgress(attachmentName, parcel->pages.first))
            return {};
        const Outcome outcome = deliverDocument(*parcel, folder);
        const bool isSent = outcome.fate == Outcome::Sent, isUnknown = outcome.fate == Outcome::Unknown;
        cancelled = cancelled || host.cancelRequested();
        const bool isRefused = outcome.fate == Outcome::Refused || outcome.fate == Outcome::PutOff;
        const bool isOwnFault =
            outcome.fate == Outcome::HeldBack || outcome.fate == Outcome::Skipped ||
            (isRefused && parcel->turn.isRefused() && (hasSent || outcome.fate == Outcome::Refused));
        const DocumentFate fate = isSent                                            ? DocumentFate::Sent
                                  : isUnknown                                       ? DocumentFate::UnderWay
                                  : cancelled || outcome.fate == Outcome::Unreached ? DocumentFate::Untried
                                  : outcome.fate == Outcome::HeldBack               ? DocumentFate::HeldBack
                                  : outcome.fate == Outcome::PutOff                 ? DocumentFate::PutOff
                                                                                    : DocumentFate::Failed;
        if (auto noted = tell(*parcel, fate); !noted)
            return noted.error().text;
        QFile::remove(folder.commandFile()); // nothing there is told of the next document
        if (isSent) {                        // so the server has nothing against us, but against those before
            hasSent = true;
            putOff = 0;
            for (Parcel *before : std::exchange(turnedAway, {}))
                if (before->fate == DocumentFate::Untried)
                    (void)tell(*before, DocumentFate::Failed);
        } else if (!isOwnFault && !isUnknown) {
            turnedAway.push_back(parcel);
            putOff = outcome.fate == Outcome::PutOff ? putOff + 1 : 0;
        }
        const bool isTurnedAway = turnedAway.size() >= MostTurnedAway;
        const bool hasReachedNobody = !hasSent && (turnedAway.size() > FewClosed || outcome.fate == Outcome::PutOff);
        if (isTurnedAway || hasReachedNobody || putOff > size_t(goesOn)) // it has had enough of us
            for (Parcel *before : turnedAway)
                if (before->fate != DocumentFate::Untried)
                    (void)tell(*before, DocumentFate::Untried);
        if (cancelled)
            return {};
        if (isSent && parcel->hasNumber)
            WriteErrorLog(
                run.ProjectFile,
                QStringLiteral("Nome repetido na página %1: %2").arg(parcel->pages.first).arg(parcel->recipient));
        unreached = isUnknown || outcome.fate == Outcome::Unreached ? unreached + 1 : 0;
        if (isSent)
            continue;
        const QString reason = concerning(*parcel, outcome.reason);
        // What concerns the whole server would only be refused once more for each of the others.
        const bool concernsAll =
            troubleOf(outcome.reason) == Trouble::Login || unreached == MostUnreached || isTurnedAway;
        const bool isHopeless = document.index().data->hasChanged(); // no other document can be right
        if (!isBatch || isHopeless || (!isOwnFault && (!goesOn || concernsAll)))
            return reason;
        if (outcome.fate == Outcome::Skipped)
            heldBack[parcel->pages.first - 1] += {.kind = FaultKind::NoValue, .text = outcome.reason};
        quietly([&] { return fail(reason); });
    }
    return {};
}

// Written while its documents were on their way, or another file under its name.
bool Export::hasNewData() const
{
    const auto &source = document.source();
    return source &&
           (source->hasChanged() || (QFileInfo::exists(document.givenFile()) && !source->isAt(document.givenFile())));
}

std::vector<PageRange> Export::pagesOf(const std::vector<Parcel> &documents, bool areSent)
{
    std::vector<PageRange> parts;
    for (const Parcel &parcel : documents) {
        if ((parcel.fate == DocumentFate::Sent) != areSent)
            continue;
        if (!parts.empty() && parts.back().last + 1 == parcel.pages.first)
            parts.back().last = parcel.pages.last;
        else
            parts.push_back(parcel.pages);
    }
    return parts;
}

// The same command brings them. One alone among others who have theirs holds up nobody's next letter.
bool Export::isForLater(const std::vector<Parcel> &documents) const
{
    const auto waiting = std::ranges::count_if(documents, [](const Parcel &parcel) {
        return parcel.fate == DocumentFate::Untried || parcel.fate == DocumentFate::UnderWay;
    });
    const bool isAlone = waiting == 1 && std::ranges::count(documents, DocumentFate::Sent, &Parcel::fate) > 0;
    return waiting > 0 && !isAlone;
}

// "Página 1437 (0815): Recusado pelo servidor, ana@exemplo.com: 550 No such mailbox", since nobody finds a customer by
// his page alone.
QString Export::concerning(const Parcel &parcel, const QString &reason) const
{
    const int page = parcel.pages.first;
    const QString key = document.index().key(page - 1).section(u'@', 0, 0).trimmed();
    QString text = reason;
    if (!parcel.recipient.isEmpty() && !reason.contains(parcel.recipient)) {
        const qsizetype colon = reason.indexOf(u':');
        text.insert(colon < 0 ? reason.size() : colon, QStringLiteral(", ") + parcel.recipient);
    }
    return QStringLiteral("Página %1%2: ").arg(page).arg(key.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(key)) +
           text;
}

QString Export::doneWord() const
{
    const auto *named = std::get_if<NamedDocuments>(&target);
    return named && !named->server ? QStringLiteral("gravad") : QStringLiteral("enviad");
}

// "Páginas 5, 9 a 12 e 51 a 80 não foram enviadas."
QString Export::notSentText(const std::vector<PageRange> &unsent) const
{
    constexpr size_t MostShown = 8;
    QStringList parts;
    for (const PageRange &part : std::span(unsent).first(qMin(unsent.size(), MostShown)))
        parts += part.first == part.last ? QString::number(part.first)
                                         : QStringLiteral("%1 a %2").arg(part.first).arg(part.last);
    if (unsent.size() > MostShown)
        parts += QStringLiteral("outras");
    const QString last = parts.takeLast(),
                  all = parts.isEmpty() ? last : parts.join(u", ") + QStringLiteral(" e ") + last;
    const bool isOne = unsent.size() == 1 && unsent[0].first == unsent[0].last;
    return isOne ? QStringLiteral("A página %1 não foi %2a.").arg(all, doneWord())
                 : QStringLiteral("Páginas %1 não foram %2as.").arg(all, doneWord());
}

// By the numbers in the log the rest can be sent from anywhere; people at the screen are told in words.
RunResult Export::tellOutcome(const std::vector<Parcel> &documents, const QString &refusal)
{
    const std::vector<PageRange> unsent = pagesOf(documents, false);
    if (unsent.empty()) {
        if (isBatch && run.isInteractive() && !faulty.empty()) // nothing was said while they were on their way
            host.report(MessageKind::Error, PageOutput::firstOf(output.linesOf(faulty)));
        return drawn;
    }
    if (!refusal.isEmpty() && run.isInteractive()) // who reads the log later has seen no window
        WriteErrorLog(run.ProjectFile, refusal);
    if (!hasNewData())                       // whose pages have other numbers
        for (const PageRange &part : unsent) // first, since the last entry is shown to whoever started the run
            WriteErrorLog(run.ProjectFile,
                          QStringLiteral("Paginas nao enviadas: -I%1 -J%2").arg(part.first).arg(part.last));
    const auto sent = std::ranges::count(documents, DocumentFate::Sent, &Parcel::fate);
    QString text = notSentText(unsent);
    if (isBatch)
        text.prepend(QStringLiteral("Documentos %1os: %2 de %3.\n").arg(doneWord()).arg(sent).arg(documents.size()));
    if (!heldBack.empty())
        text += QStringLiteral("\n\n") + PageOutput::firstOf(output.linesOf(heldBack));
    if (note.isOpen() && run.KeepDataFile == false && !isForLater(documents) && !hasNewData() && !hasChosenEnd())
        text += QStringLiteral("\n\nAo fechar, os dados ficam em %1. Corrija-os ali, e envie este arquivo.")
                    .arg(QDir::toNativeSeparators(DataFileTurn::placeToLook(document.givenFile())));
    else if (note.isOpen() && sent > 0)
        text += QStringLiteral("\n\nO próximo envio pergunta se deve continuar com elas.");
    if (!refusal.isEmpty())
        return fail(QStringLiteral("Operação de exportação foi interrompida com erro. \n\r\n\r") + refusal +
                        QStringLiteral("\n\n") + text,
                    refusal);
    if (!cancelled)
        text += QStringLiteral("\n\nO motivo está no arquivo \"%1\".")
                    .arg(QDir::toNativeSeparators(inProgramFolder(QStringLiteral("lvrun.log"))));
    if (run.isInteractive())
        host.report(MessageKind::Information, text);
    return RunResult::Incomplete;
}

RunResult Export::deliver()
{
    isBatch = isByDocument(target);
    const auto *mail = std::get_if<MailCommand>(&target);
    const auto *named = std::get_if<NamedDocuments>(&target);
    const TempFolder folder;
    if (!folder.isValid())
        return fail(QStringLiteral("A pasta de trabalho não pode ser gravada"),
                    QStringLiteral("A pasta de trabalho nao pode ser gravada"));
    if (auto ready = prepare(); !ready)
        return failedToWrite(ready.error().text);
    if (attachmentName.isEmpty())
        attachmentName = nameOf(document.layout().project.description);
    if (attachmentName.isEmpty())
        attachmentName = QStringLiteral("documento");

    if (run.ExportType == ExportFormat::Pdf && fieldReference(run.ExportPdfPassword).isEmpty())
        if (const auto options = pdfOptions(range.first); !options)
            return failedToWrite(options.error().text);
    if (mail && !isMailAddress(mail->message.senderAddress.trimmed()))
        return fail(QStringLiteral("O endereço do remetente, \"%1\", não é válido").arg(mail->message.senderAddress));

    if (auto found = findFields(); !found)
        return fail(found.error().text);
    std::vector<Parcel> documents = parcels(range);
    // Into a folder nobody gets anything twice.
    const bool isForOthers = !named || named->server;
    DataFileTurn data;
    if (isForOthers) {
        mark(documents);
        const DeliveryRequest asked = request(documents);
        if (mail || named)
            if (auto ready = goOnByNote(documents, asked, folder); !ready)
                return ready.error().silent ? RunResult::Incomplete : fail(ready.error().text);
        (void)data.take(document.givenFile(), {.what = note.isOpen() ? note.letter() : asked.letter(),
                                               .pages = onList({range.first, hasChosenEnd() ? range.last : 0}),
                                               .kind = DataFileTurn::Work::Repeatable,
                                               .deletes = run.RunMode == 2 && run.KeepDataFile == false});
        host.job.HasWritten = true;
    } else if (!mayReplaceAll(documents, *named, folder)) {
        return RunResult::Incomplete;
    }
    const QString refusal = sendLeft(documents, folder);
    host.hideProgress();
    const bool isChanged = hasNewData();
    // Others in its place are for the next letter, too.
    const bool hasGrown = isChanged && document.source()->isAt(document.givenFile());
    if (isChanged)
        WriteErrorLog(run.ProjectFile,
                      QStringLiteral("O Arquivo de Dados foi alterado durante o envio") +
                          (hasGrown ? QStringLiteral(": o mesmo comando envia só o que é novo") : QString()));
    const std::vector<PageRange> unsent = pagesOf(documents, false);
    const bool isWaiting = isForLater(documents);
    if (note.isOpen())
        note.tellEnd(hasGrown         ? DeliveryHistory::HasNewData
                     : isChanged      ? DeliveryHistory::SomeLack
                     : isWaiting      ? DeliveryHistory::SomeUntried
                     : unsent.empty() ? DeliveryHistory::AllSent
                                      : DeliveryHistory::SomeLack);
    if (documents.size() == 1 && unsent.empty() && !isChanged)
        note.forget();
    std::vector<DataFileTurn::Told> told;
    if (range.last >= document.pageCount()) // there are no others, and no lot has to wait for them
        told.push_back({onList({range.last + 1, 0}), DataFileTurn::Out});
    for (const PageRange &part : pagesOf(documents, true))
        told.push_back({onList(part), DataFileTurn::Out});
    for (const PageRange &part : unsent) {
        told.push_back({onList(part), DataFileTurn::Missing});
        if (isWaiting)
            told.push_back({onList(part), DataFileTurn::ToCome});
    }
    data.tell(told);
    const RunResult result = tellOutcome(documents, refusal);
    return isChanged && run.RunMode == 2 ? RunResult::Incomplete : result;
}
