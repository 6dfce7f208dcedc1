#include "view3d/objects/OctreeObject.h"

#include <utility>

const CbRTTI KvOctreeObject::RTTI{"KvOctreeObject", {&KvGlyphObject::RTTI}, CreateObject<KvOctreeObject>};

KvOctreeObject::KvOctreeObject(std::shared_ptr<const KvOctree> octree)
    : KvGlyphObject(EPrimitiveType::WireBox), octree_(std::move(octree)) {}

void KvOctreeObject::SetOctree(std::shared_ptr<const KvOctree> octree) {
  octree_ = std::move(octree);
  InvalidateBounds();
}

bool KvOctreeObject::Visualize() {
  return octree_ && visualizeOctreeNode(octree_->GetRoot(), octree_->GetBoundingBox(), octree_->GetDepth());
}

bool KvOctreeObject::visualizeOctreeNode(const KvOctree::SNode& node, const KvBoundingBox3D& box, uint32_t depth) {
  AddGlyphInstance(box.GetGlyphTransformation());
  bool hasVisited = false;
  for (size_t slot = 0; slot < node.children.size() && depth > 0; ++slot) {
    if (!node.children[slot]) continue;
    visualizeOctreeNode(*node.children[slot], box.GetSubBox(static_cast<int>(slot)), depth - 1);
    hasVisited = true;
  }
  return hasVisited;
}

void KvOctreeObject::ComputeBoundingSphere() {
  const KvBoundingBox3D box = octree_ ? octree_->GetBoundingBox() : KvBoundingBox3D();
  setBoundingSphere(box.IsValid() ? KvBoundingSphere(box.GetCenter(), box.GetRadius()) : KvBoundingSphere());
}
