#include "platform/textencoding.h"

#include "platform/sourcefile.h"
#include "platform/text.h"

#include <QStringTokenizer>

#include <algorithm>
#include <cctype>

QByteArray withoutCutLetters(QByteArrayView text)
{
    const auto isNext = [text](qsizetype at) { return at < text.size() && (uchar(text[at]) & 0xC0) == 0x80; };
    QByteArray whole;
    for (qsizetype i = 0; i < text.size(); ++i) {
        qsizetype end = i;
        if (text[i] == '\xC2' || text[i] == '\xC3') // of "º" and "ã"
            end = i + 1;
        else if (text[i] == '\xE2') // of "–"
            end = i + 1 + isNext(i + 1);
        const bool isCut = end > i && (end == text.size() || (uchar(text[end]) < 0x80 && !std::isalnum(text[end])));
        if (isCut)
            i = end - 1;
        else
            whole += text[i];
    }
    return whole;
}

QByteArray readInUtf8(const QByteArray &text, bool &isLost)
{
    const QByteArray whole = withoutCutLetters(text);
    // "JoÃ" was cut, and "TUPÃ" comes from elsewhere.
    const qsizetype tilde = text.indexOf('\xC3');
    const bool isOther = tilde > 0 && text[tilde - 1] >= 'A' && text[tilde - 1] <= 'Z' &&
                         std::ranges::none_of(whole, [](char c) { return uchar(c) >= 0x80; });
    return isOther || !QUtf8StringView(whole).isValidUtf8() ? text : toAnsi(QString::fromUtf8(whole), &isLost);
}

AccentLines::AccentLines(const SourceFile &file)
{
    constexpr qint64 Places = 16;
    count(file, qMax(Size, file.size() / Places));
    if (inUtf8 + others == 0) // they may be rare
        count(file, Size);
}

void AccentLines::count(const SourceFile &file, qint64 step)
{
    const double each = double(step) / Size;
    QByteArray block(Size, Qt::Uninitialized);
    for (qint64 at = 0, got = 0; (got = file.read(at, block.data(), Size)) > 0; at += step) {
        uchar bits = 0;
        for (qint64 i = 0; i < got; ++i)
            bits |= uchar(block.constData()[i]);
        if (bits < 0x80)
            continue;
        for (const QLatin1StringView line : qTokenize(QLatin1StringView(block.constData(), got), QLatin1Char('\n'))) {
            const QByteArray text = withoutCutLetters(line);
            if (isUtf8(text))
                inUtf8 += each;
            else if (!QUtf8StringView(text).isValidUtf8())
                others += each;
        }
    }
}
