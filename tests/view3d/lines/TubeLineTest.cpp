#include <gmock/gmock.h>

#include <cfloat>
#include <cmath>
#include <sstream>

#include "foundation/math/Pi.h"
#include "foundation/shapes/PolylineTriangulation.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/LineWidthManager.h"
#include "view3d/lines/PickInfoPolyline.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/render/TransparencyManager.h"

namespace {

using Geometry::EPrimitiveType;

constexpr KvColorRGBA c_line = KvColorRGBA::c_BLUE, c_highlight = KvColorRGBA::c_LIME;

class Tubes : public CPlacedObjectsTest {
 protected:
  /// Along z, with a vertex at each of the heights.
  KvPolylineObject& AddTube(std::initializer_list<float> heights, float radius = 1) {
    const auto polyline = std::make_shared<KvPolyline3D>();
    for (const float z : heights) polyline->AppendVertexTail({0, 0, z});
    return MakeTube(Add<KvPolylineObject>(polyline), radius);
  }
  template <class T>
  T& MakeTube(T& line, float radius) {
    line.SetRenderer(KvLineObject::eR_Tube);
    line.SetTubeSegments(32);
    line.SetLineWidth(radius);
    SetColor(line, 0, c_line);
    SetColor(line, 1, c_highlight);
    Frame(9, {1, 3, 1});
    return line;
  }
  /// A cylinder between two balls.
  void AddCapsule(RayCheck::CWorld& world, float from, float to, float radius) const {
    const auto add = [&](EPrimitiveType type, float z, float height) {
      world.Add(Geometry::MakePrimitive(type, {.tessellation = 3}),
                CbMatrix4Rf::CreateScaling({2 * radius, 2 * radius, height}) *
                    CbMatrix4Rf::CreateTranslation({0, 0, z}) * world_,
                c_line);
    };
    add(EPrimitiveType::Cylinder, from, to - from);
    add(EPrimitiveType::Sphere, from, 2 * radius);
    add(EPrimitiveType::Sphere, to, 2 * radius);
  }
};
IN_BOTH_PROJECTIONS(Tubes);

TEST_P(Tubes, AreCapsulesOfTheMultipliedWidth) {
  KvPolylineObject& line = AddTube({-6, -3, 2, 5});
  RayCheck::CWorld solid, dashed;
  AddCapsule(solid, -6, 5, 1);
  EXPECT_TRUE(RayCheck::Matches(scene_.Draw(), solid.Paint(GetView())));

  line.SetStyle(KvLineObject::eS_Dashed);
  line.SetLineWidthMultiplier(1.8f);
  AddCapsule(dashed, -6, -3, 1.8f);
  AddCapsule(dashed, 2, 5, 1.8f);
  EXPECT_TRUE(RayCheck::Matches(scene_.Draw(), dashed.Paint(GetView())));
}

TEST_P(Tubes, ArePickedOnTheirSurfaceOrNearIt) {
  KvPolylineObject& line = AddTube({-6, -5.5f, 2, 5}, 2);
  line.SetPickDeltaLine(0);
  scene_.Draw();
  RayCheck::CWorld world, inner, outer;
  AddCapsule(world, -6, 5, 2);
  AddCapsule(inner, -6, 5, 1.8f);
  AddCapsule(outer, -6, 5, 2.05f);
  int hitCount = 0;
  for (int i = 0; i < 160 * 120; i += 53) {
    const RayCheck::SRay ray = GetView().GetRay(QPointF(i % 160, i / 160));
    const KvPickInfoList hits = Pick(ray);
    EXPECT_TRUE(hits.IsEmpty() || !outer.Cast(ray).empty());
    if (inner.Cast(ray).empty()) continue;  // at the outline facets decide
    ASSERT_EQ(hits.GetCount(), 1u);
    const RayCheck::SHit expected = world.Cast(ray)[0];
    EXPECT_NEAR(hits[0].GetDistance(), expected.distance, 0.02f);
    CbVector3f point;
    ASSERT_TRUE(line.GetPickCoordinate(point, hits[0]));
    EXPECT_NEAR(point.z, std::clamp(world_.GetInverse().TransformPoint(expected.point).z, -6.0f, 5.0f), 0.05f);
    ++hitCount;
  }
  EXPECT_GT(hitCount, 20);

  line.SetPickDeltaLine(5);
  const auto getPixelDistance = [&](const CbVector3f& point) {
    const KvPickInfoList hits = Pick(GetView().GetRay(GetView().Project(world_.TransformPoint(point))));
    return hits.IsEmpty() ? FLT_MAX : dynamic_cast<const KvPickInfoPolyline&>(hits[0]).GetPixelDistance();
  };
  EXPECT_EQ(getPixelDistance({0, 0, 5.4f}), -1) << "on the ball at its end";
  line.SetLineWidth(0.01f);
  EXPECT_NEAR(getPixelDistance({0.3f, -0.1f, 0}), 2, 0.3f);
}

TEST_P(Tubes, ShowDotsThatFollowTheMultiplier) {
  KvPolylineObject& line = AddTube({-6, 6}, 0.2f);
  line.AddHighlightedDot(0, {0, 0, -4}, 5, KvColorRGBA::c_RED);
  line.AddHighlightedDot(0, {0, 0, 4}, 2, KvColorRGBA::c_YELLOW);
  const auto getColor = [&](const CbVector3f& point) { return QColor(scene_.Draw().pixel(GetPixel(point))); };
  const auto isRed = [](const QColor& color) { return color.red() > color.green() + 80; };
  const CbVector3f across = CbVector3f{3, -1, 0}.GetNormalized();
  EXPECT_TRUE(isRed(getColor(across * 0.6f + CbVector3f{0, 0, -4})));
  EXPECT_GT(getColor({0, 0, 4.1f}).green(), 150);
  EXPECT_EQ(getColor(across * 1.3f + CbVector3f{0, 0, -4}), QColor(Qt::white));
  line.SetLineWidthMultiplier(2);
  EXPECT_TRUE(isRed(getColor(across * 1.3f + CbVector3f{0, 0, -4})));
  line.RemoveAllHighlightedDots();
  EXPECT_EQ(getColor(across * 0.8f + CbVector3f{0, 0, -4}), QColor(Qt::white));
}

TEST_P(Tubes, AreTranslucentUnderEveryRenderer) {
  SetColor(AddTube({-6, 6}), 0, {0x800000FF});
  using enum KvTransparencyManager::ETransparencyRenderer;
  for (const auto renderer : {None, WeightedAverage, DepthPeelingMRT, DepthPeelingSRT, LinkedLists}) {
    scene_.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer);
    EXPECT_NEAR(qRed(scene_.Draw().pixel(GetPixel({}))), 127, 2) << static_cast<int>(renderer);
  }
}

