#pragma once

#include <functional>

class QObject;

// A question waits until a window of the program is in front: over another program it would take the next key that is
// typed there. Whoever has to wait looks again after a moment.
bool maySaveNow(bool asks);
inline constexpr int SaveSoon = 500; // ms

// Saves every few minutes, never with 0 of them.
void saveEvery(int minutes, bool asks, QObject *owner, const std::function<void()> &save);
