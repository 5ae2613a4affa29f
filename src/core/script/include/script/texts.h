#pragma once

#include <QByteArray>
#include <QList>

#include <optional>

// Texts, numbers and dates as scripts read and write them. A text is Windows-1252 bytes; a date or time is a number of
// days since 30/12/1899 with the time of day as its fraction.

// ---- Reading a value from a text; a text that holds none gives 0

double ParseIntegerText(QByteArrayView text); // "R$ 12.5" -> 13
// With a decimal point ("," in "1.234,56") or, when that is empty, with so many implied decimals.
double ParseDecimalText(QByteArrayView text, QByteArrayView decimalPoint, int decimals);
// Masks mark the places of day D, month M, year A, hours H, minutes M and seconds S: "DDMMAAAA", "HH:MM".
double ParseDateText(QByteArrayView text, QByteArrayView mask);
double ParseTimeText(QByteArrayView text, QByteArrayView mask);
double ParseDateTimeText(QByteArrayView text, QByteArrayView mask);

// All of the text as a 32-bit integer: blanks before it, a sign, digits, or "$" and hexadecimal digits.
std::optional<int> readInteger(QByteArrayView text);
// The digits of the text as a number, whatever stands between them.
double numberOfDigits(QByteArrayView text);

// ---- Dates

struct CalendarTime
{
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};
CalendarTime calendarTime(double serial); // outside the years 1 to 9999: all 0
int daySerial(int year, int month, int day);
bool isDate(int year, int month, int day);
double currentTime();

// ---- Writing

double roundWhole(double value);                            // to an integer, halves away from zero
QByteArray fixedDecimals(double value, int decimals);       // halves away from zero, "." as decimal point
QByteArray paddedNumber(qint64 value, int width);           // with zeros in front; a sign stands before them
void appendNumber(QByteArray &text, int number, int width); // the same, up to 12 digits wide

QByteArray subString(QByteArrayView text, int from, int count); // counted from 1; never fails
QByteArray trimBytes(QByteArrayView text);                      // without blanks and control characters at its ends
QByteArray FlattenLineBreaks(QByteArrayView text);              // one line
QByteArray PadRight(QByteArrayView text, int width);
QByteArray digitsOf(QByteArrayView text);
QList<QByteArray> linesOfValue(QByteArrayView text); // of a value with several lines; a NUL ends it

// Letter case of the code page.
QByteArray upperBytes(QByteArray text);
QByteArray lowerBytes(QByteArray text);
