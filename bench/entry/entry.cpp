#include "entrysample.h"
#include "figure.h"
#include "platform/files.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTemporaryDir>

namespace {

constexpr qint64 DataSize = 10 << 20;

void press(int key, const QString &text = {})
{
    QWidget *at = QApplication::focusWidget();
    if (!at)
        qFatal("No field has the focus");
    QKeyEvent down(QEvent::KeyPress, key, Qt::NoModifier, text), up(QEvent::KeyRelease, key, Qt::NoModifier, text);
    QApplication::sendEvent(at, &down);
    QApplication::sendEvent(at, &up);
}

} // namespace

// An operator types in the middle of a long data file.
int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const QTemporaryDir folder;
    setProgramFolder(folder.path());
    EntrySample sample(QStringLiteral(SOURCE_FOLDER "/samples/registration"));
    const auto document = readFile(sample.DataFile);
    if (!document || !replaceFile(sample.DataFile, document->repeated(DataSize / document->size())))
        return 1;

    TFrmEntry window(sample.session, sample.host, &sample);
    window.resize(1900, 1000);
    window.show();
    if (!window.OpenDataFile() || !window.showPage(window.pageCount() / 2 & ~1))
        return 1;
    QCoreApplication::processEvents();

    int letter = 0;
    const auto type = [&letter] { press(Qt::Key_A, QString(QChar(u'A' + letter++ % 26))); };
    press(Qt::Key_Tab); // to the pupil's name
    double stored = 1e9;
    for (int run = 0; run < 10; ++run) {
        type();
        stored = std::min(stored, shortestRun(1, [&] {
                              if (!window.leaveField())
                                  qFatal("The value was refused");
                              window.repaint();
                              QCoreApplication::processEvents();
                          }));
    }
    figureAtMost("a value that is left, in a data file of 10 MB", 1000 * stored, 30, "ms");
    figureAtMost("a letter that is typed there",
                 1000 * shortestRun(20,
                                    [&] {
                                        type();
                                        window.repaint();
                                        QCoreApplication::processEvents();
                                    }),
                 16, "ms");
}
