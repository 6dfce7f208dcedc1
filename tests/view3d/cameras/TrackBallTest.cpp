#include "view3d/cameras/TrackBall.h"

#include <gmock/gmock.h>

#include <cmath>

#include "foundation/base/Exception.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Plane.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

using EProjection = KvCamera::EProjectionMode;
using EMode = KvTrackBall::EMode;

/// An object with a size, as a trackball needs it.
class CBall : public KvSceneObject {
 public:
  void ComputeBoundingSphere() override { setBoundingSphere({{1, 2, 3}, 10}); }
};

/// A camera in front of an object that stands in a turned and enlarged group.
class TrackBall : public testing::TestWithParam<EProjection> {
 protected:
  TrackBall() {
    camera().SetWidth(800);
    camera().SetHeight(600);
    camera().LookAt({{10, 0, 5}, 60}, 0);
    group_.SetScaling(2);
    group_.SetRotation(CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.5f));
    object_ = &group_.AppendItem(std::make_unique<CBall>());
    object_->SetTranslation({3, 4, 5});
    trackBall_.SetCurrentCamera(camera());
  }

  KvCamera& camera() { return cameraObject_.GetCamera(); }
  CbVector2f onScreen(const CbVector3f& worldPoint) {
    CbVector3f device;
    camera().GetDeviceCoordinates(worldPoint, device);
    return {device.x, device.y};
  }
  CbVector2f onScreen(const KvSceneObject& object, const CbVector3f& point) {
    return onScreen(object.GetWorldXform().TransformPoint(point));
  }
  static float distance(const CbVector2f& point, const QPoint& pixel) {
    return (point - CbVector2f{static_cast<float>(pixel.x()), static_cast<float>(pixel.y())}).Length();
  }

  KvCameraObject cameraObject_{GetParam(), KvCamera::EViewMode::RightAbove};
  KvGroupObject group_;
  KvSceneObject* object_;  // belongs to the group
  KvTrackBall trackBall_;
};
INSTANTIATE_TEST_SUITE_P(Both, TrackBall, testing::Values(EProjection::Perspective, EProjection::Orthographic));

constexpr QPoint c_path[] = {{350, 300}, {352, 310}, {420, 350}, {500, 200}, {250, 260}};

TEST_P(TrackBall, MovedObjectStaysUnderTheMouse) {
  const CbVector3f center{1, 2, 3};
  object_->BeginDragging(trackBall_);
  trackBall_.OnBeginTranslation(c_path[0]);
  const CbVector2f start = onScreen(*object_, center);
  for (const QPoint& point : c_path) {
    trackBall_.OnMouseMove(point);
    object_->ContinueDragging(trackBall_);
    const QPoint moved = point - c_path[0];
    const CbVector2f expected = start + CbVector2f{static_cast<float>(moved.x()), static_cast<float>(moved.y())};
    EXPECT_LT((onScreen(*object_, center) - expected).Length(), 0.2f);
  }
}

TEST_P(TrackBall, GrabbedPointOfTheSceneStaysUnderTheMouse) {
  cameraObject_.BeginDragging(trackBall_);
  trackBall_.OnBeginTranslation(c_path[0]);
  const CbVector3f grabbed = camera().ConvertMouseToWorldCoords(c_path[0], camera().GetLookAt());
  for (const QPoint& point : c_path) {
    trackBall_.OnMouseMove(point);
    cameraObject_.ContinueDragging(trackBall_);
    EXPECT_LT(distance(onScreen(grabbed), point), 0.2f);
  }
}

// The point of the ball that was grabbed is where the mouse is, as long as the ball can be turned that way.
TEST_P(TrackBall, GrabbedPointTurnsAboutAnAxis) {
  const CbVector3f axis = camera().GetBillboardMatrix().TransformDirection({0, 1, 0});  // upright on the screen
  trackBall_.SetSceneObject(*object_);
  trackBall_.AddRotationConstraint(KvTrackBall::KvRotationConstraint(
      object_->GetWorldXform().GetNormalizedRotation().GetTransposed().TransformDirection(axis)));
  const QPoint center(static_cast<int>(onScreen(*object_, {}).x), static_cast<int>(onScreen(*object_, {}).y));
  trackBall_.OnBeginRotation(center);
  const CbVector3f grabbed = trackBall_.GetLocalBallPosition(center);
  for (const int x : {10, 40, -30}) {
    const QPoint point = center + QPoint(x, 0);
    trackBall_.OnMouseMove(point);
    // From axes of the object to the screen, in pixels of the ball.
    const CbVector3f turned =
        (object_->GetWorldXform() * camera().GetViewMatrix()).GetNormalizedRotation().TransformDirection(grabbed);
    EXPECT_NEAR(turned.x * trackBall_.GetRadius() * 300, x, 1.5);
    EXPECT_NEAR(turned.y, 0, 0.01);
    EXPECT_LT(turned.z, 0);
  }
}

