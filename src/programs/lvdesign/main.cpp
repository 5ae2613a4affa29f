#include "editor/referencecheck.h"
#include "lvdesign/mainwindow.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "store/workfolder.h"
#include "window/about.h"
#include "window/look.h"

#include <QApplication>
#include <QSplashScreen>

int main(int count, char **arguments)
{
    QApplication application(count, arguments);
    QApplication::setApplicationName(QStringLiteral("Lumivarta Design"));
    setProgramName(QStringLiteral("lvdesign.exe"));
    prepareWindows(application);
    const auto splash = showSplash(QStringLiteral("Lumivarta Design"));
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
    lvdesign::TFrmMain window;
    window.showAsLeft();
    splash->finish(&window);
    if (const QStringList files = QCoreApplication::arguments().mid(1); !files.isEmpty())
        Form::attempt(&window, [&] { return window.OpenProject(absoluteName(files[0])); });
    return QApplication::exec();
}
