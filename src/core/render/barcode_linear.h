#pragma once

#include "barcode_types.h"

#include <QVarLengthArray>

// The bars of a linear symbol, counted in modules from its start.
class Bars
{
public:
    struct Bar
    {
        int from, to;
    };

    void bar(int width)
    {
        bars.append({modules, modules + width});
        modules += width;
    }
    void space(int width) { modules += width; }
    // Widths of bars and spaces in turn, one digit each.
    void elements(const char *widths, bool dark = true)
    {
        for (; *widths; ++widths, dark = !dark)
            element(*widths - '0', dark);
    }
    void element(int width, bool dark) { dark ? bar(width) : space(width); }

    int length() const { return modules; }
    auto begin() const { return bars.begin(); }
    auto end() const { return bars.end(); }
    qsizetype size() const { return bars.size(); }

private:
    QVarLengthArray<Bar, 256> bars;
    int modules = 0;
};

struct LinearCode
{
    Bars bars;                 // over the whole thickness
    Bars shortBars;            // of the postal code
    Bars::Bar left{}, right{}; // the two halves of an EAN number
    bool whole = true;         // false when characters without a pattern were left out
};

// False when the datum can't be encoded at all. An EAN code can be had in dots of a rough canvas: modules 1.3 dots wide
// are read only where each bar and each space is rounded by itself.
bool encodeLinear(Symbology symbology, QStringView data, bool eanInDots, LinearCode &code);

// Where a module begins on the canvas, in dots from the start of the symbol.
struct ModuleEdge
{
    int tenths; // of a dot, the width of a module
    int operator()(int module) const { return int(scaleHalfEven(module, tenths, 10)); }
};

// The digits beside the bars of EAN codes and bank slips.
void drawBarcodeText(RenderState &state, const BarcodeType &type, const TobCodBar &bar, QSize box,
                     const LinearCode &code, ModuleEdge edge, Canvas &canvas);
