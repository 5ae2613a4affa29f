#pragma once

#include "formats/fieldtype.h"
#include "textbuffer.h"

#include <memory>

// A mask that was read; it never changes, so that many threads may use it.
class MaskRule
{
public:
    virtual ~MaskRule() = default;
    virtual void append(TextBuffer &to, QStringView value) const = 0;
};
using MaskPointer = std::shared_ptr<const MaskRule>;

MaskPointer stringMask(QStringView mask);
MaskPointer numericMask(QStringView mask);
MaskPointer floatMask(QStringView mask);
MaskPointer dateMask(QStringView mask);
MaskPointer timeMask(QStringView mask);
MaskPointer dateTimeMask(QStringView mask);
MaskPointer barcodeCompletion(QStringView barcodeType, int size);

// None for the types that are printed as they are.
MaskPointer maskFor(FieldType type, QStringView mask, QStringView barcodeType, int size);
