#pragma once

#include <QHash>
#include <QProcess>
#include <QStringList>

// What each reader says of each picture file; nothing when it finds no code.
struct Readings
{
    explicit Readings(const QStringList &files)
    {
        QProcess zxingReader, zbarReader;
        zxingReader.start("ZXingReader", QStringList{"-1", "-noscale"} + files);
        zbarReader.start("zbarimg", QStringList{"-q", "--xml", "--nodbus"} + files);
        const QStringList lines = output(zxingReader).split('\n', Qt::SkipEmptyParts); // FILE FORMAT "TEXT"
        for (const QString &line : lines)
            zxing[line.section(' ', 0, 0)] = line.section('"', 1, -2);
        const QStringList sources = output(zbarReader).split("<source href='").mid(1);
        for (const QString &source : sources)
            zbar[source.section('\'', 0, 0)] = source.section("<![CDATA[", 1).section("]]>", 0, 0);
    }

    static QString output(QProcess &reader)
    {
        if (!reader.waitForFinished(120000))
            qWarning("%s: %s", qPrintable(reader.program()), qPrintable(reader.errorString()));
        return QString::fromUtf8(reader.readAllStandardOutput());
    }

    QHash<QString, QString> zxing, zbar;
};