TEST_P(Tubes, MoveInDepthByTheirShift) {
  AddTube({-6, 6}, 1);
  KvPolylineObject& inside = AddTube({-3, 3}, 0.5f);
  SetColor(inside, 0, KvColorRGBA::c_RED);
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_RED), 0);
  inside.SetDepthShiftNormal(0.5f);
  EXPECT_EQ(scene_.Draw().pixel(GetPixel({})), KvColorRGBA::c_RED.value);
}

TEST_P(Tubes, OfSplinesAreHighlightedBetweenControlVertices) {
  const auto spline = std::make_shared<KvHermiteSpline>();
  std::vector<KvHermiteSplineVertex*> vertices;
  for (const float z : {-7.0f, -2.0f, 2.0f, 7.0f}) vertices.push_back(&spline->AppendControlVertex({0, 0, z}));
  vertices[3]->flags = KvHermiteSplineVertex::c_smallDot | KvHermiteSplineVertex::c_mediumDot;
  spline->SetMaxSubdivisionLength(0.01f);  // thinned for drawing
  auto& object = MakeTube(Add<KvHermiteSplineObject>(spline), 0.5f);
  object.SetHighlighting(true);
  object.SetHighlighted(vertices[1], vertices[2]);
  const QImage picture = scene_.Draw();
  for (const float z : {-2.6f, -1.4f, 1.4f, 2.6f}) {
    EXPECT_EQ(picture.pixel(GetPixel({0, 0, z})), (std::abs(z) < 2 ? c_highlight : c_line).value) << z;
  }
  const QRgb dot = picture.pixel(GetPixel({0.3f, 0, 7}));
  EXPECT_GT(qRed(dot), qBlue(dot) + 80) << "the larger kind of dot counts";

  const KvPickInfoList hits = Pick(GetView().GetRay(GetPixel({})));
  ASSERT_EQ(hits.GetCount(), 1u);
  const auto& hit = dynamic_cast<const KvPickInfoPolyline&>(hits[0]);
  EXPECT_EQ(hit.GetHermiteSplineObject(), &object);
  EXPECT_NEAR(spline->GetSubdivision().GetParametrization(*hit.GetSegment()), 7, 0.5f);

  spline->ModifyControlVertices().resize(1);  // takes the highlighted ones away
  object.Update();
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_WHITE), 160 * 120);
}

