#include "pdf/pdfpacker.h"

#include <libdeflate.h>

#include <algorithm>

PdfPacker::PdfPacker(int level) : compressor(level > 0 ? libdeflate_alloc_compressor(std::min(level, 12)) : nullptr) {}

void PdfPacker::Free::operator()(libdeflate_compressor *compressor) const
{
    libdeflate_free_compressor(compressor);
}

std::string_view PdfPacker::filter() const
{
    return compressor ? "/Filter/FlateDecode" : "";
}

PdfStream PdfPacker::packContent(std::string bytes) const
{
    constexpr size_t Shortest = 512;
    if (bytes.size() < Shortest)
        return {std::move(bytes), {}};
    return {pack(bytes), filter()};
}

std::string PdfPacker::pack(std::string_view bytes) const
{
    if (!compressor)
        return std::string(bytes);
    const size_t enough = libdeflate_zlib_compress_bound(compressor.get(), bytes.size());
    if (room.size() < enough)
        room.resize(enough);
    return room.substr(0, libdeflate_zlib_compress(compressor.get(), bytes.data(), bytes.size(), room.data(), enough));
}
