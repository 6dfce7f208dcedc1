#pragma once

namespace ReactiveMFC {

/// The program speaks X11 in a Wayland session.
bool IsOnXwayland();

/// On Wayland a program can neither put its windows at a place nor learn where they are: only the desktop moves them.
/// Some desktops keep to that for the programs that they show through Xwayland, too.
bool CanPlaceWindows();

}  // namespace ReactiveMFC
