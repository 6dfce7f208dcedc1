#pragma once

#include <QGuiApplication>

/// Fonts need an application. Call it where a test draws or measures text.
inline void EnsureGuiApplication() {
  static int count = 1;
  static char name[] = "tests";
  static char* arguments[] = {name, nullptr};
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  if (!QCoreApplication::instance()) new QGuiApplication(count, arguments);  // lives as long as the process
}
