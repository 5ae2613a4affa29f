#include "entry/fillersession.h"

#include "engine/documentrun.h"
#include "formats/datafile.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/archivelock.h"
#include "store/returnfile.h"
#include "store/unsaveddata.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

namespace {

QString shown(const QString &file)
{
    return QDir::toNativeSeparators(file);
}

QString nameOf(const DataOrigin &origin)
{
    if (!origin.server)
        return shown(origin.file);
    const FtpTransfer &at = origin.server->transfer;
    return QStringLiteral("ftp://%1/%2").arg(at.host, at.remotePath);
}

// In a note that outlives the program.
QStringList partsOf(const DataOrigin &origin)
{
    if (!origin.server)
        return origin.file.isEmpty() ? QStringList() : QStringList(origin.file);
    const FtpTransfer &at = origin.server->transfer;
    return {at.host, QString::number(at.port), at.remotePath, at.user,
            at.binary ? QStringLiteral("I") : QStringLiteral("A")};
}

DataOrigin originFrom(const QStringList &parts)
{
    if (parts.size() < 5)
        return {.file = parts.value(0)};
    FtpCommand command;
    command.transfer.host = parts[0];
    command.transfer.port = intOr(parts[1], 21);
    command.transfer.remotePath = parts[2];
    command.transfer.user = parts[3];
    command.transfer.binary = parts[4] == u'I';
    return {.server = command};
}

// The transfer's own words, which may repeat the address with its password.
Error ftpError(const Error &error)
{
    static const QString start = QStringLiteral("FTP Error: ");
    return {start + maskSecrets(QString(error.text).remove(start)), error.silent};
}

QString wrongCount(const PageLayout &page, int lines)
{
    QString text = QStringLiteral("%1 linhas em vez de %2").arg(lines).arg(page.recordLines);
    int end = 0;
    for (const FieldLayout &field : page.fields)
        if (end += field.lines; end > lines)
            return text + QStringLiteral(". Falta a do campo %1 ou uma antes dela").arg(field.record.description);
    return text;
}

// Every label of a page has the lines of its fields, and commands between them. Else the answer says what is wrong.
QString wrongLines(const PageLayout &page, QByteArrayView block)
{
    const auto is = [](QByteArrayView line, const char *marker) {
        return line.size() >= qsizetype(qstrlen(marker)) && qstrnicmp(line.data(), marker, qstrlen(marker)) == 0;
    };
    int lines = 0, label = 0;
    while (!block.isEmpty()) {
        const qsizetype end = block.indexOf('\n');
        const QByteArrayView line = block.first(end < 0 ? block.size() : end), word = line.trimmed();
        block = block.sliced(end < 0 ? block.size() : end + 1);
        if (line.startsWith("@@"))
            continue;
        label += is(word, DataFile::BeginRecord);
        if (is(word, DataFile::BeginPage) || is(word, DataFile::BeginRecord))
            lines = 0;
        else if (!is(word, DataFile::EndRecord) && !is(word, DataFile::EndPage))
            ++lines;
        else if (is(word, DataFile::EndRecord) || page.page.cells() == 1)
            if (lines != page.recordLines)
                return (label > 0 ? QStringLiteral(", etiqueta %1: ").arg(label) : QStringLiteral(": ")) +
                       wrongCount(page, lines);
    }
    return {};
}

} // namespace

FillerSession::FillerSession(ProjectSession &session, DataServer transfers)
    : host(session.host), project(session), server(std::move(transfers))
{
}

ArchiveKind FillerSession::archiveKind(const QString &fileName)
{
    const QString start = QString::fromLatin1(archivePassword(ArchiveKind::Run)) + u'_';
    return QFileInfo(fileName).fileName().startsWith(start, Qt::CaseInsensitive) ? ArchiveKind::Run
                                                                                 : ArchiveKind::Filler;
}

QString FillerSession::DataFile() const
{
    return isOpen() ? storedPath(project.workFolder(), QStringLiteral("default.txt")) : QString();
}

