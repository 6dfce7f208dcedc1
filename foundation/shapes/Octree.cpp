#include "foundation/shapes/Octree.h"

bool KvOctree::Insert(const CbVector3f& point) {
  if (!box_.IsInside(point)) return false;
  SNode* node = &root_;
  KvBoundingBox3D cell = box_;
  for (uint32_t level = 0; level < depth_; ++level) {
    int slot = 0;
    for (int axis = 0; axis < 3; ++axis) slot |= (point[axis] >= cell.GetCenter()[axis]) << axis;
    std::unique_ptr<SNode>& child = node->children[size_t(slot)];
    if (!child) child = std::make_unique<SNode>();
    node = child.get();
    cell = cell.GetSubBox(slot);
  }
  return true;
}
