#include "window/look.h"

#include "controls/form.h"
#include "controls/windowmessages.h"
#include "toolkittexts.h"
#include "window/help.h"

#include <QApplication>
#include <QFileInfo>
#include <QLibraryInfo>

#include <cstdio>

std::unique_ptr<QApplication> openApplication(int &count, char **arguments, bool &hasDisplay)
{
    hasDisplay = true;
#ifdef Q_OS_UNIX
    constexpr char Platform[] = "QT_QPA_PLATFORM";
    if (qEnvironmentVariableIsEmpty(Platform) && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")) {
        qputenv(Platform, "xcb;offscreen");
        // Its remarks about the missing display say less than the program does.
        const auto before = qInstallMessageHandler([](QtMsgType kind, const QMessageLogContext &, const QString &text) {
            if (kind == QtCriticalMsg || kind == QtFatalMsg)
                std::fprintf(stderr, "%s\n", qPrintable(text));
        });
        auto application = std::make_unique<QApplication>(count, arguments);
        qInstallMessageHandler(before);
        qunsetenv(Platform); // programs that this one starts find out for themselves
        hasDisplay = QGuiApplication::platformName() != QLatin1String("offscreen");
        return application;
    }
#endif
    return std::make_unique<QApplication>(count, arguments);
}

std::unique_ptr<QApplication> openApplication(int &count, char **arguments)
{
    bool hasDisplay = false;
    auto application = openApplication(count, arguments, hasDisplay);
    if (hasDisplay)
        return application;
    std::fprintf(stderr, "%s precisa de uma tela, e nenhuma foi encontrada (DISPLAY). Veja também --help.\n",
                 qPrintable(QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName()));
    return nullptr;
}

void prepareWindows(QApplication &application)
{
    QApplication::setApplicationVersion(QStringLiteral(LUMIVARTA_VERSION));
    QApplication::setStyle(QStringLiteral("Fusion"));
    application.installTranslator(new ToolkitTexts(&application));
    auto *translation = new QTranslator(&application); // is asked first
    if (translation->load(QStringLiteral("qtbase_pt_BR"), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(translation);

    QStringList places = QIcon::themeSearchPaths();
    const QString usual = QStringLiteral("/usr/share/icons");
    if (!places.contains(usual))
        QIcon::setThemeSearchPaths(places << usual);
    const bool dark = application.palette().window().color().lightness() < 128;
    // Other themes lack the icons for drawing and aligning, and half a tool bar of each looks worse than one.
    QIcon::setThemeName(dark ? QStringLiteral("breeze-dark") : QStringLiteral("breeze"));

    installMessages(std::make_unique<WindowMessages>());
    Form::showHelp = &showHelp;
}

QIcon themeIcon(const QString &name)
{
    return name.isEmpty() ? QIcon() : QIcon::fromTheme(name);
}
