#pragma once

#include <memory>

#include "foundation/shapes/PointCloud.h"
#include "view3d/effects/EffectSimple.h"
#include "view3d/scenegraph/SceneObject.h"

namespace Graphics {
class CBuffer;
}

/// Shows each point of a shared cloud as one pixel, in the colour of its attribute "color" or else in the diffuse
/// colour of the material. After a change of the cloud call Update. The cloud is not stored with the object.
///
/// Points have no normals, so materials without a shader of their own draw them unlit, and unclipped.
/// The stored form holds no points.
class KvPointCloudObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvPointCloudObject();  ///< with an empty cloud
  explicit KvPointCloudObject(std::shared_ptr<const Geometry::CPointCloud> cloud);
  /// Both take the name and a copy of the cloud, nothing else.
  KvPointCloudObject(const KvPointCloudObject& other);
  KvPointCloudObject& operator=(const KvPointCloudObject& other);

  const std::shared_ptr<const Geometry::CPointCloud>& GetPointCloud() const { return cloud_; }  ///< never null
  void SetPointCloud(std::shared_ptr<const Geometry::CPointCloud> cloud);

  /// Throws CbExceptionPreconditionViolation when the attribute "color" holds no colours.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  bool HasVertexColors() const override;
  using KvSceneObject::DrawGeometry;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  void ComputeBoundingSphere() override;

 private:
  std::shared_ptr<const Geometry::CPointCloud> cloud_;
  std::shared_ptr<Graphics::CBuffer> vertices_;
  KvEffectSimple effect_;
};
