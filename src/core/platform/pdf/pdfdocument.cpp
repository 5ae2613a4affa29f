#include "pdf/pdfdocument.h"

#include "pdf/pdftext.h"

#include <QDateTime>

PdfDocument::PdfDocument(QIODevice &device, const PdfOptions &options, PdfKnown &known, const PdfPacker &packer)
    : options(options), known(known), packer(packer), file(device, options, packer)
{
}

// The resource dictionary for what a stream uses; writes what the file doesn't hold yet.
std::string PdfDocument::resourcesOf(const PdfUses &uses)
{
    PdfText text;
    const auto entry = [&](char kind, size_t number, int object) {
        text << '/' << kind << int(number) << object << "0 R";
    };
    text << "<<";
    if (!uses.fonts.empty()) {
        text << "/Font<<";
        for (size_t i = 0; i < uses.fonts.size(); ++i) {
            const PdfUses::Font &font = uses.fonts[i];
            auto known = std::ranges::find_if(fonts, [&](const auto &entry) { return entry.second.face == font.face; });
            if (known == fonts.end())
                known = fonts.insert(fonts.end(), {file.number(), {font.face, {}}});
            known->second.characters |= font.characters;
            entry('F', i, known->first);
        }
        text << ">>";
    }
    if (uses.pictures.empty() && uses.runs.empty())
        return text.bytes + ">>";
    text << "/XObject<<";
    for (size_t i = 0; i < uses.pictures.size(); ++i) {
        PdfPicture &picture = *uses.pictures[i];
        if (picture.object == 0) {
            picture.pack(packer);
            if (!picture.palette.empty()) {
                const int space = file.number();
                file.collect(space, picture.palette);
                picture.entries += "/ColorSpace " + std::to_string(space) + " 0 R";
            }
            picture.object = file.number();
            file.write(picture.object, picture.entries, std::move(picture.data));
            picture.release();
            known.written(picture);
        }
        entry('I', i, picture.object);
    }
    for (size_t i = 0; i < uses.runs.size(); ++i) {
        PdfRun &run = *uses.runs[i];
        if (run.object == 0)
            writeRun(run);
        entry('X', i, run.object);
    }
    return text.bytes + ">>>>";
}

void PdfDocument::writeRun(PdfRun &run)
{
    const std::string used = resourcesOf(run.uses);
    const PdfFormat &format = *run.format;
    const PdfPage &sheet = format.sheet;
    run.object = file.number();
    PdfText text;
    // As large as the sheet, one dot more against rounding.
    text << "/Type/XObject/Subtype/Form/BBox[" << -sheet.origin.x() - 1
         << format.foot + sheet.origin.y() - int(scaleHalfEven(sheet.heightTenths, sheet.dpiY, 254)) - 1
         << int(scaleHalfEven(sheet.widthTenths, sheet.dpiX, 254)) - sheet.origin.x() + 1
         << format.foot + sheet.origin.y() + 1 << "]/Resources" << used << run.content.filter;
    file.write(run.object, text.bytes, std::move(run.content.bytes));
    run.content = {};
    run.uses = {};
}

Result<> PdfDocument::write(PdfChunk &chunk)
{
    const std::string used = resourcesOf(chunk.uses);
    int &shared = resources[used];
    if (shared == 0) {
        shared = file.number();
        file.collect(shared, used);
    }
    const int count = int(chunk.pages.size());
    const int contents = file.reserve(count), pages = file.reserve(count), node = file.number();
    for (int i = 0; i < count; ++i) {
        PdfChunk::Page &page = chunk.pages[size_t(i)];
        file.write(contents + i, page.content.filter, std::move(page.content.bytes));
        PdfText text;
        text << "<</Type/Page/Parent " << node << "0 R/Contents " << contents + i << "0 R";
        if (mediaBox.empty())
            mediaBox = page.format->mediaBox;
        if (page.format->mediaBox != mediaBox)
            text << "/MediaBox" << page.format->mediaBox;
        text << ">>";
        file.collect(pages + i, text.bytes);
    }
    nodes.push_back({node, count, shared, {}});
    for (int i = 0; i < count; ++i)
        nodes.back().children.push_back(pages + i);
    return file.flush();
}

// Nodes with at most 64 children each, up to one root.
int PdfDocument::writePageTree()
{
    constexpr size_t Children = 64;
    std::vector<Node> level = std::move(nodes);
    for (;;) {
        std::vector<Node> above;
        if (level.size() > 1)
            for (size_t i = 0; i < level.size(); i += Children)
                above.push_back({file.number(), 0, 0, {}});
        for (size_t i = 0; i < level.size(); ++i) {
            const Node &node = level[i];
            PdfText text;
            text << "<</Type/Pages/Count " << node.pages << "/Kids[";
            for (const int child : node.children)
                text << child << "0 R ";
            text << ']';
            if (node.resources)
                text << "/Resources " << node.resources << "0 R";
            if (above.empty()) {
                text << "/MediaBox" << mediaBox;
            } else {
                Node &parent = above[i / Children];
                parent.children.push_back(node.object);
                parent.pages += node.pages;
                text << "/Parent " << parent.object << "0 R";
            }
            text << ">>";
            file.collect(node.object, text.bytes);
        }
        if (above.empty())
            return level.front().object;
        level = std::move(above);
    }
}

Result<> PdfDocument::finish()
{
    for (const auto &[object, font] : fonts)
        writePdfFont(file, object, font);
    const int root = writePageTree(), catalog = file.number(), info = file.number();
    PdfText text;
    text << "<</Type/Catalog/Pages " << root << "0 R";
    if (options.encrypt) // 1.7 knows this encryption as an extension only
        text << "/Extensions<</ADBE<</BaseVersion/1.7/ExtensionLevel 8>>>>";
    text << ">>";
    file.writePlain(catalog, text.bytes); // common readers don't look for it among encrypted objects

    QByteArray title("\xFE\xFF"); // UTF-16, which says so itself
    for (const QChar c : options.title)
        title.append(char(c.unicode() >> 8)).append(char(c.unicode() & 0xFF));
    PdfText about;
    about << "<</Producer(Lumivarta)/Title<" << title.toHex().toStdString() << '>';
    if (options.documentId.isEmpty())
        about << "/CreationDate(D:"
              << QDateTime::currentDateTimeUtc().toString(QStringLiteral("yyyyMMddhhmmss")).toStdString() << "Z)";
    about << ">>";
    file.collect(info, about.bytes);
    return file.finish(catalog, info);
}
