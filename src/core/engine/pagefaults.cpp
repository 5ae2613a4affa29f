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

QStringList PageFaults::lines() const
{
    QStringList told;
    for (const Fault &fault : faults)
        told +=
            (fault.last == fault.first ? QStringLiteral("Página %1").arg(fault.first + 1)
                                       : QStringLiteral("Páginas %1 a %2").arg(fault.first + 1).arg(fault.last + 1)) +
            QLatin1String(": ") + fault.text;
    return told;
}
