#include "deliverynote.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/tempfolder.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

constexpr int DaysKept = 31;

// Whoever may write beside the programs may go on with what a colleague has begun.
void shareAs(const QString &folder, const QString &path, QFile::Permissions which)
{
    QFile::setPermissions(path, QFile::permissions(path) | (QFile::permissions(folder) & which));
}

QString notesFolder()
{
    const QString temp = commonTempFolder(), folder = behindLinks(temp + QStringLiteral("/ENVIOS"));
    if (!QFileInfo::exists(folder) && QDir().mkpath(folder))
        shareAs(temp, folder, QFile::Permissions(0x7777));
    return folder;
}

void removeOldNotes(const QDir &folder)
{
    const QDateTime oldest = QDateTime::currentDateTime().addDays(-DaysKept);
    for (const QFileInfo &note : folder.entryInfoList({QStringLiteral("*.txt")}, QDir::Files | QDir::NoSymLinks))
        if (note.lastModified() < oldest)
            if (const auto unused = LockFile::take(note.filePath()))
                QFile::remove(note.filePath());
}

} // namespace

// First and last page, fate, recipient, and where the answer is. Of a document the last line counts.
QByteArray DeliveryNote::lineOf(int first, const Entry &entry)
{
    const QByteArray line = QByteArray::number(first) + ' ' + QByteArray::number(entry.last) + ' ' + char(entry.fate) +
                            ' ' + entry.recipient + ' ' + entry.answer;
    return '\n' + line.trimmed() + '\n'; // a line before it may have been cut by a power failure
}

DeliveryNote::Content DeliveryNote::Content::of(const QByteArray &lines)
{
    Content content;
    for (const QByteArray &line : lines.split('\n')) {
        const QByteArrayList parts = line.split(' ');
        if (parts.size() == 3) {
            content.documents = parts[0].toInt();
            content.range = {parts[1].toInt(), parts[2].toInt()};
        }
        if (parts.size() < 4 || parts[2].size() != 1)
            continue;
        content.entries.insert(parts[0].toInt(),
                               {parts[1].toInt(), Fate(parts[2][0]), parts[3], parts.value(4), ++content.lines});
    }
    return content;
}

int DeliveryNote::Content::sent() const
{
    int sent = 0;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        sent += entry->fate == Sent && entry.key() >= range.first && entry->last <= range.last;
    return sent;
}

// Notes that nobody needs any more go; one that is complete doesn't keep the next delivery of its documents from
// beginning anew.
DeliveryNote::~DeliveryNote()
{
    if (!isOpen())
        return;
    if (content.entries.isEmpty() || content.isComplete())
        QFile::remove(file);
    for (const QString &other : std::as_const(others))
        if (const auto lines = readFile(other); lines && Content::of(*lines).isComplete())
            if (const auto unused = LockFile::take(other))
                QFile::remove(other);
}

QByteArray DeliveryNote::Content::head() const
{
    return QByteArray::number(documents) + ' ' + QByteArray::number(range.first) + ' ' +
           QByteArray::number(range.last) + '\n';
}

// With as many documents it may be the same lot, where more than an address was corrected.
QString DeliveryNote::unfinishedOf(const QFileInfo &note, int documents)
{
    const auto lines = readFile(note.filePath());
    const Content left = lines ? Content::of(*lines) : Content();
    const int sent = left.sent();
    const bool wasStopped = left.entries.size() < left.documents;
    if (sent == 0 || (!wasStopped && left.documents != documents) || LockFile::isHeld(note.filePath()))
        return {};
    return QStringLiteral("%1, com %2 de %3 enviados")
        .arg(note.lastModified().toString(QStringLiteral("dd/MM 'às' HH:mm")))
        .arg(sent)
        .arg(left.documents);
}

Result<> DeliveryNote::open(Host &host, const QString &road, const QString &data, const QString &pages, PageRange range,
                            int documents)
{
    const QDir folder(notesFolder());
    removeOldNotes(folder);
    const QString name = delivery = road + data;
    file = behindLinks(folder.filePath(name + u'_' + pages + QLatin1String(".txt")));
    auto taken = LockFile::take(file, 500);
    if (!taken)
        return LockFile::isHeld(file) ? Error{QStringLiteral("Este envio já está em andamento em outro programa")}
                                      : taken.error();
    lock = std::move(*taken);
    for (const QFileInfo &other :
         folder.entryInfoList({road + QLatin1String("*.txt")}, QDir::Files | QDir::NoSymLinks, QDir::Time))
        if (!other.fileName().startsWith(name))
            unfinished = unfinished.isEmpty() ? unfinishedOf(other, documents) : unfinished;
        else if (other.filePath() != file)
            others += other.filePath();
    const auto lines = readFile(file);
    if (!lines)
        return lines.error();
    if (lines->isEmpty())
        shareAs(folder.path(), file, QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther);
    content = Content::of(*lines);
    content.documents = documents;
    content.range = range;
    if (auto written = appendToDisk(file, '\n' + content.head()); !written)
        return written;
    return findLastAnswer(host);
}

