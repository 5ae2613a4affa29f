#include "previewqueue.h"

#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

constexpr int TurnEvery = 250, TurnsUnseen = 4, AskEvery = 60005; // ms
constexpr qint64 PdfSeconds = 900;

// Other temporary files have a second part in their names.
QStringList markersIn(const QString &folder, const QString &extension)
{
    static const QRegularExpression number(QStringLiteral("^LV_[0-9A-F]+\\."),
                                           QRegularExpression::CaseInsensitiveOption);
    return filesIn(folder, QStringLiteral("LV_*.") + extension).filter(number);
}

QString withEnd(const QString &marker, const char *extension)
{
    return marker.chopped(3) + QLatin1String(extension);
}

// Who came first; within one second, who has the lower number.
QString placeOf(const QString &marker)
{
    const QFileInfo file(marker);
    const QDateTime time = file.exists() ? file.lastModified() : QDateTime::currentDateTime();
    return time.toUTC().toString(QStringLiteral("yyyyMMddHHmmss")) + upper(file.fileName());
}

} // namespace

PreviewQueue::PreviewQueue() : folder(GetTempWorkFolder() + u'/')
{
    const QDateTime oldest = QDateTime::currentDateTime().addSecs(-PdfSeconds);
    for (const QString &name : markersIn(folder, QStringLiteral("PDF")))
        if (QFileInfo(folder + name).lastModified() < oldest)
            QFile::remove(folder + name);
    join();
    pdfFile = withEnd(waiting, "PDF");
}

PreviewQueue::~PreviewQueue()
{
    leave();
}

// In a folder that can't be written nobody waits for anybody.
void PreviewQueue::join()
{
    for (qint64 number = QDateTime::currentMSecsSinceEpoch(), last = number + 100; number < last; ++number) {
        waiting = folder + QStringLiteral("LV_%1.TMP").arg(QString::number(number, 16).toUpper());
        if (QFileInfo::exists(waiting))
            continue;
        if (auto taken = LockFile::take(waiting)) {
            lock = std::move(*taken);
            break;
        }
    }
    running = withEnd(waiting, "RUN");
}

void PreviewQueue::leave()
{
    QFile::remove(running);
    if (lock.held())
        QFile::remove(waiting);
    lock.release();
}

bool PreviewQueue::hasTurn() const
{
    // Two that look at the same moment would both go.
    const auto alone = LockFile::take(folder + QLatin1String("LV_QUEUE.lock"), 2000);
    const QString own = placeOf(waiting);
    bool isFirst = true;
    for (const QString &name : markersIn(folder, QStringLiteral("TMP"))) {
        const QString other = folder + name;
        if (other == waiting)
            continue;
        if (!LockFile::isHeld(other)) { // its process has ended, or is just about to lock it and makes a new one
            QFile::remove(withEnd(other, "RUN"));
            if (QFile::remove(other)) // what somebody else left for good is in nobody's way
                isFirst = false;
        } else if (QFileInfo::exists(withEnd(other, "RUN")) || placeOf(other) < own) {
            isFirst = false;
        }
    }
    if (isFirst)
        (void)QFile(running).open(QIODevice::WriteOnly);
    return isFirst;
}

bool PreviewQueue::waitForTurn(Host &host, const QString &fileName, bool isAttended)
{
    QElapsedTimer waited;
    waited.start();
    for (int turn = 1; !hasTurn(); ++turn) {
        if (isAttended && waited.hasExpired(AskEvery)) {
            host.hideProgress();
            leave();
            if (!messages().confirm(host.window(), QStringLiteral("TimeOut: Deseja tentar a execução novamente?")))
                return false;
            join();
            waited.start();
            turn = 1;
        }
        if (turn > TurnsUnseen)
            host.showProgress(
                {.caption = QStringLiteral("Spooling Arquivo ") + upper(fileName),
                 .title = QStringLiteral("Tempo passado: ") +
                          QTime(0, 0).addMSecs(int(waited.elapsed())).toString(QStringLiteral("hh:mm:ss")),
                 .minimum = 1,
                 .maximum = 10,
                 .position = 1,
                 .cancellable = true});
        if (waitFor(TurnEvery, [&host] { return host.cancelRequested(); })) {
            host.hideProgress();
            return false;
        }
    }
    host.hideProgress();
    return true;
}
