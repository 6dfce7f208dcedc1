#pragma once

#include <cfloat>
#include <list>
#include <optional>

#include "view3d/objects/Glyph.h"
#include "view3d/objects/PickInfoGlyph.h"
#include "view3d/objects/PrimitiveObject.h"

/// Draws one primitive many times. Each instance, a glyph, has its own placement and attribute and is picked by itself.
///
/// Glyphs may be changed in place through GetGlyphList: the bounds follow when one moves, and new attributes are drawn
/// from the next picture on.
class KvGlyphObject : public KvPrimitiveObject {
 public:
  using KvGlyph = ::KvGlyph;
  using GlyphList = std::list<KvGlyph>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvGlyphObject();
  explicit KvGlyphObject(EPrimitiveType type);
  KvGlyphObject(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration);

  /// Appends a copy, selected if the glyph is. Its address lasts until it is removed.
  KvGlyph& AddGlyphInstance(const KvGlyph& glyph);
  KvGlyph& AddGlyphInstance(const CbMatrix4Rf& placement) { return AddGlyphInstance({placement, 0}); }
  void RemoveAllGlyphInstances();
  /// In the order in which they are drawn.
  const GlyphList& GetGlyphList() const { return glyphs_; }
  GlyphList& GetGlyphList();  ///< makes the bounds stale: glyphs may be inserted and erased

  /// With auto size each picture scales the glyphs so that one unit of the shape takes that many pixels (in an
  /// object that is not scaled itself), within the limits of the scale. The glyphs keep the last scale. Selected glyphs
  /// have values of their own.
  void EnableAutoSize(bool enable) { isAutoSizeEnabled_ = enable; }
  bool IsAutoSizeEnabled() const { return isAutoSizeEnabled_; }
  void SetAutoSize(float pixels) { SetAutoSize(pixels, pixels); }
  void SetAutoSize(float normal, float selected);
  void SetAutoSizeMinScale(float scale) { SetAutoSizeMinScale(scale, scale); }
  void SetAutoSizeMinScale(float normal, float selected);  ///< at least FLT_EPSILON
  void SetAutoSizeMaxScale(float scale) { SetAutoSizeMaxScale(scale, scale); }
  void SetAutoSizeMaxScale(float normal, float selected);

  /// The placement that makes the arrow primitive point from start to end, its radii multiplied by the thickness.
  static CbMatrix4Rf CreateArrowMatrix(const CbVector3f& start, const CbVector3f& end, float thickness,
                                       const Geometry::KvArrowConfiguration& arrow = {});

  /// The nearest hit of a ray in the object's own space. The distance counts in that space too.
  virtual bool PurePick(const KvRay& ray, KvPickInfoGlyph& info);
  using KvPrimitiveObject::PurePick;
  /// Of the place on the glyph, in the object's own space.
  CbVector3f GetPickCoordinate(const KvPickInfoTriangulation& info) const override;
  CbVector3f GetPickNormal(const KvPickInfoTriangulation& info) const override;
  using KvPrimitiveObject::GetPickCoordinate;

  bool IsTriangulationDrawnInPlace() const override { return false; }
  int32_t Init(Graphics::CDevice& device) override;
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t DrawGeometry(Graphics::CDevice& device) override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  bool AreBackFacesHidden(const Graphics::CDevice& device) override;
  /// Around all glyphs, visible or not.
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;

  void Update() override;
  using KvPrimitiveObject::Update;
  void Dump(std::ostream& stream, uint32_t depth) const override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& list, const SPickOptions& options) override;
  bool pickPredicate(const KvRay&, const KvCamera&) override { return true; }
  bool purePickIntoList(const KvRay& ray, KvPickInfoList& list) override { return pickGlyphs(ray, list, true); }

 private:
  struct SAutoSize {
    float pixels = 10, minScale = FLT_EPSILON, maxScale = FLT_MAX;
  };

  void init();
  /// Takes in what was done to the list: new glyphs report their moves, and new attributes are drawn.
  void adoptGlyphs();
  void applyAutoSize(const CbMatrix4Rf& world);
  /// Those of one attribute, or all.
  void drawGlyphs(Graphics::CDevice& device, std::optional<uint32_t> attribute);
  bool pickGlyphs(const KvRay& ray, KvPickInfoList& list, bool realDistance);
  static CbMatrix4Rf getPlacement(const KvPickInfoTriangulation& info);

  GlyphList glyphs_;
  KvBoundingSphere shapeSphere_;  // of the mesh
  SAutoSize normalSize_, selectedSize_;
  bool isAutoSizeEnabled_ = false;
  bool picksInvisible_ = false, picksUnpickable_ = false;
};
