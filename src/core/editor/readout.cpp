#include "editor/readout.h"

QString readoutText(int unit, int a, int b)
{
    const auto text = [&](double dots, const char *name) {
        return QStringLiteral("%1/%2 %3").arg(a / dots, 0, 'f', 3).arg(b / dots, 0, 'f', 3).arg(QLatin1String(name));
    };
    switch (unit) {
    case 1:
        return QStringLiteral("%1 / %2 pel").arg(a).arg(b);
    case 96:
        return text(96, "inc");
    default: // as in the boxes for lengths
        return text(37.7952, "cm");
    }
}
