#include "view3d/lines/LineObject.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <cmath>
#include <sstream>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Picture.h"
#include "tests/view3d/Placed.h"
#include "view3d/lines/PickInfoPolyline.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/lines/ScreenPolylineObject.h"
#include "view3d/scenegraph/PickInfo.h"

namespace {

std::shared_ptr<KvPolyline3D> MakeLine(std::initializer_list<CbVector3f> points, bool isClosed = false) {
  auto line = std::make_shared<KvPolyline3D>();
  for (const CbVector3f& point : points) line->AppendVertexTail(point);
  line->SetClosed(isClosed);
  return line;
}

/// Looks along -z at the square from (-10, -10) to (10, 10), 8 pixels a unit.
class LineObjectTest : public testing::Test {
 protected:
  LineObjectTest() {
    KvCamera& camera = scene.camera->GetCamera();
    camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Top);
    camera.SetViewParams({0, 0, 50}, {0, 0, 0}, {0, -1, 0});
    camera.SetProjParams(camera.GetFOV(), 1, 100);
    camera.SetScaling(0.125f);
  }

  KvPolylineObject& Add(std::shared_ptr<KvPolyline3D> line) {
    return scene.GetSceneGraph().AppendItem(std::make_unique<KvPolylineObject>(std::move(line)));
  }

  /// Straight down at a place of the plane z = 0.
  bool Pick(float x, float y, KvPickInfoList& hits) {
    return scene.GetSceneGraph().PickSceneObject(KvRay{{x, y, 50}, {0, 0, -1}}, scene.camera->GetCamera(), hits);
  }

  CTestScene scene{{160, 160}};
};

TEST_F(LineObjectTest, DrawsRoundLinesOfConstantWidth) {
  Add(MakeLine({{-8, -8, 0}, {8, -8, 0}, {0, 2, 0}}, true));
  KvPolylineObject& dashed = Add(MakeLine({{-8, 5, 0}, {-4, 5, 0}, {0, 5, 0}, {4, 5, 0}, {8, 5, 0}}));
  dashed.SetStyle(KvLineObject::eS_Dashed);
  dashed.SetLineWidth(6);
  const std::shared_ptr<KvPolyline3D> colored = MakeLine({{-8, 8, 0}, {8, 8, 0}});
  colored->SetHasColors(true);
  colored->GetVertices().front().color = KvColorRGBA::c_RED;
  colored->GetVertices().back().color = KvColorRGBA::c_LIME;
  KvPolylineObject& coloredObject = Add(colored);
  auto property = std::make_shared<KvPropertyPhong>();
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  coloredObject.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
  EXPECT_PICTURE(scene.Draw(), "lines");
}

TEST_F(LineObjectTest, LinesThroughTheEyeStayWhereTheyAre) {
  KvCamera& camera = scene.camera->GetCamera();
  camera.SetMode(KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Front);
  camera.SetViewParams({0, 10, 0}, {0, 0, 0}, {0, 0, 1});
  camera.SetProjParams(0.8f, 0.5f, 100);
  Add(MakeLine({{0, 0, 0}, {4, 30, -1}}));  // from the middle past the eye
  EXPECT_PICTURE(scene.Draw(), "line_past_the_eye");
}

TEST_F(LineObjectTest, HighlightsParts) {
  KvPolylineObject& line = Add(MakeLine({{-8, 0, 0}, {-4, 0, 0}, {0, 0, 0}, {4, 0, 0}, {8, 0, 0}}));
  line.AddHighlighted(4, 8, 1);
  const auto colorAt = [&](const QImage& picture, int x) { return picture.pixel(x, 80); };
  const QImage plain = scene.Draw();
  EXPECT_EQ(colorAt(plain, 64), colorAt(plain, 120)) << "highlighting is off";
  line.SetHighlighting(true);
  const QImage highlighted = scene.Draw();
  EXPECT_EQ(colorAt(highlighted, 64), KvColorRGBA::ConvertToUInt32(1, 1, 0.1f, 1).value);
  for (const int x : {30, 96, 130}) EXPECT_EQ(colorAt(highlighted, x), colorAt(plain, 120)) << x;

  line.RemoveHighlighted();
  float from = 1, to = 1;
  line.GetHighlighted(from, to);
  EXPECT_EQ(from + to, 0);
  EXPECT_EQ(scene.Draw(), plain);
}

TEST_F(LineObjectTest, FollowsItsPolyline) {
  const std::shared_ptr<KvPolyline3D> polyline = MakeLine({{-8, 0, 0}, {8, 0, 0}});
  KvPolylineObject& line = Add(polyline);
  const QImage before = scene.Draw();
  EXPECT_NE(before.pixel(80, 80), before.pixel(80, 20));
  polyline->GetVertices().pop_back();
  line.Update();
  const QImage after = scene.Draw();
  EXPECT_EQ(after.pixel(80, 80), after.pixel(80, 20)) << "a single point shows nothing";
}

