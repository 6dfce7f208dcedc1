#pragma once

#include <memory>

#include "foundation/base/DataInterface.h"
#include "foundation/shapes/HermiteSpline.h"
#include "view3d/lines/LineObject.h"

/// Shows a spline that it shares with its owner. After a change of the spline call Update.
///
/// Control vertices with a dot flag are shown as dots, where the renderer draws any.
class KvHermiteSplineObject : public KvDataInterface<KvHermiteSpline>, public KvLineObject {
 public:
  enum EDotSize : uint32_t { eDS_Large = 0, eDS_Medium = 1, eDS_Small = 2 };  ///< 10, 2 and 0.5 times the line's width

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvHermiteSplineObject();  ///< with an empty spline of its own
  explicit KvHermiteSplineObject(std::shared_ptr<KvHermiteSpline> spline);
  explicit KvHermiteSplineObject(KvNodePtr node);

  KvNodePtr GetDataNode() const override { return KvDataInterface::GetDataNode(); }

  /// Dots are not stored, and an object that was read shows none.
  void SetDotsVisible(bool visible) { set(areDotsVisible_, visible); }
  void SetSmallDot(EDotSize size, KvColorRGBA color) { set(smallDot_, {size, color}); }
  void SetMediumDot(EDotSize size, KvColorRGBA color) { set(mediumDot_, {size, color}); }
  void SetLargeDot(EDotSize size, KvColorRGBA color) { set(largeDot_, {size, color}); }

  /// The stretch between two control vertices, wherever they move. It counts while highlighting is on and both are part
  /// of the spline.
  void SetHighlighted(const KvHermiteSplineVertex* from, const KvHermiteSplineVertex* to);
  using KvLineObject::SetHighlighted;
  /// In place of all regions: what lies within the radius of a place, both measured along the line, and across the seam
  /// of a closed one.
  void SetHighlightedByRadius(float centre, float radius);

  int32_t Init(Graphics::CDevice& device) override;
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;
  void Dump(std::ostream& stream, uint32_t depth) const override;
  /// Throws CbException without a spline.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  bool initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) override;

 private:
  struct SDot {
    EDotSize size;
    KvColorRGBA color;
  };

  const SDot* findDot(const KvHermiteSplineVertex& vertex) const;
  void updateHighlighting(KvHermiteSpline& spline);
  void addDots(KvHermiteSpline& spline);

  const KvHermiteSplineVertex *highlightFrom_ = nullptr, *highlightTo_ = nullptr;  // only compared: they may have gone
  bool areDotsVisible_ = true;
  SDot smallDot_{eDS_Small, {0xFF8080FF}};
  SDot mediumDot_{eDS_Medium, KvColorRGBA::c_RED};
  SDot largeDot_{eDS_Large, KvColorRGBA::c_YELLOW};
};
