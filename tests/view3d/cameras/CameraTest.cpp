#include "view3d/cameras/Camera.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <QPoint>
#include <cmath>
#include <functional>
#include <vector>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/BoundingSphere.h"
#include "foundation/shapes/Ray.h"

namespace {

using EProjection = KvCamera::EProjectionMode;
using EView = KvCamera::EViewMode;

struct SRecorder : KvObserver {
  std::vector<EMessage> messages;
  void Update(KvObservable&, EMessage message, void*) override { messages.push_back(message); }
};

KvCamera MakeCamera(EProjection projection, float width = 800, float height = 600) {
  KvCamera camera(projection, EView::RightAbove);
  camera.SetWidth(width);
  camera.SetHeight(height);
  camera.LookAt({{10, -20, 30}, 50}, 0);
  return camera;
}

CbVector3f Project(const KvCamera& camera, const CbVector3f& point) {
  CbVector3f device;
  camera.GetDeviceCoordinates(point, device);
  return device;
}

class BothProjections : public testing::TestWithParam<EProjection> {};
INSTANTIATE_TEST_SUITE_P(Camera, BothProjections, testing::Values(EProjection::Perspective, EProjection::Orthographic));

// Whatever a pixel shows lies on the ray through it.
TEST_P(BothProjections, PickRaysMeetWhatThePixelShows) {
  KvCamera camera = MakeCamera(GetParam());
  for (const bool withRegion : {false, true}) {
    if (withRegion) camera.SetFocusRegion({.left = 100, .right = 400, .top = 50, .bottom = 600});
    for (const CbVector3f& point : {CbVector3f{10, -20, 30}, {30, 0, 10}, {-15, -40, 55}}) {
      const CbVector3f device = Project(camera, point);
      const QPoint pixel(static_cast<int>(std::lround(device.x)), static_cast<int>(std::lround(device.y)));
      KvRay ray;
      camera.GetPickRayWorldSpace(ray, pixel);
      const float along = Dot(point - ray.origin, ray.direction);
      const float pixelSize = withRegion ? 3 * camera.GetPixelSize(point) : camera.GetPixelSize(point);
      EXPECT_GT(along, 0);
      EXPECT_LT((ray.GetCoordinates(along) - point).Length(), pixelSize);

      CbVector3f back;
      camera.GetWorldCoordinates(device, back);
      EXPECT_LT((back - point).Length(), 0.05f);
    }
  }
}

TEST_P(BothProjections, PickRaysInObjectSpace) {
  const KvCamera camera = MakeCamera(GetParam());
  const CbMatrix4Rf object = CbMatrix4Rf::CreateScaling({2, 2, 2}) * CbMatrix4Rf::CreateRotation({1, 2, 3}, 0.7f) *
                             CbMatrix4Rf::CreateTranslation({4, 5, 6});
  KvRay world, local;
  camera.GetPickRayWorldSpace(world, {300, 200});
  camera.GetPickRayObjectSpace(local, {300, 200}, object);
  EXPECT_LT((object.TransformPoint(local.origin) - world.origin).Length(), 0.01f);
  EXPECT_LT((object.TransformDirection(local.direction).GetNormalized() - world.direction).Length(), 1e-4f);
}

// The picture is not a mirror image: x to the right and y towards the viewer, seen from above and from the front.
TEST_P(BothProjections, AxesOnTheScreen) {
  KvCamera camera = MakeCamera(GetParam());
  camera.SetMode(GetParam(), EView::FrontAbove);
  camera.Reset();
  camera.LookAt({{0, 0, 0}, 50}, 0);
  const CbVector3f origin = Project(camera, {0, 0, 0});
  EXPECT_GT(Project(camera, {10, 0, 0}).x, origin.x);
  EXPECT_GT(Project(camera, {0, 10, 0}).y, origin.y);
  EXPECT_LT(Project(camera, {0, 0, 10}).y, origin.y);
  EXPECT_LT(Project(camera, {0, 10, 0}).z, origin.z);
}

// One step of the wheel comes nearer in both.
TEST_P(BothProjections, ScaleZoomsIn) {
  KvCamera camera = MakeCamera(GetParam());
  const auto size = [&] { return (Project(camera, {20, -20, 30}) - Project(camera, {10, -20, 30})).Length(); };
  const float before = size();
  camera.Scale(2);
  EXPECT_NEAR(size() / before, 2, 0.15);
  camera.Scale(0);
  EXPECT_NEAR(size() / before, 2, 0.15);
}

TEST(Camera, PresetsFixTheDirection) {
  struct SCase {
    EView view;
    CbVector3f eye, up;
  };
  for (const auto& [view, eye, up] : {SCase{EView::Top, {0, 0, 1}, {1, 0, 0}},
                                      {EView::FrontAbove, {0, 2.5f, 1}, {0, 0, 1}},
                                      {EView::Left, {-1, 0, 0}, {0, 0, 1}},
                                      {EView::RightDiagonal, {1, 0, 1}, {1, 0, 0}}}) {
    const KvCamera camera(EProjection::Perspective, view);
    EXPECT_EQ(camera.GetEyePt(), eye);
    EXPECT_EQ(camera.GetUpVec(), up);
    EXPECT_EQ(KvCamera(EProjection::Perspective, view, false).GetUpVec(), -up);
  }
  KvCamera camera;
  camera.SetMode(EProjection::Perspective, static_cast<EView>(11));
  EXPECT_THROW(camera.Reset(), CbException);
}

TEST(Camera, Framing) {
  KvCamera camera(EProjection::Perspective, EView::Front);
  camera.SetWidth(800);
  camera.SetHeight(600);
  camera.LookAt({{1, 2, 3}, 10}, 0.5f);
  EXPECT_EQ(camera.GetLookAt(), (CbVector3f{1, 2, 3}));
  EXPECT_FLOAT_EQ(camera.GetScaling(), 40.0f / 600);
  EXPECT_FLOAT_EQ(camera.GetEyeDistance(), 20 / std::tan(camera.GetFOV() / 2));
  EXPECT_FLOAT_EQ(camera.GetNearPlane(), 1);
  EXPECT_FLOAT_EQ(camera.GetFarPlane(), 2000);

  const KvCamera before = camera;
  camera.LookAt({}, {1, 0, 0}, 0);
  EXPECT_TRUE(camera == before) << "an invalid sphere";

  camera.SetNearPlane(0.1f);
  camera.LookAt({{0, 0, 0}, 0}, 0);
  EXPECT_FLOAT_EQ(camera.GetFarPlane(), 200) << "a point is framed like a sphere of 10 times the near plane";

  camera.SetWidth(400);
  camera.SetHeight(800);
  camera.LookAtEntirely({{0, 0, 0}, 10});
  const float left = Project(camera, CbVector3f{9.9f, 0, 0}).x;
  EXPECT_THAT(left, testing::AllOf(testing::Gt(0), testing::Lt(400)));
}

TEST(Camera, ResizingKeepsTheExtentOfTheShorterSide) {
  KvCamera camera(EProjection::Orthographic, EView::Top);
  camera.SetWidth(800);
  camera.SetHeight(600);
  camera.SetScaling(0.5f);
  camera.SetWidth(1000);
  EXPECT_FLOAT_EQ(camera.GetScaling(), 0.5f);
  camera.SetHeight(300);
  EXPECT_FLOAT_EQ(camera.GetScaling(), 1);
}

TEST_P(BothProjections, FocusRegionShowsAllOfTheWindow) {
  KvCamera camera = MakeCamera(GetParam());
  const CbVector3f corner{10, 10, 55};
  const CbVector3f whole = Project(camera, corner);
  camera.SetFocusRegion({.left = 0, .right = 400, .top = 0, .bottom = 600});
  const CbVector3f middle = Project(camera, camera.GetLookAt());
  EXPECT_NEAR(middle.x, 200, 0.01);
  EXPECT_NEAR(middle.y, 300, 0.01);
  const CbVector3f half = Project(camera, corner);
  const float tolerance = GetParam() == EProjection::Orthographic ? 0.1f : 8;  // farther away, the perspective changes
  EXPECT_NEAR(half.x - 200, (whole.x - 400) / 2, tolerance);
  EXPECT_NEAR(half.y - 300, (whole.y - 300) / 2, tolerance);
}

// The eye stands where size and projection make the look-at point appear in the middle of the region.
TEST_P(BothProjections, EveryChangeKeepsTheFocusRegion) {
  const struct {
    const char* name;
    std::function<void(KvCamera&)> change;
  } cases[] = {
      {"width", [](KvCamera& camera) { camera.SetWidth(1000); }},
      {"field of view", [](KvCamera& camera) { camera.SetFOV(2 * camera.GetFOV()); }},
      {"scaling", [](KvCamera& camera) { camera.SetScaling(2 * camera.GetScaling()); }},
      {"all parameters", [](KvCamera& camera) { camera.SetProjParams(2 * camera.GetFOV(), 1, 1000); }},
      {"perspective", [](KvCamera& camera) { camera.SetMode(EProjection::Perspective, EView::Keep); }},
      {"orthographic", [](KvCamera& camera) { camera.SetMode(EProjection::Orthographic, EView::Keep); }},
  };
  for (const auto& [name, change] : cases) {
    KvCamera camera = MakeCamera(GetParam());
    camera.SetScaling(0.1f);
    camera.SetFocusRegion({.left = 0, .right = 400, .top = 0, .bottom = 600});
    EXPECT_NEAR(Project(camera, camera.GetLookAt()).x, 200, 0.01);
    change(camera);
    EXPECT_NEAR(Project(camera, camera.GetLookAt()).x, 200, 0.01) << name;
  }
}

TEST(Camera, AssignmentTellsWhatChanged) {
  KvCamera camera(EProjection::Perspective, EView::Top);
  KvCamera other(EProjection::Perspective, EView::Top, false);
  SRecorder recorder;
  recorder.Observe(camera);
  camera = KvCamera(camera);
  EXPECT_THAT(recorder.messages, testing::IsEmpty());
  camera = other;
  EXPECT_THAT(recorder.messages, testing::ElementsAre(EMessage::Moved));
  other.SetFocusRegion({.left = 0, .right = 9, .top = 0, .bottom = 9});
  camera = other;
  EXPECT_THAT(recorder.messages, testing::ElementsAre(EMessage::Moved, EMessage::FocusRegion));
  camera.Reset();
  EXPECT_EQ(camera.GetUpVec(), (CbVector3f{1, 0, 0})) << "it keeps its own idea of up";
}

TEST(Camera, StoredForm) {
  KvCamera camera = MakeCamera(EProjection::Orthographic);
  camera.SetFocusRegion({.left = 1, .right = 2, .top = 3, .bottom = 4});
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  camera.Serialize(writer);
  ASSERT_EQ(buffer.size(), 4 + 2 + 36 + 24 + 4 + 16);
  buffer.seek(0);
  CbStreamReadBinary reader(buffer);
  KvCamera read;
  read.Serialize(reader);
  EXPECT_TRUE(read == camera);

  // Version 0 had one more number behind the field of view, and no focus region.
  QByteArray old = buffer.data().left(4 + 2 + 36 + 24);
  old[0] = 0;
  old.insert(4 + 2 + 36 + 4, QByteArray(4, 'x'));
  QBuffer oldBuffer(&old);
  oldBuffer.open(QIODevice::ReadOnly);
  CbStreamReadBinary oldReader(oldBuffer);
  KvCamera fromOld;
  fromOld.Serialize(oldReader);
  fromOld.SetFocusRegion(camera.GetFocusRegion());
  EXPECT_TRUE(fromOld == camera);
}

}  // namespace
