#include "platform/pdf.h"

#include "pdf/pdfcanvas.h"
#include "pdf/pdfdocument.h"

#include "platform/files.h"

#include <QElapsedTimer>

#include <condition_variable>
#include <thread>

namespace {

// The calling thread asks for pages, writes, and reports progress; where drawing is safe on one thread only, that
// thread draws too. The others pack, or draw and pack whole chunks.
class Export
{
public:
    Export(QIODevice &device, const PdfSource &source, const PdfOptions &options)
        : source(source), options(options), packer(options.compression), document(device, options, known, packer)
    {
        clock.start();
    }

    Result<> run()
    {
        std::vector<std::thread> helpers;
        for (int i = 1; i < options.threads; ++i)
            helpers.emplace_back([this] { source.parallel ? drawBesides() : packBesides(); });
        work();
        stop();
        for (std::thread &helper : helpers)
            helper.join();
        if (failure)
            return *failure;
        if (pagesAsked == 0)
            return Error{QStringLiteral("O documento não tem páginas")};
        if (source.progress && !source.progress(pagesDrawn))
            return Error::givenUp();
        return document.finish();
    }

private:
    using ChunkPointer = std::unique_ptr<PdfChunk>;
    using Job = std::function<void(const PdfPacker &)>;

    void work()
    {
        const bool alone = source.parallel || options.threads <= 1;
        while (!stopped) {
            ChunkPointer chunk = nextChunk();
            if (!chunk)
                break;
            if (alone) {
                drawAndPack(std::move(chunk), packer);
            } else {
                draw(*chunk, packer,
                     [this](auto picture) { later([picture](const PdfPacker &packer) { picture->pack(packer); }); });
                later([this, chunk = std::make_shared<ChunkPointer>(std::move(chunk))](const PdfPacker &packer) {
                    pack(**chunk, packer);
                    finished(std::move(*chunk));
                });
            }
            writeFinished();
        }
        // The rest: what waits is packed here too.
        std::unique_lock lock(mutex);
        while (!stopped && written < chunksAsked) {
            if (ready.contains(written)) {
                lock.unlock();
                writeFinished();
                lock.lock();
            } else if (!jobs.empty()) {
                runJob(lock, packer);
            } else {
                changed.wait(lock);
            }
        }
    }

    // The next pages, in order, whichever thread asks; null at the end.
    ChunkPointer nextChunk()
    {
        const std::scoped_lock lock(asking);
        if (ended)
            return nullptr;
        auto chunk = std::make_unique<PdfChunk>();
        chunk->number = chunksAsked;
        chunk->firstPage = pagesAsked;
        while (chunk->pages.size() < PdfChunk::Pages) {
            PdfPage sheet;
            if (!source.sheet(pagesAsked, sheet)) {
                ended = true;
                break;
            }
            ++pagesAsked;
            chunk->pages.push_back({formatOf(sheet), {}});
        }
        if (chunk->pages.empty())
            return nullptr;
        ++chunksAsked;
        return chunk;
    }

    const PdfFormat *formatOf(const PdfPage &sheet)
    {
        const auto known =
            std::ranges::find_if(formats, [&](const PdfFormat &format) { return format.sheet == sheet; });
        return known != formats.end() ? &*known : &formats.emplace_back(sheet);
    }

    void draw(PdfChunk &chunk, const PdfPacker &packer, PdfCanvas::PackPicture packPicture)
    {
        const bool reports = std::this_thread::get_id() == caller;
        const bool isLong = chunk.pages.size() == PdfChunk::Pages; // many pages will use what is kept
        PdfCanvas canvas(known, packer, std::move(packPicture), isLong ? 1 : 3);
        for (size_t i = 0; i < chunk.pages.size() && !stopped; ++i) {
            canvas.startPage(*chunk.pages[i].format);
            if (auto drawn = source.draw(chunk.firstPage + int(i), canvas); !drawn) {
                fail(chunk.firstPage + int(i), drawn.error());
                return;
            }
            chunk.pages[i].content.bytes = canvas.finishPage();
            ++pagesDrawn;
            if (reports)
                report();
        }
        chunk.uses = canvas.takeUses();
    }

    static void pack(PdfChunk &chunk, const PdfPacker &packer)
    {
        for (PdfChunk::Page &page : chunk.pages) {
            page.content = packer.packContent(std::move(page.content.bytes));
            chunk.bytes += page.content.bytes.size();
        }
    }