// Outside the ball the scene rolls about the viewing axis, just as far as the mouse goes around.
TEST_P(TrackBall, SceneRollsWithTheMouse) {
  cameraObject_.SetRotationPivot(camera().GetLookAt());
  cameraObject_.BeginDragging(trackBall_);
  trackBall_.SetProjectionMode(EMode::Universal);
  const auto around = [](float degrees) {
    const float angle = degrees * c_pi / 180;
    return QPoint(400 + static_cast<int>(std::lround(380 * std::cos(angle))),
                  300 + static_cast<int>(std::lround(380 * std::sin(angle))));
  };
  trackBall_.OnBeginRotation(around(0));
  const CbVector3f grabbed = camera().ConvertMouseToWorldCoords(around(0), camera().GetLookAt());
  for (const float degrees : {5.0f, 20.0f, 90.0f, 200.0f, -30.0f}) {
    trackBall_.OnMouseMove(around(degrees));
    cameraObject_.ContinueDragging(trackBall_);
    EXPECT_LT(distance(onScreen(grabbed), around(degrees)), 3) << degrees;
  }
}

// Whatever the projection mode, the side one sees goes where the mouse goes, for objects as for the whole scene.
TEST_P(TrackBall, VisibleSideFollowsTheMouse) {
  for (const EMode mode : {EMode::Sphere, EMode::Tilt, EMode::SlowTilt, EMode::Universal}) {
    for (KvSceneObject* dragged : {object_, static_cast<KvSceneObject*>(&cameraObject_)}) {
      const bool isCamera = dragged == &cameraObject_;
      const CbVector3f pivot = isCamera ? camera().GetLookAt() : object_->GetWorldXform().TransformPoint({});
      cameraObject_.SetRotationPivot(pivot);
      dragged->BeginDragging(trackBall_);
      trackBall_.SetProjectionMode(mode);
      const QPoint start(static_cast<int>(onScreen(pivot).x), static_cast<int>(onScreen(pivot).y));
      const CbVector3f visible = pivot - 10 * camera().GetViewDir();
      const CbVector3f local = object_->GetWorldXform().GetInverse().TransformPoint(visible);
      const CbVector2f before = onScreen(visible);
      trackBall_.OnBeginRotation(start);
      trackBall_.OnMouseMove(start + QPoint(12, -9));
      dragged->ContinueDragging(trackBall_);
      const CbVector2f moved = (isCamera ? onScreen(visible) : onScreen(*object_, local)) - before;
      EXPECT_GT(Dot(moved.GetNormalized(), {0.8f, -0.6f}), 0.99f) << static_cast<int>(mode) << isCamera;
      trackBall_.OnEndRotation(start);
      dragged->EndDragging(trackBall_);
      EXPECT_EQ(trackBall_.GetProjectionMode(), EMode::Sphere);
    }
  }
}

TEST_P(TrackBall, BallOfTheCameraStandsOnItsPivotObject) {
  trackBall_.SetSceneObject(camera(), object_);
  cameraObject_.BeginDragging(trackBall_);
  trackBall_.OnBeginRotation(c_path[0]);
  const CbVector2f center = onScreen(*object_, {1, 2, 3});
  EXPECT_NEAR(trackBall_.GetCenter().x, center.x / 300 - 400.0f / 300, 1e-3f);
  EXPECT_NEAR(trackBall_.GetCenter().y, 1 - center.y / 300, 1e-3f);

  trackBall_.OnEndRotation(c_path[0]);
  delete object_;
  trackBall_.OnBeginRotation(c_path[0]);
  EXPECT_LT(trackBall_.GetCenter().Length(), 1e-3f) << "back at the look-at point";
}

