/*
 * Starts the designer in its project or forms edition and runs it until its window closes. The
 * reference tables must open before the window is built; if they do not, a message is shown and
 * the program ends with 1. A project named on the command line is opened once the window is
 * showing.
 */
#include "designer/mainwindow.h"
#include "editor/referencecheck.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/programhelp.h"
#include "platform/text.h"
#include "store/runlog.h"
#include "store/workfolder.h"
#include "window/about.h"
#include "window/look.h"

#include <QApplication>
#include <QFileInfo>
#include <QSplashScreen>

int main(int count, char **arguments)
{
    // Comes before openApplication, so help is answered even where no application can be opened.
    if (const auto answered = answerHelp(count, arguments, [] {
            return "lvdesign [projeto.lvd]      abre o projeto, ou começa sem nenhum\n\n"
                   "Ao terminar responde 0; 1 se não pôde começar.\n";
        }))
        return *answered;
    const auto application = openApplication(count, arguments);
    if (!application)
        return 1;
    // Compares the program's own file name without folder and ending: "bin/lvformakit.exe" counts
    // as "lvformakit".
    const bool isFormakit = sameText(QFileInfo(QString::fromLocal8Bit(arguments[0])).completeBaseName(), u"lvformakit");
    setProgramName(isFormakit ? QStringLiteral("lvformakit.exe") : QStringLiteral("lvdesign.exe"));
    QStringList files = QCoreApplication::arguments();
    const bool isForms = startProgramLogs(files).FormsEdition;
    // The forms edition under another program name has one more argument to skip: of [program, x,
    // a.lvd] only a.lvd is left. The logs need the full list, so the cut comes after them.
    files = files.mid(isForms && !isFormakit ? 2 : 1);
    if (!files.isEmpty() && isWrongStart(files[0]))
        return 1;
    const QString title = isForms ? QStringLiteral("Lumivarta Formakit") : QStringLiteral("Lumivarta Design");
    QApplication::setApplicationName(title);
    prepareWindows(*application);
    const auto splash = showSplash(title);
    if (const auto tables = OpenReferenceTables(); !tables) {
        splash->close();
        messages().fail(nullptr,
                        QStringLiteral("Inconsistências no acesso às Estruturas de Dados Internas do Lumivarta.\n"
                                       "Possível erro de Instalação do Lumivarta.\n"
                                       "Este programa será interrompido. (1)\n\n%1")
                            .arg(tables.error().text));
        return 1;
    }
    WorkFolder::sweep();
    lvdesign::TFrmMain window(isForms ? lvdesign::TFrmMain::Forms : lvdesign::TFrmMain::Projects);
    window.showAsLeft();
    splash->finish(&window);
    // An empty name stands for a start without a project. The outcome is not used, so the event
    // loop runs even if the project fails to open.
    Form::attempt(&window, [&] { return window.begin(files.isEmpty() ? QString() : absoluteName(files[0])); });
    return QApplication::exec();
}
