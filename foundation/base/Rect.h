#pragma once

#include <QPoint>

/// A rectangle in pixels; right and bottom lie outside.
struct KvRect {
  int left = 0, right = 0, top = 0, bottom = 0;

  constexpr bool IsEmpty() const { return left >= right || top >= bottom; }
  constexpr int GetWidth() const { return right - left; }
  constexpr int GetHeight() const { return bottom - top; }
  bool Contains(QPoint point) const {
    return point.x() >= left && point.x() < right && point.y() >= top && point.y() < bottom;
  }
  constexpr bool operator==(const KvRect&) const = default;
};
