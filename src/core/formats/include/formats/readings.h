#pragma once

#include <QString>
#include <QVarLengthArray>

#include <optional>

// What a text plainly says. Scripts, databases and data files make a value of nearly every text, and old projects rely
// on it. Whether that value stands in the text is decided here, for all of them.

// What became of a text, the worst last. engine/pagefaults.h says what that does to a run.
enum class Reading : char {
    AsWritten,  // also where the text says nothing: blanks, zeros, "ISENTO"
    NoDay,      // a date that says nothing: right as it stands, but no day can be counted from it
    CutCode,    // its field has no place for the last digits, perhaps on purpose
    Credit,     // without the sign that the text has: 12.50 of "(12,50)" or "12.50CR"
    Unanswered, // empty, since the query that it is failed
    OtherCode,  // a whole number that the text doesn't say, as 1202 of "120m2"
    OtherValue, // an amount or a moment that it doesn't say
    NoNumber,   // that its field can show
};

// As logs tell it: what became of a text, and of a query that failed.
QString misreading(Reading reading, const QString &text, const QString &value);

// An amount with its sign, currency, thousands and decimals, and perhaps a unit or remark: "R$ 1.234,50", "(12,50)",
// "17308.85CR", "120 m2".
struct WrittenAmount
{
    bool isNegative = false;
    bool isCredit = false;                     // a word says it, and the number has no sign
    bool hasRemark = false;                    // text beside it that belongs to no amount
    QVarLengthArray<char, 24> whole{}, part{}; // the digits before and behind the decimal sign

    // Nothing where a person would have to ask. Without a decimal sign it is the comma, or the point where there is no
    // comma.
    static std::optional<WrittenAmount> read(QStringView text, QChar decimal = {});
    double value() const; // of a credit below 0
};

// Whether a text that was misread stands on the page all the same, since a mask or a script has put back what it lost.
bool isShownAsWritten(QStringView text, QStringView shown);

// Whether so many letters of a text that is nothing but an amount show another one, "1.234.56" of "1.234.567,89", or
// a slip's line lacks digits.
bool isCutNumber(QStringView text, qsizetype size);

// A date, a time or both, in the order of a mask such as "DD/MM/AA HH:MM", or with the four digits of the year first.
struct WrittenMoment
{
    int day = 0, month = 0, year = 0; // 0 where there is no date; the day may be one that doesn't exist
    int hour = 0, minute = 0, second = 0;
    bool hasCentury = false; // else the year is one of this century
    bool hasRemark = false;  // text behind it, or a time that the mask doesn't ask for

    static std::optional<WrittenMoment> read(QStringView text, QStringView mask);
    // Days since 30 December 1899, or nothing. The first days of calendars, which stand for no date, are 0.
    std::optional<double> value() const;
};

bool saysNothing(QStringView text); // no digits, or nothing but zeros or nines

// What became of a text that a script has read as a value.
// A whole number. "12.00" says 12 everywhere, and "12.000" only where the point is the decimal sign.
Reading readingOfCode(QByteArrayView text, double value, QByteArrayView decimal = ",");
// Without a decimal sign the last separator in the text is it, or else so many digits are decimals.
Reading readingOfAmount(QByteArrayView text, double value, QByteArrayView decimal, int decimals = 0);
Reading readingOfMoment(QByteArrayView text, double value, QByteArrayView mask);
