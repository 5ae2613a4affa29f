#pragma once

#include <QSet>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

// Scripts write SQL.COLUMN and PAGE.RECn.FIELD where the language knows only names with "_". The dots become "_" in
// the text, whose length never changes, also inside quoted texts. A name that does not exist answers its position.
using IsName = std::function<bool(const QString &)>;

// prefix: "SQL.", "DETAIL.", ...
std::optional<qsizetype> resolveColumns(QString &text, const QString &prefix, const IsName &isColumn);
std::optional<qsizetype> resolveFields(QString &text, const QSet<QString> &pages, const QSet<QString> &fields);

// The variables that the script reads lines into: "ReadLn (LINHA)".
QStringList readLineVariables(const QString &text);
