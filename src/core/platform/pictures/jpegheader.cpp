#include "pictures/jpegheader.h"

#include <QtEndian>

Result<JpegHeader> JpegHeader::read(const QByteArray &bytes)
{
    const Error damaged{QStringLiteral("A imagem JPEG está danificada e não pode ser lida")};
    JpegHeader header;
    const auto *data = reinterpret_cast<const uchar *>(bytes.constData());
    for (qsizetype at = 2; at + 4 <= bytes.size();) {
        if (data[at] != 0xFF)
            return damaged;
        const uchar marker = data[at + 1];
        if (marker == 0xFF) { // a fill byte
            ++at;
            continue;
        }
        if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD7)) { // markers without content
            at += 2;
            continue;
        }
        const qsizetype length = qFromBigEndian<quint16>(data + at + 2), content = at + 4;
        if (length < 2 || at + 2 + length > bytes.size())
            return damaged;
        if (marker == 0xEE && length >= 14 && bytes.mid(content, 5) == "Adobe")
            header.inverted = true;
        const bool isFrame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        if (isFrame) {
            if (length < 8)
                return damaged;
            header.size = {qFromBigEndian<quint16>(data + content + 3), qFromBigEndian<quint16>(data + content + 1)};
            header.components = data[content + 5];
            const bool known = header.components == 1 || header.components == 3 || header.components == 4;
            if (marker > 0xC2 || data[content] != 8 || !known)
                return Error{QStringLiteral("Este tipo de imagem JPEG não é suportado")};
            if (header.size.isEmpty())
                return damaged;
            header.inverted = header.inverted && header.components == 4;
            header.end = at + 2 + length;
            return header;
        }
        if (marker == 0xDA || marker == 0xD9) // pixels or the end, and no frame before them
            return damaged;
        at += 2 + length;
    }
    return damaged;
}
