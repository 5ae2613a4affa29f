#pragma once

#include <QString>
#include <QVarLengthArray>

// Texts are put together here before the one allocation of their result.
using TextBuffer = QVarLengthArray<QChar, 512>;

inline void add(TextBuffer &to, QStringView text)
{
    to.append(text.data(), text.size());
}

inline void addRepeated(TextBuffer &to, qsizetype count, QChar character)
{
    for (; count > 0; --count)
        to.append(character);
}

// Fewer when the text is shorter.
inline QStringView firstOf(QStringView text, qsizetype count)
{
    return text.first(qBound(qsizetype(0), count, text.size()));
}
