#include "pagetimer.h"

#include <QGuiApplication>

int main(int argc, char **argv)
{
    QGuiApplication app(argc, argv);
    textFigures();
    barcodeFigures();
}
