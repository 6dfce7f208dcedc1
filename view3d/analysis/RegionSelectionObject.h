#pragma once

#include <memory>
#include <utility>

#include "foundation/shapes/RegionTriangulation.h"
#include "view3d/scenegraph/GroupObject.h"

class KvGlyphObject;
class KvTriangleRegionVisOp;
class KvTriangulationObject;
class KvTriangulationObjectRegion;
class KvTriObjRegionOpBase;

/// Shows selected vertices of a triangulation object as small spheres, and selected triangles in a colour. Put it into
/// that object's group: it follows the object's transformation and visibility. As a member of a group it deletes itself
/// when that object or one of its own members is destroyed.
///
/// It writes the attributes "triangleType" or "color" of the triangulation. Triangles are coloured only while both
/// objects are in a scene graph: after appending it, call Update. The regions become empty when the object gets another
/// triangulation, or another number of vertices or triangles.
class KvRegionSelectionObject : public KvGroupObject {
 public:
  enum EShowMode : uint32_t { eSM_Triangles = 0, eSM_Vertices = 1, eSM_TrianglesAndVertices = 2 };
  enum EVisualizationMethod : uint32_t {
    eVM_TriangleType = 0,  ///< with a sharp border
    eVM_VertexColor = 1,   ///< fading towards the border
  };

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvRegionSelectionObject();  ///< shows nothing
  /// These throw CbException when the object has no triangulation.
  explicit KvRegionSelectionObject(KvTriangulationObject& object);
  KvRegionSelectionObject(KvTriangulationObject& object, const Geometry::CVertexRegion& vertices,
                          const Geometry::CTriangleRegion& triangles);
  ~KvRegionSelectionObject() override;

  const KvTriangulationObject* GetTriangulationObject() const { return object_; }
  KvTriangulationObject* GetTriangulationObject() { return object_; }
  const std::shared_ptr<Geometry::CVertexRegion>& GetVertexRegion() const { return vertices_; }
  const std::shared_ptr<Geometry::CTriangleRegion>& GetTriangleRegion() const { return triangles_; }
  /// Takes copies.
  void SetRegions(const Geometry::CVertexRegion& vertices, const Geometry::CTriangleRegion& triangles);

  KvColorRGBA GetColor() const { return color_; }
  void SetColor(KvColorRGBA color);
  EShowMode GetShowMode() const { return showMode_; }
  void SetShowMode(EShowMode mode);
  void SetTriangleRegionVisMethod(EVisualizationMethod method);
  /// Direct: no member is made for the triangles. Where there is none, the triangulation object itself is coloured.
  /// The constructors with an object have made that member already, and it stays: so this changes nothing for their
  /// callers. It is for derived classes, before setTriangulationObject.
  void SetDirectTriangleVis(bool isDirect);
  /// Takes the colouring out of the triangulation, until the next change.
  virtual void HideTriangleVisualization();

  int32_t Init(Graphics::CDevice& device) override;
  void SetVisible(bool visible) override;
  using KvGroupObject::SetVisible;
  void Update() override;
  void Update(KvObservable& sender, EMessage message, void* data) override;

 protected:
  void setTriangulationObject(KvTriangulationObject& object);
  void assertSceneObjsCreated();
  std::shared_ptr<KvTriObjRegionOpBase> createRegionOp() const;
  void updateRegions();
  /// Without force only when that has never been done.
  void updateTriangleRegionVisualization(bool force);
  void setChildrenShowModeVisibility();
  void removeSceneObjects();  ///< and deletes them

 private:
  bool showsTriangles() const { return showMode_ == eSM_Triangles || showMode_ == eSM_TrianglesAndVertices; }
  bool showsVertices() const { return showMode_ == eSM_Vertices || showMode_ == eSM_TrianglesAndVertices; }
  void setChildrenVisible(bool vertices, bool triangles);
  void dropStaleRegions();
  void onDestroyed(KvSceneObject& destroyed);

  KvTriangulationObject* object_ = nullptr;
  std::shared_ptr<Geometry::CVertexRegion> vertices_;
  std::shared_ptr<Geometry::CTriangleRegion> triangles_;
  std::pair<uint32_t, uint32_t> counts_;  // of the vertices and the triangles, when the regions were set
  KvObservablePointerWeak<KvGlyphObject> glyphs_;
  KvObservablePointerWeak<KvTriangulationObjectRegion> regionObject_;
  std::unique_ptr<KvTriangleRegionVisOp> visualization_;
  EShowMode showMode_ = eSM_Triangles;
  EVisualizationMethod method_ = eVM_TriangleType;
  KvColorRGBA color_ = KvColorRGBA::c_MAGENTA;
  float edgeLength_ = 0;
  bool isDirect_ = false;
  bool wasVisualized_ = false;
  bool isChangingChildren_ = false;  // their messages about visibility are then its own doing
};
