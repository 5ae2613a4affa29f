#pragma once

#include <functional>

class QObject;

// Saves every few minutes, never with 0 of them. A question waits until a window of the program is in front: over
// another program it would take the next key that is typed there.
void saveEvery(int minutes, bool asks, QObject *owner, const std::function<void()> &save);
