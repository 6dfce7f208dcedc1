#pragma once

#include <array>
#include <list>
#include <optional>

#include "view3d/analysis/VisualizeOperatorArea.h"
#include "view3d/render/Material.h"

class KvD3DScene;
class KvEffectPhongPenetration;
class KvPrimitiveObject;
class KvTriangulationObject;

/// Colours what of an object lies in a sphere, given in world coordinates. While the area is changing the sphere is
/// solid, at rest it is a shell, which shows as a ring. A derived class brings the colour and the property.
///
/// The destructor leaves the object's materials as they are: call Reset before.
class KvVisualizeOperatorAreaSphere : public KvVisualizeOperatorArea {
 public:
  enum class EAreaShape : uint32_t { Solid = 1, Shell = 2 };

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvVisualizeOperatorAreaSphere();
  ~KvVisualizeOperatorAreaSphere() override;
  KvVisualizeOperatorAreaSphere(const KvVisualizeOperatorAreaSphere&) = delete;
  KvVisualizeOperatorAreaSphere& operator=(const KvVisualizeOperatorAreaSphere&) = delete;

  /// Saves the materials of the normal and the selected state, and puts a hidden sphere and effects into the scene.
  virtual bool Initialize(KvTriangulationObject& object, KvD3DScene& scene);
  /// Undoes all of that.
  virtual void Reset();
  bool EnableVisualization() override;  ///< false before Initialize
  bool DisableVisualization() override;

  EAreaShape GetAreaShape() const { return shape_; }
  void SetAreaShape(EAreaShape shape);
  /// Of the shell, in millimetres. From the radius on the sphere is solid.
  float GetThickness() const { return thickness_; }
  void SetThickness(float thickness);
  const KvSphere& GetSphere() const { return sphere_; }
  bool IsValid() const override { return sphere_.IsValid(); }  ///< whether it has a radius

 protected:
  void onSetChanging(bool isChanging) override { SetAreaShape(isChanging ? EAreaShape::Solid : EAreaShape::Shell); }
  bool updateVisualization() override;
  void setTriangulationObject(KvTriangulationObject* object);
  /// Makes what is missing or stale of sphere and effects. False without a scene and for an unknown shape.
  bool createPenetrationSphere();
  virtual void createPenetrationShader();

 private:
  void removeFromScene();

  KvObservablePointerWeak<KvTriangulationObject> object_;
  KvObservablePointerWeak<KvD3DScene> scene_;
  KvObservablePointerWeak<KvPrimitiveObject> sphereObject_;
  std::list<KvObservablePointerWeak<KvEffectPhongPenetration>> effects_;
  bool areShadersBuilt_ = false;
  std::optional<float> builtHollow_;  // the inner radius of the sphere object, as a part of the outer one
  EAreaShape shape_ = EAreaShape::Shell;
  float thickness_ = 2;
  std::shared_ptr<KvShaderProperty> unaffectedProperty_;
  std::array<KvMaterial, 2> saved_, prepared_;  // by state: normal, selected
};
