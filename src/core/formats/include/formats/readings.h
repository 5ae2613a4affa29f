#pragma once

#include <QString>

#include <optional>

// What a text plainly says. Scripts and Numeric fields make a value of nearly every text, and old projects rely on it.
// Whether that value stands in the text is decided here, for all of them.

// How a text was read, the worst last.
enum class Reading : char {
    AsWritten,  // also where the text says nothing: blanks, zeros, "ISENTO", 99/99/9999
    Credit,     // without the sign that a word stands for: "12.50CR"
    OtherCode,  // a whole number that the text doesn't say, as 1202 of "120m2"
    OtherValue, // an amount or a moment that it doesn't say
};

// An amount with its sign, currency, thousands and decimals, and perhaps a unit or remark: "R$ 1.234,50", "(12,50)",
// "17308.85CR", "120 m2". The views lie in the text or in the spare, which must both live as long.
struct WrittenAmount
{
    bool isNegative = false;
    bool isCredit = false;   // a word says it, and the number has no sign
    bool hasRemark = false;  // text beside it that belongs to no amount
    QStringView whole, part; // the digits before the decimals, perhaps parted by thousands, and the decimals

    // Nothing where a person would have to ask. Without a sign for the decimals they follow a comma, or a point where
    // there is no comma.
    static std::optional<WrittenAmount> read(QStringView text, QString &spare, QChar decimal = {});
    double value() const; // of a credit below 0
};

bool saysNothing(QStringView text); // no digits, or nothing but zeros or nines

// Of an amount; without a sign for the decimals the last one in the text stands before them, or else so many digits are
// decimals.
Reading readingOfAmount(QByteArrayView text, double value, QByteArrayView decimal, int decimals = 0);
Reading readingOfCode(QByteArrayView text, double value); // of a whole number
// Days since 30 December 1899. Day, month and year stand in the order of the mask, "DD/MM/AA HH:MM", or the year with
// four digits first.
Reading readingOfMoment(QByteArrayView text, double value, QByteArrayView mask);