std::shared_ptr<KvHermiteSpline> MakeSquareOfLength20() {
  const auto spline = std::make_shared<KvHermiteSpline>();
  for (const CbVector3f& corner : {CbVector3f{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 5, 0}}) {
    spline->AppendControlVertex(corner, KvHermiteSplineVertex::EContinuity::Corner);
  }
  spline->SetClosed();
  return spline;
}

TEST(HermiteSplineObject, HighlightsByRadiusAcrossItsSeam) {
  const struct {
    bool isClosed;
    float centre, radius;
    const char* highlighted;  // at 0.5, 1.5, ...
  } c_cases[] = {
      {false, 1, 3, "####................"}, {false, 14, 3, "...........####....."},
      {true, 1, 3, "####..............##"},  {true, 19, 3, "##..............####"},
      {true, 9, 3, "......######........"},  {true, 19, 11, "####################"},
  };
  KvHermiteSplineObject object(MakeSquareOfLength20());
  for (const auto& c : c_cases) {
    object.GetData()->SetClosed(c.isClosed);
    object.SetHighlightedByRadius(c.centre, c.radius);
    std::string found;
    for (float place = 0.5f; place < 20; ++place) found += object.IsHighlighted(place) ? '#' : '.';
    EXPECT_EQ(found, c.highlighted);
  }
}

TEST(HermiteSplineObject, IsStoredAndDumped) {
  KvHermiteSplineObject object(MakeSquareOfLength20()), read;
  ExpectSoundStoredForm(object);
  EXPECT_THROW(Load(read, Store(object).replace("KvHermiteSpline", "KvHermiteSplinX")), CbException);
  Load(read, Store(object));
  EXPECT_NEAR(read.GetBoundingBox().GetWidth(), 5, 1e-5f);
  std::ostringstream dump;
  read.Dump(dump, 0);
  EXPECT_THAT(dump.str(), testing::HasSubstr("    Kontrollknoten: 4 (geschlossen)\n"));
  EXPECT_THAT(dump.str(),
              testing::HasSubstr("    Subdividierte Länge:  20\n    Normal, Normal: DiffuseColor: FFFF8000, "));
}

TEST(PolylineObject, ShowsAndStoresALineOnATriangulation) {
  const auto line = std::make_shared<KvPolylineTriangulation>(
      std::make_shared<Geometry::CTriangulation>(Geometry::MakePrimitive(EPrimitiveType::Box)));
  for (const uint32_t vertex : {0u, 1u, 2u}) line->AppendTriangulationVertex(vertex);
  EXPECT_THROW(line->AppendTriangulationVertex(8), CbExceptionPreconditionViolation);
  KvPolylineObject read;
  Load(read, Store(KvPolylineObject(line)));
  EXPECT_EQ(&read.GetData()->GetRTTI(), &KvPolylineTriangulation::RTTI);
  EXPECT_EQ(read.GetBoundingBox().GetMax(), (CbVector3f{1, 1, 0}));
}

TEST(LineWidthManager, KeepsItsLinesInStepAndLetsThemPulse) {
  KvLineWidthManager manager;
  KvPolylineObject kept, removed;
  auto destroyed = std::make_unique<KvPolylineObject>();
  manager.SetLineWidthMultiplier(2);
  for (KvLineObject* line : {&kept, &removed, &removed, destroyed.get()}) manager.AddObject(*line);
  manager.RemoveObject(removed);
  destroyed = nullptr;
  manager.SetLineWidthMultiplier(1);
  EXPECT_EQ(kept.GetLineWidthMultiplier(), 1);
  EXPECT_EQ(removed.GetLineWidthMultiplier(), 2);

  CTestScene scene({8, 8});
  manager.Observe(scene);
  std::vector<float> pulse;
  for (int frame = 0; frame < 42; ++frame) {
    scene.Draw();
    pulse.push_back(kept.GetLineWidthMultiplier());
  }
  EXPECT_EQ(std::ranges::min(pulse), 1);
  EXPECT_NEAR(std::ranges::max(pulse), 2.975f, 0.026f);
  EXPECT_EQ(manager.GetLineWidthMultiplier(), 1);
}

}  // namespace
