#pragma once

#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/scenegraph/SceneObject.h"

class KvEffectSimple;

namespace Graphics {
class CBuffer;
}

/// Draws trackballs over the scene: their outline, the rings of their constraint axes, and the arc of the drag.
/// The scene graph has one of these, with a trackball of its own.
class KvTrackBallObject : public KvSceneObject {
 public:
  enum class ERenderMode : uint32_t {
    Hidden = 0,
    WhileRotating = 1,  ///< an object, not a camera
    Always = 2,
    MainAxes = 3  ///< always, with the rings of x, y and z
  };

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvTrackBallObject();
  ~KvTrackBallObject() override;

  KvTrackBall& GetTrackBall() { return trackBall_; }
  const KvTrackBall& GetTrackBall() const { return trackBall_; }
  /// The trackball must be removed before it is destroyed.
  void AddTrackBall(KvTrackBall& trackBall, ERenderMode mode);
  void RemoveTrackBall(KvTrackBall& trackBall);
  void SetRenderMode(KvTrackBall& trackBall, ERenderMode mode);
  void SetRenderMode(ERenderMode mode) { trackBalls_.front().mode = mode; }  ///< of its own trackball

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  using KvSceneObject::DrawGeometry;
  void BeginDragging(KvTrackBall&) override {}
  void ContinueDragging(KvTrackBall&) override {}
  void EndDragging(KvTrackBall&) override {}
  void ComputeBoundingSphere() override;

 private:
  struct SEntry {
    KvTrackBall* trackBall;
    ERenderMode mode;
  };

  bool isDrawn(const SEntry& entry) const;

  KvTrackBall trackBall_;
  std::vector<SEntry> trackBalls_{{&trackBall_, ERenderMode::WhileRotating}};
  const SEntry* drawn_ = nullptr;  // while Draw runs
  std::unique_ptr<KvEffectSimple> effect_;
  std::shared_ptr<Graphics::CBuffer> vertices_;
};
