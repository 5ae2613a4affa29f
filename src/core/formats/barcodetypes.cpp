/*
 * Describes the types of barcode: which characters and sizes they take, how they are filled up and
 * checked, and a sample of each. The rows are written once for a type, and allTypes() adds a copy
 * for every variant of another size. The lookup by name and the list of names both go through that
 * expanded list, so a new row or variant shows up in both. The lists are built at first use and
 * don't change afterwards, which keeps the references handed out valid.
 */
#include "formats/barcodetypes.h"

#include <vector>

namespace {

// This and the next five each tell whether a type takes a character; the rows refer to them in
// takes. They see one character at a time, so rules about length or position don't belong here.
bool digits(char16_t c)
{
    return c >= u'0' && c <= u'9';
}
bool bits(char16_t c)
{
    return c == u'0' || c == u'1';
}
bool code39(char16_t c)
{
    // Small letters pass as well as capitals, but of the signs just the blank, asterisk, hyphen
    // and point.
    return digits(c) || c == u' ' || c == u'*' || c == u'-' || c == u'.' || (c >= u'A' && c <= u'Z') ||
           (c >= u'a' && c <= u'z');
}
bool cmc7(char16_t c)
{
    // Capitals from A to E alone; small letters are refused.
    return digits(c) || c == u' ' || (c >= u'A' && c <= u'E');
}
bool code128a(char16_t c)
{
    // From the blank to the underscore without a gap, except for two characters that are left out:
    // the apostrophe between & and (, and the circumflex between ] and _.
    return (c >= u' ' && c <= u'&') || (c >= u'(' && c <= u']') || c == u'_';
}
bool code128b(char16_t c)
{
    // Adds the small letters and the signs { | } ~ to the above. The apostrophe and the circumflex
    // stay out, and so does the grave accent, which lies between the underscore and the a.
    return code128a(c) || (c >= u'a' && c <= u'~');
}

// A view and not a copy: the text must live on, as the literals in the rows do. It must also be
// plain Latin-1, since the bytes are taken one for one as characters.
QLatin1StringView latin(std::string_view text)
{
    return {text.data(), qsizetype(text.size())};
}

// Smallest and largest are the same, so one size remains. Types of variable length write their
// limits out, such as {2, 250, 2} for even sizes and {1, 249, 2} for odd ones.
constexpr NumberLimits fixed(int size)
{
    return {size, size, 1};
}

// clang-format off
const BarcodeType rows[] = {
    {.name = "Code39", .symbology = Symbology::Code39, .takes = code39, .sample = "*99999999*",
     .expects = u"Letras, algarismos, espaço, \"-\" e \".\", entre dois asteriscos: *ABC-123*",
     .kordex = "cod39", .variants{{"Code39_S", 0.7}}},
    {.name = "Code128a", .symbology = Symbology::Code128A, .takes = code128a, .sample = "9999999999",
     .expects = u"Letras maiúsculas, algarismos e sinais", .variants{{"Code128a_L", 1.6, 2}}},
    {.name = "Code128b", .symbology = Symbology::Code128B, .takes = code128b, .sample = "9999999999",
     .expects = u"Letras sem acento, algarismos e sinais", .variants{{"Code128b_L", 1.6, 2}}},
    {.name = "Code128c", .symbology = Symbology::Code128C, .takes = digits, .fill = BarcodeType::ZerosBefore,
     .sizes{2, 250, 2}, .sample = "9999999999", .expects = u"Algarismos, em quantidade par",
     .kordex = "cod128c", .variants{{"Code128c_L", 1.6, 2}}},
    {.name = "Cmc7", .symbology = Symbology::Cmc7, .takes = cmc7, .size = 16, .sample = "0123456789 ABCDE",
     .expects = u"Algarismos, espaço e as letras de A a E"},
    {.name = "ECTSymbol", .symbology = Symbology::Postal, .takes = digits, .size = 9, .sample = "9999999998",
     .expects = u"Os algarismos do CEP e o seu dígito verificador"},
    {.name = "ECTSymboldv", .symbology = Symbology::Postal, .takes = digits, .check = BarcodeType::AddedPlain,
     .size = 8, .sample = "999999999",
     .expects = u"Os algarismos do CEP; o dígito verificador é acrescentado"},
    {.name = "Ean13", .symbology = Symbology::Ean13, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 13,
     .check = BarcodeType::Last, .oddWeight = 1, .size = 13, .sizes = fixed(13), .sample = "7896012202586",
     .expects = u"13 algarismos, o último é o dígito verificador",
     .kordex = "ean13", .variants{{"Ean13_B"}}},
    {.name = "Ean13dv", .symbology = Symbology::Ean13, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 12,
     .check = BarcodeType::Added, .oddWeight = 1, .size = 12, .sizes = fixed(12), .sample = "789601220258",
     .expects = u"12 algarismos; o dígito verificador é acrescentado",
     .kordex = "ean13dv", .variants{{"Ean13dv_B"}}},
    {.name = "Ean8", .symbology = Symbology::Ean8, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 8,
     .check = BarcodeType::Last, .size = 8, .sizes = fixed(8), .sample = "78900226",
     .expects = u"8 algarismos, o último é o dígito verificador", .kordex = "ean8"},
    {.name = "Ean8dv", .symbology = Symbology::Ean8, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 7,
     .check = BarcodeType::Added, .size = 7, .sizes = fixed(7), .sample = "7890022",
     .expects = u"7 algarismos; o dígito verificador é acrescentado", .kordex = "ean8dv"},
    {.name = "Ean14", .symbology = Symbology::Ean14, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 14,
     .check = BarcodeType::Last, .size = 14, .sizes = fixed(14), .sample = "17896012202583",
     .expects = u"14 algarismos, o último é o dígito verificador", .kordex = "i25"},
    {.name = "Ean14dv", .symbology = Symbology::Ean14, .takes = digits, .fill = BarcodeType::ZerosBefore, .length = 13,
     .check = BarcodeType::Added, .size = 13, .sizes = fixed(13), .sample = "1789601220258",
     .expects = u"13 algarismos; o dígito verificador é acrescentado", .kordex = "i25dv"},
    {.name = "I25", .symbology = Symbology::Interleaved, .takes = digits, .fill = BarcodeType::ZerosBefore,
     .sizes{2, 250, 2}, .sample = "9999999999", .expects = u"Algarismos, em quantidade par",
     .kordex = "i25", .variants{{"I25_M", 1.5, 1.5}, {"I25_L", 2, 2}}},
    {.name = "I25dv", .symbology = Symbology::Interleaved, .takes = digits, .fill = BarcodeType::ZerosBefore,
     .check = BarcodeType::Added, .size = 9, .sizes{1, 249, 2}, .sample = "999999999",
     .expects = u"Algarismos, em quantidade ímpar; o dígito verificador é acrescentado",
     .kordex = "i25dv", .variants{{"I25dv_M", 1.5, 1.5}, {"I25dv_L", 2, 2}}},
    {.name = "Pdf417", .symbology = Symbology::Pdf417, .sample = "9999999999", .options = "2412010103",
     .expects = u"Qualquer texto"},
    {.name = "QrCode", .symbology = Symbology::QrCode, .sample = "9999999999", .options = "0000",
     .expects = u"Qualquer texto"},
    {.name = "DataMatrix", .symbology = Symbology::DataMatrix, .sample = "0000000000", .expects = u"Qualquer texto"},
    {.name = "BolhaCode6cpi", .symbology = Symbology::Bubbles, .takes = bits, .fill = BarcodeType::ZerosBehind,
     .sizes{1, 128, 1}, .sample = "1111111111", .expects = u"0 e 1, uma bolha para cada um: 1 é cheia"},
    {.name = "BolhaCode8cpi", .symbology = Symbology::Bubbles, .takes = bits, .fill = BarcodeType::ZerosBehind,
     .sizes{1, 128, 1}, .sample = "1111111111", .expects = u"0 e 1, uma bolha para cada um: 1 é cheia"},
};
// clang-format on

// With the variants behind the types that they belong to.
const std::vector<BarcodeType> &allTypes()
{
    // Built by the first call and then kept. Nothing may be added later: barcodeType() hands out
    // references to the elements, and a growing vector would move them.
    static const std::vector<BarcodeType> all = [] {
        std::vector<BarcodeType> types;
        for (const BarcodeType &row : rows) {
            types.push_back(row);
            for (const BarcodeType::Variant &variant : row.variants) {
                // The variants have a fixed number of places, and those that a row doesn't use
                // have no name. Without this test they would become types with an empty name.
                if (variant.name.empty())
                    continue;
                // A variant begins as a full copy of its row, so characters, limits, check digit
                // and sample are the same, and just the three values below differ. The row lies
                // outside the vector, so it stays where it is when the vector grows.
                types.push_back(row);
                types.back().name = variant.name;
                types.back().module = variant.module;
                types.back().objectWidth = variant.length;
            }
        }
        return types;
    }();
    return all;
}

} // namespace