Result<bool> FillerSession::OpenProject(const QString &fileName)
{
    CloseProject();
    if (!QFileInfo(fileName).isFile())
        return Error{QStringLiteral("Arquivo de Projeto Inexistente\n%1").arg(shown(fileName))};
    if (!sameText(QFileInfo(fileName).suffix(), u"lvf"))
        return Error{QStringLiteral("Arquivo de Projeto Inválido\n%1").arg(shown(fileName))};
    WorkFolder::sweep(); // brings to light what other programs have left since this one began
    auto opened = open(fileName);
    Result<bool> goesOn = opened ? takeUnsavedData() : Result<bool>(opened.error());
    if (!goesOn)
        CloseProject();
    return goesOn;
}

Result<> FillerSession::open(const QString &fileName)
{
    archiveSeen = fingerprintOf(fileName);
    const ArchiveKind kind = archiveKind(fileName);
    auto unpacked = project.UnpackProject(fileName, kind);
    if (!unpacked && kind == ArchiveKind::Run) // the designer's save looks at no name
        unpacked = project.UnpackProject(fileName, ArchiveKind::Filler);
    if (!unpacked)
        return Error{QStringLiteral("Arquivo de Projeto Inconsistente\n%1").arg(unpacked.error().text)};
    ProjectArchive = fileName;
    if (auto tables = project.OpenProjectTables(); !tables)
        return Error{QStringLiteral("Inconsistências na abertura do Projeto\n%1").arg(tables.error().text)};
    return MakeDefaultDataFile();
}

// An archive that was filled before brings its data along.
Result<> FillerSession::MakeDefaultDataFile()
{
    return QFileInfo::exists(DataFile()) ? Result<>() : project.WriteSampleDataFile(project.workFolder());
}

void FillerSession::CloseProject()
{
    if (isOpen() && !isOwed)
        UnsavedData::forget(project.workFolder());
    keeper = {};
    project.CloseWorkFolder();
    isOwed = false;
    ProjectArchive.clear();
    origin = {};
    originSeen.clear();
    modified = false;
}

Result<bool> FillerSession::takeUnsavedData()
{
    for (const UnsavedData &data : UnsavedData::of(ProjectArchive)) {
        const DataOrigin from = originFrom(data.origin);
        // Killed between the two files of a save: what holds these data was written by the same operator.
        const bool isInArchive = sameContent(data.file, DataFile());
        const bool isBackThere = !from.server && (from.file.isEmpty() || sameContent(data.file, from.file));
        if (isBackThere && isInArchive) {
            data.remove();
            continue;
        }
        const QString when = data.typed.toString(QStringLiteral("dd/MM/yyyy 'às' HH:mm"));
        if (!CheckDataFileLines(data.file)) {
            host.report(MessageKind::Warning,
                        QStringLiteral("Há dados digitados em %1 que não foram salvos, mas eles não correspondem mais "
                                       "às páginas do projeto.\n\nEles foram guardados em %2")
                            .arg(when, shown(data.file)));
            data.leaveFile();
            continue;
        }
        QString text = QStringLiteral("O programa foi encerrado em %1 com dados de %2 que não foram salvos.")
                           .arg(when, QFileInfo(ProjectArchive).fileName());
        if (from.isOutside())
            text += QStringLiteral("\nEles vieram de %1").arg(nameOf(from));
        if (data.archiveSeen != archiveSeen && !isInArchive)
            text += QStringLiteral("\nDepois disso o projeto foi salvo com outros dados.");
        const Answer answer = host.ask(
            {.text = text + QStringLiteral("\n\nDeseja continuar com esses dados? Com \"Não\" eles serão apagados."),
             .answers = {Answer::Yes, Answer::No, Answer::Cancel},
             .safe = Answer::Cancel,
             .costsWork = true});
        if (answer == Answer::Cancel)
            return Error::givenUp();
        if (answer == Answer::Yes) {
            origin = from;
            originSeen = isBackThere ? fingerprintOf(from.file) : data.originSeen;
            if (!isInArchive)
                archiveSeen = data.archiveSeen;
            setDataModified(true);
            if (auto copied = copyOver(data.file, DataFile()); !copied)
                return copied.error();
            data.remove();
            return true;
        }
        data.remove();
    }
    return false;
}

