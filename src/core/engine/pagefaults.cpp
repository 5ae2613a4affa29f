#include "engine/pagefaults.h"

void PageFaults::add(int page, const QString &text)
{
    const auto known = latest.constFind(text);
    if (known != latest.cend() && faults[*known].last >= page - 1) {
        faults[*known].last = page;
        return;
    }
    latest[text] = faults.size();
    faults.push_back({page, page, text});
}

QStringList PageFaults::lines(const std::function<QString(int page)> &nameOf) const
{
    QStringList told;
    for (const Fault &fault : faults) {
        const QString first = nameOf ? nameOf(fault.first) : QString(), last = nameOf ? nameOf(fault.last) : QString();
        const QString names = first == last ? first : first + QLatin1String(" a ") + last;
        told +=
            (fault.last == fault.first ? QStringLiteral("Página %1").arg(fault.first + 1)
                                       : QStringLiteral("Páginas %1 a %2").arg(fault.first + 1).arg(fault.last + 1)) +
            (names.isEmpty() ? names : QStringLiteral(" (%1)").arg(names)) + QLatin1String(": ") + fault.text;
    }
    return told;
}
