#include "store/datafileturn.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/sourcefile.h"
#include "platform/text.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <algorithm>

namespace {

constexpr int PatienceMs = 5000;
const QString LockEnd = QStringLiteral(".lock"), NeededAgain = QStringLiteral("needed again"),
              OthersLack = QStringLiteral("others lack theirs");

// Everybody can read these files, and nobody has to know what others print.
QString markOf(const QString &text)
{
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex());
}

QString timeOf(const QString &dataFile)
{
    return QString::number(QFileInfo(dataFile).lastModified().toMSecsSinceEpoch());
}

// By which a file is deleted: a link has its own.
QString nameOf(const QString &dataFile)
{
    const QFileInfo file(dataFile);
    return markOf(QFileInfo(file.path()).canonicalFilePath() + u'/' + file.fileName());
}

} // namespace

std::vector<DataFileTurn::Run> DataFileTurn::others() const
{
    std::vector<Run> runs;
    if (gateFile.isEmpty())
        return runs;
    const QFileInfo common(gateFile);
    for (const QString &name : filesIn(common.path(), common.completeBaseName() + QStringLiteral("-*")))
        if (const QString path = common.path() + u'/' + name; path != file) {
            const auto text = readFile(path);
            runs.push_back({path, LockFile::isHeld(path, LockFile::SharedFolder),
                            linesOf(QString::fromLatin1(text ? *text : QByteArray()))});
        }
    return runs;
}

bool DataFileTurn::enter()
{
    if (auto taken = LockFile::take(gateFile, PatienceMs, LockFile::SharedFolder))
        gate = std::move(*taken);
    return gate.held();
}

void DataFileTurn::leave()
{
    if (gate.held())
        QFile::remove(gateFile);
    gate.release();
}

Result<> DataFileTurn::take(const QString &dataFile, const QString &work)
{
    const QString name = QDir::toNativeSeparators(dataFile);
    const Error underWay{QStringLiteral("O Arquivo de Dados %1 já está sendo impresso por outra execução").arg(name)};
    for (;;) {
        const auto data = SourceFile::open(dataFile);
        if (!data) // whoever reads it says why
            return {};
        gateFile = commonLock(QStringLiteral("data"), data->identity());
        if (!enter()) // pages that come out twice are better than none
            return LockFile::isHeld(gateFile, LockFile::SharedFolder) ? Result<>(underWay) : Result<>();
        if (data->isAt(dataFile) || !QFileInfo::exists(dataFile))
            break;
        leave(); // another file has taken its name meanwhile
    }
    const QString own = work.isEmpty() ? QString() : markOf(work);
    for (const Run &run : others()) {
        const bool isSame = !own.isEmpty() && run.lines.value(0) == own;
        if (isSame && (run.isUnderWay || run.lines.value(1) == timeOf(dataFile))) {
            leave();
            return run.isUnderWay ? underWay
                                  : Error{QStringLiteral("O Arquivo de Dados %1 já foi impresso, e só fica para outra "
                                                         "execução. Sem -KS sai de novo")
                                              .arg(name)};
        }
        if (!run.isUnderWay)
            ended += run.file;
        if (isSame && !QFile::remove(run.file)) // this run does it again; a colleague's file stays
            (void)appendToDisk(run.file, "done again\n");
    }
    file = gateFile.chopped(LockEnd.size()) + u'-' + QUuid::createUuid().toString(QUuid::WithoutBraces) + LockEnd;
    if (auto taken = LockFile::take(file, 0, LockFile::SharedFolder)) {
        lock = std::move(*taken);
        (void)appendToDisk(file, own.toLatin1() + '\n');
    }
    leave();
    return {};
}

void DataFileTurn::finish(const QString &dataFile, bool isNeededAgain)
{
    bool isLast = !lock.held() || enter(), hasOtherName = false;
    for (const Run &run : others()) {
        isLast = isLast && !run.isUnderWay;
        if (run.isUnderWay || ended.contains(run.file))
            continue;
        lacksSome = lacksSome || run.lines.size() < 2 || run.lines.contains(OthersLack);
        isNeededAgain = isNeededAgain || run.lines.contains(NeededAgain);
        hasOtherName = hasOtherName || (run.lines.size() > 2 && run.lines[2] != nameOf(dataFile));
    }
    done = timeOf(dataFile) + u'\n' + nameOf(dataFile) + u'\n' + (isNeededAgain ? NeededAgain + u'\n' : QString()) +
           (lacksSome ? OthersLack + u'\n' : QString());
    if (!isLast)
        return;
    if (lacksSome)
        WriteErrorLog(dataFile,
                      QStringLiteral("Dados mantidos: outra execucao que os usava falhou ou foi interrompida"));
    else if (const QString aside = dataFile + QLatin1String(".ant"); isNeededAgain && moveOver(dataFile, aside))
        WriteErrorLog(dataFile, QStringLiteral("Ha valores por conferir nas paginas: os dados ficam em %1")
                                    .arg(QFileInfo(aside).fileName()));
    else if (isNeededAgain || !QFile::remove(dataFile))
        WriteErrorLog(dataFile, QStringLiteral("Dados nao apagados: a proxima execucao os repete"));
    else if (hasOtherName)
        WriteErrorLog(dataFile, QStringLiteral("Os dados tem outro nome, e ficam nele: a proxima execucao os repete"));
}

void DataFileTurn::end()
{
    if (lock.held() && (gate.held() || enter())) {
        (void)appendToDisk(file, done.toLatin1());
        const std::vector<Run> runs = others();
        if (std::ranges::none_of(runs, &Run::isUnderWay)) {
            // Where the data stay for those who lack theirs, the others' runs are remembered.
            const bool isKept = done.isEmpty() || lacksSome;
            for (const Run &run : runs)
                if (!isKept || run.lines.size() < 2)
                    QFile::remove(run.file);
            if (!isKept || done.isEmpty())
                QFile::remove(file);
        }
    }
    lock.release();
    leave();
}
