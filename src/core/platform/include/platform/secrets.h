#pragma once

#include <QString>

// Passwords that a program remembers for its user in files that others may read. They are protected by a key in the
// user's own folder, so nobody else can use them.

// One line of letters, digits and "-_{}"; empty when there is no such folder: the password is forgotten then.
QString protectSecret(const QString &secret);
// What was never protected comes back as it is, what another user has protected as an empty text.
QString revealSecret(const QString &stored);
