#include "fontdata.h"

#include "platform/rounding.h"

#include <QFont>
#include <QFontDatabase>
#include <QHash>
#include <QRawFont>
#include <QtEndian>

#include <hb-ot.h>
#include <hb.h>

#include <algorithm>

namespace {

// Families that layouts name and machines lack. The first part found in the name decides, if its font is installed; the
// common families get fonts with the same widths, so that a text breaks at the same place everywhere.
struct Substitute
{
    const char *part;
    const char *family;
};
constexpr Substitute Substitutes[] = {
    {"calibri", "Carlito"},
    {"arial narrow", "Liberation Sans Narrow"},
    {"courier", "Liberation Mono"},
    // "Monotype Corsiva" is no typewriter.
    {"corsiva", "Liberation Serif"},
    {"mono", "Liberation Mono"},
    {"console", "Liberation Mono"},
    {"consolas", "Liberation Mono"},
    {"typewriter", "Liberation Mono"},
    {"terminal", "Liberation Mono"},
    {"fixed", "Liberation Mono"},
    {"ocr", "Liberation Mono"},
    {"sans", "Liberation Sans"},
    {"times", "Liberation Serif"},
    {"serif", "Liberation Serif"},
    {"roman", "Liberation Serif"},
    {"georgia", "Liberation Serif"},
    {"garamond", "Liberation Serif"},
    {"cambria", "Liberation Serif"},
    {"palatino", "Liberation Serif"},
    {"book", "Liberation Serif"},
    {"", "Liberation Sans"},
};

constexpr const char *Tables[] = {"head", "hhea", "maxp", "hmtx", "cmap", "OS/2", "post", "name", "loca", "glyf",
                                  "cvt ", "fpgm", "prep", "CFF ", "CFF2", "fvar", "avar", "gvar", "HVAR"};

qint16 shortAt(const QByteArray &table, int offset)
{
    return offset + 2 <= table.size() ? qFromBigEndian<qint16>(table.constData() + offset) : qint16(0);
}

// The font file as the system's font service gives it, without its path; null where it is no scalable font.
hb_face_t *openFace(const QRawFont &font)
{
    hb_face_t *parts = hb_face_builder_create();
    bool hasShapes = false;
    for (const char *name : Tables) {
        const QByteArray table = font.fontTable(name);
        if (table.isEmpty())
            continue;
        hasShapes = hasShapes || !qstrcmp(name, "glyf") || !qstrncmp(name, "CFF", 3);
        hb_blob_t *blob =
            hb_blob_create(table.constData(), uint(table.size()), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr);
        hb_face_builder_add_table(parts, hb_tag_from_string(name, 4), blob);
        hb_blob_destroy(blob);
    }
    hb_face_t *face = nullptr;
    if (hasShapes) {
        hb_blob_t *file = hb_face_reference_blob(parts);
        face = hb_face_create(file, 0);
        hb_blob_destroy(file);
        hb_face_make_immutable(face);
    }
    hb_face_destroy(parts);
    return face;
}

QRawFont rawFont(const QString &family, bool bold, bool italic)
{
    QFont font(family);
    font.setPixelSize(64);
    font.setBold(bold);
    font.setItalic(italic);
    return QRawFont::fromFont(font);
}

void readMetrics(FontFace::Data &data, const QRawFont &raw, bool bold, bool italic)
{
    data.unitsPerEm = std::max(1, int(hb_face_get_upem(data.face)));
    const QByteArray os2 = raw.fontTable("OS/2"), hhea = raw.fontTable("hhea"), post = raw.fontTable("post"),
                     head = raw.fontTable("head");
    data.ascent = os2.size() >= 78 ? shortAt(os2, 74) : shortAt(hhea, 4);
    data.descent = os2.size() >= 78 ? shortAt(os2, 76) : -shortAt(hhea, 6);
    data.ruleHeight = std::max<int>(shortAt(post, 10), data.unitsPerEm / 40);
    data.underlineTop = -shortAt(post, 8) - data.ruleHeight / 2;
    data.strikeOutRise = os2.size() >= 30 && shortAt(os2, 28) > 0 ? shortAt(os2, 28) : data.unitsPerEm / 4;

    const int style = shortAt(head, 44), weight = shortAt(os2, 4), selection = shortAt(os2, 62),
              rights = shortAt(os2, 8);
    hb_ot_var_axis_info_t axis;
    const bool hasWeights = hb_ot_var_find_axis_info(data.face, HB_OT_TAG_VAR_AXIS_WEIGHT, &axis);
    const bool isBold = hasWeights ? bold && axis.max_value >= 600 : (style & 1) || (selection & 0x20) || weight >= 600;
    const bool isItalic = (style & 2) || (selection & 0x201) || shortAt(post, 4) != 0;
    data.boldAdded = bold && !isBold;
    data.italicAdded = italic && !isItalic;
    data.hasStyle = bold == isBold && italic == isItalic;
    // Rights: 2 alone forbids embedding, 0x100 asks for the whole font, 0x200 allows bitmaps only.
    const bool allowed = (rights & 0xF) != 2 && !(rights & 0x300);
    if (allowed && !data.boldAdded && !data.italicAdded && raw.fontTable("CFF2").isEmpty())
        data.program =
            raw.fontTable("glyf").isEmpty() ? FontFace::Data::Program::Cff : FontFace::Data::Program::TrueType;
}

// False for a font without our letters.
bool readCharacters(FontFace::Data &data)
{
    const auto glyphOf = [&](int byte) {
        hb_codepoint_t glyph = 0;
        hb_font_get_nominal_glyph(data.font, ansiCharacter(uchar(byte)).unicode(), &glyph);
        return glyph;
    };
    const auto isMissing = [&](int byte) { // some fonts have a blank in the place of a letter
        hb_glyph_extents_t box;
        return glyphOf(byte) == 0 || (hb_font_get_glyph_extents(data.font, glyphOf(byte), &box) && box.width == 0);
    };
    for (int byte = 0; byte < 256; ++byte) {
        const char16_t code = ansiCharacter(uchar(byte)).unicode();
        uchar shown = uchar(byte);
        if (code < 0x20 || (code >= 0x7F && code < 0xA0))
            shown = ' ';
        else if (glyphOf(byte) == 0 && (byte == 0xA0 || byte == 0xAD))
            shown = byte == 0xA0 ? ' ' : '-';
        else if (QChar::decompositionTag(code) == QChar::Canonical && isMissing(byte))
            shown = uchar(QChar::decomposition(code)[0].unicode()); // without its accent, as everybody reads it
        data.shown[size_t(byte)] = shown;
        data.glyphs[size_t(byte)] = glyphOf(shown);
        data.advances[size_t(byte)] = hb_font_get_glyph_h_advance(data.font, data.glyphs[size_t(byte)]);
    }
    // A symbol font answers for letters, but its table has other codes; viewers look for the letters themselves.
    hb_set_t *codes = hb_set_create();
    hb_face_collect_unicodes(data.face, codes);
    if (!hb_set_has(codes, 'A') && data.program == FontFace::Data::Program::TrueType)
        data.program = FontFace::Data::Program::None;
    hb_set_destroy(codes);
    return data.glyphs['A'] != 0;
}

QByteArray postScriptName(hb_face_t *face)
{
    char name[128] = "";
    unsigned size = sizeof name;
    hb_ot_name_get_utf8(face, HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &size, name);
    QByteArray plain(name);
    plain.removeIf([](char c) { return !isalnum(uchar(c)) && c != '-'; });
    return plain.isEmpty() ? QByteArray("Font") : plain;
}

} // namespace

