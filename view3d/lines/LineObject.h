#pragma once

#include <memory>
#include <vector>

#include "foundation/shapes/Polyline3D.h"
#include "view3d/lines/LineObjectMeshRenderer.h"
#include "view3d/scenegraph/SceneObject.h"

class KvPickInfoPolyline;
struct KvSegment;

/// Shows a polyline that a derived class brings. It keeps a copy, made anew whenever the object is initialised.
///
/// Parts of the line can be highlighted: they are drawn with an attribute of their own. Attribute 0 is the line, 1 what
/// is highlighted; both have colours for the normal and the selected state.
class KvLineObject : public KvSceneObject {
 public:
  /// Of a kind without a renderer nothing is drawn.
  enum ERenderer : uint32_t { eR_WideLine = 0, eR_Tube = 1 };
  enum EStyle : uint32_t { eS_Solid = 0, eS_Dashed = 1 };  ///< dashed: every second segment is left out
  using SHighlightRegion = KvLineObjectMeshRenderer::SHighlightRegion;
  using SHighlightDot = KvLineObjectMeshRenderer::SHighlightDot;

  static constexpr uint32_t c_highlightedAttribute = 1;
  /// What a new line starts with: its width, the depth band of picking, and the pick tolerance in pixels.
  static constexpr float sm_fLineWidth = 3;
  static constexpr float sm_fPickDeltaZ = 20;
  static constexpr uint32_t sm_dwPickDeltaLine = 5;
  static const CbRTTI RTTI;

  KvLineObject();
  ~KvLineObject() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  ERenderer GetRenderer() const { return rendererKind_; }
  void SetRenderer(ERenderer kind);
  EStyle GetStyle() const { return style_; }
  void SetStyle(EStyle style) { set(style_, style); }
  /// Of wide lines half the width in pixels, of tubes the radius.
  float GetLineWidth() const { return lineWidth_; }
  void SetLineWidth(float width) { set(lineWidth_, width); }
  /// Counts at once, without making the line anew, and is not stored.
  float GetLineWidthMultiplier() const { return lineWidthMultiplier_; }
  void SetLineWidthMultiplier(float multiplier) { lineWidthMultiplier_ = multiplier; }
  /// Vertices around a tube; at most 256 are drawn.
  uint16_t GetTubeSegments() const { return tubeSegments_; }
  void SetTubeSegments(uint16_t count) { set(tubeSegments_, count); }
  /// Factors of the depth, below 1 nearer to the viewer: of attribute 0, and of all others.
  float GetDepthShiftNormal() const { return depthShiftNormal_; }
  void SetDepthShiftNormal(float factor) { set(depthShiftNormal_, factor); }
  float GetDepthShiftHighlighted() const { return depthShiftHighlighted_; }
  void SetDepthShiftHighlighted(float factor) { set(depthShiftHighlighted_, factor); }

  /// How near to the line a pick hits it, and how near to an end of a segment it hits exactly that end, in pixels.
  uint32_t GetPickDeltaLine() const { return pickDeltaLine_; }
  void SetPickDeltaLine(uint32_t pixels) { pickDeltaLine_ = pixels; }
  uint32_t GetPickDeltaVertex() const { return pickDeltaVertex_; }
  void SetPickDeltaVertex(uint32_t pixels) { pickDeltaVertex_ = pixels; }
  /// How much nearer than its distance the line counts among the objects that a pick hits.
  float GetPickDeltaZLine() const { return pickDeltaZLine_; }
  void SetPickDeltaZLine(float distance) { pickDeltaZLine_ = distance; }

