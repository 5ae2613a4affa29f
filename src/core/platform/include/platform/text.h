#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

// Text is QString in memory and Windows-1252 in every file. The two sides map one to one: the five unassigned
// bytes (81 8D 8F 90 9D) become the control characters of the same number. So 256 bytes are 256 characters, and
// lengths, cuts, positions and column widths count the same on both sides.
QString fromAnsi(QByteArrayView bytes);
QByteArray toAnsi(QStringView text);                 // a character outside the code page becomes '?'
QByteArray toAnsi(const QString &text, bool *isCut); // of others, who may write "é" as "e" and an accent
bool fitsAnsi(QStringView text);                     // for the edges where a user types
QString outsideAnsi(QStringView text);               // the first letter that doesn't fit; empty when all do
uchar ansiByte(QChar character);                     // '?' for a character outside the code page
QChar ansiCharacter(uchar byte);
bool isUtf8(QByteArrayView line); // and has accents; the lines of one file may differ

QString fromPc850(QByteArrayView bytes); // data files of old hosts, byte for character

// Upper and lower case of the code page; the length never changes, so "ß" stays.
QString upper(QStringView text);
QString lower(QStringView text);
QChar upper(QChar character);
QChar lower(QChar character);
bool sameText(QStringView a, QStringView b); // letter case ignored

QString withCrLf(QStringView text);    // every line end (CR LF, LF, CR) becomes CR LF
QStringList linesOf(QStringView text); // split at CR LF, LF or CR; a final line end opens no further line

QString ExpandTabs(const QString &text); // to the next multiple of 8

// Marks of style inside a text: {/B}, {/I}, {/U}, {/S}. A text that holds one is never cut.
QString StripStyleTags(const QString &text);
QString CutTextUnlessTagged(const QString &text, int maxLength);

// Integer at the start of a form field or file item: blanks around it are allowed, anything else gives the fallback.
int intOr(QStringView text, int fallback);
