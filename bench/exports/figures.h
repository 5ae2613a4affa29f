#pragma once

#include <QString>

// How long a program waits that drives the runtime in steps. False when that failed.
bool stepFigures(const QString &home);
// How fast pages become pictures.
bool pictureFigures(const QString &home);
// How long people wait for the first mail of a long delivery.
bool deliveryFigures(const QString &home);
