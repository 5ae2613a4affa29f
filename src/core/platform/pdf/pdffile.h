#pragma once

#include "pdf/pdfencryption.h"
#include "pdf/pdfpacker.h"

#include "platform/result.h"

#include <deque>
#include <string>

class QIODevice;

// The objects of a PDF file, numbered and written in order; nothing but their places is kept.
class PdfFile
{
public:
    PdfFile(QIODevice &device, const PdfOptions &options, const PdfPacker &packer);

    int number() { return reserve(1); }
    int reserve(int count); // the first of so many in a row

    // Streams; the entries are those of the dictionary besides its length.
    void write(int object, std::string_view entries, std::string bytes);
    void writePacked(int object, std::string_view entries, std::string_view bytes);

    void writePlain(int object, std::string_view text); // readable without a password

    // Everything else goes into packed collections: many objects, one stream.
    void collect(int object, std::string_view text);
    void flushCollection();

    // Hands on what has gathered; from the first failure on nothing is written.
    Result<> flush();
    Result<> finish(int catalog, int info);

private:
    qint64 place() const { return sent + qint64(buffer.size()); }

    QIODevice &device;
    const PdfPacker &packer;
    std::string id;
    std::optional<PdfEncryption> encryption;
    int encryptionObject = 0;
    std::string buffer;
    qint64 sent = 0;
    std::optional<Error> failure;

    // Where object n lies: an offset, or (below zero) its collection and the place in it.
    std::deque<qint64> places{0};
    std::vector<int> collected;
    std::string collectedPlaces, collectedTexts;
};
