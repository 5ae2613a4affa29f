/*
 * Draws the pages of a source on several threads and writes them to one device as a single PCL
 * stream in page order. Each thread takes the next page number, draws on a canvas of its own and
 * leaves the result in a map guarded by a mutex. The calling thread draws too, and after each of
 * its pages passes those next in order to the writer, which adds the fonts, characters and sheet
 * settings not yet sent. A failed page, a failed write or a refusal from the progress callback
 * stops all threads.
 */
#include "drivers/pcljob.h"

#include "platform/files.h"

#include <QElapsedTimer>
#include <QIODevice>

#include <atomic>
#include <condition_variable>
#include <map>
#include <optional>
#include <thread>

namespace {

// Puts drawn pages behind each other, in order, and knows what the printer has been given.
class Writer
{
public:
    Writer(QIODevice &device, const PclOptions &options) : device(device), options(options) {}

    // Must run before the first page, as its reset comes first in the stream. Each mask is
    // recorded as a macro under its number, which page() later calls.
    bool start(const std::vector<PclMask> &masks)
    {
        out.reset();
        out.unit(options.dpi);
        out.rasterResolution(options.dpi);
        out.shades(options.dpi);
        if (options.copies > 1)
            out.put("\033&l", options.copies, "X");
        for (const PclMask &mask : masks) {
            out.put("\033&f", mask.number, "y0X");
            out.unit(options.dpi);
            out.rasterResolution(options.dpi);
            out.raster(mask.dots);
            out.put("\033&f1X").put("\033&f", mask.number, "y9X");
            if (!flush())
                return false;
        }
        return flush();
    }

    bool page(const PclSheet &on, const PclContent &content)
    {
        // Fonts go out ahead of the page's own commands, so that every number selected below is
        // already defined.
        std::vector<int> numbers;
        for (const PclContent::FontUse &use : content.fonts)
            numbers.push_back(give(use));
        if (sheet != on) {
            out.sheet(on, sheet ? &*sheet : nullptr);
            sheet = on;
        }
        if (content.mask > 0)
            out.put("\033&f", content.mask, "y3X");
        qsizetype done = 0;
        // Font numbers are known only here, so the commands are cut at each choice and the
        // selection put between. With 100 bytes and choices at 0 and 40, it sends a selection,
        // bytes 0 to 39, a selection, then bytes 40 to 99. The choices must be in ascending order
        // of their offsets.
        for (const PclContent::FontChoice &choice : content.choices) {
            out.put(QByteArrayView(content.commands).sliced(done, choice.at - done));
            out.put("\033(", numbers[size_t(choice.font)], "X");
            done = choice.at;
        }
        out.put(QByteArrayView(content.commands).sliced(done)).put("\f");
        return flush();
    }

    bool finish()
    {
        out.reset();
        return flush();
    }

private:
    struct Given
    {
        int number;
        std::bitset<256> characters;
    };

    // The font's number, after sending what the printer hasn't of it.
    int give(const PclContent::FontUse &use)
    {
        // The size is read before the insertion, so the first font gets 1. Fonts are told apart by
        // address: the same one at another address would be sent again.
        const auto [place, isNew] = fonts.try_emplace(use.font, Given{int(fonts.size()) + 1, {}});
        Given &given = place->second;
        // If A and B were sent and a page uses B and C, only C is missing.
        const std::bitset<256> missing = use.characters & ~given.characters;
        if (isNew || missing.any())
            out.put("\033*c", given.number, "D");
        if (isNew)
            out.put(use.font->header());
        for (int byte = 0; byte < 256 && missing.any(); ++byte)
            if (missing[size_t(byte)])
                out.put(use.font->character(uchar(byte)));
        given.characters |= missing;
        return given.number;
    }

    bool flush()
    {
        // A short write counts as failure, just as an error does.
        const bool isWhole = device.write(out.bytes) == out.bytes.size();
        out.bytes.resize(0);
        return isWhole;
    }

    QIODevice &device;
    const PclOptions &options;
    PclStream out;
    std::map<const PclFont *, Given> fonts;
    std::optional<PclSheet> sheet;
};

// Good for one run, since its counters and flags are not set back. Only the thread that called
// run() touches the writer, the clock and the count of written pages, so these need no lock.
class Job
{
public:
    Job(QIODevice &device, const PclSource &source, const PclOptions &options)
        : source(source), options(options), writer(device, options)
    {
    }

