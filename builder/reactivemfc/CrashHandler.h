#pragma once

#include <QString>

namespace ReactiveMFC {

/// From now on a crash of any thread (bad memory access, stack overflow, abort, uncaught exception) writes the dump
/// `<dumpPrefix><process id>.dmp`, starts the reporter without arguments, and ends the process by its signal. Call it
/// once, before the threads that matter are started. Under the sanitizers it does nothing: they report crashes better.
///
/// The dump is a text. It names the signal, the type of an uncaught exception, the renderer, the call stack and the
/// loaded libraries, and holds no other content of the memory. A line of the stack reads "/path/VNBuilder +0x1a2b", and
/// `addr2line -f -C -e /path/VNBuilder 0x1a2b` resolves it with the build whose id the dump names.
///
/// `getRenderer` is called in the signal handler.
void InstallCrashHandler(const QString& dumpPrefix, const QString& reporter, const char* (*getRenderer)());

/// In a process that was started as the reporter: the path of the dump, for the first caller. Otherwise empty.
QString TakeDumpToReport();

}  // namespace ReactiveMFC
