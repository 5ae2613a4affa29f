#pragma once

#include "platform/result.h"

#include <QString>
#include <QStringList>

#include <functional>

// Other programs are started with an argument list, never through a shell.
struct ProcessEnd
{
    int exitCode = 0;
    QByteArray output; // standard output and error together
};

// A companion program of the family: its exact name in the program folder, also without ".exe", else on the path.
QString findProgram(const QString &name);
// Who may give up waits with the event loop running, and decides alone: a stop of this program may come too early.
Result<ProcessEnd> runProgram(const QString &program, const QStringList &arguments, const QString &folder = {},
                              int patienceMs = -1, const std::function<bool()> &givenUp = {});
// Variables are "NAME=value", beside those of this program.
Result<qint64> startProgram(const QString &program, const QStringList &arguments, const QString &folder = {},
                            const QStringList &variables = {});
bool isRunning(qint64 processId);
Result<> openWithItsProgram(const QString &path);

// The program or library that holds a function.
QString fileOfCode(const void *code);

// Waits with the event loop running; ends early when the condition becomes true and answers whether it did.
bool waitFor(int milliseconds, const std::function<bool()> &condition = {});
