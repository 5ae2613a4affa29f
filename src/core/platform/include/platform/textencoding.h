#pragma once

#include <QByteArray>

class SourceFile;

// Without the part of a letter that is left where a program has cut a text in UTF-8 by its bytes.
QByteArray withoutCutLetters(QByteArrayView text);

// A text of data in UTF-8, in ANSI. What comes from elsewhere stays as it is.
QByteArray readInUtf8(const QByteArray &text, bool &isLost);

class AccentLines // of a file; in places all over it when it is large
{
public:
    explicit AccentLines(const SourceFile &file);
    bool areInUtf8() const { return others < inUtf8 / 10; } // but for what came from elsewhere

    double inUtf8 = 0, others = 0;

private:
    static constexpr qint64 Size = 1 << 16;
    void count(const SourceFile &file, qint64 step);
};
