#pragma once

#include "formats/fieldtype.h"

#include <QStringList>

#include <optional>

// Values of data fields: their canonical texts, and what fits a type.

// "ddmmyyyy" and "hhnnss" in the first 8 and 6 characters. Every fourth year is a leap year.
bool isDate(QStringView text);
bool isTime(QStringView text);

// A date that is written year first at the beginning of a text, "20101231" or "2010-12-31", becomes "31122010"; any
// other text stays. The year lies from 1900 to 2099: with the day first, as data files have them, such digits would
// mean a year before 1232.
QString withDayFirst(const QString &text);

// As a data file is checked when it's loaded: digits alone, an empty text fails.
bool IsValidDateText(QStringView text);
bool IsValidTimeText(QStringView text);

// Characters and check digit that a barcode type wants; any value for a type that is not known.
bool IsValidBarCodeValue(QStringView value, QStringView barcodeType);

// A barcode type as projects store it, whatever its letter case; empty when there is no such type.
QString barcodeTypeNamed(const QString &name);

// What is wrong with a value of a data file, or an empty text. An Image value must be one of the names of its list.
QString ValidateFieldValue(FieldType type, QStringView barcodeType, QStringView value,
                           const QStringList &imageItems = {});

// Numbers as data files write them become digits with a leading "-", and "." before a fixed count of decimals. The
// length counts sign, point and decimals. Decimals that are too many and text behind the number may go, but a number is
// never changed into another one: nothing for one that has no place, or that could be read in two ways.
std::optional<QString> NormalizeIntegerText(QStringView text, int length); // codes are cut to the length
std::optional<QString> NormalizeDecimalText(QStringView text, int length, int decimals);

// Numbers as people type them into a default value or a chart, with "." before the decimals.
QString NormaliseNumericText(QStringView text, int size);
QString NormaliseFloatText(QStringView text, int size, int decimals, bool padWithNines = false);

// Days since 30 December 1899 of a Date, DateTime or Time value; the time of day is the fraction.
std::optional<double> DateTextToSerial(FieldType type, QStringView text);
