#pragma once

#include <QDateTime>

// Files, scripts and controls keep a date as the number of days since 30 December 1899, with the time of day as its
// fraction. What is no date or time counts as 0.
inline constexpr QDate DayZero = QDate::fromJulianDay(2415019);

inline double serialOf(const QDate &date)
{
    return double(DayZero.daysTo(date));
}

inline double serialOf(const QTime &time)
{
    return time.msecsSinceStartOfDay() / 86400000.0;
}

inline double serialOf(const QDateTime &time)
{
    return serialOf(time.date()) + serialOf(time.time());
}
