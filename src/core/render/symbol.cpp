#include "symbol.h"

#include <QVarLengthArray>

#include <memory>

#include <zint.h>

namespace {

struct Options
{
    int symbology;
    int first = -1, second = 0, third = 0; // their meaning depends on the symbology

    bool operator==(const Options &) const = default;
};

Result<Symbol> encode(QByteArrayView data, const Options &options)
{
    if (data.isEmpty())
        return Error{QStringLiteral("o valor está vazio")};
    const std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)> made(ZBarcode_Create(), &ZBarcode_Delete);
    if (!made)
        return Error{QStringLiteral("memória insuficiente")};
    made->symbology = options.symbology;
    made->input_mode = DATA_MODE; // the bytes as they are
    made->option_1 = options.first;
    made->option_2 = options.second;
    made->option_3 = options.third;
    if (ZBarcode_Encode(made.get(), reinterpret_cast<const uchar *>(data.data()), int(data.size())) >= ZINT_ERROR)
        return Error{QStringLiteral("o valor não cabe no símbolo")};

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