  /// Regions count only while highlighting is on.
  bool GetHighlighting() const { return highlighting_; }
  void SetHighlighting(bool on) { set(highlighting_, on); }
  void AddHighlighted(float from, float to, uint32_t attribute);
  void SetHighlighted(float from, float to, uint32_t attribute);  ///< in place of the last region
  void GetHighlighted(float& from, float& to) const;              ///< the last region, or 0 and 0
  bool IsHighlighted(float parameter) const;
  void RemoveHighlighted();
  /// Only tubes show dots: spheres of `size` times their radius.
  void AddHighlightedDot(float parameter, const CbVector3f& position, float size, KvColorRGBA color);
  void RemoveAllHighlightedDots();

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  using KvSceneObject::DrawGeometry;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  bool IsEmpty() const override;
  bool HasVertexColors() const override;

  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;
  bool GetPickCoordinate(CbVector3f& point, const KvPickInfo& hit) const override;
  bool GetPickCoordinateAndNormal(CbVector3f& point, CbVector3f& normal, const KvPickInfo& hit) const override;
  /// Which point of the polyline, given in this object's coordinates, is nearest to the ray on the screen, and where on
  /// the line that is. The ray counts in the world. False when nothing of it lies in front of the ray's origin.
  bool PickNearestLinePosition(const KvPolyline3D& polyline, const KvRay& ray, const KvCamera& camera,
                               CbVector3f& point, float& parameter) const;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  /// Copies the polyline that is to be shown and names its vertices in their order. False when there is none yet.
  virtual bool initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) = 0;
  /// What initPolylineData does with the polyline that it has found.
  static void copyPolyline(const KvPolyline3D& source, KvPolyline3D& polyline,
                           std::vector<KvPolylineVertex*>& sourceVertices);
  /// What pick does with the ray in the line's own space; `world` leads from there to the space that the camera sees.
  bool pickLine(const KvRay& objectRay, const KvCamera& camera, const CbMatrix4Rf& world, KvPickInfoList& hits);
  /// For settings that need the line to be made anew.
  template <class T>
  void set(T& member, T value) {
    member = value;
    SetForceInit(true);
  }

 private:
  struct SHit {
    uint32_t segment;
    float parameter;      // on the segment
    float distance;       // from the ray's origin, in the world
    float pixelDistance;  // -1: the ray meets the line
  };

  void initMaterial();
  void makeRenderer();
  bool isNear(const KvRay& worldRay, const KvCamera& camera, const CbMatrix4Rf& world);
  bool pickTestLine(const KvRay& worldRay, const KvSegment& worldSegment, const KvCamera& camera, SHit& hit) const;
  bool pickTestTube(const KvRay& ray, const KvSegment& segment, const CbMatrix4Rf& world, SHit& hit) const;
  bool pickTestSegment(const KvRay& ray, const KvRay& worldRay, const KvSegment& segment, const KvCamera& camera,
                       const CbMatrix4Rf& world, SHit& hit) const;
  bool pickTestEnd(const KvRay& ray, const KvRay& worldRay, const KvCamera& camera, const CbMatrix4Rf& world,
                   SHit& hit) const;
  float getRadius() const { return lineWidth_ * lineWidthMultiplier_; }
  /// The ends of the segment that a result names; null when it is no hit of this object.
  const KvPickInfoPolyline* checkPickInfo(const KvPickInfo& info, const KvPolylineVertex*& from,
                                          const KvPolylineVertex*& to) const;

  ERenderer rendererKind_ = eR_WideLine;
  std::unique_ptr<KvLineObjectMeshRenderer> renderer_;
  EStyle style_ = eS_Solid;
  float lineWidth_ = sm_fLineWidth;
  float lineWidthMultiplier_ = 1;
  uint16_t tubeSegments_ = 8;
  float depthShiftNormal_ = 1, depthShiftHighlighted_ = 1;
  float reservedFactor_ = 1;  // stored only
  uint32_t pickDeltaVertex_ = 0, pickDeltaLine_ = sm_dwPickDeltaLine;
  float pickDeltaZ_ = sm_fPickDeltaZ;  // within this band of depth the hit that is nearer on the screen wins
  float pickDeltaZLine_ = 0;
  bool highlighting_ = false;
  std::vector<SHighlightRegion> regions_;
  std::vector<SHighlightDot> dots_;

  KvPolyline3D polyline_;  // as it is shown
  std::vector<KvPolylineVertex*> sourceVertices_;
  std::vector<const KvPolylineVertex*> displayVertices_;
};
