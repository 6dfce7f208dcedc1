#pragma once

#include <memory>

#include "foundation/base/RTTI.h"
#include "foundation/shapes/BoundingSphere.h"
#include "foundation/shapes/RegionTriangulation.h"

class KvShaderProperty;

/// Marks an area of an object while the user works on it: a sphere, or a region of vertices with weights. Only the
/// object's look changes. While the operator is enabled, each setter shows its change at once.
class KvVisualizeOperatorArea : public IObject {
 public:
  using RegionPtr = std::shared_ptr<const Geometry::CVertexRegion>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  virtual CbVector3f GetPosition() const { return sphere_.GetCenter(); }
  void SetPosition(const CbVector3f& position);
  float GetRadius() const { return sphere_.GetRadius(); }  ///< -1 at first
  void SetRadius(float radius);
  /// For derived classes.
  const CbVector3f& GetCylinderDirection() const { return cylinderDirection_; }
  void SetCylinderDirection(const CbVector3f& direction);
  /// Null stands for all vertices. The weights, one for each vertex of the triangulation, are borrowed and may be null.
  void SetRegion(RegionPtr region, const float* weights);

  /// Whether the user is dragging the area.
  bool IsChanging() const { return isChanging_; }
  void SetChanging(bool isChanging);

  /// Whether it has a position.
  virtual bool IsValid() const;
  virtual void Invalidate();

  bool IsEnabled() const { return isEnabled_; }
  virtual bool EnableVisualization() { return false; }
  virtual bool DisableVisualization() { return false; }
  /// True when it is enabled and has written vertex colours.
  bool UpdateVisualization() { return isEnabled_ && updateVisualization(); }

 protected:
  virtual std::shared_ptr<KvShaderProperty> createUnaffectedProperty() const = 0;
  virtual KvColorRGBA getAffectedColor() const = 0;
  virtual KvColorRGBA getUnaffectedColor() const = 0;
  virtual void onSetChanging(bool /*isChanging*/) {}
  virtual bool updateVisualization();
  virtual void onUpdateVisualization() {}

  RegionPtr region_;
  const float* weights_ = nullptr;
  KvSphere sphere_;
  bool isEnabled_ = false;

 private:
  CbVector3f cylinderDirection_;
  bool isChanging_ = false;
};
