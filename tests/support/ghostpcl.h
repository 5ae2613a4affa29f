#pragma once

#include <QDir>
#include <QFile>
#include <QImageReader>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

// Prints PCL and gives the pages as pictures of one bit, as they come out of the printer. tools/ghostpcl.sh makes the
// program that does so.
inline QList<QImage> printedPcl(const QByteArray &job, int dpi)
{
    const QString interpreter =
        QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/lumivarta/gpcl6";
    if (!QFile::exists(interpreter))
        qWarning("GhostPCL is missing: run tools/ghostpcl.sh");
    const QTemporaryDir folder;
    QFile file(folder.filePath("job.prn"));
    if (!file.open(QIODevice::WriteOnly) || file.write(job) != job.size())
        return {};
    file.close();
    QProcess program;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("PCLFONTSOURCE", "/usr/share/fonts/truetype/liberation/");
    program.setProcessEnvironment(environment);
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(interpreter, {"-dNOPAUSE", "-sDEVICE=pngmono", QString("-r%1").arg(dpi), "-o",
                                folder.filePath("%04d.png"), file.fileName()});
    if (!program.waitForFinished(120000) || program.exitCode() != 0)
        return {};
    QImageReader::setAllocationLimit(0);
    QList<QImage> pages;
    for (const QString &name : QDir(folder.path()).entryList({"*.png"}, QDir::Files, QDir::Name))
        pages += QImage(folder.filePath(name)).convertToFormat(QImage::Format_Mono);
    return pages;
}
