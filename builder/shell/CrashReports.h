#pragma once

#include <QString>

// The program's side of builder/reactivemfc/ErrorReporting.h. Without a display neither asks, and the dumps stay.

/// The first step of every normal start: installs the crash handler, and asks about a crash of an earlier run.
/// Needs the `CVNBApplication`.
void StartErrorReporting();

/// All that the program does when a crashed one has started it. Returns the exit code.
int RunCrashReporter(int count, char** arguments, const QString& dumpPath);