FillerSession::Pages FillerSession::pages() const
{
    ProjectContent content = project.content();
    for (PageContent &page : content.pages)
        page.objects.clear();
    return std::make_unique<const ProjectLayout>(std::move(content));
}

Result<PageIndex> FillerSession::read(const QString &fileName, const ProjectLayout &layout) const
{
    Host reader; // what it says goes into the log, and from there to the operator
    reader.run.ShowMessages = 0;
    reader.run.ProjectFile = ProjectArchive;
    auto index = indexDataFile(SourceFile::open(fileName), layout, reader, false);
    return index ? std::move(index)
                 : Error{LastErrorMessage().remove(QLatin1String("Arquivo de Dados inconsistente "))};
}

Result<> FillerSession::CheckDataFileLines(const QString &fileName) const
{
    const Pages layout = pages();
    const auto index = read(fileName, *layout);
    if (!index)
        return index.error();
    if (index->count() == 0)
        return Error{QStringLiteral("O arquivo está vazio")};
    PageBlocks blocks(index->data);
    for (int page = 0; page < index->count(); ++page) {
        const TFileIndex &entry = (*index)[page];
        const auto block = blocks.read(entry);
        if (!block)
            return block.error();
        if (!layout->isFormatted())
            continue;
        if (const QString wrong = wrongLines(layout->pages[entry.Page], *block); !wrong.isEmpty())
            return Error{QStringLiteral("Quantidade de linhas incorreta na página %1").arg(page + 1) + wrong};
    }
    return {};
}

Result<> FillerSession::useFile(const QString &fileName)
{
    if (!QFileInfo(fileName).isFile())
        return Error{QStringLiteral("Arquivo de Dados %1 não foi localizado").arg(shown(fileName))};
    const QString copy = MakeTempFileName(QStringLiteral(".txt"));
    const auto removed = qScopeGuard([&copy] { QFile::remove(copy); });
    if (auto copied = copyOver(fileName, copy); !copied)
        return copied;
    return take(copy, {.file = fileName});
}

Result<> FillerSession::useServer(const FtpCommand &command)
{
    FtpCommand fetching = command;
    fetching.transfer.upload = false;
    // Whoever sends a file names it in lower case: it goes back to where it came from.
    fetching.transfer.remotePath = lower(command.transfer.remotePath);
    fetching.transfer.localFile = MakeTempFileName(QStringLiteral(".txt"));
    const auto removed = qScopeGuard([&fetching] { QFile::remove(fetching.transfer.localFile); });
    if (auto fetched = server.transfer(fetching); !fetched)
        return ftpError(fetched.error());
    return take(fetching.transfer.localFile, {.server = fetching});
}

Result<> FillerSession::take(const QString &fetched, const DataOrigin &from)
{
    const QString typed = MakeTempFileName(QStringLiteral(".txt"));
    const auto removed = qScopeGuard([&typed] { QFile::remove(typed); });
    bool isTyped = false; // at another installation
    if (const auto data = SourceFile::open(fetched)) {
        const auto read = ReadReturnFile(*data, typed);
        if (!read)
            return read.error();
        isTyped = *read;
    }
    const QString &file = isTyped ? typed : fetched;
    if (const auto data = SourceFile::open(file))
        if (auto readable = checkEncoding(*data, *data); !readable)
            return readable;
    if (auto fits = CheckDataFileLines(file); !fits)
        return Error{QStringLiteral("Arquivo de Dados %1 inconsistente\n%2").arg(nameOf(from), fits.error().text)};
    origin = isTyped ? DataOrigin() : from; // what was sent stays as it came
    originSeen = fingerprintOf(file);
    setDataModified(true);
    return moveOver(file, DataFile());
}

