#pragma once

#include <QStringList>

#include <string_view>

// What is known of each type of barcode: a row each. A new one needs its row, and a new symbology what draws it in
// render.

enum class Symbology {
    Unknown,
    Code39,
    Code128A,
    Code128B,
    Code128C,
    Ean13,
    Ean8,
    Ean14,
    Interleaved,
    Postal,
    Bubbles,
    Cmc7,
    QrCode,
    DataMatrix,
    Pdf417
};

struct NumberLimits
{
    int least = 1, most = 255, step = 1;
    bool operator==(const NumberLimits &) const = default;
};

struct BarcodeType
{
    // The same bars in another width, or with other readable text.
    struct Variant
    {
        std::string_view name{};
        double module = 1, length = 1;
    };
    // How a value is completed before it is encoded.
    enum Fill { Unchanged, ZerosBefore, ZerosBehind };
    enum CheckDigit { None, Last, Added, AddedPlain }; // the last of the length's digits, or put behind them

    std::string_view name{};
    Symbology symbology = Symbology::Unknown;
    bool (*takes)(char16_t) = [](char16_t) { return true; };
    Fill fill = Unchanged;
    int length = 0; // 0: the size of the field
    CheckDigit check = None;
    int oddWeight = 3; // of the check digit, counted from the left; the even positions have the other of 1 and 3

    int size = 10; // of a new field, whose value is the sample
    NumberLimits sizes{};
    const char *sample = "", *options = "";
    const char16_t *expects = u"";
    const char *kordex = ""; // its command

    Variant variants[2] = {};
    double module = 1;      // width of a module in 1/96 inch
    double objectWidth = 1; // how much longer the object is than at one 1/96 inch a module

    explicit operator bool() const { return symbology != Symbology::Unknown; }
    bool isMatrix() const { return symbology == Symbology::QrCode || symbology == Symbology::DataMatrix; }
    bool isSymbol() const { return isMatrix() || symbology == Symbology::Pdf417; } // takes whole texts, has options
};

// By its stored name; of a Code 128 only the set and "_L" count. An unknown type admits and draws nothing.
const BarcodeType &barcodeType(QStringView name, Qt::CaseSensitivity letters = Qt::CaseSensitive);
// The thirty types that a field can have, in the order in which they are offered.
const QStringList &barcodeTypes();
