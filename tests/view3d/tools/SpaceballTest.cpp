#include "view3d/tools/Spaceball.h"

#include <QScopeGuard>
#include <cmath>

#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"
#include "view3d/cameras/TrackBall.h"

namespace {

/// A ball of radius 2 at the origin, seen from +y: x is to the right, z up. 2000 units of the device are a tenth.
class Spaceball : public ::testing::Test {
 protected:
  Spaceball() { scene.LookFrom({0, 1, 0}); }

  float GetVisibleRadius() const {
    KvBoundingSphere visible;
    camera.ComputeVisibleBoundingSphere(visible);
    return visible.GetRadius();
  }
  /// Where a point of the object is, in the camera's axes and seen from the look-at point.
  CbVector3f GetSeen(const CbVector3f& point) {
    return camera.GetViewMatrix().TransformPoint(object.GetWorldXform().TransformPoint(point)) -
           CbVector3f{0, 0, camera.GetEyeDistance()};
  }

  CTestScene scene;
  KvSceneObject& object = scene.Add(TestMeshes::MakeBall(2, 16), KvColorRGBA::c_RED);
  KvCamera& camera = scene.camera->GetCamera();
  KvSpaceball spaceball{scene};
};

}  // namespace

TEST_F(Spaceball, TheSceneAndAnObjectFollowTheDeviceAlike) {
  const float radius = object.GetBoundingSphere().GetRadius(), sine = std::sin(0.1f), cosine = std::cos(0.1f);
  const CbVector3f center = object.GetBoundingSphere().GetCenter(), right{1, 0, 0}, top{0, 0, 1};
  const struct {
    const char* name;
    CbVector3f translation, rotation, point, seen;
  } cases[] = {
      {"right", {2000, 0, 0}, {}, {}, {0.1f * radius, 0, 0}},
      {"up", {0, 2000, 0}, {}, {}, {0, 0.1f * radius, 0}},
      {"the top tilts towards the operator", {}, {2000, 0, 0}, top, {0, cosine, -sine}},
      {"the right side turns away", {}, {0, 2000, 0}, right, {cosine, 0, sine}},
      {"the right side rolls down", {}, {0, 0, 2000}, right, {cosine, -sine, 0}},
  };
  for (const auto& c : cases) {
    for (const bool movesObject : {false, true}) {
      object.Reset();
      camera.SetViewParams({0, 1, 0}, {}, top);
      scene.LookAt(object, 0);
      if (movesObject) {
        spaceball.OnSpaceballMotion(object, c.translation, c.rotation);
      } else {
        spaceball.OnSpaceballMotion(c.translation, c.rotation);
      }
      EXPECT_LT((GetSeen(center + c.point) - c.seen).Length(), 1e-4) << c.name << ", object: " << movesObject;
    }
  }
}

TEST_F(Spaceball, TheUsersFactorSpeedsUpTheCameraOnlyAndTheZoomStaysBounded) {
  const auto restore = qScopeGuard([] { KvSpaceball::SetUserScalingFactor(1); });
  const float radius = GetVisibleRadius();
  for (const float factor : {2.0f, 0.0f, -1.0f}) KvSpaceball::SetUserScalingFactor(factor);
  spaceball.OnSpaceballMotion({0, 0, 2000}, {});
  EXPECT_NEAR(GetVisibleRadius(), 1.2f * radius, 1e-4);
  spaceball.OnSpaceballMotion(object, {0, 0, 2000}, {});
  EXPECT_NEAR(object.GetScaling().x, 1.1f, 1e-5);

  object.Reset();
  KvSpaceball::SetUserScalingFactor(1000);
  for (const auto& [push, limit] : {std::pair{-350.0f, radius / 500}, {350.0f, radius * 50}}) {
    for (int report = 0; report < 50; ++report) spaceball.OnSpaceballMotion({0, 0, push}, {});
    EXPECT_NEAR(GetVisibleRadius() / limit, 1, 0.02);
    EXPECT_NEAR(camera.GetViewDir().y, -1, 1e-4);
  }
}

TEST_F(Spaceball, ObeysTheTrackballsConstraintsAndItsOwnSwitches) {
  KvTrackBall& trackBall = scene.GetSceneGraph().GetTrackBall();
  trackBall.AddRotationConstraint(KvTrackBall::KvRotationConstraint({0, 0, 1}));
  trackBall.SetScalingConstraint({0.5f, 1.05f});
  trackBall.UseScalingConstraints(true);
  spaceball.OnSpaceballMotion(object, {0, 0, 2000}, {3000, 2000, 1000});
  EXPECT_NEAR(object.GetScaling().x, 1.05f, 1e-5);
  EXPECT_NEAR(object.GetRotation().GetRow(2).z, 1, 1e-5);
  EXPECT_NEAR(object.GetRotation().GetRow(0).x, std::cos(0.1f), 1e-5);

  spaceball.SetEnabledRotation(false);
  spaceball.SetEnabledScaling(false);
  spaceball.SetEnabledTranslation(false);
  const CbVector3f eye = camera.GetEyePt();
  spaceball.OnSpaceballMotion({2000, 2000, 2000}, {2000, 2000, 2000});
  EXPECT_LT((camera.GetEyePt() - eye).Length(), 1e-4);
}
