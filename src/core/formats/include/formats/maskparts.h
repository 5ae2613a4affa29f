#pragma once

#include "formats/printmask.h"

// The choices from which the editors of print masks put a mask together. Each is read from a mask with parse() and
// written with mask(). What a mask does to a value is shown by the functions of printmask.h, so an example never
// differs from what is printed.

inline constexpr QStringView SampleDate = u"01031999", SampleTime = u"214515", SampleDateTime = u"01031999214515";

struct DateMaskParts
{
    enum Order { DayMonthYear, MonthDayYear, YearMonthDay };
    enum Day { Day1, Day01, NoDay };
    enum Month { Month3, Month03, MonthMar, MonthMarch, NoMonth };
    enum Year { Year99, Year1999, NoYear };

    Day day = Day01;
    Month month = Month03;
    Year year = Year1999;
    Order order = DayMonthYear;
    QChar firstSeparator{u'/'}, secondSeparator{u'/'}; // each one of "/-., "

    static DateMaskParts parse(QStringView mask);
    QString mask() const;
};

struct TimeMaskParts
{
    enum Length { Seconds, Minutes, Hours }; // the last part that is printed

    Length length = Seconds;
    bool halfDay = false; // 12 hours, with am and pm

    static TimeMaskParts parse(QStringView mask);
    QString mask() const;
};

struct DateTimeMaskParts
{
    DateMaskParts date;
    TimeMaskParts time;

    static DateTimeMaskParts parse(QStringView mask);
    QString mask() const;
};

struct FloatMaskParts
{
    QChar decimal{u','};
    QChar thousands{u'.'}; // null: none
    int decimals = 2;      // 0 to 10
    QString currency;      // up to 5 characters; empty: none
    bool currencyBehind = false;
    bool hidesZero = false;

    // The two separators always differ: choosing one moves the other.
    void setDecimal(QChar separator);
    void setThousands(QChar separator);

    static FloatMaskParts parse(QStringView mask);
    QString mask() const;
};

// Of a String mask for a single field: "U,S,2,4". A field keeps an empty mask in place of "N,N", an expression doesn't.
struct StringMaskParts
{
    QChar letters{u'N'}; // N as they are, U capitals, L small letters
    bool cut = false;    // only the characters from first to last, both included
    int first = 1, last = 255;

    static StringMaskParts parse(QStringView mask);
    QString mask() const;
};

QString maskOfGroups(const QList<Tfd> &groups); // the opposite of maskGroups()
