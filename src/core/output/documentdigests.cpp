#include "documentdigests.h"

#include "formats/datafile.h"
#include "platform/text.h"

#include <QCryptographicHash>
#include <QThread>
#include <QtEndian>

#include <atomic>
#include <thread>

namespace {

quint64 numberIn(QCryptographicHash &hash)
{
    return qFromBigEndian<quint64>(hash.resultView().constData());
}

// Adds a page without some lines of its records.
void addWithout(const QSet<int> &left, const PageLayout &layout, bool isFormatted, QByteArrayView block,
                QCryptographicHash &hash)
{
    int number = 0; // in its record
    while (!block.isEmpty()) {
        const qsizetype end = block.indexOf('\n');
        const QByteArrayView line = block.first(end < 0 ? block.size() : end + 1);
        block = block.sliced(line.size());
        const bool isValue = !isFormatted || !DataFile::isCommand(line);
        if (!isValue || !left.contains(number))
            hash.addData(line);
        if (!isValue)
            number = line.startsWith("@@") ? number : 0;
        else if (++number == layout.recordLines && !isFormatted)
            number = 0;
    }
}

} // namespace

quint64 digestOf(QByteArrayView bytes)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    hash.addData(bytes);
    return numberIn(hash);
}

std::vector<quint64> digestsOf(const DocumentRun &document, std::span<const PageRange> parts)
{
    constexpr size_t Some = 256;
    const ProjectLayout &project = document.layout();
    std::vector<QSet<int>> fromClock;
    for (const PageLayout &layout : project.pages)
        fromClock.push_back(document.linesFromClock().value(toAnsi(upper(layout.page.description))));
    std::vector<quint64> digests(parts.size());
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        PageBlocks blocks(document.index().data);
        QCryptographicHash hash(QCryptographicHash::Sha1);
        for (size_t first = next.fetch_add(Some); first < parts.size(); first = next.fetch_add(Some))
            for (size_t i = first; i < qMin(first + Some, parts.size()); ++i) {
                hash.reset();
                const TFileIndex *last = nullptr;
                for (int page = parts[i].first - 1; page < parts[i].last; ++page) {
                    const TFileIndex &entry = document.index()[page];
                    const bool isCopy = last && last->Offset == entry.Offset && last->Length == entry.Length;
                    last = &entry;
                    const auto block = isCopy ? Result<QByteArrayView>(QByteArrayView()) : blocks.read(entry);
                    if (!block) // told when the page is drawn
                        continue;
                    if (fromClock[entry.Page].isEmpty())
                        hash.addData(*block);
                    else
                        addWithout(fromClock[entry.Page], project.pages[entry.Page], project.isFormatted(), *block,
                                   hash);
                }
                digests[i] = numberIn(hash);
            }
    };
    std::vector<std::thread> helpers;
    for (size_t i = 1; i < qMin(size_t(qMax(1, QThread::idealThreadCount())), parts.size() / Some + 1); ++i)
        helpers.emplace_back(work);
    work();
    for (std::thread &helper : helpers)
        helper.join();
    return digests;
}
