#include "window/look.h"

#include "controls/form.h"
#include "controls/windowmessages.h"
#include "toolkittexts.h"
#include "window/help.h"

#include <QApplication>
#include <QLibraryInfo>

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
