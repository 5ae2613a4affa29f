// Projects as readable text, and what an archive holds. See README.md.

#include "platform/archive.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "store/projecttext.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <cstdio>

namespace {

void print(const QString &text)
{
    std::fputs(text.toLocal8Bit().constData(), stdout);
}

Result<> list(const QString &archive)
{
    const QTemporaryDir folder;
    if (auto unpacked = unpackProjectText(archive, folder.path()); !unpacked)
        return unpacked;
    const auto text = readFile(folder.filePath(QStringLiteral("project.txt")));
    const auto opened = Archive::open(archive, archivePassword(archiveKindOf(archive)));
    if (!text || !opened)
        return text ? opened.error() : text.error();
    print(QStringLiteral("# %1\n").arg(opened->names().join(u' ')) + QString::fromUtf8(*text));
    return {};
}

// What is doubtful is packed all the same: a template may wait for its fields.
Result<> pack(const QString &folder, const QString &archive)
{
    QStringList warnings;
    if (auto project = readProjectText(folder, &warnings); !project)
        return project.error();
    for (const QString &warning : std::as_const(warnings))
        std::fprintf(stderr, "Atenção: %s\n", warning.toLocal8Bit().constData());
    return packProjectText(folder, archive);
}

// The script library asks for it, and only the programs have the password of archives.
Result<> writeIndex(const QString &archive, const QString &file)
{
    const auto opened = Archive::open(archive, archivePassword(archiveKindOf(archive)));
    if (!opened)
        return opened.error();
    const auto index = opened->read(QStringLiteral("lvwdefault.idw"));
    return index ? replaceFile(file, *index) : index.error();
}

constexpr char Usage[] =
    "lvproject list ARCHIVE             shows pages, fields and objects of a .lvd, .lvr, .lvf or .qdx\n"
    "lvproject pack FOLDER ARCHIVE      makes an archive from a folder of text files\n"
    "lvproject unpack ARCHIVE FOLDER    and back\n"
    "lvproject index ARCHIVE FILE       writes the index of the layout, which the library lvscript needs\n";

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList words = QCoreApplication::arguments().mid(1);
    const QString command = words.value(0);
    Result<> done = Error{QString::fromLatin1(Usage)};
    if (command == QLatin1String("list") && words.size() == 2)
        done = list(words[1]);
    else if (command == QLatin1String("pack") && words.size() == 3)
        done = pack(words[1], words[2]);
    else if (command == QLatin1String("unpack") && words.size() == 3)
        done = unpackProjectText(words[1], words[2]);
    else if (command == QLatin1String("index") && words.size() == 3)
        done = writeIndex(words[1], words[2]);
    if (done)
        return 0;
    std::fprintf(stderr, "%s\n", done.error().text.toLocal8Bit().constData());
    return 1;
}
