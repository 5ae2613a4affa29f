#pragma once

#include "store/projecttext.h"
#include "textdefaults.h"

inline const QString ProjectTextFile = QStringLiteral("project.txt");
// The character that shows a control character: U+240A for a line feed.
inline constexpr char16_t ControlPictures = 0x2400;

QSize pictureSize(const QByteArray &picture);  // empty when it can't be read
int lineDirectionOf(const ObjectRecord &line); // by its box; a rising line has to be told
// A quote inside a quoted word.
inline constexpr char16_t QuoteInWord = 0x2033;
