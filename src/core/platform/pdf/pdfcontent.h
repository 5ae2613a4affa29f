#pragma once

#include "fontdata.h"
#include "pdf/pdfpacker.h"

#include "platform/pdf.h"

#include <functional>
#include <map>
#include <mutex>
#include <unordered_map>

// A picture on its way into the file. Whoever meets it first packs it; its pixels go when it is written.
class PdfPicture
{
public:
    struct Key
    {
        quint64 first, second;
        bool operator==(const Key &) const = default;
    };

    PdfPicture(Key key, Picture picture, bool whiteIsClear)
        : key(key), source(std::move(picture)), whiteIsClear(whiteIsClear)
    {
    }
    PdfPicture(Key key, int object) : key(key), object(object) {}

    void pack(const PdfPacker &packer);
    void release();

    const Key key;
    int object = 0;      // its number in the file once it is written
    std::string entries; // of its dictionary
    std::string palette; // with text, which PdfEncryption wants in a stream: an object of its own
    std::string data;

private:
    std::once_flag packed;
    Picture source;
    bool whiteIsClear = false;
};

struct PdfFormat;
struct PdfRun;

// What content streams name, in the order of their first use: fonts /F0, /F1 ..., pictures /I0 ..., runs /X0 ...
// So the names don't depend on what other threads draw at the same time.
struct PdfUses
{
    struct Font
    {
        const FontFace *face;
        std::bitset<256> characters;
    };
    std::vector<Font> fonts;
    std::vector<std::shared_ptr<PdfPicture>> pictures;
    std::vector<std::shared_ptr<PdfRun>> runs;
};

// Objects that are in the file once and drawn wherever they are named.
struct PdfRun
{
    RunId id;
    const PdfFormat *format = nullptr;
    int object = 0;
    PdfStream content;
    bool isBlank = false;
    PdfUses uses;
};

// Where the pages of one size, resolution and origin put their dots. Lives as long as the export.
struct PdfFormat
{
    explicit PdfFormat(const PdfPage &sheet);

    PdfPage sheet;
    int foot = 0; // y of the lowest dot's lower edge; PDF counts upwards from it
    std::string mediaBox, toPoints;
};

// What all threads share while pages are drawn. Nothing here decides what the file looks like: it only saves drawing
// and packing the same thing twice.
class PdfKnown
{
public:
    std::shared_ptr<PdfRun> run(int objects, const PdfFormat &format) const; // of those that are on every page
    std::shared_ptr<PdfRun> add(std::shared_ptr<PdfRun> run);                // the one that was there first

    struct Met
    {
        std::shared_ptr<PdfPicture> picture;
        bool isNew;
    };
    Met picture(const Picture &picture, bool whiteIsClear);
    void written(const PdfPicture &picture);

private:
    mutable std::mutex mutex;
    std::map<std::pair<int, const PdfFormat *>, std::shared_ptr<PdfRun>> runs;
    struct Hash
    {
        size_t operator()(const PdfPicture::Key &key) const { return size_t(key.first); }
    };
    struct Entry
    {
        std::weak_ptr<PdfPicture> picture;
        int object = 0;
    };
    std::unordered_map<PdfPicture::Key, Entry, Hash> pictures;
};
