#include "platform/text.h"

#include <QStringConverter>

#include <algorithm>
#include <array>
#include <utility>

namespace {

// Bytes 80 to 9F; the unassigned ones keep their number.
constexpr std::array<char16_t, 32> HighControls = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                   0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                   0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                   0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// PC-850 from 80 on, as bytes of our code page. Frames and blocks, which it lacks, become the nearest plain signs.
constexpr unsigned char Pc850[129] = "\xC7\xFC\xE9\xE2\xE4\xE0\xE5\xE7\xEA\xEB\xE8\xEF\xEE\xEC\xC4\xC5"
                                     "\xC9\xE6\xC6\xF4\xF6\xF2\xFB\xF9\xFF\xD6\xDC\xF8\xA3\xD8\xD7\x83"
                                     "\xE1\xED\xF3\xFA\xF1\xD1\xAA\xBA\xBF\xAE\xAC\xBD\xBC\xA1\xAB\xBB"
                                     "###||\xC1\xC2\xC0\xA9||++\xA2\xA5+"
                                     "++++-+\xE3\xC3++++|-+\xA4"
                                     "\xF0\xD0\xCA\xCB\xC8i\xCD\xCE\xCF++#_\xA6\xCC#"
                                     "\xD3\xDF\xD4\xD2\xF5\xD5\xB5\xFE\xDE\xDA\xDB\xD9\xFD\xDD\xAF\xB4"
                                     "\xAD\xB1=\xBE\xB6\xA7\xF7\xB8\xB0\xA8\xB7\xB9\xB3\xB2#\xA0";

int byteOf(char16_t c)
{
    if (c < 0x100) // also 0x96, where an editor took ANSI for ISO 8859-1 and wrote UTF-8
        return c;
    for (size_t i = 0; i < HighControls.size(); ++i)
        if (HighControls[i] == c)
            return int(0x80 + i);
    return -1;
}

char16_t upperOf(char16_t c)
{
    if (c < 0x80)
        return c >= u'a' && c <= u'z' ? char16_t(c - 32) : c;
    if (c >= 0xE0 && c <= 0xFE)
        return c == 0xF7 ? c : char16_t(c - 32);
    switch (c) {
    case 0x0161:
    case 0x0153:
    case 0x017E:
        return char16_t(c - 1);
    case 0xFF:
        return 0x0178;
    default:
        return c;
    }
}

char16_t lowerOf(char16_t c)
{
    if (c < 0x80)
        return c >= u'A' && c <= u'Z' ? char16_t(c + 32) : c;
    if (c >= 0xC0 && c <= 0xDE)
        return c == 0xD7 ? c : char16_t(c + 32);
    switch (c) {
    case 0x0160:
    case 0x0152:
    case 0x017D:
        return char16_t(c + 1);
    case 0x0178:
        return 0xFF;
    default:
        return c;
    }
}

template <class Change> QString changed(QStringView text, Change change)
{
    QString result(text.size(), Qt::Uninitialized);
    QChar *to = result.data();
    for (const QChar c : text)
        *to++ = QChar(change(c.unicode()));
    return result;
}

} // namespace

QChar ansiCharacter(uchar byte)
{
    return QChar(byte >= 0x80 && byte < 0xA0 ? HighControls[byte - 0x80] : char16_t(byte));
}

uchar ansiByte(QChar character)
{
    const int byte = byteOf(character.unicode());
    return byte < 0 ? '?' : uchar(byte);
}

QString fromAnsi(QByteArrayView bytes)
{
    QString text(bytes.size(), Qt::Uninitialized);
    QChar *to = text.data();
    for (const char byte : bytes)
        *to++ = ansiCharacter(uchar(byte));
    return text;
}

QByteArray toAnsi(QStringView text)
{
    QByteArray bytes(text.size(), Qt::Uninitialized);
    char *to = bytes.data();
    for (const QChar c : text)
        *to++ = char(ansiByte(c));
    return bytes;
}

QByteArray toAnsi(const QString &text, bool *isCut)
{
    if (fitsAnsi(text))
        return toAnsi(text);
    QString composed = text.normalized(QString::NormalizationForm_C).replace(QChar(0x2212), u'-'); // the minus sign
    // Marks that nobody sees, as in an address from a web page.
    composed.removeIf([](QChar c) { return c.category() == QChar::Other_Format && byteOf(c.unicode()) < 0; });
    if (isCut)
        *isCut = !fitsAnsi(composed);
    return toAnsi(composed);
}

