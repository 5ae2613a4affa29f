#include "engine/pagefaults.h"

namespace {

constexpr int MostLines = 100; // about one subject; also pages on a line

QString pagesFrom(int first, int last)
{
    const QString start = QString::number(first + 1);
    return last == first ? start : start + QLatin1String(" a ") + QString::number(last + 1);
}

} // namespace

void PageFaults::add(int page, const QString &text, const QString &about, const QString &name)
{
    const auto known = latest.constFind(text);
    if (known != latest.cend() && faults[*known].last >= page - 1) {
        faults[*known].last = page;
        faults[*known].lastName = name;
        return;
    }
    const QString &of = about.isEmpty() ? text : about;
    Subject &subject = subjects[of];
    if (subject.lines == MostLines) {
        if (subject.more.empty())
            summedUp += of;
        if (!subject.more.empty() && subject.more.back().second >= page - 1)
            subject.more.back().second = page;
        else
            subject.more.emplace_back(page, page);
        return;
    }
    ++subject.lines;
    latest[text] = faults.size();
    faults.push_back({page, page, text, name, name});
}

QStringList PageFaults::lines(const std::function<QString(int page)> &nameOf) const
{
    QStringList told;
    for (const Fault &fault : faults) {
        const auto named = [&nameOf](const QString &name, int page) {
            return name.isEmpty() && nameOf ? nameOf(page) : name;
        };
        const QString first = named(fault.firstName, fault.first), last = named(fault.lastName, fault.last);
        const QString names = first == last ? first : first + QLatin1String(" a ") + last;
        told += (fault.first == fault.last ? QStringLiteral("Página ") : QStringLiteral("Páginas ")) +
                pagesFrom(fault.first, fault.last) + (names.isEmpty() ? names : QStringLiteral(" (%1)").arg(names)) +
                QLatin1String(": ") + fault.text;
    }
    for (const QString &name : summedUp) {
        const Subject &subject = subjects[name];
        for (size_t i = 0; i < subject.more.size();) {
            QStringList pages;
            for (; i < subject.more.size() && pages.size() < MostLines; ++i)
                pages += pagesFrom(subject.more[i].first, subject.more[i].second);
            told +=
                QStringLiteral("O mesmo problema em mais páginas - %1: %2").arg(name, pages.join(QLatin1String(", ")));
        }
    }
    return told;
}
