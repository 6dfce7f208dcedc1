#pragma once

#include <algorithm>
#include <limits>

#include "foundation/math/Matrix4.h"

class KvPlane;

/// A box along the axes. It is empty (not valid) until it is extended.
class KvBoundingBox3D {
 public:
  KvBoundingBox3D() = default;
  KvBoundingBox3D(const CbVector3f& min, const CbVector3f& max) : min_(min), max_(max) {}

  bool IsValid() const { return min_.x <= max_.x && min_.y <= max_.y && min_.z <= max_.z; }
  void Invalidate() { *this = {}; }
  bool operator==(const KvBoundingBox3D&) const = default;

  void Extend(const CbVector3f& point) {  // a coordinate that is not a number changes nothing
    for (int i = 0; i < 3; ++i) {
      if (point[i] < min_[i]) min_[i] = point[i];
      if (point[i] > max_[i]) max_[i] = point[i];
    }
  }
  void Extend(const KvBoundingBox3D& other) {
    if (!other.IsValid()) return;
    Extend(other.min_);
    Extend(other.max_);
  }

  const CbVector3f& GetMin() const { return min_; }
  const CbVector3f& GetMax() const { return max_; }
  // All sizes of an empty box are 0, its centre is the origin.
  CbVector3f GetSize() const { return IsValid() ? max_ - min_ : CbVector3f{}; }
  float GetWidth() const { return GetSize().x; }
  float GetHeight() const { return GetSize().y; }
  float GetDepth() const { return GetSize().z; }
  float GetVolume() const { return GetWidth() * GetHeight() * GetDepth(); }
  float GetRadius() const { return GetSize().Length() / 2; }  // half the diagonal
  CbVector3f GetCenter() const { return IsValid() ? min_ + (max_ - min_) / 2 : CbVector3f{}; }
  /// Corners 0 to 7 are 000 100 110 010 001 101 111 011 (x y z, 1 = maximum).
  CbVector3f GetCorner(int index) const;
  /// One of the eight boxes around the centre. Bits 0, 1 and 2 of the index choose the upper half in x, y and z.
  KvBoundingBox3D GetSubBox(int index) const;

  // Touching counts.
  bool IsInside(const CbVector3f& point) const {
    return point.x >= min_.x && point.x <= max_.x && point.y >= min_.y && point.y <= max_.y && point.z >= min_.z &&
           point.z <= max_.z;
  }
  bool Intersects(const KvBoundingBox3D& other) const;
  bool Intersects(const KvPlane& plane) const;

  /// The box around the 8 transformed corners. An empty box stays empty.
  [[nodiscard]] KvBoundingBox3D Transform(const CbMatrix4Rf& matrix) const;
  /// Scaled about its centre: 1.1 enlarges, 0.6 shrinks.
  [[nodiscard]] KvBoundingBox3D Inflate(float factor) const;
  /// Maps the cube [0, 1]³ onto the box.
  CbMatrix4Rf GetGlyphTransformation() const;

 private:
  static constexpr float c_infinite = std::numeric_limits<float>::infinity();
  CbVector3f min_{c_infinite, c_infinite, c_infinite};
  CbVector3f max_{-c_infinite, -c_infinite, -c_infinite};
};

using CBox3D = KvBoundingBox3D;
