#pragma once

#include "platform/lockfile.h"

#include <QDateTime>
#include <QHash>
#include <QStringList>

#include <vector>

// Of a mail or an FTP transfer: "MAILTO:server:user:port:", "FTP:user:password@". What follows says who gets what.
QString accountIn(const QString &target);

// A command as it is kept, to begin its run anew, and what others have to know of it.
struct RunCommand
{
    QStringList words;
    QString dataFile, target;
    QString work; // what it makes of the data. An earlier start may have stopped at the printer, or at a password.
    bool deletes = false, isDelivery = false, isPart = false; // for some of the pages

    RunCommand() = default;
    explicit RunCommand(const QStringList &words);
};

// A document that is sent. By its key and its recipient it is known again, also in data that somebody has corrected.
struct SentDocument
{
    int page = 0; // the first one
    QString key{}, recipient{};
};

// What a run was asked to do, and what it has done since, while something is left to do. Only its user can read it, and
// whoever is at it holds a hidden file beside it:
//
//     Desde 2026-12-29T02:30:12
//     EXPORT
//     -P/dados/nota.lvr
//     ...
//
//     faltam      40
//     1   815     ana@x.com   enviado
//     2   816     bia@x.com   Recusado pelo servidor: 550 No such mailbox
//     3   817     caio@x.com                                                  (it was killed here)
//     continua 2026-12-30T02:30:09
class Journal
{
public:
    // How a start has ended. A killed one says nothing.
    static constexpr QLatin1String Out{"saiu"}, Stopped{"parou"}, ToCorrect{"corrigir"};
    static constexpr QLatin1String Sent{"enviado"}, Renewed{"documento novo"}; // the old one doesn't count any more
    // How long a start goes on with an earlier one, somebody may correct it, and a yearly run finds what is left.
    static constexpr int HoursToGoOn = 20, DaysToCorrect = 20, DaysToKeep = 400;

    enum Arrival { NotYet, Refused, Perhaps, Arrived }; // of a document

    struct Content
    {
        QDateTime since{};       // the first start; invalid where there is none
        QDateTime lastSuccess{}; // the last start that has sent something, or the first one
        bool isGoingOn = false;  // with an earlier start
        RunCommand command{};
        QStringList lines{}; // what was noted since

        QString end() const { return lines.isEmpty() ? QString() : lines.last(); }
        bool isOpen() const { return since.isValid() && end() != Out && end() != ToCorrect; } // somebody had no turn
        bool isKilled() const { return isOpen() && end() != Stopped; }
        bool isUnfinishedDelivery() const { return command.isDelivery && end() != Out; }
        bool isOlder(int hours) const;
        int lacking() const; // documents that the last start had to send, and hasn't

        QHash<int, Arrival> arrivalsOf(const std::vector<SentDocument> &documents) const; // all of the data; by page
    };
    static Content read(const QString &path);

    // Goes on with one that is there, unless a new one is wanted, perhaps with documents of the old one.
    Result<> take(const QString &path, const RunCommand &command, bool isNew = false, const QStringList &kept = {});
    static bool isAtWork(const QString &path);
    static Error atWork(); // somebody else
    static Error ofOthers();
    bool isOpen() const { return lock.held(); }
    const QString &path() const { return file; }
    void remove();
    void release();

    static Result<> add(const QString &path, const QString &line);
    static Result<> goOn(const QString &path);                 // notes the time
    static Result<> start(const QString &path, qsizetype due); // with so many documents
    // Before a document leaves, and behind it. Without a result it stays under way.
    static Result<> begin(const QString &path, const SentDocument &document, const QString &result = {});
    static Result<> finish(const QString &path, QString result);

private:
    QString file;
    LockFile lock;
};
