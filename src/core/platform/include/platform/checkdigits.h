#pragma once

#include <QString>

QString CalcCrc16Hex(const QString &text);
QString Mod10CheckDigit(const QString &digits); // empty when a character is no digit
