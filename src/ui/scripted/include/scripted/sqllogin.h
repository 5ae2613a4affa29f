/*
 * Carries the credentials and connection of one database, compared by value.
 */
#pragma once

#include <QString>

struct SqlLogin
{
    QString user, password, connection;
    bool operator==(const SqlLogin &) const = default;
};
