#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/programhelp.h"
#include "printing/cataloguewindow.h"
#include "window/look.h"

#include <QApplication>

// Shows the printer catalogue. Whoever installs a printer calls "lvdriver silence PRINTER true": its driver is included
// without a window, or those of all printers where none is named, and "true" asks for a restart afterwards.
int main(int count, char **arguments)
{
    if (const auto answered = answerHelp(count, arguments, [] {
            return "lvdriver                                   mostra os drivers de impressora\n"
                   "lvdriver silence [impressora [true]]       inclui o driver dela, ou de todas, sem "
                   "janelas; true pede para reiniciar\n\n"
                   "Ao terminar responde 0; 1 se não pôde começar.\n";
        }))
        return *answered;
    const bool silent = count > 1 && qstrcmp(arguments[1], "silence") == 0;
    const bool restartNotice = silent && count > 3 && qstrcmp(arguments[3], "true") == 0;
#ifndef Q_OS_WIN
    if (silent && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) // works without a display
        qputenv("QT_QPA_PLATFORM", restartNotice ? "xcb;offscreen" : "offscreen");
#endif
    const auto application =
        silent ? std::make_unique<QApplication>(count, arguments) : openApplication(count, arguments);
    if (!application)
        return 1;
    QApplication::setApplicationName("Lumivarta Driver");
    setProgramName("lvdriver.exe");
    if (QApplication::platformName() != u"offscreen") // there nobody would answer a message box
        prepareWindows(*application);

    if (!silent && count > 1 && isWrongStart(QString::fromLocal8Bit(arguments[1])))
        return 1;
    DriverCatalogue catalogue;
    if (const auto opened = catalogue.open(); !opened) {
        messages().fail(nullptr,
                        QStringLiteral("Inconsistências no acesso às Estruturas de Dados Internas do Lumivarta.\n"
                                       "Possível erro de Instalação do Lumivarta.\n"
                                       "Este programa será interrompido.\n\n%1")
                            .arg(opened.error().text));
        return 1;
    }
    if (!silent) {
        TFrmDrivers().exec();
        return 0;
    }
    const QString OnlyPrinter = QCoreApplication::arguments().value(2);
    catalogue.IncludeAllDrivers(printSystem().printers(), OnlyPrinter);
    if (restartNotice)
        messages().inform(nullptr, QStringLiteral("Seu equipamento deverá ser reinicializado para que seja efetivada a "
                                                  "instalação do software ") +
                                       OnlyPrinter);
    return 0;
}
