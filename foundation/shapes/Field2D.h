#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "foundation/math/Vector.h"

/// A grid of values in rows, with one value for everything outside. Cell (x, y) covers [x, x + 1) and [y, y + 1).
/// Drawing beyond the edges is cut off.
template <class T>
class KvField2D {
 public:
  using Reference = typename std::vector<T>::reference;

  KvField2D() = default;
  KvField2D(int width, int height, const T& outside = T())  // all cells start with the outside value
      : width_(std::max(width, 0)),
        height_(std::max(height, 0)),
        outside_(outside),
        values_(size_t(width_) * size_t(height_), outside) {}

  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  bool IsInside(int x, int y) const { return x >= 0 && x < width_ && y >= 0 && y < height_; }

  T GetValue(int x, int y) const { return IsInside(x, y) ? T(values_[index(x, y)]) : outside_; }
  void SetValue(int x, int y, const T& value) {
    if (IsInside(x, y)) values_[index(x, y)] = value;
  }
  const T& GetOutsideValue() const { return outside_; }
  const std::vector<T>& GetValues() const { return values_; }
  std::vector<T>& GetValues() { return values_; }

  // Over all cells; the outside value when there are none.
  T GetMinValue() const { return values_.empty() ? outside_ : T(*std::min_element(values_.begin(), values_.end())); }
  T GetMaxValue() const { return values_.empty() ? outside_ : T(*std::max_element(values_.begin(), values_.end())); }

  /// All cells that the line from a to b runs through, both ends included.
  void DrawLine(CbVector2f a, CbVector2f b, const T& value);
  /// All cells whose middle lies in the triangle.
  void DrawTriangle(const CbVector2f& a, const CbVector2f& b, const CbVector2f& c, const T& value) {
    VisitTriangle({a.x, a.y, 0}, {b.x, b.y, 0}, {c.x, c.y, 0}, [&](Reference cell, float) { cell = value; });
  }
  /// Calls visit(cell, z) for all cells whose middle lies in the triangle seen along z, with its height there.
  template <class Visit>
  void VisitTriangle(const CbVector3f& a, const CbVector3f& b, const CbVector3f& c, Visit&& visit);

 private:
  size_t index(int x, int y) const { return size_t(y) * size_t(width_) + size_t(x); }
  // The first cell whose middle is at or behind the coordinate.
  static int firstCell(float coordinate, int end) {
    return int(std::ceil(std::clamp(coordinate - 0.5f, 0.0f, float(end))));
  }

  int width_ = 0, height_ = 0;
  T outside_{};
  std::vector<T> values_;
};

template <class T>
void KvField2D<T>::DrawLine(CbVector2f a, CbVector2f b, const T& value) {
  if (!IsFinite(a) || !IsFinite(b)) return;
  // Cut to the field first: lines may be far longer than it.
  const double wayX = double(b.x) - a.x, wayY = double(b.y) - a.y;
  double begin = 0, end = 1;
  const auto cut = [&](double start, double way, double size) {
    if (way == 0) return start >= 0 && start <= size;
    begin = std::max(begin, std::min(-start / way, (size - start) / way));
    end = std::min(end, std::max(-start / way, (size - start) / way));
    return begin <= end;
  };
  if (!cut(a.x, wayX, width_) || !cut(a.y, wayY, height_)) return;

  const double beginX = std::clamp<double>(a.x + wayX * begin, 0, width_);
  const double beginY = std::clamp<double>(a.y + wayY * begin, 0, height_);
  const int endX = int(std::clamp<double>(a.x + wayX * end, 0, width_));
  const int endY = int(std::clamp<double>(a.y + wayY * end, 0, height_));
  const int stepX = endX > beginX ? 1 : -1, stepY = endY > beginY ? 1 : -1;
  int x = int(beginX), y = int(beginY);
  SetValue(x, y, value);
  while (x != endX || y != endY) {
    // Through the border that the line reaches first.
    const double toX = std::abs((stepX > 0 ? x + 1 : x) - beginX), toY = std::abs((stepY > 0 ? y + 1 : y) - beginY);
    if (y == endY || (x != endX && toX * std::abs(wayY) < toY * std::abs(wayX))) {
      x += stepX;
    } else {
      y += stepY;
    }
    SetValue(x, y, value);
  }
}

template <class T>
template <class Visit>
void KvField2D<T>::VisitTriangle(const CbVector3f& a, const CbVector3f& b, const CbVector3f& c, Visit&& visit) {
  const float area = Cross(CbVector2f{b.x - a.x, b.y - a.y}, CbVector2f{c.x - a.x, c.y - a.y});
  if (area == 0 || !IsFinite(area)) return;
  // Each edge is positive inside; its coefficients change linearly from cell to cell.
  const auto edge = [&](const CbVector3f& from, const CbVector3f& to, float x, float y) {
    return ((to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x)) / area;
  };
  const int beginX = firstCell(std::min({a.x, b.x, c.x}), width_),
            beginY = firstCell(std::min({a.y, b.y, c.y}), height_);
  const float maxX = std::max({a.x, b.x, c.x}), maxY = std::max({a.y, b.y, c.y});
  for (int y = beginY; y < height_ && float(y) + 0.5f <= maxY; ++y) {
    for (int x = beginX; x < width_ && float(x) + 0.5f <= maxX; ++x) {
      const float px = float(x) + 0.5f, py = float(y) + 0.5f;
      const float wa = edge(b, c, px, py), wb = edge(c, a, px, py), wc = edge(a, b, px, py);
      if (wa >= 0 && wb >= 0 && wc >= 0) visit(values_[index(x, y)], a.z * wa + b.z * wb + c.z * wc);
    }
  }
}
