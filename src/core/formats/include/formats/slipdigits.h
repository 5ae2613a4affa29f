#pragma once

#include <QDate>
#include <QString>

// What every Brazilian bank slip and utility bill shares: check digits, the due-date factor, the 44 digits of the
// barcode and the line that people type. The digits come as text; a character that is no digit counts as 0.

// Weights 2, 1, 2, 1, ... from the right; a product of two digits counts as their sum.
int modulo10Digit(QStringView digits);

// Weights 2, 3, ..., highest, 2, 3, ... from the right; the remainder of the sum by 11.
int modulo11Remainder(QStringView digits, int highest = 9);

// The check digit that a remainder R by 11 gives. Each layout names its own rule.
enum Modulo11Rule {
    SlipDigit = 0,      // 11 - R; 10 and 11 give 1. The general digit of a bank slip
    ZeroOneDigit = 1,   // 11 - R; R = 0 gives 1, R = 1 gives 0
    NeverZero = 2,      // 11 - R; 0, 1, 10 and 11 give 1
    RemainderDigit = 3, // R itself; 10 gives 'X'
    TenIsZero = 4,      // 11 - R; 10 and 11 give 0
    SmallIsZero = 5,    // 11 - R; R = 0 and R = 1 give 0
    TenfoldDigit = 6    // 10 times the sum by 11; 10 gives 0. Every other number means this rule too
};
QChar modulo11Digit(QStringView digits, int rule = SlipDigit);

// Days since 07/10/1997 in four digits; on 22/02/2025 they started again at 1000, and do so every 9000 days.
// "0000" for a date that is none, and for 31/12/9999, which stands for "no due date".
QString dueDateFactor(QDate due);

// The 43 digits of a slip without its check digit (bank 3, currency 1, factor 4, amount 10, free field 25) become
// the 44 of its barcode; the check digit stands fifth.
QString slipBarcode(QStringView digits);

// The typeable line of a 44-digit slip barcode: "00190.00009 01234.567004 00000.012170 4 99990000012345", with
// other text between its five groups when asked.
QString slipLine(QStringView barcode, QStringView between = u" ");
