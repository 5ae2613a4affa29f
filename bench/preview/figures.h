#pragma once

#include <QString>

// How long it takes until another page stands on the screen.
void turnPages(const QString &folder);