// A scene may delete what the ball is bound to in the middle of a drag, as it does when it reads a stored one.
TEST_P(TrackBall, ObjectOrCameraIsDeleted) {
  for (const auto begin :
       {&KvTrackBall::OnBeginRotation, &KvTrackBall::OnBeginTranslation, &KvTrackBall::OnBeginScaling}) {
    for (const bool isCamera : {false, true}) {
      auto camera = std::make_unique<KvCameraObject>(GetParam(), KvCamera::EViewMode::RightAbove);
      auto object = std::make_unique<CBall>();
      trackBall_.SetCurrentCamera(camera->GetCamera());
      object->BeginDragging(trackBall_);
      (trackBall_.*begin)(c_path[0]);
      if (isCamera) {
        camera.reset();
      } else {
        object.reset();
      }
      EXPECT_NO_THROW(trackBall_.OnMouseMove(c_path[2]));
      EXPECT_THROW((trackBall_.*begin)(c_path[0]), CbException);
    }
  }
}

TEST_P(TrackBall, DragWithoutMovesKeepsTheCamera) {
  const KvCamera before = camera();
  cameraObject_.SetRotationPivot({7, 8, 9});
  cameraObject_.BeginDragging(trackBall_);
  trackBall_.OnBeginRotation({100, 100});
  cameraObject_.ContinueDragging(trackBall_);
  EXPECT_LT((camera().GetEyePt() - before.GetEyePt()).Length(), 0.01f);
  EXPECT_LT((camera().GetLookAt() - before.GetLookAt()).Length(), 0.01f);
  EXPECT_NEAR(camera().GetScaling(), before.GetScaling(), 1e-5);
}

TEST_P(TrackBall, TranslationStaysInPlaneOrDirection) {
  const CbVector3f start = object_->GetTranslation();
  const CbVector3f up = object_->GetWorldXform().GetNormalizedRotation().GetTransposed().TransformDirection({0, 0, 1});
  object_->BeginDragging(trackBall_);
  trackBall_.UseTranslationConstraints(true);
  const auto move = [&] {
    trackBall_.OnBeginTranslation({400, 300});
    trackBall_.OnMouseMove({430, 250});
    trackBall_.OnEndTranslation({430, 250});
    trackBall_.RemoveTranslationConstraints();
    const CbVector3f moved = group_.GetWorldXform().TransformDirection(object_->GetTranslation() - start);
    object_->SetTranslation(start);
    return moved;
  };
  // A plane elsewhere has the same directions: it must not pull the object.
  for (const float offset : {0.0f, 100.0f}) {
    trackBall_.AddTranslationConstraint(KvTrackBall::KvTranslationConstraint(KvPlane(up, offset)));
    const CbVector3f inPlane = move();
    EXPECT_NEAR(inPlane.z, 0, 1e-3);
    EXPECT_THAT(inPlane.Length(), testing::AllOf(testing::Gt(1), testing::Lt(30)));
  }
  trackBall_.AddTranslationConstraint(KvTrackBall::KvTranslationConstraint(up));
  trackBall_.AddTranslationConstraint(KvTrackBall::KvTranslationConstraint(CbVector3f{1, 0, 0}));  // one too many
  const CbVector3f upwards = move();
  EXPECT_GT(upwards.z, 1);
  EXPECT_NEAR(std::hypot(upwards.x, upwards.y), 0, 1e-3);
}

// However fast the mouse goes, what it scales never vanishes.
TEST_P(TrackBall, FastScalingCanBeUndone) {
  trackBall_.SetSceneObject(*object_);
  trackBall_.OnBeginScaling({400, 0});
  trackBall_.OnMouseMove({400, 600});
  EXPECT_GT(object_->GetScaling().x, 0.05f);
  trackBall_.OnEndScaling({});

  cameraObject_.BeginDragging(trackBall_);
  trackBall_.OnBeginScaling({400, 600});
  trackBall_.OnMouseMove({400, 0});
  cameraObject_.ContinueDragging(trackBall_);
  EXPECT_GT(camera().GetEyeDistance(), 1);
}