    Result<> run(const std::vector<PclMask> &masks)
    {
        const Error broken{QStringLiteral("Não foi possível gravar o arquivo de impressão")};
        if (!writer.start(masks))
            return broken;
        std::vector<std::thread> helpers;
        // Starts at 1 because the calling thread is one of the drawing threads.
        for (int i = 1; i < options.threads; ++i)
            helpers.emplace_back([this] { draw(false); });
        draw(true);
        // Helpers may still be drawing when the caller finds no more pages, so this waits for
        // theirs. After a failure it returns at once.
        if (!writeFinished(true))
            fail(-1, broken);
        {
            const std::scoped_lock lock(mutex);
            stopped = true;
            changed.notify_all();
        }
        // Joining comes before the look at the failure: a helper may still report one while it
        // ends, and afterwards it can be read without the lock.
        for (std::thread &helper : helpers)
            helper.join();
        if (failure)
            return *failure;
        if (written == 0)
            return Error{QStringLiteral("O documento não tem páginas")};
        // report() may have skipped the last count, so it is told here. This is also the last
        // chance to give up.
        if (source.progress && !source.progress(written))
            return Error::givenUp();
        return writer.finish() ? Result<>() : broken;
    }

private:
    struct Drawn
    {
        PclSheet sheet;
        PclContent content;
    };

    void draw(bool writes)
    {
        PclCanvas canvas(fonts, options.dpi);
        for (;;) {
            int number = 0;
            PclSheet sheet;
            {
                std::unique_lock lock(mutex);
                // Only helpers wait for room. The writing thread is the one that makes room, so if
                // it waited too, a full store could stay full for good. With 4 threads, helpers
                // pause at 64 waiting pages.
                if (!writes)
                    changed.wait(lock, [this] {
                        return stopped || (ready.size() < size_t(options.threads) * Window && waiting < WaitingBytes);
                    });
                // The source is asked for sheets under the lock, in ascending order from 0, but
                // draws without it, on several threads at once and in no fixed order.
                if (stopped || ended || !source.sheet(asked, sheet)) {
                    ended = true;
                    changed.notify_all();
                    return;
                }
                number = asked++;
            }
            canvas.startPage(sheet.area(options.dpi).size());
            if (auto drawn = source.draw(number, canvas); !drawn)
                return fail(number, drawn.error());
            PclContent content = canvas.finishPage();
            {
                const std::scoped_lock lock(mutex);
                // Counted before the move below, which may leave the commands empty.
                waiting += content.commands.size();
                ready.emplace(number, Drawn{sheet, std::move(content)});
                changed.notify_all();
            }
            if (writes && !writeFinished(false))
                return fail(-1, Error{QStringLiteral("Não foi possível gravar o arquivo de impressão")});
        }
    }

    // The pages that are next in order; all that were asked for when the drawing has ended.
    bool writeFinished(bool all)
    {
        for (;;) {
            Drawn next;
            {
                std::unique_lock lock(mutex);
                // Waits in short steps so that progress is told, and giving up noticed, while a
                // slow page is drawn. The lock is released around report(), which may call fail(),
                // and that takes the same mutex.
                while (all && !stopped && written < asked && !ready.contains(written)) {
                    changed.wait_for(lock, std::chrono::milliseconds(100));
                    lock.unlock();
                    report();
                    lock.lock();
                }
                const auto found = ready.find(written);
                // With pages 0 and 2 ready, 0 is written and 2 stays until 1 arrives. True
                // therefore means only that no write failed, not that everything is written.
                if (stopped || found == ready.end())
                    return true;
                next = std::move(found->second);
                waiting -= next.content.commands.size();
                ready.erase(found);
                changed.notify_all();
            }
            if (!writer.page(next.sheet, next.content))
                return false;
            ++written;
            report();
        }
    }

    void report()
    {
        // The clock isn't valid before its first start, so the first call always reports.
        if (!source.progress || (clock.isValid() && clock.elapsed() < 100))
            return;
        clock.start();
        if (!source.progress(written))
            fail(-1, Error::givenUp());
    }

    void fail(int page, const Error &error)
    {
        const std::scoped_lock lock(mutex);
        // The lowest page wins whichever thread fails first: if 7 fails and then 5, the error of 5
        // is kept. Errors that belong to no page come as -1 and go before those of pages.
        if (!failure || page < failedPage) {
            failure = error;
            failedPage = page;
        }
        stopped = true;
        changed.notify_all();
    }

    static constexpr size_t Window = 16; // pages that may wait for each thread
    // Checked before a page is begun, not when it is stored, so pages already being drawn can
    // exceed it.
    static constexpr qsizetype WaitingBytes = 64 << 20;

    const PclSource &source;
    const PclOptions &options;
    Writer writer;
    PclFonts fonts;
    QElapsedTimer clock;
    int written = 0;

    std::mutex mutex; // guards all that follows
    std::condition_variable changed;
    std::map<int, Drawn> ready;
    qsizetype waiting = 0; // bytes of what is ready
    int asked = 0;
    bool ended = false, stopped = false;
    std::optional<Error> failure;
    int failedPage = 0;
};

} // namespace

Result<> writePcl(QIODevice &device, const PclSource &source, const std::vector<PclMask> &masks,
                  const PclOptions &options)
{
    return Job(device, source, options).run(masks);
}

Result<> writePclFile(const QString &path, const PclSource &source, const std::vector<PclMask> &masks,
                      const PclOptions &options)
{
    return replaceFile(path, [&](QIODevice &device) { return writePcl(device, source, masks, options); });
}
