#pragma once

#include <memory>

#include "view3d/controls/SceneControlButton.h"

/// A track with a handle that the mouse drags along it. It is horizontal when it is wider than high, else vertical.
/// Only the handle is hit. Sends message Changed when a drag has moved it.
///
/// The textures stay their owner's. Without a handle or the track's texture it draws nothing.
class KvSceneControlSlider : public KvSceneControl {
 public:
  static const CbRTTI RTTI;

  KvSceneControlSlider();
  ~KvSceneControlSlider() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The slider owns it and sets its position and rotation.
  void SetSliderHandle(std::unique_ptr<KvSceneControlButton> handle);
  KvSceneControlButton* GetSliderHandle() const { return handle_.get(); }
  void SetSliderTexture(KvTexture2DObject* texture);
  /// Pictures around the middle of the top and of the bottom edge; they do not turn. Each may be null.
  void SetSliderEndTextures(KvTexture2DObject* first, KvTexture2DObject* second);
  void SetSliderEndTextureSizes(const QSize& first, const QSize& second);
  void SetSliderEndTextureOffsets(const QPoint& first, const QPoint& second);

  float GetSliderPosition() const { return value_; }  ///< 0 at the left or top end, 1 at the other
  void SetSliderPosition(float position) { value_ = position; }
  /// Brings the handle's centre as near to a point of the picture as the track allows, as if the slider were not
  /// turned. Returns the new position.
  float SetSliderPosition(const QPoint& point);

  KvSceneControl* IsOverControl(const QPoint& point) override;
  bool Exists(const KvSceneControl& control) const override { return &control == this || &control == handle_.get(); }
  void ShowMouseOver() override;
  void ShowNormal() override;
  void ShowSelected() override;
  void OnReleaseSelection() override { dragging_ = false; }
  void OnBeginDrag(const QPoint& point) override;
  void OnDrag(const QPoint& point) override;

  void SetSceneGraph(KvSceneGraph* graph) override;
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;

 protected:
  void onChildDestroyed(KvSceneControl& child) override;

 private:
  struct SEnd {
    KvObservablePointerWeak<KvTexture2DObject> texture;
    QSize size{50, 50};
    QPoint offset;
  };

  bool isHorizontal() const { return GetSize().height() < GetSize().width(); }
  float alongTrack(const CbVector2f& local) const { return isHorizontal() ? local.x : local.y; }
  float alongTrack(const QSize& size) const {
    return static_cast<float>(isHorizontal() ? size.width() : size.height());
  }
  float getHandleLength() const { return handle_ ? alongTrack(handle_->GetSize()) : 0; }
  float getHandleCenter() const;  ///< in pixels along the track, as is the next
  void moveHandleCenter(float center);
  void placeHandle();
  void drawEnd(Graphics::CDevice& device, const SEnd& end, int y);

  float value_ = 0;
  std::unique_ptr<KvSceneControlButton> handle_;
  KvObservablePointerWeak<KvTexture2DObject> track_;
  SEnd first_, second_;
  std::unique_ptr<Graphics::CSpriteBatch> sprites_;
  bool dragging_ = false;
  float grip_ = 0;  // from the handle's centre to where the mouse took it
};
