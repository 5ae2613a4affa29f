#pragma once

#include <memory>
#include <string>
#include <string_view>

struct libdeflate_compressor;

// A stream as it stands in a file, and the dictionary entry that tells how to read it.
struct PdfStream
{
    std::string bytes;
    std::string_view filter;
};

// Packs streams at one level; one for each thread.
class PdfPacker
{
public:
    explicit PdfPacker(int level);

    // The dictionary entry that tells how to unpack, empty where nothing is packed.
    std::string_view filter() const;
    std::string pack(std::string_view bytes) const;
    // What a page shows. A short one stays as it is: to begin packing takes longer than to pack it, and saves little.
    PdfStream packContent(std::string bytes) const;

private:
    struct Free
    {
        void operator()(libdeflate_compressor *compressor) const;
    };
    std::unique_ptr<libdeflate_compressor, Free> compressor;
    mutable std::string room; // for the result, before its length is known
};
