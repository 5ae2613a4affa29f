#pragma once

#include <QString>

// The samples as large runs. False when a run failed.
bool invoiceFigure(const QString &lvrun);
bool labelFigure(const QString &lvrun);