bool isUtf8(QByteArrayView line)
{
    uchar bits = 0; // most lines have no accents
    for (const char c : line)
        bits |= uchar(c);
    if (bits < 0x80 || !QUtf8StringView(line).isValidUtf8())
        return false;
    // "3×¼" and "Ø½" are valid, too, but of other alphabets. "TUPÃ–SP", "ROMÃ®" and their like, also with the blank of
    // web pages, would have one of these inside a word. Signs of three bytes, as dashes and the mark in front of a
    // file, can't be meant otherwise.
    static constexpr QStringView WordEnds(u"ÅÒÖ×Ùàîò÷ù"), Accents(u"\u0300\u0301\u0302\u0303\u0308\u0327");
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::ConvertInitialBom);
    QChar before;
    return std::ranges::any_of(QString(decoder(line)), [&before](QChar c) {
        const bool isInWord = std::exchange(before, c).isLetter();
        return c >= QChar(0x800) || Accents.contains(c) ||
               (byteOf(c.unicode()) >= 0x80 && !(isInWord && WordEnds.contains(c)));
    });
}

bool fitsAnsi(QStringView text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return byteOf(c.unicode()) >= 0; });
}

QString outsideAnsi(QStringView text)
{
    for (const uint letter : text.toUcs4())
        if (const QString one = QString::fromUcs4(reinterpret_cast<const char32_t *>(&letter), 1); !fitsAnsi(one))
            return one;
    return {};
}

QString fromPc850(QByteArrayView bytes)
{
    QString text(bytes.size(), Qt::Uninitialized);
    QChar *to = text.data();
    for (const char byte : bytes)
        *to++ = uchar(byte) < 0x80 ? QChar(uchar(byte)) : ansiCharacter(Pc850[uchar(byte) - 0x80]);
    return text;
}

QString upper(QStringView text)
{
    return changed(text, upperOf);
}

QString lower(QStringView text)
{
    return changed(text, lowerOf);
}

QChar upper(QChar character)
{
    return QChar(upperOf(character.unicode()));
}

QChar lower(QChar character)
{
    return QChar(lowerOf(character.unicode()));
}

bool sameText(QStringView a, QStringView b)
{
    if (a.size() != b.size())
        return false;
    for (qsizetype i = 0; i < a.size(); ++i)
        if (a[i] != b[i] && upperOf(a[i].unicode()) != upperOf(b[i].unicode()))
            return false;
    return true;
}

QStringList linesOf(QStringView text)
{
    QStringList lines;
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\r' && text[i] != u'\n')
            continue;
        lines += text.mid(start, i - start).toString();
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            ++i;
        start = i + 1;
    }
    if (start < text.size())
        lines += text.mid(start).toString();
    return lines;
}

QString withCrLf(QStringView text)
{
    QString result;
    result.reserve(text.size() + text.size() / 16);
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\r' && text[i] != u'\n') {
            result += text[i];
            continue;
        }
        result += QLatin1String("\r\n");
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            ++i;
    }
    return result;
}

QString ExpandTabs(const QString &text)
{
    if (!text.contains(u'\t'))
        return text;
    QString expanded;
    int column = 0;
    for (const QChar c : text) {
        if (c == u'\t') {
            expanded += QString(8 - column, u' ');
            column = 0;
        } else {
            expanded += c;
            column = (column + 1) % 8;
        }
    }
    return expanded;
}

QString StripStyleTags(const QString &text)
{
    if (!text.contains(QLatin1String("{/")))
        return text;
    QString plain = text;
    for (const QLatin1String tag :
         {QLatin1String("{/B}"), QLatin1String("{/I}"), QLatin1String("{/U}"), QLatin1String("{/S}")})
        plain.remove(tag, Qt::CaseInsensitive);
    return plain;
}

QString CutTextUnlessTagged(const QString &text, int maxLength)
{
    return text.size() <= maxLength || text.contains(QLatin1String("{/")) ? text : text.left(maxLength);
}

int intOr(QStringView text, int fallback)
{
    bool ok = false;
    const int value = text.trimmed().toInt(&ok);
    return ok ? value : fallback;
}
