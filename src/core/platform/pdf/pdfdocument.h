#pragma once

#include "pdf/pdffont.h"

// So many pages are drawn, packed and written together.
struct PdfChunk
{
    static constexpr int Pages = 64;

    struct Page
    {
        const PdfFormat *format;
        PdfStream content; // packed in place
    };
    int number = 0, firstPage = 0;
    std::vector<Page> pages;
    PdfUses uses;
    size_t bytes = 0; // of its pages and the pictures that were packed with them
};

// Puts chunks into a file, in their order. All numbers are given here, so the bytes depend on the pages alone.
class PdfDocument
{
public:
    PdfDocument(QIODevice &device, const PdfOptions &options, PdfKnown &known, const PdfPacker &packer);

    Result<> write(PdfChunk &chunk);
    Result<> finish();

private:
    struct Node // of the page tree
    {
        int object, pages, resources;
        std::vector<int> children;
    };

    std::string resourcesOf(const PdfUses &uses);
    void writeRun(PdfRun &run);
    int writePageTree();

    const PdfOptions &options;
    PdfKnown &known;
    const PdfPacker &packer;
    PdfFile file;
    std::vector<std::pair<int, PdfUses::Font>> fonts; // with their numbers
    std::unordered_map<std::string, int> resources;   // equal ones are written once
    std::vector<Node> nodes;
    std::string mediaBox; // of the first page; others name theirs where it differs
};
