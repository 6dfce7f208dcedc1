#include "view3d/objects/TrackBallObject.h"

#include <gtest/gtest.h>

#include "foundation/graphics/Device.h"
#include "tests/support/Picture.h"
#include "tests/support/Stored.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

using ERenderMode = KvTrackBallObject::ERenderMode;

class CBall : public KvSceneObject {
 public:
  void ComputeBoundingSphere() override { setBoundingSphere({{0, 0, 0}, 10}); }
};

/// A trackball on an object, in a picture that is wider than high.
class TrackBallObject : public testing::Test {
 protected:
  TrackBallObject() {
    camera_.SetWidth(320);
    camera_.SetHeight(240);
    camera_.LookAt({{0, 0, 0}, 13}, {-2, -3, -1}, 0);
    trackBall_.SetCurrentCamera(camera_);
    for (const CbVector3f& axis : {CbVector3f{1, 0, 0}, {0, 1, 0}, {0, 1, 1}}) {
      trackBall_.AddRotationConstraint(KvTrackBall::KvRotationConstraint(axis));
    }
    trackBall_.SetSceneObject(object_);
    trackBall_.UpdateTrackballSize();
  }

  QImage draw() {
    const Graphics::STargets targets = device_.GetTargets();
    device_.Clear(*targets.colors[0], {0, 0, 0, 1});
    device_.Clear(*targets.depthStencil, Graphics::EClear::DepthAndStencil, 1, 0);
    EXPECT_GE(graph_.Draw(device_), 0);
    return device_.Present();
  }
  bool isAnythingDrawn() {
    const QImage image = draw();
    QImage black = image;
    black.fill(0xFF000000);
    return image != black;
  }

  Graphics::CDevice device_{320, 240};
  KvSceneGraph graph_;
  KvTrackBallObject& overlay_ = graph_.GetTrackBallObject();
  KvCamera camera_{KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove};
  CBall object_;
  KvTrackBall trackBall_;
};

TEST_F(TrackBallObject, DrawnAsItsModeSays) {
  EXPECT_FALSE(isAnythingDrawn());
  overlay_.AddTrackBall(trackBall_, ERenderMode::WhileRotating);
  EXPECT_FALSE(isAnythingDrawn());
  trackBall_.OnBeginRotation({160, 120});
  EXPECT_TRUE(isAnythingDrawn());
  trackBall_.OnEndRotation({});
  EXPECT_FALSE(isAnythingDrawn());
  overlay_.SetRenderMode(trackBall_, ERenderMode::Always);
  EXPECT_TRUE(isAnythingDrawn());
  KvTrackBall withoutCamera;
  overlay_.AddTrackBall(withoutCamera, ERenderMode::Always);
  overlay_.SetRenderMode(trackBall_, ERenderMode::Hidden);
  EXPECT_FALSE(isAnythingDrawn());
  overlay_.RemoveTrackBall(withoutCamera);
  overlay_.RemoveTrackBall(trackBall_);
}

// Reading a stored scene replaces its cameras.
TEST_F(TrackBallObject, HiddenOnceItsCameraIsGone) {
  auto& stored = graph_.AppendViewItem(std::make_unique<KvCameraObject>());
  trackBall_.SetCurrentCamera(stored.GetCamera());
  overlay_.AddTrackBall(trackBall_, ERenderMode::Always);
  EXPECT_TRUE(isAnythingDrawn());
  Load(graph_, Store(graph_));
  EXPECT_FALSE(isAnythingDrawn());
  overlay_.RemoveTrackBall(trackBall_);
}

TEST_F(TrackBallObject, Pictures) {
  overlay_.AddTrackBall(trackBall_, ERenderMode::Always);
  trackBall_.OnBeginRotation({120, 140});
  trackBall_.OnMouseMove({180, 100});
  EXPECT_PICTURE(draw(), "TrackBallAboutAnAxis");
  trackBall_.OnEndRotation({});
  overlay_.SetRenderMode(trackBall_, ERenderMode::MainAxes);
  trackBall_.RemoveRotationConstraints();
  trackBall_.OnBeginRotation({120, 140});
  trackBall_.OnMouseMove({180, 100});
  EXPECT_PICTURE(draw(), "TrackBallWithMainAxes");
  overlay_.RemoveTrackBall(trackBall_);
}

}  // namespace
