#pragma once

#include "platform/result.h"

#include <QString>

// An amount of money in Portuguese words: 123.45 is "cento e vinte e três reais e quarenta e cinco centavos".
struct TExtenso
{
    QString StrFrac = QStringLiteral("centavo"), StrFracs = QStringLiteral("centavos");
    QString StrUnit = QStringLiteral("real"), StrUnits = QStringLiteral("reais");

    // Empty for 0 and from 10^12 on; a negative amount is an error.
    Result<QString> AmountText(double value) const;
};

// The check digits of tax numbers: of companies (14 digits) and of persons (11). Blanks, points, hyphens and, for
// companies, slashes may stand between the digits; a text without any digit is valid.
bool IsValidCGC(QStringView text);
bool isWrittenCGC(QStringView text); // which no CPF can be: "00.000.000/0001-91", "12ABC34501DE35"
bool IsValidCPF(QStringView text);
