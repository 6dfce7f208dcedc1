#pragma once

#include <memory>

#include "foundation/base/DataInterface.h"
#include "foundation/shapes/SurfelCollection.h"
#include "view3d/effects/SurfelSource.h"
#include "view3d/scenegraph/SceneObject.h"

namespace Graphics {
class CBuffer;
}

/// Shows a surfel collection that it shares with its owner, as one point per surfel; KvEffectPhongSurfel or
/// KvEffectPhongSplat in its materials make discs of them. After a change of the collection call Update. The collection
/// is not stored with the object.
class KvSurfelCollectionObject : public KvDataInterface<KvSurfelCollectionBase>,
                                 public KvSceneObject,
                                 public ISurfelSource {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvSurfelCollectionObject();  ///< with an empty collection of its own
  explicit KvSurfelCollectionObject(std::shared_ptr<KvSurfelCollectionBase> collection);
  explicit KvSurfelCollectionObject(KvNodePtr node);

  KvNodePtr GetDataNode() const override { return KvDataInterface::GetDataNode(); }

  /// The display scale multiplies the surfels' own radii, not the default radius.
  void ScaleUpDisplayedSurfels(float factor) { setDisplayScale(displayScale_ * factor); }
  void ScaleDownDisplayedSurfels(float factor) { setDisplayScale(displayScale_ / factor); }
  void ResetSurfelScale() { setDisplayScale(1); }
  float GetDefaultRadius() const override { return defaultRadius_; }

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  bool IsEmpty() const override { return !GetForceInit() && !vertices_; }
  bool HasVertexColors() const override;
  /// Position, normal, colour, both tangent axes, diameter, vector: those that the collection has, in this order.
  const Graphics::CVertexDeclaration* GetVertexDeclaration() const override;
  using KvSceneObject::DrawGeometry;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;

  /// The nearest surfel whose centre lies within 1.5 pixels of the ray. These three wait for the collection's lock.
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;

 private:
  void setDisplayScale(float scale);
  void sendSurfels(Graphics::CDevice& device, const KvSurfelCollectionBase& collection);

  float displayScale_ = 1;
  float defaultRadius_ = 2;
  std::shared_ptr<Graphics::CBuffer> vertices_;
};