TEST_P(TrackBall, ScalingOffCenterKeepsTheFixedPlane) {
  trackBall_.SetSceneObject(*object_);
  trackBall_.UseScalingConstraints(true);
  trackBall_.SetScalingConstraint({0.5f, 1.2f});
  trackBall_.OnBeginScalingOffCenter({400, 300}, {10, 10, 10});
  for (const QPoint& point : c_path) {
    trackBall_.OnMouseMove(point);
    const CbVector3f scaling = object_->GetScaling();
    for (int i = 0; i < 3; ++i) EXPECT_THAT(scaling[i], testing::AllOf(testing::Ge(0.49f), testing::Le(1.21f)));
  }
}

// In universal mode, too, a press far from every ring turns freely instead of failing.
TEST_P(TrackBall, NoAxisNearTheMouse) {
  trackBall_.SetSceneObject(*object_);
  trackBall_.AddRotationConstraint(KvTrackBall::KvRotationConstraint({1, 0, 0}));
  trackBall_.SetRotationConstraintSelectionThreshold(0);
  trackBall_.SetProjectionMode(EMode::Universal);
  trackBall_.OnBeginRotation({400, 300});
  EXPECT_FALSE(trackBall_.IsRotationConstraintsUsed());
  const CbMatrix4Rf before = object_->GetRotation();
  trackBall_.OnMouseMove({430, 300});
  EXPECT_FALSE(object_->GetRotation() == before);
}

TEST(TrackBallAlone, NeedsACamera) {
  CBall object;
  KvTrackBall trackBall;
  trackBall.SetSceneObject(object);
  EXPECT_THROW(trackBall.OnBeginTranslation({}), CbException);
  trackBall.EnablePeekAxis(true);
  trackBall.AddRotationConstraint({});
  EXPECT_NO_THROW(trackBall.OnMouseMove({}));
}

// The ball of an object gives a rotation for the object's own transformation, wherever its group stands.
TEST(TrackballRotation, BallOnASceneObject) {
  KvSceneGraph graph;
  auto& cameraObject =
      graph.AppendViewItem(std::make_unique<KvCameraObject>(EProjection::Perspective, KvCamera::EViewMode::Left));
  KvCamera& camera = cameraObject.GetCamera();
  camera.LookAt({{0, 0, 0}, 60}, 0);
  graph.SetActiveCameraObject(&cameraObject);
  auto& group = graph.AppendItem(std::make_unique<KvGroupObject>());
  group.SetRotation(CbMatrix4Rf::CreateRotation({1, 2, 0}, 1));
  auto& object = group.AppendItem(std::make_unique<CBall>());
  object.SetRotation(CbMatrix4Rf::CreateRotation({0, 1, 3}, 2));

  KvTrackballRotationWithSceneObject ball(EMode::Sphere);
  EXPECT_THROW(ball.SetFirstPosition(QPoint(0, 0)), CbException);
  ball.SetSceneObject(object);
  ball.ScaleTrackballWithSceneObject(true);
  const CbVector3f visible = object.GetWorldXform().GetInverse().TransformPoint(-10 * camera.GetViewDir());
  const auto project = [&] {
    CbVector3f device;
    camera.GetDeviceCoordinates(object.GetWorldXform().TransformPoint(visible), device);
    return CbVector2f{device.x, device.y};
  };
  const CbVector2f before = project();
  const QPoint start(static_cast<int>(before.x), static_cast<int>(before.y));
  ball.SetFirstPosition(start);
  ball.SetPosition(start + QPoint(12, -9));
  object.SetRotation(object.GetRotation() * ball.GetRotation().GetMatrix());
  EXPECT_GT(Dot((project() - before).GetNormalized(), {0.8f, -0.6f}), 0.99f);
}

TEST(TrackballRotation, NearestAxisIsTaken) {
  KvTrackballRotationBasic ball(EMode::Sphere);
  for (const CbVector3f& axis : {CbVector3f{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) ball.AddConstraintAxis(axis);
  struct SCase {
    CbVector2f position;
    uint32_t axis;
  };
  for (const auto& [position, axis] : {SCase{{0, 0}, 0}, {{0.5f, 0.1f}, 1}, {{0.1f, 0.5f}, 0}, {{0.7f, 0.7f}, 2}}) {
    ball.SetFirstPosition(position);
    EXPECT_EQ(ball.GetAxisIndex(), axis) << position.x << ' ' << position.y;
  }
  EXPECT_THROW(ball.SetPosition({NAN, 0}), CbException);
}

}  // namespace
