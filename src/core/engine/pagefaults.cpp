#include "engine/pagefaults.h"

namespace {

constexpr int MostLines = 100; // about one subject; also pages on a line
constexpr int MostNames = 8;

} // namespace

void PageFaults::Pages::add(int page, const QString &name)
{
    last = page;
    if (names.size() <= MostNames && names.last() != name)
        names += name;
}

// "2 a 9 (Ana a Rui)"
QString PageFaults::Pages::text(const std::function<QString(int page)> &nameOf) const
{
    const auto range = [](const QString &from, const QString &to) {
        return from == to ? from : from + QLatin1String(" a ") + to;
    };
    const bool isLabels = !names.first().isEmpty();
    const QLatin1String others(names.size() > MostNames ? " e outros" : "");
    const QString named = isLabels ? names.first(qMin<qsizetype>(names.size(), MostNames)).join(u", ") + others
                          : nameOf ? range(nameOf(first), nameOf(last))
                                   : QString();
    return range(QString::number(first + 1), QString::number(last + 1)) +
           (named.isEmpty() ? named : QStringLiteral(" (%1)").arg(named));
}

void PageFaults::add(int page, const QString &text, const QString &about, const QString &name)
{
    const auto known = latest.constFind(text);
    if (known != latest.cend() && faults[*known].pages.last >= page - 1)
        return faults[*known].pages.add(page, name);
    const QString &of = about.isEmpty() ? text : about;
    Subject &subject = subjects[of];
    if (subject.lines == MostLines) {
        if (subject.more.empty())
            summedUp += of;
        if (!subject.more.empty() && subject.more.back().last >= page - 1)
            subject.more.back().add(page, name);
        else
            subject.more.push_back({page, page, {name}});
        return;
    }
    ++subject.lines;
    latest[text] = faults.size();
    faults.push_back({{page, page, {name}}, text});
}

QStringList PageFaults::lines(const std::function<QString(int page)> &nameOf) const
{
    QStringList told;
    for (const auto &[pages, text] : faults)
        told += (pages.first == pages.last ? QStringLiteral("Página ") : QStringLiteral("Páginas ")) +
                pages.text(nameOf) + QLatin1String(": ") + text;
    for (const QString &name : summedUp) {
        const Subject &subject = subjects[name];
        for (size_t i = 0; i < subject.more.size();) {
            QStringList pages;
            for (; i < subject.more.size() && pages.size() < MostLines; ++i)
                pages += subject.more[i].text(nameOf);
            told +=
                QStringLiteral("O mesmo problema em mais páginas - %1: %2").arg(name, pages.join(QLatin1String(", ")));
        }
    }
    return told;
}