struct FontRegistry
{
    struct Known
    {
        QString name;
        bool bold, italic;
        const FontFace *face;
    };

    // Never destroyed: whoever draws while the program ends still finds its fonts.
    static FontRegistry &instance()
    {
        static FontRegistry *const registry = new FontRegistry;
        return *registry;
    }

    const FontFace &get(const QString &name, bool bold, bool italic)
    {
        const size_t hash = qHash(name) + 2 * bold + italic;
        const auto same = [&](const Known &known) {
            return known.bold == bold && known.italic == italic && known.name == name;
        };
        if (const Known *known = byName.find(hash, same))
            return *known->face;
        const std::scoped_lock lock(growing);
        if (const Known *known = byName.find(hash, same))
            return *known->face;
        return *byName.add(hash, {name, bold, italic, open(name, bold, italic)})->face;
    }

private:
    const FontFace *open(const QString &name, bool bold, bool italic)
    {
        const QString family = name.trimmed(), asked = family.toLower().section(QLatin1String(" ["), 0, 0);
        // Of several makers' fonts with one name, some lack a style, others are of a kind without usable outlines.
        QStringList families;
        if (QFontDatabase::hasFamily(family))
            families += family;
        for (const QString &known : QFontDatabase::families())
            if (known.startsWith(asked + QLatin1String(" ["), Qt::CaseInsensitive))
                families += known;
        const FontFace *best = nullptr;
        for (const QString &candidate : families)
            if (const FontFace *face = load(candidate, bold, italic); face && (!best || face->d->hasStyle)) {
                best = face;
                if (face->d->hasStyle)
                    break;
            }
        if (best)
            return best;
        for (const Substitute &substitute : Substitutes)
            if (asked.contains(QLatin1String(substitute.part)) &&
                (!*substitute.part || QFontDatabase::hasFamily(QLatin1String(substitute.family))))
                if (const FontFace *face = load(QLatin1String(substitute.family), bold, italic))
                    return face;
        return blank();
    }

