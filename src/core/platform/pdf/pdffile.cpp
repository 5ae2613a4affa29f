#include "pdf/pdffile.h"

#include "pdf/pdftext.h"

#include <QIODevice>
#include <QUuid>

#include <array>

namespace {

constexpr size_t FlushSize = 1 << 20;
constexpr int CollectionSize = 200; // the place in a collection is one byte of the table

std::string documentIdOf(const PdfOptions &options)
{
    return (options.documentId.isEmpty() ? QUuid::createUuid().toRfc4122() : options.documentId).toStdString();
}

} // namespace

PdfFile::PdfFile(QIODevice &device, const PdfOptions &options, const PdfPacker &packer)
    : device(device), packer(packer), id(documentIdOf(options))
{
    buffer = "%PDF-1.7\n%\xE2\xE3\xCF\xD3\n"; // some readers refuse 2.0, and none needs it
    if (options.encrypt) {
        encryption.emplace(options);
        encryptionObject = number();
        writePlain(encryptionObject, encryption->dictionary);
    }
}

int PdfFile::reserve(int count)
{
    const int first = int(places.size());
    places.resize(places.size() + size_t(count));
    return first;
}

void PdfFile::write(int object, std::string_view entries, std::string bytes)
{
    if (encryption)
        encryption->apply(bytes);
    places[size_t(object)] = place();
    PdfText head;
    head << object << "0 obj\n<<" << entries << "/Length " << qint64(bytes.size());
    head.bytes.back() = '>';
    buffer.append(head.bytes).append(">stream\n").append(bytes).append("\nendstream\nendobj\n");
    if (buffer.size() > FlushSize)
        (void)flush(); // a failure is kept for the next one who asks
}

void PdfFile::writePacked(int object, std::string_view entries, std::string_view bytes)
{
    write(object, std::string(entries).append(packer.filter()), packer.pack(bytes));
}

void PdfFile::writePlain(int object, std::string_view text)
{
    places[size_t(object)] = place();
    PdfText head;
    head << object << "0 obj\n";
    buffer.append(head.bytes).append(text).append("\nendobj\n");
}

void PdfFile::collect(int object, std::string_view text)
{
    PdfText entry;
    entry << object << qint64(collectedTexts.size());
    collectedPlaces += entry.bytes;
    collectedTexts.append(text).push_back('\n');
    collected.push_back(object);
    if (collected.size() == CollectionSize)
        flushCollection();
}

void PdfFile::flushCollection()
{
    if (collected.empty())
        return;
    const int object = number();
    for (size_t i = 0; i < collected.size(); ++i)
        places[size_t(collected[i])] = -(qint64(object) << 8 | qint64(i));
    PdfText entries;
    entries << "/Type/ObjStm/N " << int(collected.size()) << "/First " << qint64(collectedPlaces.size());
    entries.bytes.pop_back();
    writePacked(object, entries.bytes, collectedPlaces + collectedTexts);
    collected.clear();
    collectedPlaces.clear();
    collectedTexts.clear();
}

Result<> PdfFile::flush()
{
    if (!failure && device.write(buffer.data(), qint64(buffer.size())) != qint64(buffer.size()))
        failure = Error{QStringLiteral("Não foi possível gravar o arquivo PDF: %1").arg(device.errorString())};
    sent += qint64(buffer.size());
    buffer.clear();
    return failure ? Result<>(*failure) : Result<>();
}

Result<> PdfFile::finish(int catalog, int info)
{
    flushCollection();
    const int table = number();
    const qint64 start = places[size_t(table)] = place();

    // Rows of kind, place and place in the collection. Each holds what it differs from the row before, which packs to
    // a fraction.
    constexpr size_t RowBytes = 8;
    std::array<char, RowBytes> last{};
    std::string rows;
    rows.reserve(places.size() * (RowBytes + 1));
    for (const qint64 where : places) {
        const bool isCollected = where < 0;
        const quint64 value = isCollected ? quint64(-where) >> 8 : quint64(where);
        std::array<char, RowBytes> row{};
        row[0] = char(isCollected ? 2 : where > 0 ? 1 : 0);
        for (size_t i = 0; i < 6; ++i)
            row[6 - i] = char(value >> (8 * i));
        row[7] = char(isCollected ? -where & 0xFF : 0);
        rows.push_back(2);
        for (size_t i = 0; i < RowBytes; ++i)
            rows.push_back(char(row[i] - last[i]));
        last = row;
    }
    PdfText head;
    const PdfPacker tablePacker(6); // the rows are meant for packing, whatever the document's level
    const std::string packed = tablePacker.pack(rows), hexId = QByteArray::fromStdString(id).toHex().toStdString();
    head << table << "0 obj\n<</Type/XRef/W[1 6 1]/Size " << qint64(places.size()) << "/Root " << catalog << "0 R/Info "
         << info << "0 R/ID[<" << hexId << "><" << hexId << ">]";
    if (encryption)
        head << "/Encrypt " << encryptionObject << "0 R";
    head << tablePacker.filter() << "/DecodeParms<</Predictor 12/Columns 8>>/Length " << qint64(packed.size());
    head << ">>stream\n";
    buffer.append(head.bytes).append(packed).append("\nendstream\nendobj\nstartxref\n");
    buffer.append(std::to_string(start)).append("\n%%EOF\n");
    return flush();
}
