#pragma once

#include <memory>

#include "foundation/shapes/Tetrahedralization.h"
#include "view3d/objects/TriangulationObject.h"

/// Shows the faces of a tetrahedral mesh that it shares with its owner. Attribute 1 is the surface; attribute 0, the
/// inner faces, is drawn only as a wire frame. The faces are stored with the object, the tetrahedra are not.
class KvTetrahedralizationObject : public KvTriangulationObject {
 public:
  enum class EUpdateType : uint32_t { Rebuild = 0, KeepFaces = 1 };
  using AttributeHandle = Geometry::CAttributeId<uint32_t>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvTetrahedralizationObject();
  /// With `bothSides` an inner face is there for each of its two tetrahedra, else once.
  KvTetrahedralizationObject(std::shared_ptr<KvTetrahedralization> volume, bool bothSides);

  const std::shared_ptr<KvTetrahedralization>& GetTetrahedralization() const { return volume_; }
  /// Attributes of the triangulation: a triangle's tetrahedron, which side of it it is, and a vertex's origin.
  static const AttributeHandle& GetElementIndexAttributeHandle() { return Geometry::Attributes::ElementIndex; }
  static const AttributeHandle& GetSideIndexAttributeHandle() { return Geometry::Attributes::SideIndex; }
  static const AttributeHandle& GetVertexIndexAttributeHandle() { return Geometry::Attributes::VertexIndex; }

  void Update() override { Update(EUpdateType::Rebuild); }
  virtual void Update(EUpdateType type);
  /// Rebuilds for a message of anything that it was made to observe. Being moved leaves the faces alone.
  void Update(KvObservable& sender, EMessage message, void* data) override;
  virtual void Update(KvObservable& sender, EMessage message, void* data, EUpdateType type);

  int32_t BeginDraw(Graphics::CDevice& device) override;

 private:
  void update();

  std::shared_ptr<KvTetrahedralization> volume_;
  bool bothSides_ = false;
};
