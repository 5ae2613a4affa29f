#include "output/textsearch.h"

#include "platform/imagecanvas.h"

#include <QThread>

#include <atomic>
#include <condition_variable>
#include <thread>

namespace {

// A text that stands in the data is not always drawn, or not in these letters.
bool isShown(PagePainter &painter, int page, const TextQuery &query, const QDateTime &runStart)
{
    const auto mayHold = painter.PageContainsText(page, query.text.trimmed(), query.variableOnly, runStart);
    if (!mayHold || !*mayHold)
        return false;
    QImage unseen(1, 1, QImage::Format_RGB32);
    ImageCanvas canvas(unseen, 96);
    PageView view;
    view.dpiX = view.dpiY = 96;
    view.runStart = runStart;
    const auto drawn = painter.DrawPage(page, view, canvas);
    return drawn && !drawn->searchHits.isEmpty();
}

} // namespace

void TextQuery::applyTo(RenderState &render) const
{
    render.SearchActive = !text.trimmed().isEmpty();
    render.SearchText = text;
    render.SearchWholeWord = wholeWords;
    render.SearchCaseSensitive = matchCase;
}

Result<int> findText(DocumentRun &document, const TextQuery &query, int from, const std::function<bool(int page)> &goOn)
{
    constexpr int PagesAtOnce = 64;
    constexpr std::chrono::milliseconds Turn(15);
    const int count = document.pageCount();
    if (query.text.trimmed().isEmpty() || from >= count)
        return -1;

    if (!goOn(from))
        return Error::givenUp();
    std::atomic<int> next = from, first = count;
    std::atomic<bool> stopped = false;
    std::mutex guard;
    std::condition_variable finished;
    const int threadCount = qBound(1, (count - from) / PagesAtOnce, QThread::idealThreadCount());
    int running = threadCount; // goes down while the last ones are still being started
    const auto search = [&] {
        PagePainter painter = document.painter();
        query.applyTo(painter.render);
        for (int start = next.fetch_add(PagesAtOnce); start < first && !stopped; start = next.fetch_add(PagesAtOnce))
            for (int page = start; page < qMin<int>(start + PagesAtOnce, first) && !stopped; ++page)
                if (isShown(painter, page, query, document.runStart)) {
                    int best = first;
                    while (page < best && !first.compare_exchange_weak(best, page)) {}
                }
        const std::lock_guard lock(guard);
        --running;
        finished.notify_one();
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i)
        threads.emplace_back(search);
    for (std::unique_lock lock(guard); !finished.wait_for(lock, Turn, [&] { return running == 0; });) {
        lock.unlock();
        if (!stopped && !goOn(qMin<int>(next, count) - 1))
            stopped = true;
        lock.lock();
    }
    for (std::thread &thread : threads)
        thread.join();
    if (stopped)
        return Error::givenUp();
    if (first == count && document.index().data->hasChanged())
        return Error{QStringLiteral("O Arquivo de Dados foi alterado durante a execução")};
    return first < count ? int(first) : -1;
}
