#pragma once

#include <QDateTime>
#include <QString>

// A number format is a value handed to whoever formats; the process locale is never touched.
struct NumberFormat
{
    QChar decimal = u'.';
    QChar thousands = u',';

    static NumberFormat brazilian() { return {u',', u'.'}; }
};

// The shortest general form with up to 15 significant digits, "." as decimal separator.
QString FloatToStrPoint(double value);
// Fixed decimals (halves away from zero), with thousands separators when asked.
QString fixedNumber(double value, int decimals, const NumberFormat &format = {}, bool grouped = false);
// A number written with the format's separators; blanks around it are allowed.
bool parseNumber(QStringView text, double &value, const NumberFormat &format = {});

// "dd/mm/yyyy hh:nn:ss", as every log writes the time.
QString logTime(const QDateTime &time);
