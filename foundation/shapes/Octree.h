#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "foundation/shapes/BoundingBox3D.h"

/// A box that is divided into eight, again and again, wherever something lies.
class KvOctree {
 public:
  struct SNode {
    std::array<std::unique_ptr<SNode>, 8> children;  ///< as KvBoundingBox3D::GetSubBox counts; null where nothing lies
  };

  /// The root has depth 0.
  KvOctree(const KvBoundingBox3D& box, uint32_t depth) : box_(box), depth_(depth) {}

  const KvBoundingBox3D& GetBoundingBox() const { return box_; }
  uint32_t GetDepth() const { return depth_; }
  const SNode& GetRoot() const { return root_; }
  /// Makes the cells around the point, down to the tree's depth. False for a point outside the box.
  bool Insert(const CbVector3f& point);

 private:
  KvBoundingBox3D box_;
  uint32_t depth_;
  SNode root_;
};
