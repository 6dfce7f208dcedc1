#pragma once

#include <QtCore/qnamespace.h>
#include <QPoint>
#include <cstdint>
#include <functional>

#include "interaction/SpaceballDevice.h"

class KvViewMode;

namespace EventManager {

/// Modifier keys that count; all others are ignored.
enum EModifier : int { Ctrl = 1, Shift = 2 };

/// A mouse button with the modifiers held with it: `ClickLeft + Ctrl`.
struct SClick {
  Qt::MouseButton button;
  int modifiers = 0;

  bool operator==(const SClick&) const = default;
  constexpr SClick operator+(EModifier modifier) const { return {button, modifiers | modifier}; }
};
inline constexpr SClick ClickLeft{Qt::LeftButton}, ClickMiddle{Qt::MiddleButton}, ClickRight{Qt::RightButton};

inline constexpr int c_wheelNotch = 120;  ///< the delta of one notch, positive away from the operator

}  // namespace EventManager

// The input that a view mode registers for. Handlers take a pixel of the picture and return 1 when they used the event,
// else 0; any of them may be empty, which counts as 0.

using PointHandler = std::function<int(QPoint)>;

/// The mode that uses the press also gets the moves and the release, until the drag ends.
struct KvMouseButtonRegistration {
  KvViewMode& mode;
  EventManager::SClick click;
  PointHandler press = {}, move = {}, release = {};
};
/// While no button is pressed. Enter and leave go to all modes, whatever the others return.
struct KvMouseMoveRegistration {
  KvViewMode& mode;
  PointHandler enter = {}, move = {}, leave = {};
};
/// The flags are the modifiers.
struct KvMouseWheelRegistration {
  KvViewMode& mode;
  std::function<int(uint32_t flags, int delta, QPoint)> wheel;
};
struct KvSpaceballRegistration {
  KvViewMode& mode;
  std::function<int(const SSpaceballMotion&)> begin = {}, move = {}, end = {};
};
