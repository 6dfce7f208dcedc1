#pragma once

#include <array>
#include <optional>

#include "view3d/cameras/Camera.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/markers/MarkerLine.h"
#include "view3d/markers/PixelFrame.h"

/// Lines through a position. They cannot be picked and add nothing to the bounds of the scene.
class KvCrossHairCursorObject : public KvMarkerGroup {
 public:
  enum class ESceneType : uint32_t {
    Screen = 0,  ///< two lines across the picture
    Space = 1,   ///< three tubes along the axes, across the bounds that the scene had at Init
  };

  static const CbRTTI RTTI;

  KvCrossHairCursorObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// In the object's own coordinates.
  CbVector3f GetPosition() const { return position_; }
  void SetPosition(const CbVector3f& position) { position_ = position; }
  void SetSceneType(ESceneType type);

  int32_t Init(Graphics::CDevice& device) override;
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t EndDraw(Graphics::CDevice& device) override;

 protected:
  void assertObjectsCreated();
  void onMembersRead() override { removeHairs(); }

 private:
  KvMarkerLine& getHair(int axis);
  void removeHairs();
  void placeInSpace(Graphics::CDevice& device);
  void placeOnScreen(Graphics::CDevice& device, const KvCamera& camera);

  CbVector3f position_;
  ESceneType sceneType_ = ESceneType::Screen;
  KvBoundingBox3D sceneBounds_;
  std::array<KvObservablePointerWeak<KvMarkerLine>, 3> hairs_;
  std::optional<CPixelFrame> frame_;
};
