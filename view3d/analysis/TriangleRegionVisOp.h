#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/shapes/RegionTriangulation.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/ShaderProperty.h"

/// Colours up to 32 regions of triangles on an object, by writing into its triangulation. Each region has one bit for
/// its id; flags are ids combined, and may have a colour of their own for the places where just these regions meet.
///
///     op.Initialize(&object);
///     const uint32_t id = op.RegisterRegion(region);
///     op.DefineRegionColor(id, KvColorRGBA::c_RED);
///     op.VisualizeRegion(id, false, true);
///     ...
///     op.ReleaseTriangulationObject();
///
/// Nothing here waits for the triangulation's lock: CbException when another thread holds it, and also without an
/// object and for ids that are not registered. The triangulation must keep its vertices and triangles meanwhile.
class KvTriangleRegionVisOp {
 public:
  using Region = Geometry::CTriangleRegion;

  virtual ~KvTriangleRegionVisOp() = default;

  /// The base colour, of all that lies in no region, is the object's present one.
  virtual void Initialize(KvTriangulationObject* object);
  /// Clears all and gives the object its properties back. Nothing happens without an object.
  void ReleaseTriangulationObject();

  /// The region is borrowed until it is unregistered. Freed ids are used again, oldest first. Throws CbException
  /// without space.
  virtual uint32_t RegisterRegion(const Region& region);
  virtual void UnregisterRegion(uint32_t id);
  virtual bool IsHasSpace() { return regions_.size() < c_mostRegions; }
  virtual bool IsHasRegion(uint32_t id) const { return regions_.contains(id); }
  virtual const Region& GetRegion(uint32_t id) const;

  virtual void DefineRegionColor(uint32_t flags, KvColorRGBA color) { colors_[flags] = color; }
  virtual bool IsHasRegionColor(uint32_t flags) { return colors_.contains(flags); }
  /// Flags without a colour get white.
  virtual KvColorRGBA GetRegionColor(uint32_t flags);

  /// Shows or clears the region. Without `update` the caller updates the object.
  void VisualizeRegion(uint32_t id, bool clear, bool update, const Region** region = nullptr);
  virtual void ClearRegion(uint32_t id) { VisualizeRegion(id, true, true); }
  virtual void ClearVisualization();

 protected:
  virtual void releaseTriangulationObject() {}
  virtual const Region* visualizeRegion(uint32_t /*id*/, bool /*clear*/) { return nullptr; }
  virtual void clearVisualization() {}

  virtual uint32_t getTriangleFlag(uint32_t triangle) { return generateTriangleFlag(triangle); }
  virtual uint32_t getVertexFlag(uint32_t vertex, uint32_t triangle) { return generateVertexFlag(vertex, triangle); }
  /// The ids of the registered regions that hold the triangle, shown or not.
  virtual uint32_t generateTriangleFlag(uint32_t triangle);
  /// The same for all triangles at a corner of the triangle.
  virtual uint32_t generateVertexFlag(uint32_t vertex, uint32_t triangle);
  virtual void updateTriangleFlag(uint32_t /*triangle*/, uint32_t /*flags*/) {}
  virtual void updateVertexFlag(uint32_t /*vertex*/, uint32_t /*flags*/) {}

  /// That of the flags, else that of a region being shown, else the base colour.
  KvColorRGBA getNewFlagColor(uint32_t flags, uint32_t id, bool clear);
  KvColorRGBA getBaseColor() const { return baseColor_; }
  KvTriangulationObject& getObject() const { return *object_; }
  std::shared_ptr<Geometry::CTriangulation> accessTriangulation() const;

  /// On the materials of the normal and the selected state.
  void setProperty(uint32_t attribute, const std::shared_ptr<KvShaderProperty>& property);
  void restoreProperties();  ///< of attribute 0, as Initialize found them
  void showVertexColors();
  void resetVertexColors();

 private:
  static constexpr size_t c_mostRegions = 32;

  KvObservablePointerWeak<KvTriangulationObject> object_;
  std::map<uint32_t, const Region*> regions_;
  std::map<uint32_t, KvColorRGBA> colors_;
  KvColorRGBA baseColor_ = KvColorRGBA::c_WHITE;
  std::deque<uint32_t> freeIds_;
  uint32_t nextId_ = 1;
  std::shared_ptr<KvShaderProperty> savedNormal_, savedSelected_;
  std::shared_ptr<const Geometry::CAdjacency> adjacency_;  // made when first needed, dropped around VisualizeRegion
};

/// Writes the flags into the attribute "triangleType", which selects the material. Borders are sharp. Registering a
/// region clears all regions.
class KvTriangleRegionVisOpTriangleType : public KvTriangleRegionVisOp {
 public:
  uint32_t RegisterRegion(const Region& region) override;
  /// For the object's present state.
  void DefineRegionColor(uint32_t flags, KvColorRGBA color) override;

 protected:
  void releaseTriangulationObject() override { restoreProperties(); }
  const Region* visualizeRegion(uint32_t id, bool clear) override;
  void clearVisualization() override;
};

/// Writes the attribute "color" at the corners of a region. The flags of a vertex are those of all registered regions
/// that touch it, shown or not.
class KvTriangleRegionVisOpVertexColor : public KvTriangleRegionVisOp {
 public:
  void Initialize(KvTriangulationObject* object) override;

 protected:
  void releaseTriangulationObject() override { restoreProperties(); }
  const Region* visualizeRegion(uint32_t id, bool clear) override;
  void clearVisualization() override { resetVertexColors(); }
};

/// The same, but each vertex remembers which regions were shown there, and only these count.
class KvTriangleRegionVisOpVertexColorArray : public KvTriangleRegionVisOpVertexColor {
 public:
  void Initialize(KvTriangulationObject* object) override;

 protected:
  uint32_t getVertexFlag(uint32_t vertex, uint32_t /*triangle*/) override { return getFlags(vertex); }
  void updateVertexFlag(uint32_t vertex, uint32_t flags) override { getFlags(vertex) = flags; }

 private:
  uint32_t& getFlags(uint32_t vertex);

  std::vector<uint32_t> vertexFlags_;
};
