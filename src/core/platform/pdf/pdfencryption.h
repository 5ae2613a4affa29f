#pragma once

#include "platform/pdf.h"

#include <string>

// The standard security of PDF with 128-bit keys. It changes the bytes of streams in place; strings need none, since
// they all lie in streams.
class PdfEncryption
{
public:
    PdfEncryption(const PdfOptions &options, const std::string &documentId);

    std::string dictionary() const;
    void apply(std::string &bytes, int object) const;

private:
    int permissions = 0;
    std::string owner, user, key;
};
