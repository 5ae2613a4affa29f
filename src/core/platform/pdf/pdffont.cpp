#include "pdf/pdffont.h"

#include "pdf/pdftext.h"

#include <QCryptographicHash>
#include <QTransform>
#include <QtEndian>

#include <hb-ot.h>
#include <hb-subset.h>

#include <span>

namespace {

using Characters = std::bitset<256>;

// The part of the font file that draws these characters; empty when it can't be had.
std::string subsetOf(const FontFace::Data &face, const Characters &characters)
{
    hb_subset_input_t *wanted = hb_subset_input_create_or_fail();
    if (!wanted)
        return {};
    const bool isCff = face.program == FontFace::Data::Program::Cff;
    hb_subset_input_set_flags(wanted, HB_SUBSET_FLAGS_NO_HINTING | (isCff ? HB_SUBSET_FLAGS_GLYPH_NAMES : 0));
    for (const char *table : {"name", "GSUB", "GPOS", "GDEF"})
        hb_set_add(hb_subset_input_set(wanted, HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, 4));
    hb_set_t *codes = hb_subset_input_unicode_set(wanted), *glyphs = hb_subset_input_glyph_set(wanted);
    for (size_t byte = 0; byte < 256; ++byte)
        if (characters[byte]) {
            hb_set_add(codes, ansiCharacter(uchar(byte)).unicode());
            hb_set_add(glyphs, face.glyphs[byte]);
        }
    hb_ot_var_axis_info_t axes[32];
    unsigned count = std::size(axes);
    hb_ot_var_get_axis_infos(face.face, 0, &count, axes);
    for (const auto &axis : std::span(axes, count)) // of a variable font only the wanted weight
        axis.tag == HB_OT_TAG_VAR_AXIS_WEIGHT
            ? hb_subset_input_pin_axis_location(wanted, face.face, axis.tag, face.weight)
            : hb_subset_input_pin_axis_to_default(wanted, face.face, axis.tag);
    // Some viewers draw the hard blank and the soft hyphen with the signs they look like.
    hb_set_add(codes, ' ');
    if (characters[0xAD])
        hb_set_add(codes, '-');

    std::string result;
    if (hb_face_t *subset = hb_subset_or_fail(face.face, wanted)) {
        hb_blob_t *file =
            isCff ? hb_face_reference_table(subset, HB_TAG('C', 'F', 'F', ' ')) : hb_face_reference_blob(subset);
        unsigned length = 0;
        const char *bytes = hb_blob_get_data(file, &length);
        result.assign(bytes, length);
        hb_blob_destroy(file);
        hb_face_destroy(subset);
    }
    hb_subset_input_destroy(wanted);
    return result;
}

// Characters by the names that the font's glyphs bear; empty when one has none.
std::string glyphNames(const FontFace::Data &face, const Characters &characters)
{
    PdfText names;
    for (size_t byte = 0; byte < 256; ++byte) {
        char name[64] = "";
        if (!characters[byte])
            continue;
        if (!hb_font_get_glyph_name(face.font, face.glyphs[byte], name, sizeof name) || !*name)
            return {};
        names << int(byte) << '/' << name << ' ';
    }
    return names.bytes;
}

// Subsets of one font bear different names, so that documents can be put together.
std::string subsetName(const FontFace::Data &face, const Characters &characters)
{
    const QByteArray hash = QCryptographicHash::hash(
        QByteArray::fromStdString(characters.to_string()) + face.postScriptName, QCryptographicHash::Sha1);
    std::string name;
    for (int i = 0; i < 6; ++i)
        name.push_back(char('A' + uchar(hash[i]) % 26));
    return name + "+" + face.postScriptName.toStdString();
}

struct Range
{
    int first = 255, last = 0;
};

Range rangeOf(const Characters &characters)
{
    Range range;
    for (int byte = 0; byte < 256; ++byte)
        if (characters[size_t(byte)]) {
            range.first = std::min(range.first, byte);
            range.last = byte;
        }
    return range;
}

void writeWidths(PdfText &text, const FontFace::Data &face, const Characters &characters, int perEm)
{
    const Range range = rangeOf(characters);
    text << "/FirstChar " << range.first << "/LastChar " << range.last << "/Widths[";
    for (int byte = range.first; byte <= range.last; ++byte) {
        const qint64 advance = characters[size_t(byte)] ? face.advances[size_t(byte)] : 0;
        text.decimal(scaleHalfEven(advance, perEm * 100LL, face.unitsPerEm), 2);
    }
    text << ']';
}

std::string descriptorOf(const FontFace::Data &face, const std::string &name, std::string_view fontFile)
{
    const auto perMille = [&](int units) { return int(scaleHalfEven(units, 1000, face.unitsPerEm)); };
    hb_blob_t *head = hb_face_reference_table(face.face, HB_TAG('h', 'e', 'a', 'd'));
    unsigned length = 0;
    const char *bytes = hb_blob_get_data(head, &length);
    PdfText text;
    text << "<</Type/FontDescriptor/FontName/" << name << "/Flags 32/FontBBox[";
    for (const unsigned offset : {36, 38, 40, 42})
        text << (length >= offset + 2 ? perMille(qFromBigEndian<qint16>(bytes + offset)) : 0);
    hb_blob_destroy(head);
    text << "]/ItalicAngle 0/Ascent " << perMille(face.ascent) << "/Descent " << -perMille(face.descent)
         << "/CapHeight " << perMille(face.ascent) * 3 / 4 << "/StemV 80" << fontFile << ">>";
    return text.bytes;
}

void writeProgram(PdfFile &file, int object, const PdfUses::Font &font, const std::string &subset,
                  const std::string &names)
{
    const FontFace::Data &face = font.face->data();
    const bool isCff = face.program == FontFace::Data::Program::Cff;
    const std::string name = subsetName(face, font.characters);
    const int program = file.number(), descriptor = file.number();
    PdfText kind, reference, text;
    if (isCff)
        kind << "/Subtype/Type1C";
    else
        kind << "/Length1 " << qint64(subset.size());
    file.writePacked(program, kind.bytes, subset);
    reference << (isCff ? "/FontFile3 " : "/FontFile2 ") << program << "0 R";
    file.collect(descriptor, descriptorOf(face, name, reference.bytes));
    text << "<</Type/Font/Subtype/" << (isCff ? "Type1" : "TrueType") << "/BaseFont/" << name << "/FontDescriptor "
         << descriptor << "0 R/Encoding";
    if (isCff)
        text << "<</Type/Encoding/Differences[" << names << "]>>";
    else
        text << "/WinAnsiEncoding";
    writeWidths(text, face, font.characters, 1000);
    text << ">>";
    file.collect(object, text.bytes);
}

std::string glyphProgram(const GlyphOutline &outline, int advance)
{
    QPainterPath shape;
    outline.addTo(shape, {});
    const QRect box = shape.boundingRect().toAlignedRect();
    PdfText text;
    text << advance << 0 << box.left() << box.top() << box.left() + box.width() << box.top() + box.height() << "d1\n";
    for (const GlyphOutline::Step &step : outline.steps) {
        const int points = step.kind == GlyphOutline::Curve ? 3 : 1;
        for (int i = 0; i < points; ++i)
            text << roundHalfAway(step.points[size_t(i)].x()) << roundHalfAway(step.points[size_t(i)].y());
        text << (step.kind == GlyphOutline::Move ? "m\n" : step.kind == GlyphOutline::Line ? "l\n" : "c\n");
    }
    if (!outline.steps.empty()) // a blank has nothing to fill
        text << "f\n";
    return text.bytes;
}

// A font that can't be embedded as it is: each character is a little drawing, and stays text all the same.
void writeOutlines(PdfFile &file, int object, const PdfUses::Font &font)
{
    const FontFace::Data &face = font.face->data();
    PdfText programs, names;
    for (size_t byte = 0; byte < 256; ++byte) {
        if (!font.characters[byte])
            continue;
        const int program = file.number();
        file.writePacked(program, "", glyphProgram(face.outlines()[byte], face.advances[byte]));
        char name[] = "/uni0000";
        std::snprintf(name, sizeof name, "/uni%04X", unsigned(ansiCharacter(uchar(byte)).unicode()));
        programs << name << ' ' << program << "0 R";
        names << int(byte) << name << ' ';
    }
    PdfText text;
    text << "<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/Resources<<>>/FontMatrix[";
    const qint64 unit = scaleHalfEven(1'000'000'000, 1, face.unitsPerEm);
    text.decimal(unit, 9) << "0 0 ";
    text.decimal(unit, 9) << "0 0]/CharProcs<<" << programs.bytes << ">>/Encoding<</Type/Encoding/Differences["
                          << names.bytes << "]>>";
    writeWidths(text, face, font.characters, face.unitsPerEm);
    text << ">>";
    file.collect(object, text.bytes);
}

} // namespace

void writePdfFont(PdfFile &file, int object, const PdfUses::Font &font)
{
    using Program = FontFace::Data::Program;
    const FontFace::Data &face = font.face->data();
    const std::string names = face.program == Program::Cff ? glyphNames(face, font.characters) : std::string();
    const bool canEmbed = face.program == Program::TrueType || !names.empty();
    const std::string subset = canEmbed ? subsetOf(face, font.characters) : std::string();
    if (subset.empty())
        writeOutlines(file, object, font);
    else
        writeProgram(file, object, font, subset, names);
}
