#pragma once

#include <QString>

// Settings that installations of other kinds keep in a registry: texts by key, in "lumivarta.ini". What stands in the
// one beside the programs counts until the user's own says otherwise. Keys use "/" between groups ("Design/Recent_0").
// A post is written at once; a changed file is read again.
class Settings
{
public:
    static QString text(const QString &key, const QString &fallback = {});
    static void setText(const QString &key, const QString &value);
    static void remove(const QString &key);
    static bool contains(const QString &key);
};
