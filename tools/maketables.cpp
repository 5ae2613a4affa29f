#include "platform/tablefile.h"
#include "platform/tabletext.h"

#include <QDir>

#include <cstdio>

// maketables FOLDER TEXT...: makes table files from tables written as text.
int main(int argc, char **argv)
{
    if (argc < 3) {
        std::fputs("maketables FOLDER TEXT...\n", stderr);
        return 2;
    }
    const QString folder = QString::fromLocal8Bit(argv[1]);
    QDir().mkpath(folder);
    for (int i = 2; i < argc; ++i) {
        const auto table = readTableText(QString::fromLocal8Bit(argv[i]));
        const auto written = table ? writeTable(**table, folder) : Result<>(table.error());
        if (!written) {
            std::fprintf(stderr, "%s\n", qUtf8Printable(written.error().text));
            return 1;
        }
    }
    return 0;
}
