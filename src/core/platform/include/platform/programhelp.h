#pragma once

#include <QString>

#include <functional>
#include <optional>

// What every program answers before it opens anything: "--help", "--version", and "-h" where it stands alone. The exit
// status, or nothing when the program is to go on.
std::optional<int> answerHelp(int count, char **arguments, const std::function<QString()> &help);

// For a program that opens files: whether a word looks like a switch and names none. That has been told then.
bool isWrongStart(const QString &word);