TEST_F(LineObjectTest, IsPickedByPixels) {
  KvPolylineObject& line = Add(MakeLine({{-8, 0, 0}, {0, 0, 0}, {8, 0, 0}}));
  scene.Draw();
  const struct {
    float x, y;
    uint32_t pickDeltaVertex;
    bool hit;
    uint32_t segment;
    float parameter;
  } cases[] = {{-4, 0.5f, 0, true, 0, 0.5f},     // 4 pixels beside the line
               {-4, 0.75f, 0, false, 0, 0},      // 6
               {4, -0.5f, 0, true, 1, 0.5f},     //
               {-0.5f, 0, 0, true, 0, 0.9375f},  // 4 pixels before a vertex
               {-0.5f, 0, 10, true, 0, 1},       // which takes it
               {-4, 0, 10, true, 0, 0.5f},       // but not from 32 pixels
               {6, 0, 0, true, 1, 0.75f},        // the round end has a radius of 3 pixels
               {8.25f, 0, 0, true, 1, 1},        //
               {8, 1, 0, false, 0, 0},           //
               {-9, 0, 0, false, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.x << ", " << c.y);
    line.SetPickDeltaVertex(c.pickDeltaVertex);
    KvPickInfoList hits;
    EXPECT_EQ(Pick(c.x, c.y, hits), c.hit);
    ASSERT_EQ(hits.GetCount(), c.hit ? 1u : 0u);
    if (!c.hit) continue;
    const auto& info = dynamic_cast<const KvPickInfoPolyline&>(hits[0]);
    EXPECT_EQ(info.GetSegmentIndex(), c.segment);
    EXPECT_NEAR(info.GetSegmentFTime(), c.parameter, 1e-4);
    EXPECT_NEAR(info.GetDistance(), 50, 0.01);
    CbVector3f point;
    EXPECT_TRUE(line.GetPickCoordinate(point, info));
    EXPECT_NEAR(point.x, c.segment == 0 ? -8 + 8 * c.parameter : 8 * c.parameter, 1e-3);
  }
}

TEST_F(LineObjectTest, SnapsByPixelsWhateverItsScaling) {
  KvPolylineObject& line = Add(MakeLine({{-80, 0, 0}, {80, 0, 0}}));
  line.SetScaling(0.1f);
  line.SetPickDeltaVertex(10);
  scene.Draw();
  KvPickInfoList hits;
  ASSERT_TRUE(Pick(-7.5f, 0.1f, hits));
  EXPECT_EQ(dynamic_cast<const KvPickInfoPolyline&>(hits[0]).GetSegmentFTime(), 0);
}

TEST_F(LineObjectTest, IsNotPickedBehindTheEye) {
  Add(MakeLine({{-8, 0, 60}, {8, 0, 60}}));
  scene.Draw();
  KvPickInfoList hits;
  EXPECT_FALSE(Pick(0, 0, hits));
  EXPECT_FALSE(Pick(8, 0, hits)) << "the ball at its end";
}

TEST_F(LineObjectTest, FindsTheNearestPlaceOnAnyLine) {
  KvPolylineObject& object = Add(MakeLine({}));
  object.SetTranslation({1, 0, 0});
  CbVector3f point;
  float parameter = 0;
  const KvRay ray{{6, 3, 50}, {0, 0, -1}};
  EXPECT_TRUE(object.PickNearestLinePosition(*MakeLine({{0, 0, 0}, {0, 0, 0}, {4, 0, 0}, {4, 8, 0}}), ray,
                                             scene.camera->GetCamera(), point, parameter));
  EXPECT_NEAR((point - CbVector3f{4, 3, 0}).Length(), 0, 1e-4);
  EXPECT_NEAR(parameter, 7, 1e-4);
  EXPECT_TRUE(object.PickNearestLinePosition(*MakeLine({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}, true), ray,
                                             scene.camera->GetCamera(), point, parameter));
  EXPECT_EQ(point, (CbVector3f{4, 2, 0})) << "beside a corner";
  EXPECT_EQ(parameter, 6);
  EXPECT_FALSE(object.PickNearestLinePosition({}, ray, scene.camera->GetCamera(), point, parameter));
}

using WideLines = CPlacedObjectsTest;
IN_BOTH_PROJECTIONS(WideLines);

TEST_P(WideLines, AreHitWhereverTheyAreDrawn) {
  KvPolylineObject& line = Add<KvPolylineObject>(MakeLine({{-2, 0, -4}, {2, 0, -4}, {2, 0, 6}}));
  line.SetTransformation(KvTransformation(CbMatrix4Rf::CreateScaling({3, 1, 1}) * ofObject_));
  Frame(9, {1, 3, 1});
  const QImage picture = scene_.Draw();
  int drawn = 0, missed = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      if (picture.pixel(x, y) == KvColorRGBA::c_WHITE.value) continue;
      ++drawn;
      missed += Pick(GetView().GetRay({x + 0.5, y + 0.5})).IsEmpty();
    }
  }
  EXPECT_GT(drawn, 500);
  EXPECT_EQ(missed, 0);

  line.SetTransformation(KvTransformation(CbMatrix4Rf::CreateScaling({1, 1, 0}) * ofObject_));
  for (int x = 0; x < picture.width(); ++x) {
    EXPECT_TRUE(Pick(GetView().GetRay({x + 0.5, 60.5})).IsEmpty()) << "squashed flat, at " << x;
  }
}

