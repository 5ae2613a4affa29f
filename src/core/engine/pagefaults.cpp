#include "engine/pagefaults.h"

namespace {

constexpr int MostLines = 100; // about one subject; also pages on a line
constexpr int MostNames = 8;   // of labels that share a fault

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
        Fault &fault = faults[*known];
        fault.last = page;
        if (fault.names.size() > MostNames)
            fault.names.last() = name;
        else if (fault.names.last() != name)
            fault.names += name;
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
    faults.push_back({page, page, text, {name}});
}

QStringList PageFaults::lines(const std::function<QString(int page)> &nameOf) const
{
    QStringList told;
    for (const Fault &fault : faults) {
        QStringList named = fault.names;
        if (named.first().isEmpty() && nameOf)
            named = {nameOf(fault.first), nameOf(fault.last)};
        const bool isRange = fault.names.first().isEmpty() || named.size() > MostNames;
        const QString names = !isRange                        ? named.join(QLatin1String(", "))
                              : named.first() == named.last() ? named.first()
                                                              : named.first() + QLatin1String(" a ") + named.last();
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
