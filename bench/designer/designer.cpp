#include "designer/mainwindow.h"
#include "editor/referencecheck.h"
#include "figure.h"
#include "platform/messages.h"
#include "store/projecttext.h"
#include "window/about.h"
#include "window/look.h"

#include <QApplication>
#include <QDir>
#include <QPainter>
#include <QProcess>
#include <QSplashScreen>
#include <QTemporaryDir>

using lvdesign::TFrmMain;

namespace {

constexpr char Start[] = "start";

void settle()
{
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents();
    QCoreApplication::processEvents();
}

// A page of mixed objects, as they stand on forms: texts, fields, lines, frames, a few barcodes.
QString projectWith(int objects, const QString &folder)
{
    static const char *const kinds[] = {"Label %1 80x14 Texto fixo",
                                        "Edit %1 80x14 NOME",
                                        "Line %1 80x1",
                                        "Edit %1 80x14 VALOR",
                                        "Box %1 80x14",
                                        "Label %1 80x14 Total",
                                        "Expression %1 80x14 [VALOR]*2",
                                        "CheckBox %1 80x14 MARCA",
                                        "Edit %1 80x14 NOME",
                                        "Memo %1 80x28 OBS"};
    QString text =
        QStringLiteral("project P\npage A\nfield NOME String 12\nfield VALOR Float 10.2\nfield MARCA CheckBox 1\n"
                       "field OBS Memo 12x2\n    sample = uma linha\n        | outra linha\nfield CODIGO BarCode 8\n"
                       "    TYPECODBAR = Code39\n    sample = *123456*\n");
    for (int i = 0; i < objects; ++i) {
        const QString place = QStringLiteral("%1,%2").arg(20 + i % 9 * 82).arg(20 + i / 9 % 60 * 18);
        text +=
            (i % 50 == 49 ? QStringLiteral("BarCode %1 80x14 CODIGO") : QString::fromLatin1(kinds[i % 10])).arg(place) +
            u'\n';
    }
    const QString source = QDir(folder).filePath(QString::number(objects)), archive = source + QStringLiteral(".lvd");
    QDir().mkpath(source);
    QFile file(source + QStringLiteral("/project.txt"));
    if (!file.open(QIODevice::WriteOnly) || file.write(text.toUtf8()) < 0)
        qFatal("The project can't be written");
    file.close();
    if (const auto packed = packProjectText(source, archive); !packed)
        qFatal("%s", qPrintable(packed.error().text));
    return archive;
}

class Outline : public Gesture
{
public:
    void move(const Pointer &pointer) override { at = pointer.at; }
    void release(const Pointer &) override {}
    void paint(QPainter &painter) override { painter.drawRect(QRect(at, QSize(200, 100))); }

private:
    QPoint at;
};

void open(TFrmMain &window, const QString &project)
{
    if (const auto opened = window.OpenProject(project); !opened)
        qFatal("%s", qPrintable(opened.error().text));
    settle();
    (void)window.canvas()->picture();
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    prepareWindows(application);
    const auto splash = showSplash(QStringLiteral("Lumivarta Design"));
    (void)OpenReferenceTables();
    TFrmMain window;
    window.resize(1366, 728);
    window.show();
    splash->finish(&window);
    settle();
    if (argc == 2 && qstrcmp(argv[1], Start) == 0)
        return 0;
    figureAtMost(
        "from the call to the ready window",
        shortestRun(3,
                    [&] { QProcess::execute(QCoreApplication::applicationFilePath(), {QString::fromLatin1(Start)}); }),
        0.7, "s");

    installMessages(nullptr); // nobody answers
    const QTemporaryDir folder;
    const QString thousand = projectWith(1000, folder.path()), two = projectWith(2000, folder.path());
    figureAtMost("a page of 1,000 mixed objects opens", shortestRun(5, [&] { open(window, thousand); }), 0.3, "s");

    const int code = window.editor.objects()[500].code;
    int by = 1;
    figureAtMost("composed again after an edit of one of them",
                 shortestRun(20,
                             [&] {
                                 (void)window.editor.change({code}, 0,
                                                            [&](ObjectRecord &object) { object.left += by = -by; });
                                 settle();
                                 (void)window.canvas()->picture();
                             }) *
                     1000,
                 10, "ms");
    window.project.Modified = false;

    open(window, two);
    window.canvas()->begin(std::make_unique<Outline>(), Qt::LeftButton);
    int place = 0;
    figureAtMost("a step of dragging over 2,000 objects",
                 shortestRun(20,
                             [&] {
                                 window.canvas()->follow({.at = {place += 5, 100}}, Qt::LeftButton);
                                 (void)window.canvas()->grab(window.canvas()->visibleRegion().boundingRect());
                             }) *
                     1000,
                 16, "ms");
    window.canvas()->cancelGesture();
}