TEST_P(WideLines, AreNotHitInAFlatGroupButInATinyOne) {
  const std::shared_ptr<KvPolyline3D> polyline = MakeLine({{-2, 0, -4}, {2, 0, -4}, {2, 0, 6}});
  const KvPolylineObject& line = Add<KvPolylineObject>(polyline);
  Frame(9, {1, 3, 1});
  const RayCheck::SRay ray = GetView().GetRay(GetView().Project(ofFather_.GetTranslation()));
  const auto hasNearestPlace = [&] {
    CbVector3f point;
    float parameter = 0;
    return line.PickNearestLinePosition(*polyline, {ray.origin, ray.direction}, GetCamera(), point, parameter);
  };

  father_.SetTransformation(KvTransformation(CbMatrix4Rf::CreateScaling({1, 1, 0}) * ofFather_));
  const QImage picture = scene_.Draw();
  int hitCount = 0;
  for (int i = 0; i < picture.width() * picture.height(); ++i) {
    hitCount += !Pick(GetView().GetRay({i % picture.width() + 0.5, i / picture.width() + 0.5})).IsEmpty();
  }
  EXPECT_EQ(hitCount, 0);
  EXPECT_FALSE(hasNearestPlace());

  father_.SetTransformation(KvTransformation(CbMatrix4Rf::CreateScaling({1e-4f, 1e-4f, 1e-4f}) * ofFather_));
  EXPECT_FALSE(Pick(ray).IsEmpty());
  EXPECT_TRUE(hasNearestPlace());
}

TEST_F(LineObjectTest, StaysOnTheScreen) {
  auto& line = scene.GetSceneGraph().AppendItem(
      std::make_unique<KvScreenPolylineObject>(MakeLine({{-40, 30, 0.5f}, {40, 30, 0.5f}})));
  line.SetTranslation({100, 100, 100});
  const QImage picture = scene.Draw();
  EXPECT_NE(picture.pixel(80, 50), picture.pixel(80, 40));
  EXPECT_EQ(picture.pixel(30, 50), picture.pixel(80, 40));
  EXPECT_FALSE(scene.GetSceneGraph().GetSceneObjects().GetBoundingSphere().IsValid());

  KvCamera& camera = scene.camera->GetCamera();
  for (const auto projection : {KvCamera::EProjectionMode::Orthographic, KvCamera::EProjectionMode::Perspective}) {
    camera.SetMode(projection, KvCamera::EViewMode::Keep);
    KvPickInfoList hits;
    EXPECT_FALSE(scene.GetSceneGraph().PickSceneObject(QPoint(100, 57), camera, hits));
    ASSERT_TRUE(scene.GetSceneGraph().PickSceneObject(QPoint(100, 53), camera, hits));
    EXPECT_NEAR(dynamic_cast<const KvPickInfoPolyline&>(hits[0]).GetSegmentFTime(), 0.75, 1e-3);
    EXPECT_NEAR(hits[0].GetDistance(), camera.IsPerspective() ? 2 : 50.5, 0.05) << "at depth 0.5";
  }
}

TEST_F(LineObjectTest, StoresItself) {
  KvPolylineObject& line = Add(MakeLine({{1, 2, 3}, {4, 5, 6}}, true));
  line.SetName("outline");
  line.AddHighlighted(1, 2, 3);
  line.AddHighlightedDot(1, {1, 2, 3}, 2, KvColorRGBA::c_GOLD);
  line.AddHighlightedDot(2, {4, 5, 6}, 2, KvColorRGBA::c_PLUM);
  line.SetTubeSegments(12);
  line.SetLineWidth(7);
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  line.Serialize(writer);

  buffer.seek(0);
  CbStreamReadBinary reader(buffer);
  const std::unique_ptr<IObject> object = CbRTTI::Find("KvPolylineObject")->create();
  auto& read = dynamic_cast<KvPolylineObject&>(*object);
  read.Serialize(reader);
  EXPECT_TRUE(buffer.atEnd());
  EXPECT_EQ(read.GetName(), "outline");
  EXPECT_TRUE(read.IsHighlighted(1.5f));
  EXPECT_EQ(read.GetTubeSegments(), 12);
  EXPECT_EQ(read.GetLineWidth(), 7);
  EXPECT_EQ(read.GetScopedAccessRead()->GetVertexCount(), 2u);
  std::ostringstream dump;
  read.Dump(dump, 1);
  EXPECT_TRUE(dump.str().ends_with("|    Knoten:     2 (geschlossen)\n")) << dump.str();
}

}  // namespace
