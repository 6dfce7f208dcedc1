#pragma once

#include <optional>

#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/lines/PolylineObject.h"

/// A line that stays where it is on the screen: its coordinates are pixels from the middle of the view, x to the right
/// and y upwards, and the depth from 0 to 1. The object's own transformation does not count.
class KvScreenPolylineObject : public KvPolylineObject {
 public:
  static const CbRTTI RTTI;

  KvScreenPolylineObject() : KvScreenPolylineObject(std::make_shared<KvPolyline3D>()) {}
  explicit KvScreenPolylineObject(std::shared_ptr<KvPolyline3D> polyline);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t EndDraw(Graphics::CDevice& device) override;

 private:
  std::optional<Graphics::CViewSnapshot> savedView_;
};
