#pragma once

#include <QFile>
#include <QString>

// The page by which speed is measured: a fixed part, 30 texts and a barcode. run.sh works in the project's folder.
inline const QString ReferencePage = QStringLiteral("bench/engine/reference");

// A data file for it, on request with fewer texts.
inline void writeReferencePages(const QString &path, int pages, int texts = 30)
{
    QFile file(path);
    (void)file.open(QIODevice::WriteOnly);
    for (int page = 0; page < pages; ++page) {
        QByteArray lines = "@BEGIN_PAGE FOLHA\r\n";
        for (int k = 0; k < texts; ++k)
            lines += "Campo " + QByteArray::number(k) + " valor " + QByteArray::number(page * k) + "\r\n";
        if (texts > 0)
            lines += "Lumivarta" + QByteArray::number(page).rightJustified(8, '0') + "\r\n";
        file.write(lines + "@END_PAGE\r\n");
    }
}