// Finds a type by its full name; letters decides whether capitals matter. A name that isn't there
// gives an empty type instead of an error, and callers can tell it by testing the type itself, as
// unscannable() does.
const BarcodeType &barcodeType(QStringView name, Qt::CaseSensitivity letters)
{
    // Static, because a reference to it is returned.
    static const BarcodeType unknown;
    // Whatever follows the letter of a Code128 name is dropped, unless it begins with _L:
    // "Code128a_M" is looked up as "Code128a", and "Code128b_L2" as "Code128b_L". The cut shortens
    // the local view and leaves the caller's text alone.
    if (name.size() > 8 && name.startsWith(QLatin1StringView("Code128"), letters))
        name.truncate(name.mid(8, 2).compare(QLatin1StringView("_L"), letters) == 0 ? 10 : 8);
    // Goes through the types in turn; comparing the sizes first spares most of the text
    // comparisons.
    for (const BarcodeType &type : allTypes())
        if (name.size() == qsizetype(type.name.size()) && name.compare(latin(type.name), letters) == 0)
            return type;
    return unknown;
}

// The names in the order of the rows, each type followed by its variants: I25, I25_M, I25_L, then
// I25dv. Every name in it is found again by barcodeType().
const QStringList &barcodeTypes()
{
    // Made once, so callers get a reference to the same list and nothing is converted again.
    static const QStringList names = [] {
        QStringList all;
        for (const BarcodeType &type : allTypes())
            all += latin(type.name);
        return all;
    }();
    return names;
}
