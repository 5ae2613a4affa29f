#include "editor/referencecheck.h"
#include "lvfiller/mainwindow.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/programhelp.h"
#include "store/workfolder.h"
#include "window/about.h"
#include "window/look.h"

#include <QApplication>
#include <QSplashScreen>

int main(int count, char **arguments)
{
    if (const auto answered = answerHelp(count, arguments, [] {
            return "lvfiller [formulário.lvf [dados.txt]]      preenche um formulário\n\n"
                   "Ao salvar, também com outro nome, os dados voltam a dados.txt.\n"
                   "Ao terminar responde 0; 1 se não pôde começar.\n";
        }))
        return *answered;
    const auto application = openApplication(count, arguments);
    if (!application)
        return 1;
    QApplication::setApplicationName("Lumivarta Filler");
    setProgramName("lvfiller.exe");
    prepareWindows(*application);
    const QStringList words = QCoreApplication::arguments().mid(1);
    if (!words.isEmpty() && isWrongStart(words[0]))
        return 1;
    auto splash = words.isEmpty() ? showSplash("Lumivarta Filler") : nullptr;
    if (const auto tables = OpenReferenceTables(); !tables) {
        splash.reset();
        messages().fail(nullptr,
                        QStringLiteral("Inconsistências no acesso às Estruturas de Dados Internas do Lumivarta.\n"
                                       "Possível erro de Instalação do Lumivarta.\n"
                                       "Este programa será interrompido.\n\n%1")
                            .arg(tables.error().text));
        return 1;
    }
    WorkFolder::sweep();
    lvfiller::TFrmMain program;
    if (const auto opened = program.OpenFromCommandLine(lvfiller::readArguments(words)); !opened) {
        if (!opened.error().silent)
            messages().fail(nullptr, opened.error().text);
        return 1;
    }
    splash.reset();
    program.Preview();
    return QApplication::exec();
}
