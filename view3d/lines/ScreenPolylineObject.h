#pragma once

#include <optional>

#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/lines/PolylineObject.h"

/// A line that stays where it is on the screen: its coordinates are pixels from the middle of the view, x to the right
/// and y upwards, and the depth from 0 to 1. The object's own transformation does not count. It has no place in the
/// world: so it has no bounds, and its hits name a segment but have no pick coordinate.
class KvScreenPolylineObject : public KvPolylineObject {
 public:
  static const CbRTTI RTTI;

  KvScreenPolylineObject() : KvScreenPolylineObject(std::make_shared<KvPolyline3D>()) {}
  explicit KvScreenPolylineObject(std::shared_ptr<KvPolyline3D> polyline);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t EndDraw(Graphics::CDevice& device) override;

  void ComputeBoundingBox() override {}
  void ComputeBoundingSphere() override {}
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;
  bool GetPickCoordinateAndNormal(CbVector3f&, CbVector3f&, const KvPickInfo&) const override { return false; }

 private:
  std::optional<Graphics::CViewSnapshot> savedView_;
};
