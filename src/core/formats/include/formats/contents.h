#pragma once

#include <QStringList>

// The contents of fields and objects that consist of several texts, as their editors hand them back.

inline constexpr int LongestContent = 255, MostGroupItems = 20;

QStringList memoContent(QStringView typed, int lines, int width); // cut to the field's lines and their width
QStringList copyTexts(const QStringList &texts, int copies);      // of a ViaText object: exactly one for each copy
QStringList groupItems(const QStringList &rows);                  // of a GroupBox object: blank rows disappear