    // Names that lead to one family share a face, so that a document embeds it once.
    const FontFace *load(const QString &family, bool bold, bool italic)
    {
        const QString key = family.toLower() + (bold ? u'b' : u' ') + (italic ? u'i' : u' ');
        if (const auto known = byFamily.constFind(key); known != byFamily.cend())
            return *known;
        const QRawFont raw = rawFont(family, bold, italic);
        hb_face_t *opened = raw.isValid() ? openFace(raw) : nullptr;
        if (!opened)
            return nullptr;
        auto *face = new FontFace;
        FontFace::Data &data = *face->d;
        data.face = opened;
        data.font = hb_font_create(opened);
        hb_font_set_scale(data.font, int(hb_face_get_upem(opened)), int(hb_face_get_upem(opened)));
        data.weight = bold ? 700 : 400;
        const hb_variation_t weight{HB_OT_TAG_VAR_AXIS_WEIGHT, data.weight};
        hb_font_set_variations(data.font, &weight, 1); // a variable font is thin by itself
        hb_font_make_immutable(data.font);
        readMetrics(data, raw, bold, italic);
        data.postScriptName = postScriptName(opened);
        if (bold && hb_ot_var_has_data(opened))
            data.postScriptName += "-Bold"; // another font than the plain one
        if (!readCharacters(data)) {
            delete face;
            return nullptr;
        }
        byFamily.insert(key, face);
        return face;
    }

    // A machine without any font: texts keep a width and stay invisible.
    const FontFace *blank()
    {
        if (!none) {
            none = new FontFace;
            FontFace::Data &data = *none->d;
            data.face = hb_face_get_empty();
            data.font = hb_font_get_empty();
            data.postScriptName = "None";
            data.ascent = 900;
            data.descent = 200;
            data.advances.fill(550);
        }
        return none;
    }

    std::mutex growing;
    GrowingTable<Known> byName;
    QHash<QString, const FontFace *> byFamily;
    FontFace *none = nullptr;
};

FontFace::FontFace() : d(std::make_unique<Data>()) {}
FontFace::~FontFace() = default;

FontFace::Data::~Data()
{
    hb_font_destroy(font);
    hb_face_destroy(face);
}

const GlyphSheet &FontFace::Data::sheet(int em, int degrees, bool shades) const
{
    const size_t hash = size_t(em) * 8 + size_t(degrees / 90) * 2 + shades;
    const auto same = [=](const Sheet &sheet) {
        return sheet.em == em && sheet.degrees == degrees && sheet.shades == shades;
    };
    if (const Sheet *known = sheets.find(hash, same))
        return *known->glyphs;
    const auto &shapes = outlines();
    const std::scoped_lock lock(growing);
    if (const Sheet *known = sheets.find(hash, same))
        return *known->glyphs;
    auto glyphs = std::make_unique<GlyphSheet>(shapes, double(em) / unitsPerEm, degrees, shades);
    return *sheets.add(hash, {em, degrees, shades, std::move(glyphs)})->glyphs;
}

const FontFace &FontFace::get(const QString &name, bool bold, bool italic)
{
    return FontRegistry::instance().get(name, bold, italic);
}

const SizedFont &SizedFont::get(const FontFace &face, int points, int dpi)
{
    const FontFace::Data &data = face.data();
    points = std::clamp(points, 1, 1638); // data files may ask for any size
    dpi = std::clamp(dpi, 1, 9600);
    const size_t hash = size_t(points) + size_t(dpi);
    const auto same = [=](const SizedFont &sized) { return sized.points == points && sized.dpi == dpi; };
    if (const SizedFont *known = data.sizes.find(hash, same))
        return *known;
    const std::scoped_lock lock(data.growing);
    if (const SizedFont *known = data.sizes.find(hash, same))
        return *known;
    SizedFont sized;
    sized.face = &face;
    sized.points = points;
    sized.dpi = dpi;
    sized.em = std::max(1, int(scaleHalfEven(points, dpi, 72)));
    const auto dots = [&](int units) { return int(scaleHalfEven(units, sized.em, data.unitsPerEm)); };
    sized.ascent = dots(data.ascent);
    sized.descent = dots(data.descent);
    sized.underlineTop = dots(data.underlineTop);
    sized.strikeOutRise = dots(data.strikeOutRise);
    sized.ruleHeight = std::max(1, dots(data.ruleHeight));
    std::ranges::transform(data.advances, sized.advances.begin(), dots);
    return *data.sizes.add(hash, sized);
}

int SizedFont::width(QStringView text) const
{
    int sum = 0;
    for (const QChar character : text)
        sum += advances[fontByte(character)];
    return sum;
}

int SizedFont::width(QChar character) const
{
    return advances[fontByte(character)];
}
