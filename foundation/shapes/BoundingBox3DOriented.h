#pragma once

#include <algorithm>
#include <array>

#include "foundation/shapes/BoundingBox3D.h"

/// A box along three axes of length 1 at right angles. It is empty (not valid) until it is extended.
class KvBoundingBox3DOriented {
 public:
  KvBoundingBox3DOriented() = default;
  /// Along the directions of rows 0 to 2.
  explicit KvBoundingBox3DOriented(const CbMatrix4Rf& frame) : axes_(frame.GetNormalizedRotation()) {}

  /// Rows 0 to 2. It takes the coordinates of the extent into space.
  const CbMatrix4Rf& GetAxes() const { return axes_; }
  /// The range along each axis.
  const KvBoundingBox3D& GetExtent() const { return extent_; }
  void SetExtent(const KvBoundingBox3D& extent) { extent_ = extent; }
  bool IsValid() const { return extent_.IsValid(); }
  void Invalidate() { extent_.Invalidate(); }

  void Extend(const CbVector3f& point) { extent_.Extend(axes_.GetTransposed().TransformDirection(point)); }
  /// By the eight corners of the box in that place.
  void Extend(const KvBoundingBox3D& box, const CbMatrix4Rf& placement) {
    extent_.Extend(box.Transform(placement * axes_.GetTransposed()));
  }
  /// Cuts off what lies beyond another box with the same axes, along the chosen ones. Nothing may be left.
  void Clamp(const KvBoundingBox3DOriented& limit, const std::array<bool, 3>& along) {
    CbVector3f min = extent_.GetMin(), max = extent_.GetMax();
    for (int axis = 0; axis < 3; ++axis) {
      if (!along[size_t(axis)]) continue;
      min[axis] = std::max(min[axis], limit.extent_.GetMin()[axis]);
      max[axis] = std::min(max[axis], limit.extent_.GetMax()[axis]);
    }
    extent_ = {min, max};
  }
  void Inflate(float factor) { extent_ = extent_.Inflate(factor); }  ///< about its centre

 private:
  CbMatrix4Rf axes_;
  KvBoundingBox3D extent_;
};
