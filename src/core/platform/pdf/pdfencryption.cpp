#include "pdf/pdfencryption.h"

#include "pdf/pdftext.h"

#include <QRandomGenerator>

#define POINTERHOLDER_TRANSITION 4 // the library warns without it
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFCryptoProvider.hh>

PdfEncryption::PdfEncryption(const PdfOptions &options)
{
    int permissions = int(0xFFFFF0C0);
    if (options.allowPrint)
        permissions |= 1 << 2 | 1 << 11;
    if (options.allowCopy)
        permissions |= 1 << 4 | 1 << 9;
    if (options.allowChange)
        permissions |= 1 << 3 | 1 << 5 | 1 << 8 | 1 << 10;

    // With an empty one everybody would open the document, and as its owner.
    const QByteArray ownerPassword = options.ownerPassword.isEmpty()
                                         ? QByteArray::number(QRandomGenerator::system()->generate64())
                                         : options.ownerPassword;
    std::string owner, user, ownerKey, userKey, sealedPermissions;
    QPDF::compute_encryption_parameters_V5(options.userPassword.constData(), ownerPassword.constData(), 5, 6, 32,
                                           permissions, true, {}, key, owner, user, ownerKey, userKey,
                                           sealedPermissions);
    const auto hex = [](const std::string &bytes) { return QByteArray::fromStdString(bytes).toHex().toStdString(); };
    PdfText text;
    text << "<</Filter/Standard/V 5/R 6/Length 256/P " << permissions
         << "/CF<</StdCF<</CFM/AESV3/Length 32>>>>/StmF/StdCF/StrF/StdCF/O<" << hex(owner) << ">/U<" << hex(user)
         << ">/OE<" << hex(ownerKey) << ">/UE<" << hex(userKey) << ">/Perms<" << hex(sealedPermissions) << ">>>";
    dictionary = std::move(text.bytes);
}

void PdfEncryption::apply(std::string &bytes) const
{
    constexpr size_t Block = QPDFCryptoImpl::rijndael_buf_size;
    const auto cipher = QPDFCryptoProvider::getImpl();
    unsigned char start[Block]; // random, and in front of the stream; the cipher may change it
    cipher->provideRandomData(start, Block);
    const size_t rest = Block - bytes.size() % Block;
    bytes.append(rest, char(rest)).insert(0, reinterpret_cast<const char *>(start), Block);
    cipher->rijndael_init(true, reinterpret_cast<const unsigned char *>(key.data()), key.size(), true, start);
    auto *const blocks = reinterpret_cast<unsigned char *>(bytes.data());
    for (size_t at = Block; at < bytes.size(); at += Block)
        cipher->rijndael_process(blocks + at, blocks + at);
    cipher->rijndael_finalize();
}
