#pragma once

#include "script/script.h"

#include <functional>

// ---- Reading values from a text; a text that holds none gives 0. Dates and times are days since 30/12/1899.

double ParseIntegerText(QByteArrayView text); // "R$ 12.5" -> 13
// With a decimal point ("," in "1.234,56") or, when that is empty, with so many implied decimals.
double ParseDecimalText(QByteArrayView text, QByteArrayView decimalPoint, int decimals);
// Masks mark the places of day D, month M, year A, hours H, minutes M and seconds S: "DDMMAAAA", "HH:MM".
double ParseDateText(QByteArrayView text, QByteArrayView mask);
double ParseTimeText(QByteArrayView text, QByteArrayView mask);
double ParseDateTimeText(QByteArrayView text, QByteArrayView mask);

// A day serial as calendar date and time of day, rounded to the second.
struct CalendarTime
{
    int year = 1899, month = 12, day = 30, hour = 0, minute = 0, second = 0;
};
CalendarTime calendarTime(double serial);
int daySerial(int year, int month, int day); // no check
bool isDate(int year, int month, int day);

// ---- Texts

QByteArray FlattenLineBreaks(QByteArrayView text); // one line of at most 255 characters
QByteArray PadRight(QByteArrayView text, int width);
QByteArray digitsOf(QByteArrayView text);
QList<QByteArray> linesOfValue(QByteArrayView text); // a value of several lines; a NUL ends it

// ---- The functions that need no files: values, texts, formats, amounts in words, bank slips.

class BuiltInHost : public ScriptHost
{
public:
    // Breaks a text into lines that fit a width in 1/96 inch; left as it is when nobody can measure text.
    std::function<QString(const QString &text, int width, const QString &fontName, int fontSize, bool bold)> WrapText;
};
void AddBuiltIns(TFuncs &functions, BuiltInHost &host);
