#include "figures.h"
#include "platform/paths.h"

#include <QGuiApplication>
#include <QTemporaryDir>

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QTemporaryDir home;
    setProgramFolder(home.path());
    qputenv("LUMIVARTA_HOME", QFile::encodeName(home.path()));
    bool ran = true;
    for (const auto figures : {stepFigures, pictureFigures, deliveryFigures})
        ran = figures(home.path()) && ran;
    return ran ? 0 : 1;
}