    void drawAndPack(ChunkPointer chunk, const PdfPacker &packer)
    {
        draw(*chunk, packer, [&](auto picture) {
            picture->pack(packer);
            chunk->bytes += picture->data.size();
        });
        pack(*chunk, packer);
        finished(std::move(chunk));
    }

    // A window that shows the progress must neither stand still nor cost more than the pages.
    void report()
    {
        if (!source.progress || clock.elapsed() < 100)
            return;
        if (!source.progress(pagesDrawn))
            fail(-1, Error::givenUp());
        clock.restart();
    }

    void fail(int page, const Error &error)
    {
        const std::scoped_lock lock(mutex);
        if (!failure || page < failedPage) {
            failure = error;
            failedPage = page;
        }
        stopped = true;
        changed.notify_all();
    }

    void stop()
    {
        const std::scoped_lock lock(mutex);
        stopped = true;
        changed.notify_all();
    }

    void finished(ChunkPointer chunk)
    {
        const std::scoped_lock lock(mutex);
        const int number = chunk->number;
        waitingBytes += chunk->bytes;
        ready.emplace(number, std::move(chunk));
        changed.notify_all();
    }

    void writeFinished()
    {
        for (;;) {
            ChunkPointer chunk;
            {
                const std::scoped_lock lock(mutex);
                const auto next = ready.find(written);
                if (stopped || next == ready.end())
                    return;
                chunk = std::move(next->second);
                ready.erase(next);
                waitingBytes -= chunk->bytes;
            }
            const auto done = document.write(*chunk);
            if (!done)
                return fail(chunk->firstPage, done.error());
            const std::scoped_lock lock(mutex);
            ++written;
            changed.notify_all();
        }
    }

    // Leaves a job to the helpers; when they are behind, the caller does one itself, so that little waits in memory.
    void later(Job job)
    {
        std::unique_lock lock(mutex);
        jobs.push_back(std::move(job));
        changed.notify_all();
        if (jobs.size() > size_t(options.threads) * Window)
            runJob(lock, packer);
    }

    void runJob(std::unique_lock<std::mutex> &lock, const PdfPacker &packer)
    {
        const Job job = std::move(jobs.front());
        jobs.pop_front();
        lock.unlock();
        job(packer);
        lock.lock();
    }

    void packBesides()
    {
        const PdfPacker packer(options.compression);
        std::unique_lock lock(mutex);
        for (;;) {
            changed.wait(lock, [this] { return stopped || !jobs.empty(); });
            if (stopped)
                return;
            runJob(lock, packer);
        }
    }

    void drawBesides()
    {
        const PdfPacker packer(options.compression);
        for (;;) {
            {
                std::unique_lock lock(mutex);
                changed.wait(lock, [this] {
                    return stopped || (ready.size() < size_t(options.threads) * Window && waitingBytes < WaitingBytes);
                });
            }
            ChunkPointer chunk = stopped ? nullptr : nextChunk();
            if (!chunk)
                return;
            drawAndPack(std::move(chunk), packer);
        }
    }

    static constexpr size_t Window = 4; // chunks that may wait for each thread
    static constexpr size_t WaitingBytes = 64 << 20;

    const PdfSource &source;
    const PdfOptions &options;
    const std::thread::id caller = std::this_thread::get_id();
    PdfKnown known;
    const PdfPacker packer;
    PdfDocument document;
    QElapsedTimer clock;

    std::mutex asking; // guards the source's sheets and what belongs to them
    std::deque<PdfFormat> formats;
    int pagesAsked = 0;
    std::atomic<int> chunksAsked = 0;
    bool ended = false;

    std::mutex mutex; // guards all that follows
    std::condition_variable changed;
    std::deque<Job> jobs;
    std::map<int, ChunkPointer> ready;
    size_t waitingBytes = 0; // of what is ready
    int written = 0;
    std::optional<Error> failure;
    int failedPage = 0;
    std::atomic<bool> stopped = false;
    std::atomic<int> pagesDrawn = 0;
};

} // namespace

Result<> writePdf(QIODevice &device, const PdfSource &source, const PdfOptions &options)
{
    return Export(device, source, options).run();
}

Result<> writePdfFile(const QString &path, const PdfSource &source, const PdfOptions &options)
{
    return replaceFile(path, [&](QIODevice &device) { return writePdf(device, source, options); });
}
