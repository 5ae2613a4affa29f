#include "editor/copytext.h"
#include "editor/moving.h"
#include "figure.h"
#include "store/projecttext.h"

#include <QDir>
#include <QGuiApplication>
#include <QTemporaryDir>

constexpr int Objects = 2000;

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("project.txt")));
    if (!file.open(QIODevice::WriteOnly))
        return 1;
    file.write("project P\npage A\n" + QByteArray("Label 400,400 100x16 texto\n").repeated(Objects));
    file.close();

    Host host;
    ProjectSession session(host);
    if (const auto opened = openProjectText(session, folder.path()); !opened) {
        std::puts(qPrintable(opened.error().text));
        return 1;
    }
    DesignerSettings settings;
    PageEditor editor(session, settings);
    QList<int> all;
    for (const ObjectRecord &object : editor.objects())
        all.append(object.code);
    editor.select(all);

    bool good = true;
    const auto measure = [&](const char *name, double most, const auto &work) {
        const double seconds = shortestRun(3, [&] {
            good = good && bool(work());
            QCoreApplication::processEvents();
        });
        figureAtMost(name, seconds * 1e3, most, "ms");
    };
    measure("2,000 objects moved by a key", 100, [&] { return moveSelected(editor, {1, 1}); });
    measure("2,000 objects deleted and brought back", 500, [&] {
        const auto removed = editor.remove(QList(editor.selection()));
        return removed ? editor.undo(UndoJournal::Deleted) : removed;
    });
    measure("2,000 objects copied, pasted and deleted", 1000, [&]() -> Result<> {
        const auto pasted = pasteText(editor, objectText(editor, editor.selection()));
        return pasted ? editor.remove(QList(editor.selection())) : pasted.error();
    });
    return good ? 0 : 1;
}
