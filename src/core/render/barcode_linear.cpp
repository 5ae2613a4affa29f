#include "barcode_linear.h"

#include "platform/text.h"

#include <array>

namespace {

int digitOf(QChar character)
{
    return character >= u'0' && character <= u'9' ? character.unicode() - u'0' : -1;
}

struct Code39Pattern
{
    char character;
    const char *widths;
};
constexpr Code39Pattern code39[] = {
    {'0', "111331311"}, {'1', "311311113"}, {'2', "113311113"}, {'3', "313311111"}, {'4', "111331113"},
    {'5', "311331111"}, {'6', "113331111"}, {'7', "111311313"}, {'8', "311311311"}, {'9', "113311311"},
    {'A', "311113113"}, {'B', "113113113"}, {'C', "313113111"}, {'D', "111133113"}, {'E', "311133111"},
    {'F', "113133111"}, {'G', "111113313"}, {'H', "311113311"}, {'I', "113113311"}, {'J', "111133311"},
    {'K', "311111133"}, {'L', "113111133"}, {'M', "313111131"}, {'N', "111131133"}, {'O', "311131131"},
    {'P', "113131131"}, {'Q', "111111333"}, {'R', "311111331"}, {'S', "113111331"}, {'T', "111131331"},
    {'U', "331111113"}, {'V', "133111113"}, {'W', "333111111"}, {'X', "131131113"}, {'Y', "331131111"},
    {'Z', "133131111"}, {'-', "131111313"}, {'.', "331111311"}, {' ', "133111311"}, {'*', "131131311"},
};

// The datum brings its own start and stop characters ("*"); stored values rely on it.
void encodeCode39(QStringView data, LinearCode &code)
{
    static constexpr auto patterns = [] {
        std::array<const char *, 128> table{};
        for (const Code39Pattern &entry : code39)
            table[size_t(entry.character)] = entry.widths;
        return table;
    }();
    for (const QChar character : data) {
        const ushort letter = upper(character).unicode();
        const char *widths = letter < patterns.size() ? patterns[letter] : nullptr;
        if (!widths) {
            code.whole = false;
            continue;
        }
        code.bars.elements(widths);
        code.bars.space(1);
    }
}

// By value; 103 to 105 start the sets A, B and C.
constexpr const char *code128[] = {
    "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212", "221213", "221312",
    "231212", "112232", "122132", "122231", "113222", "123122", "123221", "223211", "221132", "221231", "213212",
    "223112", "312131", "311222", "321122", "321221", "312212", "322112", "322211", "212123", "212321", "232121",
    "111323", "131123", "131321", "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331",
    "132131", "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131", "311123",
    "311321", "331121", "312113", "312311", "332111", "314111", "221411", "431111", "111224", "111422", "121124",
    "121421", "141122", "141221", "112214", "112412", "122114", "122411", "142112", "142211", "241211", "221114",
    "413111", "241112", "134111", "111242", "121142", "121241", "114212", "124112", "124211", "411212", "421112",
    "421211", "212141", "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311",
    "113141", "114131", "311141", "411131", "211412", "211214", "211232",
};

bool encodeCode128(Symbology set, QStringView data, LinearCode &code)
{
    const int start = set == Symbology::Code128A ? 103 : set == Symbology::Code128B ? 104 : 105;
    int weight = 0, check = start;
    const auto add = [&](int value) {
        code.bars.elements(code128[value]);
        check = (check + value * ++weight) % 103;
    };
    code.bars.elements(code128[start]);
    if (set == Symbology::Code128C) {
        // An odd number of digits gets a leading zero.
        for (qsizetype i = data.size() % 2 == 0 ? 0 : -1; i < data.size(); i += 2) {
            const int tens = i < 0 ? 0 : digitOf(data[i]), units = digitOf(data[i + 1]);
            if (tens < 0 || units < 0)
                return false;
            add(tens * 10 + units);
        }
    } else {
        const ushort last = set == Symbology::Code128A ? '_' : '~';
        for (const QChar character : data) {
            const ushort letter = character.unicode();
            if (letter < ' ' || letter > last || letter == '\'' || letter == '^' || letter == '`')
                code.whole = false;
            else
                add(letter - ' ');
        }
    }
    code.bars.elements(code128[check]);
    code.bars.elements("2331112");
    return true;
}

// Space and bar in turn on the left side, bar and space on the right; the even ones are the left ones backwards.
constexpr const char *eanOdd[] = {"3211", "2221", "2122", "1411", "1132", "1231", "1114", "1312", "1213", "3112"};
constexpr const char *eanEven[] = {"1123", "1222", "2212", "1141", "2311", "1321", "4111", "2131", "3121", "2113"};
// Which of the six left digits are even, by the first digit of the number.
constexpr const char *eanParity[] = {"OOOOOO", "OOEOEE", "OOEEOE", "OOEEEO", "OEOOEE",
                                     "OEEOOE", "OEEEOO", "OEOEOE", "OEOEEO", "OEEOEO"};

void encodeEan(QStringView data, const char *parity, bool inDots, LinearCode &code)
{
    const auto half = [&](qsizetype from, qsizetype count, const char *sets) {
        const int start = code.bars.length();
        for (qsizetype i = 0; i < count; ++i) {
            const int digit = from + i < data.size() ? digitOf(data[from + i]) : -1;
            if (digit < 0) {
                code.whole = false;
                continue;
            }
            const char *widths = sets && sets[i] == 'E' ? eanEven[digit] : eanOdd[digit];
            for (bool dark = !sets; *widths; ++widths, dark = !dark) {
                const int width = *widths - '0';
                code.bars.element(inDots && width > 1 ? width + 1 : width, dark); // 1.3 times, rounded
            }
        }
        return Bars::Bar{start, code.bars.length()};
    };
    const qsizetype digits = qsizetype(qstrlen(parity)), first = digits == 6 ? 1 : 0;
    const char *guard = inDots ? "121" : "111";
    code.bars.elements(guard);
    code.left = half(first, digits, parity);
    code.bars.elements(inDots ? "21112" : "11111", false);
    code.right = half(first + digits, digits, nullptr);
    code.bars.elements(guard);
}

constexpr const char *interleaved[] = {"11331", "31113", "13113", "33111", "11313",
                                       "31311", "13311", "11133", "31131", "13131"};

bool encodeInterleaved(QStringView data, LinearCode &code)
{
    QVarLengthArray<int, 64> digits;
    const bool bank = isBankDatum(data);
    const qsizetype count = bank ? 44 : data.size();
    if (count % 2 != 0)
        digits.append(0);
    for (qsizetype i = 0; i < count; ++i) {
        // The bars leave out the check digit that follows each block of eleven.
        const int digit = digitOf(data[bank ? 2 + i + i / 11 : i]);
        if (digit < 0)
            return false;
        digits.append(digit);
    }
    code.bars.elements("1111");
    for (qsizetype i = 0; i < digits.size(); i += 2) {
        for (int element = 0; element < 5; ++element) {
            code.bars.bar(interleaved[digits[i]][element] - '0');
            code.bars.space(interleaved[digits[i + 1]][element] - '0');
        }
    }
    code.bars.elements("311");
    return true;
}

constexpr const char *postal[] = {"11000", "00011", "00101", "00110", "01001",
                                  "01010", "01100", "10001", "10010", "10100"};

void encodePostal(QStringView data, LinearCode &code)
{
    const auto position = [&](bool tall) {
        (tall ? code.bars : code.shortBars).bar(2);
        (tall ? code.shortBars : code.bars).space(2);
        code.bars.space(3);
        code.shortBars.space(3);
    };
    position(true);
    for (const QChar character : data) {
        const int digit = digitOf(character);
        for (int i = 0; digit >= 0 && i < 5; ++i) // a postal code may be written with a hyphen
            position(postal[digit][i] == '1');
    }
    position(true);
}

} // namespace

bool encodeLinear(Symbology symbology, QStringView data, bool eanInDots, LinearCode &code)
{
    switch (symbology) {
    case Symbology::Code39:
        encodeCode39(data, code);
        return true;
    case Symbology::Code128A:
    case Symbology::Code128B:
    case Symbology::Code128C:
        return encodeCode128(symbology, data, code);
    case Symbology::Ean13: {
        code.bars.space(eanInDots ? 10 : 8);
        const int first = data.isEmpty() ? -1 : digitOf(data[0]);
        encodeEan(data, eanParity[first < 0 ? 0 : first], eanInDots, code);
        return true;
    }
    case Symbology::Ean8:
        encodeEan(data, "OOOO", eanInDots, code);
        return true;
    case Symbology::Ean14:
    case Symbology::Interleaved:
        return encodeInterleaved(data, code);
    case Symbology::Postal:
        encodePostal(data, code);
        return true;
    case Symbology::Unknown: // the others are no lines
    case Symbology::Bubbles:
    case Symbology::Cmc7:
    case Symbology::QrCode:
    case Symbology::DataMatrix:
    case Symbology::Pdf417:
        break;
    }
    return true;
}
