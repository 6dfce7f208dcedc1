#pragma once

#include "foundation/math/Vector.h"

/// For solvers that would lose too many digits in floats.
struct CbVector3d {
  double x = 0, y = 0, z = 0;

  constexpr CbVector3d() = default;
  constexpr CbVector3d(double px, double py, double pz) : x(px), y(py), z(pz) {}
  explicit constexpr CbVector3d(const CbVector3f& v) : x(v.x), y(v.y), z(v.z) {}
  explicit constexpr operator CbVector3f() const { return {float(x), float(y), float(z)}; }

  constexpr CbVector3d operator+(const CbVector3d& b) const { return {x + b.x, y + b.y, z + b.z}; }
  constexpr CbVector3d operator-(const CbVector3d& b) const { return {x - b.x, y - b.y, z - b.z}; }
  constexpr CbVector3d operator*(double f) const { return {x * f, y * f, z * f}; }
};

constexpr double Dot(const CbVector3d& a, const CbVector3d& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr CbVector3d Cross(const CbVector3d& a, const CbVector3d& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
