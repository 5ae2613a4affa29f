#include "store/journal.h"

#include "platform/files.h"

#include <QFile>
#include <QFileInfo>
#include <QMap>
#include <QUrl>

namespace {

constexpr QLatin1String Since("Desde "), GoesOn("continua "), Left("faltam\t");
constexpr char16_t Between = u'\t';
enum Column { Page, Key, Recipient, Outcome, Columns };

// A word may have several lines, such as the text of a mail.
QString inOneLine(QString word)
{
    return word.replace(u'%', QLatin1String("%25")).replace(u'\n', QLatin1String("%0A")).remove(u'\r');
}

// Beside it and hidden, since on many shares a locked file can only be written by the handle that locked it.
QString lockOf(const QString &path)
{
    const QFileInfo file(path);
    return file.path() + QLatin1String("/.") + file.fileName();
}

} // namespace

QString accountIn(const QString &target)
{
    if (target.startsWith(QLatin1String("MAILTO:"), Qt::CaseInsensitive))
        return target.section(u':', 0, 3, QString::SectionIncludeTrailingSep);
    const bool isFtp = target.startsWith(QLatin1String("FTP:"), Qt::CaseInsensitive);
    // A password may hold "@", and so may a path: the port stands between them.
    return isFtp ? target.left(qMax<qsizetype>(4, target.lastIndexOf(u'@', target.lastIndexOf(u':')) + 1)) : QString();
}

RunCommand::RunCommand(const QStringList &words) : words(words)
{
    static const QStringList noWork{"-D", "-K", "-Q", "-Y", "-W", "-F"};
    for (const QString &word : words) {
        const QString option = word.left(2), value = word.sliced(option.size());
        const QString account = option == QLatin1String("-T") ? accountIn(value) : QString();
        if (!noWork.contains(option))
            work += option + value.sliced(account.size()) + u'\n';
        isDelivery = isDelivery || !account.isEmpty();
        deletes = deletes || word == QLatin1String("-KS");
        isPart = isPart || QLatin1String("-I-J").contains(option) || QLatin1String("-EN-ON").contains(word);
        if (option == QLatin1String("-D"))
            dataFile = value;
        if (option == QLatin1String("-T"))
            target = value;
    }
}

Journal::Content Journal::read(const QString &path)
{
    const auto text = readFile(path);
    const QStringList lines = text ? QString::fromUtf8(*text).split(u'\n') : QStringList();
    if (!lines.value(0).startsWith(Since))
        return {};
    Content content{.since = QDateTime::fromString(lines[0].sliced(Since.size()), Qt::ISODate)};
    QDateTime start = content.lastSuccess = content.since;
    const qsizetype end = qMax<qsizetype>(1, lines.indexOf(QString()));
    QStringList words;
    for (const QString &word : lines.sliced(1, end - 1))
        words += QUrl::fromPercentEncoding(word.toUtf8());
    content.command = RunCommand(words);
    content.lines = lines.sliced(end);
    content.lines.removeAll(QString());
    for (const QString &line : std::as_const(content.lines))
        if (line.startsWith(GoesOn)) {
            content.isGoingOn = true;
            start = QDateTime::fromString(line.sliced(GoesOn.size()), Qt::ISODate);
        } else if (line.endsWith(Between + Sent)) {
            content.lastSuccess = start;
        }
    return content;
}

bool Journal::Content::isOlder(int hours) const
{
    return qAbs(since.secsTo(QDateTime::currentDateTime())) > hours * 3600;
}

int Journal::Content::lacking() const
{
    int left = 0;
    for (const QString &line : lines)
        if (line.startsWith(Left))
            left = line.sliced(Left.size()).toInt();
        else if (line.endsWith(Between + Sent))
            --left;
    return left;
}

