#pragma once

#include <QString>

// What people are told of a barcode type: "13 algarismos, ..."; empty for a type that is not known.
QString barcodeHint(QStringView type);

// Why no scanner reads the bars of a value, or an empty text. What is missing in front is filled with zeros.
QString unscannable(const QString &value, const QString &type);
