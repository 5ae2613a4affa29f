#pragma once

// One flag for the whole program that says "end what you are doing": set by signals or by a window's Cancel, asked by
// loops and waits, which clear up behind themselves.
bool stopRequested() noexcept;
void requestStop() noexcept; // also from a signal handler, and from any thread

// Ctrl-C, SIGTERM and SIGHUP ask for a stop from now on. Those that were switched off before, as by nohup, stay off.
void stopOnSignals();
