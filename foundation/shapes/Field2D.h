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
  const T& GetOutsideValue() const { return outside_; }
  bool IsInside(int x, int y) const { return x >= 0 && x < width_ && y >= 0 && y < height_; }

  T GetValue(int x, int y) const { return IsInside(x, y) ? T(values_[index(x, y)]) : outside_; }
  void SetValue(int x, int y, const T& value) {
    if (IsInside(x, y)) values_[index(x, y)] = value;
  }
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
  const CbVector2f delta = b - a;
  float begin = 0, end = 1;
  const auto cut = [&](float start, float step, float size) {
    if (step == 0) return start >= 0 && start <= size;
    const float t0 = -start / step, t1 = (size - start) / step;
    begin = std::max(begin, std::min(t0, t1));
    end = std::min(end, std::max(t0, t1));
    return begin <= end;
  };
  if (!cut(a.x, delta.x, float(width_)) || !cut(a.y, delta.y, float(height_))) return;

  // From border to border of the cells, whichever comes first.
  const CbVector2f first = a + delta * begin, last = a + delta * end;
  int x = int(std::floor(first.x)), y = int(std::floor(first.y));
  const int endX = int(std::floor(last.x)), endY = int(std::floor(last.y));
  const int stepX = endX > x ? 1 : -1, stepY = endY > y ? 1 : -1;
  const CbVector2f way = last - first;
  SetValue(x, y, value);
  while (x != endX || y != endY) {
    const float borderX = float(stepX > 0 ? x + 1 : x), borderY = float(stepY > 0 ? y + 1 : y);
    const bool isXNext =
        y == endY || (x != endX && std::abs((borderX - first.x) * way.y) < std::abs((borderY - first.y) * way.x));
    (isXNext ? x : y) += isXNext ? stepX : stepY;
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