// The companion that was started for the last document has ended its work without the program that waited for it.
Result<> DeliveryNote::findLastAnswer(Host &host)
{
    for (auto entry = content.entries.begin(); entry != content.entries.end(); ++entry) {
        if (entry->fate != UnderWay)
            continue;
        const QString folder = QString::fromUtf8(entry->answer),
                      answer = TempFolder::lastAnswer(folder, [&host] { return host.cancelRequested(); });
        if (host.cancelRequested())
            return Error::givenUp();
        if (answer.isEmpty())
            continue;
        entry->fate = answer == QLatin1String("OK") ? Sent : Untried;
        entry->answer.clear();
        if (auto written = append(entry.key(), *entry); !written)
            return written;
        TempFolder::forgetAnswer(folder);
    }
    return {};
}

// Colleagues can read the notes, and need not know the customers.
QByteArray DeliveryNote::mark(const QString &recipient) const
{
    return QCryptographicHash::hash((delivery + recipient.toLower()).toUtf8(), QCryptographicHash::Sha256)
        .toHex()
        .first(16);
}

DeliveryNote::Entry DeliveryNote::entryOf(PageRange document, const QString &recipient) const
{
    const Entry entry = content.entries.value(document.first);
    return entry.last == document.last && entry.recipient == mark(recipient) ? entry : Entry();
}

Result<> DeliveryNote::write(PageRange document, const QString &recipient, Fate fate, const QString &answer)
{
    const Entry entry{document.last, fate, mark(recipient), answer.toUtf8(), ++content.lines};
    content.entries.insert(document.first, entry);
    return append(document.first, entry);
}

Result<> DeliveryNote::append(int first, const Entry &entry) const
{
    const QByteArray line = lineOf(first, entry);
    if (entry.fate == Sent)
        for (const QString &other : others)
            (void)appendToDisk(other, line); // one that is gone by now needs to know nothing
    return appendToDisk(file, line);
}

Result<> DeliveryNote::startAgain()
{
    content.entries.clear();
    return QFile::resize(file, 0) ? appendToDisk(file, content.head()) : cannotWrite(file, qt_error_string());
}

// ---- What is sent

namespace {

bool isPartOfWord(char letter)
{
    return QChar::isLetterOrNumber(uchar(letter)) || QByteArrayView("@.-_+%").contains(letter);
}

// The length of the first word, with a sign that stands before it.
qsizetype beginningOf(QByteArrayView text)
{
    return std::find_if_not(text.begin() + !isPartOfWord(text[0]), text.end(), &isPartOfWord) - text.begin();
}

} // namespace

QByteArray digestWithout(const QStringList &addresses, const SourceFile &source)
{
    QMultiHash<QByteArray, QByteArray> known; // by their beginning, since a wrong one can have several words
    for (const QString &address : addresses)
        if (const QByteArray text = toAnsi(address).toLower(); !text.isEmpty())
            if (const QByteArray word = text.first(beginningOf(text)); !known.contains(word, text))
                known.insert(word, text);
    QCryptographicHash digest(QCryptographicHash::Sha256);
    const auto addWithoutBlanks = [&digest](QByteArray text) { digest.addData(text.replace(' ', "")); }; // columns move
    const auto add = [&](const QByteArray &text) {
        qsizetype kept = 0;
        for (qsizetype place = 0; place < text.size();) {
            const QByteArrayView rest = QByteArrayView(text).sliced(place);
            const qsizetype length = beginningOf(rest);
            qsizetype found = 0;
            const auto [first, last] = known.equal_range(QByteArray::fromRawData(rest.data(), length));
            for (auto address = first; address != last; ++address)
                if (rest.startsWith(*address))
                    found = qMax(found, address->size());
            if (found > 0) {
                addWithoutBlanks(text.mid(kept, place - kept));
                kept = place + found;
            }
            place += found > 0 ? found : isPartOfWord(rest[0]) ? length : 1;
        }
        addWithoutBlanks(text.mid(kept));
    };
    QByteArray block(1 << 20, Qt::Uninitialized), text;
    for (qint64 place = 0, got = 0; (got = source.read(place, block.data(), block.size())) > 0; place += got) {
        text += block.first(got).toLower();
        const qsizetype lines = text.lastIndexOf('\n') + 1;
        add(text.first(lines));
        text.remove(0, lines);
    }
    add(text);
    return digest.result();
}
