#pragma once

#include "formats/fieldtype.h"

#include <QString>

#include <memory>

class MaskRule;

// How the values of a field are printed. The mask is read once; a value then costs one allocation, its result. Copies
// share the mask, and any number of threads may use it.
//
// Values come as the data file has them: Numeric as digits with a leading "-", Float with "." before the decimals,
// Date "ddmmyyyy", Time "hhnnss", DateTime "ddmmyyyyhhnnss".
class PrintMask
{
public:
    PrintMask() = default; // prints the value as it is
    // A BarCode field has no mask: its barcode type and size say how a value is completed.
    PrintMask(FieldType type, QStringView mask, QStringView barcodeType = {}, int size = 0);

    QString format(QStringView value) const;

private:
    std::shared_ptr<const MaskRule> rule;
};

// For whoever formats a single value. Masks that are used again are better kept as a PrintMask.
QString FormatByMask(QStringView type, QStringView barcodeType, QStringView mask, QStringView value, int size);
QString FormatStringMask(QStringView mask, QStringView value);
QString FormatNumericMask(QStringView mask, QStringView value);
QString FormatFloatMask(QStringView mask, QStringView value);
QString FormatDateMask(QStringView mask, QStringView value);
QString FormatTimeMask(QStringView mask, QStringView value);
QString FormatBarCodeValue(QStringView barcodeType, int size, QStringView value);

int CountDigitPlaceholders(QStringView mask); // of a Numeric mask

// One group of a String mask for several fields, "@" followed by the groups.
struct Tfd
{
    int size = 1;          // 1 to 255
    QChar alignment{u'L'}; // L, C or R
    int spacing = 1;       // blanks behind it
};
QList<Tfd> maskGroups(QStringView mask); // empty for a mask of another kind
