#pragma once

#include "store/records.h"

#include <climits>
#include <span>
#include <variant>

// The lines of an object's copy text: one list for writing and reading. Keys, their order and their spelling are those
// of files that exist.

struct CopyKey
{
    enum Form { Number, Letter, Text, TextBlock, PictureBlock };
    using Member = std::variant<int *, char *, QString *, QByteArray *>;

    const char *name;
    Form form;
    quint32 kinds; // bit n: written for objects of kind n
    Member (*member)(ObjectRecord &);
    // What is read: a letter or a number that isn't accepted becomes the fallback; without one the reading ends.
    const char *letters = "SN";
    char otherLetter = 'N';
    std::pair<int, int> range{INT_MIN, INT_MAX};
    std::optional<int> otherNumber{};

    bool isFor(ObjectKind kind) const { return kinds >> int(kind) & 1; }
};
std::span<const CopyKey> copyKeys();

// "BEGIN_OBJECT: TextExpression"
QString copyKindName(ObjectKind kind);
ObjectKind copyKind(QStringView name); // None when there is none

inline constexpr char CopyHead[] = "BEGIN_COPY;", CopyObject[] = "BEGIN_OBJECT: ", CopyObjectEnd[] = "END_OBJECT;",
                      CopyEnd[] = "END_COPY;", CopyBlockEnd[] = "    )";
inline constexpr int CopyBytesInLine = 16;
