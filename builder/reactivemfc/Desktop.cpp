#include "builder/reactivemfc/Desktop.h"

#include <QGuiApplication>

namespace ReactiveMFC {

bool IsOnXwayland() {
  return QGuiApplication::platformName() == "xcb" && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

bool CanPlaceWindows() { return !QGuiApplication::platformName().startsWith("wayland") && !IsOnXwayland(); }

}  // namespace ReactiveMFC
