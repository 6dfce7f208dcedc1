#pragma once

#include <array>
#include <memory>

#include "foundation/base/Color.h"
#include "foundation/base/Rect.h"
#include "view3d/cameras/Camera.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/render/ShaderProperty.h"

/// A tripod of the three axes. As an overlay, which it is unless a stored one says otherwise, it stands in a square of
/// 80 pixels in front of the scene, turns with the camera, cannot be picked and has no bounds. Scale and position are
/// not stored.
class KvStockObject : public KvMarkerGroup {
 public:
  /// In the camera's focus region, if there is one. Any other value is the top left corner of the picture.
  enum class EPosition : uint32_t { MiddleRight = 0, BottomLeft = 1, MiddleLeft = 2 };

  static const CbRTTI RTTI;

  /// Arrows of length 1 reach the edge of the square.
  explicit KvStockObject(float scale = 1);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetColorXAxis(KvColorRGBA color) { properties_[0]->SetColorDiffuse(color); }
  void SetColorYAxis(KvColorRGBA color) { properties_[1]->SetColorDiffuse(color); }
  void SetColorZAxis(KvColorRGBA color) { properties_[2]->SetColorDiffuse(color); }
  /// Where the square does not fit, nothing is drawn.
  void SetPosition(EPosition position) { position_ = position; }

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  class CArrow;

  CbVector2f getCorner(const KvRect& area) const;

  std::array<std::shared_ptr<KvPropertyPhong>, 3> properties_;
  bool isOverlay_ = true;
  EPosition position_ = EPosition::MiddleRight;
};