// Several documents may have the same key and recipient. Their pages tell which is which; where they have other pages
// by now, their order does.
QHash<int, Journal::Arrival> Journal::Content::arrivalsOf(const std::vector<SentDocument> &documents) const
{
    QHash<QString, QMap<int, Arrival>> arrived;
    for (const QString &line : lines)
        if (const QStringList parts = line.split(Between); parts.size() == Columns) {
            QMap<int, Arrival> &pages = arrived[parts[Key] + Between + parts[Recipient]];
            const int page = parts[Page].toInt();
            if (parts[Outcome] == Renewed) { // the old one stands there, or where it was before others came in front
                auto old = pages.upperBound(page);
                if (old != pages.begin())
                    --old;
                if (old != pages.end())
                    pages.erase(old);
                continue;
            }
            pages[page] = qMax(pages[page], parts[Outcome] == Sent            ? Arrived
                                            : Sent.startsWith(parts[Outcome]) ? Perhaps // the power failed
                                                                              : Refused);
        }
    QHash<int, Arrival> found;
    for (const bool hasMoved : {false, true})
        for (const SentDocument &document : documents) {
            QMap<int, Arrival> &pages = arrived[document.key + Between + document.recipient];
            const auto place = hasMoved ? pages.begin() : pages.find(document.page);
            if (place != pages.end() && !found.contains(document.page)) {
                found[document.page] = *place;
                pages.erase(place);
            }
        }
    return found;
}

bool Journal::isAtWork(const QString &path)
{
    return LockFile::isHeld(lockOf(path));
}

Error Journal::atWork()
{
    return Error{QStringLiteral("Este comando já está em andamento em outra execução")};
}

Error Journal::ofOthers()
{
    return Error{QStringLiteral("Só quem começou este envio sabe quem já tem o seu, e pode terminá-lo. Fora da pasta "
                                "ANT, o arquivo iria a todos")};
}

Result<> Journal::take(const QString &path, const RunCommand &command, bool isNew, const QStringList &kept)
{
    constexpr int PatienceMs = 200; // for one who only looks at it
    auto taken = LockFile::take(lockOf(path), PatienceMs);
    if (!taken && isAtWork(path))
        return atWork();
    if (const QFileInfo other(path); other.exists() && !other.isWritable())
        return Error{QStringLiteral("Só %1 pode continuar com estes dados").arg(other.owner())};
    if (!taken)
        return taken.error();
    lock = std::move(*taken);
    file = path;
    if (QFileInfo(path).size() > 0 && !isNew)
        return {};
    QStringList lines{Since + QDateTime::currentDateTime().toString(Qt::ISODate)};
    for (const QString &word : command.words)
        lines += inOneLine(word);
    lines += QString();
    (void)QFile(path).open(QIODevice::NewOnly); // it stays its maker's, also where root works in a shared folder
    const auto written = replaceFile(path, (lines + kept).join(u'\n').toUtf8(), Readable::ByOwner);
    if (!written)
        release();
    return written;
}

void Journal::remove()
{
    if (lock.held())
        QFile::remove(file);
    release();
}

void Journal::release()
{
    if (lock.held())
        QFile::remove(lockOf(file));
    lock.release();
    file.clear();
}

// Each line begins for itself, so that one that was cut by a power failure stays alone.
Result<> Journal::add(const QString &path, const QString &line)
{
    return appendToDisk(path, (u'\n' + line).toUtf8());
}

Result<> Journal::goOn(const QString &path)
{
    return add(path, GoesOn + QDateTime::currentDateTime().toString(Qt::ISODate));
}

Result<> Journal::start(const QString &path, qsizetype due)
{
    return add(path, Left + QString::number(due));
}

Result<> Journal::begin(const QString &path, const SentDocument &document, const QString &result)
{
    const QStringList parts{QString::number(document.page), document.key, document.recipient, result};
    return appendToDisk(path, (u'\n' + parts.join(Between)).toUtf8(), result.isEmpty());
}

Result<> Journal::finish(const QString &path, QString result)
{
    return appendToDisk(path, result.replace(u'\n', u' ').remove(Between).toUtf8());
}
