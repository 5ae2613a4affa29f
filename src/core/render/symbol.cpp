#include "symbol.h"

#include "qrpattern.h"

#include <QVarLengthArray>
#include <QtEndian>

#include <memory>

#include <zint.h>

namespace {

struct Options
{
    int symbology;
    int first = -1, second = 0, third = 0; // their meaning depends on the symbology

    bool operator==(const Options &) const = default;
};

using MadeSymbol = std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)>;

Result<MadeSymbol> madeSymbol(QByteArrayView data, const Options &options)
{
    MadeSymbol symbol(ZBarcode_Create(), &ZBarcode_Delete);
    if (!symbol)
        return Error{QStringLiteral("memória insuficiente")};
    symbol->symbology = options.symbology;
    symbol->input_mode = DATA_MODE; // the bytes as they are
    symbol->option_1 = options.first;
    symbol->option_2 = options.second;
    symbol->option_3 = options.third;
    if (ZBarcode_Encode(symbol.get(), reinterpret_cast<const uchar *>(data.data()), int(data.size())) >= ZINT_ERROR)
        return Error{QStringLiteral("o valor não cabe no símbolo")};
    return symbol;
}

constexpr int qrPattern(int number) // as an option; the library's own choice is 0
{
    return (number + 1) << 8;
}

QrRows rowsOf(const zint_symbol &symbol)
{
    QrRows rows{};
    for (int y = 0; y < symbol.rows; ++y)
        rows[size_t(y)] = qFromLittleEndian<quint64>(symbol.encoded_data[y]) & ~0ull >> (64 - symbol.width);
    return rows;
}

// A QR Code shows its data under the best of eight patterns, and the library encodes them anew to try each. Two
// patterns differ in the same modules in all codes of one size, so one encoding is enough.
Result<MadeSymbol> madeQrCode(QByteArrayView data, Options options)
{
    constexpr int Patterns = 8, Sizes = 12; // from 21 modules on, in steps of four
    thread_local std::array<std::array<QrRows, Patterns>, Sizes> differences{};

    options.third = qrPattern(0);
    auto symbol = madeSymbol(data, options);
    if (!symbol)
        return symbol;
    const int size = (*symbol)->width;
    if (size > 64) { // rare
        options.third = 0;
        return madeSymbol(data, options);
    }
    const QrRows plain = rowsOf(**symbol);
    auto &known = differences[size_t(size - 17) / 4];
    if (known[1] == QrRows{})
        for (int pattern = 1; pattern < Patterns; ++pattern) {
            options.third = qrPattern(pattern);
            const auto other = madeSymbol(data, options);
            if (!other)
                return other.error();
            known[size_t(pattern)] = rowsOf(**other);
            for (size_t y = 0; y < plain.size(); ++y)
                known[size_t(pattern)][y] ^= plain[y];
        }

    QrRows best = plain;
    int least = qrPenalty(plain, size);
    for (size_t pattern = 1; pattern < Patterns; ++pattern) {
        QrRows rows = plain;
        for (size_t y = 0; y < rows.size(); ++y)
            rows[y] ^= known[pattern][y];
        if (const int penalty = qrPenalty(rows, size); penalty < least) {
            least = penalty;
            best = rows;
        }
    }
    for (int y = 0; y < size; ++y)
        qToLittleEndian<quint64>(best[size_t(y)], (*symbol)->encoded_data[y]);
    return symbol;
}

Result<Symbol> encode(QByteArrayView data, const Options &options)
{
    if (data.isEmpty())
        return Error{QStringLiteral("o valor está vazio")};
    const auto encoded = options.symbology == BARCODE_QRCODE ? madeQrCode(data, options) : madeSymbol(data, options);
    if (!encoded)
        return encoded.error();
    const MadeSymbol &made = *encoded;

    Symbol symbol{made->width, made->rows, {}};
    // The rectangle that begins in each column of the row above; an equal run below makes it longer.
    QVarLengthArray<int, 256> above(symbol.columns, -1);
    const auto isDark = [&](int x, int y) { return made->encoded_data[y][x >> 3] >> (x & 7) & 1; };
    for (int y = 0; y < symbol.rows; ++y) {
        for (int x = 0; x < symbol.columns;) {
            const int from = x;
            while (x < symbol.columns && isDark(x, y))
                ++x;
            if (x == from) {
                above[x++] = -1;
                continue;
            }
            int &index = above[from];
            if (index >= 0 && symbol.dark[size_t(index)].width() == x - from) {
                symbol.dark[size_t(index)].setBottom(y);
            } else {
                index = int(symbol.dark.size());
                symbol.dark.emplace_back(from, y, x - from, 1);
            }
            std::fill(above.begin() + from + 1, above.begin() + x, -1);
        }
    }
    return symbol;
}

// A page is drawn again after each edit and for each copy, and the search for the best pattern takes longest.
Result<Symbol> make(QByteArrayView data, const Options &options)
{
    struct Known
    {
        QByteArray data;
        Options options;
        Result<Symbol> symbol;
    };
    constexpr size_t Kept = 16;
    thread_local std::vector<Known> known;
    thread_local size_t oldest = 0;
    for (const Known &one : known)
        if (one.options == options && one.data == data)
            return one.symbol;
    Known made{data.toByteArray(), options, encode(data, options)};
    if (known.size() < Kept)
        return known.emplace_back(std::move(made)).symbol;
    oldest = (oldest + 1) % Kept;
    return (known[oldest] = std::move(made)).symbol;
}

} // namespace

Result<Symbol> makeQrCode(QByteArrayView data)
{
    return make(data, {BARCODE_QRCODE});
}

Result<Symbol> makeDataMatrix(QByteArrayView data)
{
    return make(data, {BARCODE_DATAMATRIX, -1, 0, DM_SQUARE});
}

Result<Symbol> makePdf417(QByteArrayView data, int rows, int dataColumns, int correctionLevel)
{
    auto symbol = make(data, {BARCODE_PDF417, correctionLevel, dataColumns, rows});
    if (symbol && (symbol->rows != rows || symbol->columns != 17 * dataColumns + 69))
        return Error{QStringLiteral("o valor precisa de mais linhas do que o símbolo tem")};
    return symbol;
}