void FillerSession::setDataModified(bool isModified)
{
    if (!isOpen() || isModified == modified)
        return;
    modified = isModified;
    if (!modified) {
        UnsavedData::forget(project.workFolder());
        return;
    }
    announceData();
}

void FillerSession::announceData()
{
    const auto announced = UnsavedData::announce(
        project.workFolder(),
        {.archive = ProjectArchive, .origin = partsOf(origin), .archiveSeen = archiveSeen, .originSeen = originSeen});
    if (!announced)
        host.report(MessageKind::Warning, QStringLiteral("Salve com frequência: se o programa for interrompido, o que "
                                                         "foi digitado não poderá ser recuperado.\n%1")
                                              .arg(announced.error().text));
    else if (!keeper.joinable())
        keeper = UnsavedData::keepOnDisk(project.workFolder());
}

Result<> FillerSession::SaveProject(const QString &fileName)
{
    if (!isOpen())
        return Error{QStringLiteral("Nenhum projeto aberto")};
    const QString archive = fileName.isEmpty() ? ProjectArchive : fileName;
    if (auto written = writeArchive(archive); !written) {
        isOwed = isOwed || !written.error().silent;
        return written;
    }
    ProjectArchive = archive;
    if (origin.isOutside() && modified)
        announceData(); // the archive is the operator's own now, whatever happens to the other file
    const auto backThere = writeBack();
    setDataModified(!backThere);
    isOwed = !backThere && !backThere.error().silent;
    if (isOwed)
        host.report(
            MessageKind::Warning,
            QStringLiteral("%1\n\nOs dados estão salvos em %2, mas não em %3. Salve de novo quando for possível.")
                .arg(backThere.error().text, shown(archive), nameOf(origin)));
    return {};
}

// Nobody else writes between the look at the archive and its replacement.
Result<> FillerSession::writeArchive(const QString &fileName)
{
    const QByteArray seen = sameFile(fileName, ProjectArchive) ? archiveSeen : QByteArray();
    QString kept;
    {
        const auto lock = holdToReplace(host, fileName, seen, kept, ArchiveLock::take);
        if (!lock)
            return lock.error();
        if (auto packed = project.packWorkFolder(fileName, archiveKind(fileName)); !packed) {
            if (!kept.isEmpty())
                QFile::remove(kept);
            return packed;
        }
        archiveSeen = fingerprintOf(fileName);
    }
    tellOfKept(host, kept);
    return {};
}

Result<> FillerSession::writeBack()
{
    if (!origin.isOutside())
        return {};
    if (!origin.server) {
        const QByteArray now = fingerprintOf(origin.file);
        if (!now.isEmpty() && now != originSeen && host.ask(aboutOthersChanges(origin.file)) != Answer::Yes)
            return Error::givenUp();
        if (const QFileInfo file(origin.file); !file.exists() && file.dir().exists()) // a run has taken it
            if (host.ask({.text = QStringLiteral("O arquivo %1 foi retirado por outro programa desde que foi aberto "
                                                 "aqui. Os dados estão salvos em %2.\n\nDeseja repor o arquivo? Os "
                                                 "documentos podem sair outra vez.")
                                      .arg(shown(origin.file), shown(ProjectArchive)),
                          .costsWork = true}) != Answer::Yes)
                return {}; // the archive has the data
        auto written = copyOver(DataFile(), origin.file);
        if (written)
            originSeen = fingerprintOf(origin.file);
        return written;
    }
    if (origin.server->transfer.password.isEmpty() && !(server.askPassword && server.askPassword(*origin.server)))
        return Error{QStringLiteral("FTP Error: senha não informada")};
    FtpCommand sending = *origin.server;
    sending.transfer.upload = true;
    sending.transfer.localFile = DataFile();
    const auto sent = server.transfer(sending);
    return sent ? sent : ftpError(sent.error());
}
