#pragma once

#include <memory>

#include "foundation/shapes/Octree.h"
#include "view3d/objects/GlyphObject.h"

/// Shows the cells of an octree as wire boxes. It shares the octree with its owner, or is its last holder.
class KvOctreeObject : public KvGlyphObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  explicit KvOctreeObject(std::shared_ptr<const KvOctree> octree = nullptr);

  const std::shared_ptr<const KvOctree>& GetOctree() const { return octree_; }
  void SetOctree(std::shared_ptr<const KvOctree> octree);  ///< the boxes stay
  /// Adds a box for each cell to those that are there. True when the root's children were visited.
  bool Visualize();

  void ComputeBoundingSphere() override;  ///< around the octree's box

 private:
  bool visualizeOctreeNode(const KvOctree::SNode& node, const KvBoundingBox3D& box, uint32_t depth);

  std::shared_ptr<const KvOctree> octree_;
};
