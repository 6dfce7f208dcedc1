#pragma once

#include <memory>

#include "view3d/objects/PrimitiveObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Shader.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

/// Shows how far a drag has turned, scaled or moved an object. The handle owns one primitive that cannot be picked,
/// and lends it to the scene while it is active. Without a scene it shows nothing.
///
/// Axes, directions and points are given in the object's own, unscaled coordinates.
class KvVisualizeOperatorHandle : public IObject {
 public:
  static const CbRTTI RTTI;

  ~KvVisualizeOperatorHandle() override;
  KvVisualizeOperatorHandle(const KvVisualizeOperatorHandle&) = delete;
  KvVisualizeOperatorHandle& operator=(const KvVisualizeOperatorHandle&) = delete;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Where the object is.
  const KvTransformation& GetTransformation() const { return placement_; }
  void SetTransformation(const KvTransformation& placement) { placement_ = placement; }

  /// Scene and shader are borrowed.
  void SetScene(KvD3DScene& scene);
  void SetShader(KvShader& shader);
  void SetProperty(std::shared_ptr<KvShaderProperty> property);

  /// Shows what the drag has done so far, or hides the handle while that is less than 0.01. Only the ring uses the
  /// point where the drag began.
  virtual void Update(const KvTransformation& drag, const CbVector3f& grip) = 0;
  virtual void SetActive();
  virtual void SetInactive();

 protected:
  KvVisualizeOperatorHandle(const KvTransformation& placement, Geometry::EPrimitiveType type,
                            const Geometry::KvPrimitiveConfiguration& configuration = {});

  KvPrimitiveObject& getPrimitive();

 private:
  void applyMaterial();

  KvTransformation placement_;
  Geometry::EPrimitiveType type_;
  Geometry::KvPrimitiveConfiguration configuration_;
  KvObservablePointerWeak<KvPrimitiveObject> primitive_;
  std::unique_ptr<KvSceneObject> inactive_;      // the primitive, while no scene has it
  KvObservablePointerWeak<KvSceneGraph> graph_;  // tells whether the scene still exists
  KvD3DScene* scene_ = nullptr;
  KvObservablePointerWeak<KvShader> shader_;
  std::shared_ptr<KvShaderProperty> property_;
};

/// An arc around the axis, on an ellipsoid. It begins in the middle of the grip's quadrant and runs back by the angle
/// of the drag.
class KvVisualizeOperatorHandleRotationRing : public KvVisualizeOperatorHandle {
 public:
  static const CbRTTI RTTI;

  KvVisualizeOperatorHandleRotationRing(const KvTransformation& placement, const CbVector3f& axis, float radiusX,
                                        float radiusY, float radiusZ, float tubeRadius);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void Update(const KvTransformation& drag, const CbVector3f& grip) override;

 private:
  CbVector3f axis_, radii_;
  float tubeRadius_;
};

/// A tube at a point of the object. The drag runs along the direction or, when it is planar, across it.
class KvVisualizeOperatorHandleTube : public KvVisualizeOperatorHandle {
 public:
  KvVisualizeOperatorHandleTube(const KvTransformation& placement, const CbVector3f& direction, const CbVector3f& point,
                                float radius, bool planar);

  /// The point; a new one counts from the next Update on.
  const CbVector3f& GetHandleTranslation() const { return point_; }
  void SetHandleTranslation(const CbVector3f& point) { point_ = point; }

 protected:
  /// Along the axis, between two distances from the point.
  void showTube(const CbVector3f& axis, float from, float to);

  CbVector3f direction_;
  bool isPlanar_;

 private:
  CbVector3f point_;
  float radius_;
};

/// Reaches to both sides of the point, as far as the scaling moves that.
class KvVisualizeOperatorHandleScalingTube : public KvVisualizeOperatorHandleTube {
 public:
  static const CbRTTI RTTI;

  using KvVisualizeOperatorHandleTube::KvVisualizeOperatorHandleTube;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void Update(const KvTransformation& drag, const CbVector3f& grip) override;
};

/// Reaches from the point back along the way of the drag.
class KvVisualizeOperatorHandleTranslationTube : public KvVisualizeOperatorHandleTube {
 public:
  static const CbRTTI RTTI;

  using KvVisualizeOperatorHandleTube::KvVisualizeOperatorHandleTube;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Throws KvExceptionNotInvertible when the object is scaled to nothing.
  void Update(const KvTransformation& drag, const CbVector3f& grip) override;
};
