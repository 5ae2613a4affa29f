#pragma once

#include "platform/pdf.h"

#include <string>

// The standard security of PDF 2.0: AES with 256-bit keys. Strings need none, since they all lie in streams.
class PdfEncryption
{
public:
    explicit PdfEncryption(const PdfOptions &options);

    std::string dictionary;
    void apply(std::string &bytes) const; // to those of a stream

private:
    std::string key;
};
