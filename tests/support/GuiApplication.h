#pragma once

#include <QGuiApplication>

/// Makes the application that fonts and windows need; it lives as long as the process.
template <class Application>
void EnsureApplication() {
  static int count = 1;
  static char name[] = "tests";
  static char* arguments[] = {name, nullptr};
  if (!QCoreApplication::instance()) new Application(count, arguments);
}

/// Call it where a test draws or measures text.
inline void EnsureGuiApplication() { EnsureApplication<QGuiApplication>(); }
