#include "pdf/pdfencryption.h"

#include "pdf/pdftext.h"

#include <QRandomGenerator>

#define POINTERHOLDER_TRANSITION 4 // the library warns without it
#include <qpdf/QPDF.hh>

#include <array>
#include <numeric>

namespace {

constexpr int Version = 2, Revision = 3, KeyBytes = 16;

std::string hex(std::string_view bytes)
{
    return QByteArray(bytes.data(), qsizetype(bytes.size())).toHex().toStdString();
}

} // namespace

PdfEncryption::PdfEncryption(const PdfOptions &options, const std::string &documentId)
{
    struct Right
    {
        bool allowed;
        int bits;
    };
    const Right rights[] = {
        {options.allowPrint, 1 << 2 | 1 << 11},
        {options.allowCopy, 1 << 4 | 1 << 9},
        {options.allowChange, 1 << 3 | 1 << 5 | 1 << 8 | 1 << 10},
    };
    permissions = int(0xFFFFF0C0);
    for (const Right &right : rights)
        if (right.allowed)
            permissions |= right.bits;

    // Without passwords everybody would open the document as its owner, and no permission would count.
    std::string ownerPassword = options.ownerPassword.toStdString();
    if (ownerPassword.empty() && options.userPassword.isEmpty())
        ownerPassword =
            options.documentId.isEmpty() ? std::to_string(QRandomGenerator::system()->generate64()) : hex(documentId);
    QPDF::compute_encryption_O_U(options.userPassword.constData(), ownerPassword.c_str(), Version, Revision, KeyBytes,
                                 permissions, true, documentId, owner, user);
    const QPDF::EncryptionData data(Version, Revision, KeyBytes, permissions, owner, user, {}, {}, {}, documentId,
                                    true);
    key = QPDF::compute_encryption_key(options.userPassword.toStdString(), data);
}

std::string PdfEncryption::dictionary() const
{
    PdfText text;
    text << "<</Filter/Standard/V " << Version << "/R " << Revision << "/Length " << KeyBytes * 8 << "/P "
         << permissions << "/O<" << hex(owner) << ">/U<" << hex(user) << ">>>";
    return text.bytes;
}

void PdfEncryption::apply(std::string &bytes, int object) const
{
    const std::string stream = QPDF::compute_data_key(key, object, 0, false, Version, Revision);
    std::array<unsigned char, 256> state;
    std::iota(state.begin(), state.end(), static_cast<unsigned char>(0));
    unsigned char a = 0, b = 0;
    for (size_t i = 0; i < 256; ++i) {
        b = static_cast<unsigned char>(b + state[i] + static_cast<unsigned char>(stream[i % stream.size()]));
        std::swap(state[i], state[b]);
    }
    b = 0;
    for (char &byte : bytes) {
        b = static_cast<unsigned char>(b + state[++a]);
        std::swap(state[a], state[b]);
        byte = char(byte ^ state[static_cast<unsigned char>(state[a] + state[b])]);
    }
}
