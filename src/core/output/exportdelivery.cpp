#include "exporting.h"
#include "imageexport.h"
#include "output/runrequest.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "store/undonework.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QSet>

#include <algorithm>
#include <span>

namespace {

// What a dialog has asked for. A command line says so in the run.
QStringList wordsOf(const ExportTarget &target)
{
    if (const auto *mail = std::get_if<MailCommand>(&target))
        return {mail->message.recipientAddress, mail->message.subject.trimmed(), mail->message.text.trimmed()};
    const auto *named = std::get_if<NamedDocuments>(&target);
    const FtpTransfer &server = (named ? *named->server : std::get<FtpCommand>(target)).transfer;
    return {server.host, server.user, server.remotePath};
}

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

Result<QStringList> Export::valuesOf(const QString &field, const std::vector<int> &pages, bool areAddresses)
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
            if (areAddresses && text.size() >= layout.fields[size_t(slot)].record.size) // a cut one may be another's
                return Error{QStringLiteral("O endereço \"%1\" pode estar cortado: aumente o tamanho do campo %2")
                                 .arg(text, field)};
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

// Where there is no key, the name on it stands for one. A spreadsheet takes the zeros in front of a key away. All pages
// in one mail are known by their range.
SentDocument Export::identityOf(const Parcel &parcel)
{
    static const QRegularExpression beginning(QStringLiteral("(^|@)[ 0]*"));
    const auto [first, last] = parcel.pages;
    QStringList keys; // the last sheet of a booklet may have fewer
    for (int page = first; page <= last; ++page)
        keys += document.index().key(page - 1);
    keys.removeDuplicates();
    const std::vector<int> pages = pagesOf(parcel.pages);
    QString key = isBatch && !parcel.isPart ? keys.join(QString()).replace(beginning, QStringLiteral(" ")).simplified()
                                            : QStringLiteral("%1-%2").arg(pages.front() + 1).arg(pages.back() + 1);
    if (const auto *mail = std::get_if<MailCommand>(&target); mail && key.isEmpty())
        if (const auto names = valuesOf(fieldReference(mail->message.recipientName), pages))
            key = names->join(u' ').simplified();
    return {first, key, lower(parcel.recipient)};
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
        const auto addresses = valuesOf(field, pagesOf(parcel.pages), true);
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
        if (parcel.problem.isEmpty() && !parcel.isSent && parcel.before != Journal::Perhaps && isThere(parcel))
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
    // A page without a key goes with the one before: a letter in front of each bill would reach the customer before.
    // A cover without fields is the same for everybody, and a kind that also ends the data is a back.
    const std::vector<TFileIndex> &index = document.index().entries;
    const auto &kinds = document.layout().pages;
    const auto first = std::ranges::find_if(index, [&](auto &each) { return !kinds[each.Page].fields.empty(); });
    const bool mayStray =
        isBatch && first != index.end() && kinds[first->Page].keyLine == 0 && index.back().Page != first->Page;
    bool hasKey = false;
    for (const int page : mayStray ? pagesOf(range) : std::vector<int>()) {
        if (hasKey && index[page].Page == first->Page)
            return Error{QStringLiteral("A página %1 precisa de uma Primary Key, ou iria ao cliente anterior")
                             .arg(kinds[first->Page].page.description)};
        hasKey = hasKey || index[page].KeyLength > 0;
    }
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

    if (auto noted = Journal::begin(journal(), identityOf(parcel)); !noted)
        return {Outcome::Unreached, noted.error().text};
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
    const QString reason = sent ? QString() : sent.error().text;
    if (folder.isUnanswered() || mayHaveArrived(reason))
        return {Outcome::Unknown, reason};
    if (auto noted = Journal::finish(journal(), sent ? QString(Journal::Sent) : reason); !noted)
        return {Outcome::Unknown, noted.error().text};
    if (sent)
        return {};
    if (!QFileInfo::exists(folder.commandFile())) // nobody was asked
        return {Outcome::Unreached, reason};
    const Trouble trouble = troubleOf(reason);
    return {trouble == Trouble::Message  ? Outcome::Refused
            : trouble == Trouble::ForNow ? Outcome::PutOff
                                         : Outcome::Unreached,
            reason};
}

// A run of the runtime has opened it with its data. People who send from a window get one here.
Result<> Export::openJournal()
{
    if (!host.job.Journal.isEmpty())
        return {};
    // What people print, or have checked, between two starts makes no other delivery.
    static const QRegularExpression lasting(QStringLiteral("^-[PDKAM]")), any;
    QStringList words = argumentsOf(run).filter(run.isInteractive() ? lasting : any);
    // Who drew a project goes on in lvrun.
    words.replaceInStrings(QStringLiteral(".lvd"), QStringLiteral(".lvr"), Qt::CaseInsensitive);
    const RunCommand command(words + wordsOf(target));
    const QString data = document.givenFile();
    if (!isAside(data))
        return UndoneWork::open(own, data, command);
    const QString earlier = TakenData::journalOf(data);
    return QFileInfo::exists(earlier) ? own.take(earlier, command) : Journal::ofOthers();
}

// Whoever has his document from an earlier start of this delivery is left out.
Result<> Export::goOn(std::vector<Parcel> &documents, const TempFolder &folder)
{
    if (auto opened = openJournal(); !opened)
        return opened;
    const Journal::Content earlier = Journal::read(journal());
    std::vector<SentDocument> all;
    if (const bool isByHand = isChosenByHand(); isByHand || !earlier.lines.isEmpty()) {
        // Also those not chosen.
        const std::vector<Parcel> whole = isBatch ? parcels({1, document.pageCount()}) : documents;
        for (const Parcel &parcel : whole)
            all.push_back(identityOf(parcel));
        // Who sends some pages of a document by hand hasn't sent it. Only covers and backs without fields may lack.
        auto of = whole.begin();
        for (Parcel &parcel : documents) {
            while (of->pages.last < parcel.pages.first)
                ++of;
            const std::vector<int> pages = pagesOf(parcel.pages);
            for (int page = of->pages.first - 1; isByHand && page < of->pages.last; ++page)
                if (!std::ranges::binary_search(pages, page))
                    parcel.isPart |= !document.layout().pages[document.index()[page].Page].fields.empty();
            if (parcel.isPart)
                all.push_back(identityOf(parcel));
        }
    }
    const auto arrivals = earlier.arrivalsOf(all);
    QStringList doubtful;
    for (Parcel &parcel : documents) {
        const int page = parcel.pages.first;
        parcel.before = arrivals.value(page);
        parcel.isSent = parcel.before == Journal::Arrived;
        if (parcel.before == Journal::Perhaps && std::holds_alternative<MailCommand>(target)) // a file is replaced
            doubtful += QStringLiteral("Página %1 pode chegar duas vezes a %2").arg(page).arg(parcel.recipient);
    }
    const auto sent = std::ranges::count(documents, true, &Parcel::isSent);
    const QString date = earlier.since.toString(QStringLiteral("dd/MM 'às' HH:mm"));
    bool isNew = false; // a mailing of its own
    if (run.isInteractive() && (sent > 0 || !doubtful.isEmpty())) {
        const auto answer = askWhoGetsIt(documents, date, doubtful);
        if (!answer)
            return answer.error();
        for (Parcel &parcel : documents)
            parcel.isSent = parcel.isSent && *answer;
        isNew = !*answer && own.isOpen() && hasAllPages() && !isAside(document.givenFile());
    } else {
        for (const QString &text : std::as_const(doubtful))
            WriteErrorLog(run.ProjectFile, text);
        if (!earlier.lines.isEmpty()) // who sees two letters of one person finds here why
            WriteErrorLog(run.ProjectFile, QStringLiteral("Segue o envio de %1: enviados %2, faltam %3")
                                               .arg(date)
                                               .arg(sent)
                                               .arg(qsizetype(documents.size()) - sent));
    }
    if (const auto *named = std::get_if<NamedDocuments>(&target); named && !mayReplaceAll(documents, *named, folder))
        return Error::givenUp();
    if (isNew) {
        own.remove();
        if (auto opened = openJournal(); !opened)
            return opened;
    }
    for (const Parcel &parcel : documents)
        if (run.isInteractive() && !isNew && !parcel.isSent &&
            (parcel.before == Journal::Arrived || parcel.before == Journal::Refused))
            if (auto noted = Journal::begin(journal(), identityOf(parcel), Journal::Renewed); !noted)
                return noted;
    return Journal::start(journal(), std::ranges::count(documents, false, &Parcel::isSent));
}

// Whether those who have theirs are left out.
Result<bool> Export::askWhoGetsIt(const std::vector<Parcel> &documents, const QString &date,
                                  const QStringList &doubtful)
{
    const auto sent = std::ranges::count(documents, true, &Parcel::isSent);
    const bool isAll = sent == qsizetype(documents.size());
    QString text =
        QStringLiteral("Em %1 já saíram documentos para %2 de %3.").arg(date).arg(sent).arg(documents.size());
    text +=
        isAll
            ? QStringLiteral("\n\nEnviar também estes?")
            : u'\n' + notSentText(pagesOf(documents, false)) +
                  QStringLiteral("\n\nEnviar só os que faltam? Com documentos novos, escolha Não: todos são enviados.");
    if (!doubtful.isEmpty())
        text += QStringLiteral("\n\nNinguém sabe se já chegou:\n") + doubtful.join(u'\n');
    QList<Answer> answers{Answer::Yes, Answer::No};
    if (!isAll)
        answers += Answer::Cancel;
    // Whoever presses Enter once too often mustn't send everybody a second mail.
    const Answer nobody = isAll ? Answer::No : Answer::Cancel;
    const Answer answer = host.ask({.text = text, .answers = answers, .safe = nobody, .costsWork = true});
    if (answer == nobody)
        return Error::givenUp();
    return !isAll && answer == Answer::Yes;
}

// Answers why it had to stop. Some servers refuse everybody once they have had enough, so who is turned away in a row
// has had no turn yet.
QString Export::sendLeft(std::vector<Parcel> &documents, const TempFolder &folder)
{
    constexpr size_t MostUnreached = 3, MostTurnedAway = 10, FewClosed = 2;
    const bool goesOn = !run.isInteractive() || goesOnSilently();
    std::vector<Parcel *> turnedAway; // in a row
    const auto waiting = qScopeGuard([&turnedAway] {
        for (Parcel *parcel : turnedAway)
            parcel->isWaiting = parcel->isWaiting || turnedAway.size() > FewClosed;
    });
    for (Parcel &parcel : documents)
        parcel.isWaiting = !parcel.isSent; // until it has had its turn
    size_t unreached = 0;                  // in a row
    for (Parcel &parcel : documents) {
        if (parcel.isSent)
            continue;
        if (!showProgress(attachmentName, parcel.pages.first))
            return {};
        const Outcome outcome = deliverDocument(parcel, folder);
        host.job.IsServerAway = outcome.fate == Outcome::Unreached;
        parcel.isSent = outcome.fate == Outcome::Sent;
        parcel.isWaiting = outcome.fate >= Outcome::PutOff;
        cancelled = cancelled || host.cancelRequested();
        QFile::remove(folder.commandFile()); // nothing there is told of the next document
        if (parcel.isSent) {
            turnedAway.clear();
            unreached = 0;
            if (parcel.hasNumber)
                WriteErrorLog(
                    run.ProjectFile,
                    QStringLiteral("Nome repetido na página %1: %2").arg(parcel.pages.first).arg(parcel.recipient));
            continue;
        }
        const QString reason = concerning(parcel, outcome.reason);
        const bool isOwnFault = outcome.fate == Outcome::HeldBack || outcome.fate == Outcome::Skipped;
        if (parcel.before != Journal::Refused && (outcome.fate == Outcome::Refused || outcome.fate == Outcome::PutOff))
            turnedAway.push_back(&parcel);
        unreached = outcome.fate >= Outcome::Unreached ? unreached + 1 : 0;
        // What concerns the whole server would only be refused once more for each of the others.
        const bool concernsAll = troubleOf(outcome.reason) == Trouble::Login || unreached == MostUnreached ||
                                 turnedAway.size() == MostTurnedAway;
        if (cancelled)
            return {};
        if (!isBatch || concernsAll || document.index().data->hasChanged() || (!isOwnFault && !goesOn))
            return reason;
        if (outcome.fate == Outcome::Skipped)
            heldBack[parcel.pages.first - 1] += {.kind = FaultKind::NoValue, .text = outcome.reason};
        quietly([&] { return fail(reason); });
    }
    return {};
}

std::vector<PageRange> Export::pagesOf(const std::vector<Parcel> &documents, bool areSent)
{
    std::vector<PageRange> parts;
    for (const Parcel &parcel : documents) {
        if (parcel.isSent != areSent)
            continue;
        if (!parts.empty() && parts.back().last + 1 == parcel.pages.first)
            parts.back().last = parcel.pages.last;
        else
            parts.push_back(parcel.pages);
    }
    return parts;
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
    std::vector<Parcel> left = documents;
    if (host.job.HasWaiting && isAside(document.givenFile())) // the next delivery brings them
        std::erase_if(left, [](const Parcel &parcel) { return parcel.isWaiting; });
    for (const PageRange &part :
         pagesOf(left, false)) // first, since the last entry is shown to whoever started the run
        WriteErrorLog(run.ProjectFile,
                      QStringLiteral("Paginas nao enviadas: -I%1 -J%2").arg(part.first).arg(part.last));
    QString text = notSentText(unsent);
    if (isBatch)
        text.prepend(QStringLiteral("Documentos %1os: %2 de %3.\n")
                         .arg(doneWord())
                         .arg(std::ranges::count(documents, true, &Parcel::isSent))
                         .arg(documents.size()));
    if (!heldBack.empty())
        text += QStringLiteral("\n\n") + PageOutput::firstOf(output.linesOf(heldBack));
    if (isAside(document.givenFile()))
        text += QStringLiteral("\n\nOs dados estão em %1. Corrija-os ali, e envie este arquivo.")
                    .arg(QDir::toNativeSeparators(document.givenFile()));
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
    if (isBatch)
        document.readKeys(); // a document archive's index lacks them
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
    if (named && !named->server) { // into a folder, where nobody gets anything twice
        if (!mayReplaceAll(documents, *named, folder))
            return RunResult::Incomplete;
    } else if (auto ready = goOn(documents, folder); !ready) {
        return ready.error().silent ? RunResult::Incomplete : fail(ready.error().text);
    }
    host.job.HasOutput = true;
    const QString refusal = sendLeft(documents, folder);
    host.hideProgress();
    tellRuntime(documents);
    return tellOutcome(documents, refusal);
}

// What becomes of the data, and of the journal.
void Export::tellRuntime(const std::vector<Parcel> &documents)
{
    const bool hasNewData = document.source() && document.source()->hasChanged(); // others have added to them
    const bool isComplete = pagesOf(documents, false).empty() && !hasNewData;
    // Who stops it at the screen doesn't want the next delivery to go on.
    host.job.HasWaiting = !(cancelled && run.isInteractive()) &&
                          (hasNewData || std::ranges::count(documents, true, &Parcel::isWaiting) > 0);
    if (!own.isOpen())
        return;
    const bool isPart = isAside(document.givenFile()) && !hasAllPages();
    (void)Journal::add(own.path(), isPart || host.job.HasWaiting ? Journal::Stopped // the others go on waiting
                                   : isComplete                  ? Journal::Out
                                                                 : Journal::ToCorrect);
    // Some programs send thousands, one by one. Who does so by hand may send all of them afterwards.
    if (documents.size() == 1 && isComplete && !isPart && !isChosenByHand())
        own.remove();
}
