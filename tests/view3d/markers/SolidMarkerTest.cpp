// Markers that have a size in the world.

#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Stored.h"
#include "tests/view3d/markers/Markers.h"
#include "view3d/markers/BoundedPlaneObject.h"
#include "view3d/markers/BoxObjectArrow.h"
#include "view3d/markers/BoxObjectText.h"
#include "view3d/markers/ChartObject.h"
#include "view3d/markers/CoordinateSystemObject.h"
#include "view3d/markers/CursorObject.h"
#include "view3d/markers/DiskObjectGrid.h"
#include "view3d/markers/RingObjectWithHandles.h"
#include "view3d/markers/VisualizeOperatorHandle.h"

namespace {

using ESide = KvBoxObject::ESide;

const Geometry::CTriangulation& GetShape(KvSceneObject* object) {
  return *dynamic_cast<KvTriangulationObject&>(*object).GetData();
}

TEST(Cursor, TellsItsCentre) {
  KvCursorObject cursor;
  cursor.SetTranslation({1, 2, 3});
  EXPECT_SAME_POINT(cursor.GetPosition(), (CbVector3f{1, 2, 3}));
}

TEST(Box, MeasuresItsObjects) {
  CTestScene scene;
  KvBoxObject visible, all(KvBoxObject::EBoundsMode::AllObjects);
  auto& cube = scene.Add(TestMeshes::MakeBox({0, 0, 0}, {10, 10, 300}), KvColorRGBA::c_RED);
  cube.SetTranslation({5, 0, 0});
  cube.SetVisible(false);
  visible.AddObject(cube);
  all.AddObject(cube);
  const KvBoundingBox3D minimum({-200, -200, -100}, {200, 200, 100});
  EXPECT_EQ(visible.GetBoundingBox(), minimum);
  EXPECT_EQ(all.GetBoundingBox(), KvBoundingBox3D({-190, -195, 0}, {210, 205, 300}));
  scene.GetSceneGraph().RemoveItem(cube);
  all.ComputeBoundingBox();
  EXPECT_EQ(all.GetBoundingBox(), minimum);
}

TEST(Box, LeavesTheBoxesOutOfAGroupThatHoldsIt) {
  for (const auto mode : {KvBoxObject::EBoundsMode::VisibleObjects, KvBoxObject::EBoundsMode::AllObjects}) {
    EnsureGuiApplication();
    CTestScene scene;
    KvSceneGraph& graph = scene.GetSceneGraph();
    scene.Add(TestMeshes::MakeBox({0, 0, 0}, {10, 20, 30}), KvColorRGBA::c_RED);
    auto& inner = graph.AppendItem(std::make_unique<KvGroupObject>());
    KvBoxObject* const boxes[] = {&inner.AppendItem(std::make_unique<KvBoxObjectArrow>()),
                                  &graph.AppendItem(std::make_unique<KvBoxObjectArrow>()),
                                  &graph.AppendItem(std::make_unique<KvBoxObjectText>(mode))};
    for (KvBoxObject* const box : boxes) {
      box->SetMinBoundingBox({});
      box->AddObject(graph.GetSceneObjects());
    }
    for (int frame = 0; frame < 3; ++frame) scene.Draw();
    for (KvBoxObject* const box : boxes) EXPECT_SAME_POINT(box->GetBoundingBox().GetSize(), (CbVector3f{11, 22, 33}));
  }
}

TEST(Box, LeavesOutBoxesWhoseSizeFollowsFromItsOwn) {
  for (const auto mode : {KvBoxObject::EBoundsMode::VisibleObjects, KvBoxObject::EBoundsMode::AllObjects}) {
    CTestScene scene;
    KvSceneGraph& graph = scene.GetSceneGraph();
    KvSceneObject& cube = scene.Add(TestMeshes::MakeBox({0, 0, 0}, {10, 20, 30}), KvColorRGBA::c_RED);
    KvBoxObject* const boxes[] = {&graph.AppendItem(std::make_unique<KvBoxObjectText>(mode)),
                                  &graph.AppendItem(std::make_unique<KvBoxObjectArrow>()),
                                  &graph.AppendItem(std::make_unique<KvBoxObjectText>(mode))};
    for (size_t i = 0; i < std::size(boxes); ++i) {
      boxes[i]->SetMinBoundingBox({});
      boxes[i]->AddObject(cube);
      boxes[i]->AddObject(*boxes[(i + 1) % std::size(boxes)]);
    }
    for (int frame = 0; frame < 3; ++frame) scene.Draw();
    for (KvBoxObject* const box : boxes) EXPECT_SAME_POINT(box->GetBoundingBox().GetSize(), (CbVector3f{11, 22, 33}));
  }
}

TEST(Box, LeavesArrowsThatWereMovedAwayAlone) {
  CTestScene scene, other;
  auto& box = scene.GetSceneGraph().AppendItem(std::make_unique<KvBoxObjectArrow>());
  auto& arrows = dynamic_cast<KvGlyphObject&>(*box.GetObject("arrows"));
  arrows.MoveTo(other.GetSceneGraph().GetSceneObjects());
  scene.Draw();
  other.Draw();
  for (const KvGlyph& arrow : arrows.GetGlyphList()) EXPECT_EQ(arrow.GetTransformationMatrix(), CbMatrix4Rf());
}

TEST(Box, TextsReadUnmirroredFromOutside) {
  const struct {
    ESide side;
    CbVector3f outwards, up;
  } cases[] = {{ESide::Top, {0, 0, 1}, {1, 0, 0}},    {ESide::Bottom, {0, 0, -1}, {0, -1, 0}},
               {ESide::Front, {-1, 0, 0}, {0, 0, 1}}, {ESide::Back, {1, 0, 0}, {0, 0, 1}},
               {ESide::Left, {0, -1, 0}, {0, 0, 1}},  {ESide::Right, {0, 1, 0}, {0, 0, 1}}};
  CMarkerScene scene;
  auto& box = scene.AddMarker<KvBoxObjectText>();
  box.SetMinBoundingBox({{0, 0, 0}, {10, 10, 10}});
  box.SetTextScaling(12);
  for (const auto& [side, outwards, up] : cases) {
    for (const ESide other : KvBoxObject::c_sides) box.SetText(other, other == side ? "F" : "");
    box.SetColor(side, KvColorRGBA::c_RED);
    const CbMatrix4Rf& world = scene.fatherWorld;
    scene.GetCamera().SetViewParams(world.TransformPoint(outwards * scene.GetCamera().GetEyeDistance()),
                                    world.GetTranslation(), world.TransformDirection(up));
    const QImage picture = scene.Draw();
    const QRect ink = FindInk(picture).adjusted(2, 2, -2, -2);
    ASSERT_TRUE(ink.isValid());
    EXPECT_NEAR(ink.center().x(), 150, 8);
    for (const QPoint corner : {ink.topLeft(), ink.topRight(), ink.bottomLeft()})
      EXPECT_NE(picture.pixel(corner), KvColorRGBA::c_WHITE.value) << int(side);
    EXPECT_EQ(picture.pixel(ink.bottomRight()), KvColorRGBA::c_WHITE.value) << int(side);
  }
  EXPECT_SAME_POINT(box.GetBoundingBox().GetSize(), (CbVector3f{11, 11, 11}));
}

TEST(Box, ArrowsAreLitFromOutsideAndHiddenOneByOne) {
  CMarkerScene scene;
  auto& box = scene.AddMarker<KvBoxObjectArrow>();
  box.SetMinBoundingBox({{0, 0, 0}, {10, 10, 10}});
  box.SetScaling(5);
  box.SetColor(ESide::Right, KvColorRGBA::c_RED);
  box.SetVisibleWithoutObjects(false);
  EXPECT_TRUE(FindInk(scene.Draw()).isNull());
  box.SetVisibleWithoutObjects(true);
  const QPoint onShaft = scene.Project(scene.fatherWorld.TransformPoint({2, 5.5f, 0})).toPoint();
  const auto getRedness = [&] {
    const QRgb pixel = scene.Draw().pixel(onShaft);
    return qRed(pixel) - qGreen(pixel);
  };
  EXPECT_GT(getRedness(), 100);
  box.SetArrowVisible(ESide::Right, false);
  EXPECT_EQ(getRedness(), 0);
}

TEST(BoundedPlane, CutsItsBox) {
  const float root3 = std::sqrt(3.0f);
  const struct {
    CbVector3f normal;
    float distance, area;
  } cases[] = {{{1, 1, 1}, root3 / 2, 3 * root3 / 4},
               {{0, 0, -1}, -0.3f, 1},
               {{1, 1, 1}, 1 / root3, root3 / 2},
               {{1, -1, 0}, 0, std::sqrt(2.0f)},
               {{1, 0, 0}, 2, 0}};
  CMarkerScene scene;
  auto& plane = scene.AddMarker<KvBoundedPlaneObject>();
  plane.SetBoundingBox({{0, 0, 0}, {1, 1, 1}});
  scene.Draw();
  const uint32_t viewItems = scene.GetSceneGraph().GetViewObjects().GetObjectCount();
  for (const auto& [normal, distance, area] : cases) {
    plane.SetInitialPlaneNormal(normal);
    plane.SetInitialPlaneDistance(distance);
    plane.ShowLine(true);
    scene.Draw();
    EXPECT_NEAR(TestMeshes::GetSurfaceArea(GetShape(plane.GetObject("plane"))), area, 1e-4);
    EXPECT_EQ(plane.IsPlaneVisible(), area > 0);
    EXPECT_EQ(plane.GetObject("line")->IsVisible(), area > 0);
  }
  EXPECT_EQ(scene.GetSceneGraph().GetViewObjects().GetObjectCount(), viewItems);

  plane.SetBoundingBox({{-9, 0, 0}, {-5, 1, 1}});
  EXPECT_EQ(plane.GetPlane(), KvPlane({1, 0, 0}, -7));
  plane.SetInitialPlaneNormal({0.7f, 0.7f, 0});
  EXPECT_EQ(plane.AdjustPlaneOrientation(0.9f), KvBoundedPlaneObject::EPlaneOrientation::Oblique);
  EXPECT_EQ(plane.AdjustPlaneOrientation(0.5f), KvBoundedPlaneObject::EPlaneOrientation::PositiveY);
  EXPECT_EQ(plane.GetNormal(), (CbVector3f{0, 1, 0}));
}

TEST(BoundedPlane, MovesWithinTheBoxOfItsFather) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& plane = scene.AddMarker<KvBoundedPlaneObject>();
    plane.SetBoundingBox({{-8, -8, -8}, {8, 8, 8}});
    plane.ShowWireBox(false);
    scene.Draw();
    plane.GetObject("plane")->GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_RED));
    plane.SetTranslation({5, 3, 0});
    plane.ContinueDragging(scene.GetSceneGraph().GetTrackBall());
    RayCheck::CWorld world;
    world.Add(TestMeshes::MakeBox({-8, 3, -8}, {8, 3.001f, 8}), scene.fatherWorld, KvColorRGBA::c_RED);
    EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(RayCheck::ViewOf(scene.GetCamera()))));
    EXPECT_SAME_POINT(plane.GetPlaneCenter(), (CbVector3f{0, 3, 0}));

    const QPoint onOutline = scene.Project(scene.fatherWorld.TransformPoint({8, 3, 0})).toPoint();
    EXPECT_FALSE(scene.Pick(onOutline));
    plane.ShowLine(true);
    scene.Draw();
    EXPECT_TRUE(scene.Pick(onOutline));
  }
}

TEST(Chart, SlicesHaveTheSharesOfTheirValues) {
  CMarkerScene scene;
  auto& chart = scene.AddMarker<KvChartObject>();
  EXPECT_THROW(chart.Init(*scene.GetDevice()), CbException);
  const auto pie = std::make_shared<KvChartOperatorPie>();
  pie->SetExplodePie(2);
  pie->SetExplodeFirstOnly(true);
  chart.SetOperator(pie);
  const float values[] = {2.5f, 0, 7, 0.5f};
  for (const float value : values) chart.AddValue(value, "A", KvColorRGBA::c_RED);
  scene.Draw();
  ASSERT_EQ(chart.GetObjectCount(), 4u);
  for (uint32_t i = 0; i < 4; ++i) {
    const double expected = c_pi / 4 * values[i] / 10;
    EXPECT_NEAR(Geometry::ComputeSignedVolume(GetShape(chart.GetObject(i))), expected, 0.01 * expected);
  }
  EXPECT_EQ(chart.GetObjectList().front()->GetName(), "A (2.500000)");
  EXPECT_SAME_POINT(chart.GetObjectList().front()->GetBoundingBox().GetMin(),
                    (CbVector3f{std::sqrt(2.0f), std::sqrt(2.0f), 0}));
  EXPECT_SAME_POINT(chart.GetObject(3u)->GetBoundingBox().GetMax(), (CbVector3f{0.5f, 0, 1}));
}

TEST(CoordinateSystem, PlacesAnArrowOnEachAxis) {
  using Systems = KvCoordinateSystemObject;
  CMarkerScene scene;
  auto& systems = scene.AddMarker<Systems>(Systems::eF_AxisX | Systems::eF_AxisZ,
                                           Systems::SAxisConfiguration{.scale = 3, .isAutoSizeEnabled = false});
  systems.SetCoordinateSystem("a", CbMatrix4Rf::CreateFromRows({0, 2, 0}, {1, 0, 0}, {}, {1, 2, 3}));
  const auto getArrow = [&](const char* name) {
    return dynamic_cast<KvGlyphObject&>(*systems.GetObject(name)).GetGlyphList().front();
  };
  EXPECT_SAME_POINT(getArrow("Axis-0").GetTransformationMatrix().TransformPoint({0, 0, 1}), (CbVector3f{1, 8, 3}));
  EXPECT_EQ(getArrow("Axis-0").GetAttribute(), 1u);
  EXPECT_FALSE(getArrow("Axis-2").IsVisible());
  systems.SetCoordinateSystem("a", {});
  EXPECT_EQ(getArrow("Axis-0").GetAttribute(), 0u);

  const QImage before = scene.Draw();
  systems.SetLabel("a", "another");
  const QImage after = scene.Draw();
  EXPECT_NE(after, before);
  ExpectSoundStoredForm(systems);
  const QByteArray stored = Store(systems);
  delete systems.GetObject("Axis-0");
  systems.SetCoordinateSystem("a", CbMatrix4Rf::CreateTranslation({4, 0, 0}));
  Load(systems, stored);
  EXPECT_EQ(scene.Draw(), after);
}

TEST(DiskGrid, FadesOutwardsAndCarriesLitLines) {
  CMarkerScene scene;
  auto& disk = scene.AddMarker<KvDiskObjectGrid>();
  EXPECT_THROW(disk.SetOuterRadius(12), CbException);
  disk.Init(scene.GetSceneGraph());
  for (const float inner : {12.0f, 6.0f}) {
    disk.SetInnerRadius(inner);
    const Geometry::CTriangulation& shape = GetShape(disk.GetDiskObject());
    for (uint32_t i = 0; i < shape.GetVertexCount(); i += 7) {
      const float radius = shape.GetPositions()[i].Length() * 24;
      ASSERT_NEAR((*shape.Find(Geometry::Attributes::Color))[i].GetAlpha(),
                  inner == 12 ? 255 : 255 * std::min(1.0f, (12 - radius) / 6), 1);
    }
  }
  disk.SetCenter({0, 0, 2});
  disk.SetNormal({0, -1, -1});
  EXPECT_SAME_POINT(disk.GetNormal(), scene.fatherWorld.TransformDirection(Normalize(CbVector3f{0, 1, 1})));
  disk.SetGridColor(KvColorRGBA::c_RED);
  disk.EnableDisk(false);
  disk.SetGridOrientation({1, 0, 0});
  disk.SetGridWidth(5);
  EXPECT_EQ(disk.GetScalingGrid(), 30);
  const QImage picture = scene.Draw();
  const auto around = [&](const CbVector3f& point) {
    const QPoint pixel = scene.Project(disk.GetWorldXform().TransformPoint(point)).toPoint();
    return FindInk(picture, {pixel - QPoint(1, 1), QSize(3, 3)});
  };
  EXPECT_TRUE(around({2.5f, 2.5f, 0}).isNull());
  EXPECT_FALSE(around({5, 2.5f, 0}).isNull());
  const QRect crossing = around({0, 0, 0});
  bool isRed = false;
  for (int x = crossing.left(); x <= crossing.right(); ++x) {
    const QRgb pixel = picture.pixel(x, crossing.top());
    isRed |= qRed(pixel) > qGreen(pixel) + 100;
  }
  EXPECT_TRUE(isRed);

  disk.SetGridWidth(1e-7f);  // must not exhaust the memory
  EXPECT_EQ(disk.Init(*scene.GetDevice()), 0);
}

TEST(Ring, TurnsAboutItsRotationCentre) {
  KvRingObject ring;
  ring.SetRingObject({1, 2, 3}, {1, 0, 3}, {0, 2, 0}, 5);
  EXPECT_SAME_POINT(ring.GetCenter(), (CbVector3f{1, 2, 3}));
  EXPECT_SAME_POINT(ring.GetNormal(), (CbVector3f{0, 1, 0}));
  EXPECT_NEAR(ring.GetRingObject()->GetBoundingBox().GetWidth(), 10.02, 0.01);
  EXPECT_NEAR(ring.GetDiscObject()->GetWorldBoundingSphere().GetRadius(), 5, 0.01);
  ring.SetRotation(ring.GetRotation() * CbMatrix4Rf::CreateRotation({0, 0, 1}, c_pi));
  EXPECT_SAME_POINT(ring.GetCenter(), (CbVector3f{1, -2, 3}));
  ring.EnableArrow(true);
  ring.EnableArrow(true);
  EXPECT_EQ(ring.GetArrowObject()->GetGlyphList().size(), 3u);
  ring.SetRingObject({}, {}, {0, 0, 1}, 0);
  EXPECT_FALSE(ring.IsVisible());
}

TEST(Ring, HandlesSitAtTheirAnglesAndShareColours) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& ring = scene.AddMarker<KvRingObjectWithHandles>();
    ring.SetRingObject({1, 0, 2}, {0, 0, 0}, {0, 1, 0}, 9);
    ring.SetRingThickness(0.3f);
    ring.SetZeroAngleDirectionForHandles(scene.fatherWorld.TransformDirection({1, 5, 0}));
    const uint32_t first = ring.AddHandle(1.5f * c_pi, KvColorRGBA::c_RED, KvColorRGBA::c_GOLD);
    const uint32_t second = ring.AddHandle(0, KvColorRGBA::c_RED, KvColorRGBA::c_GOLD);
    float angle = 0;
    ring.RotateHandleUser({-1, 0, 0}, angle);
    EXPECT_NEAR(angle, c_pi, 1e-5);
    EXPECT_SAME_POINT(ring.GetDirectionFromAngle(c_pi / 2), scene.fatherWorld.TransformDirection({0, 0, -1}));
    EXPECT_TRUE(Load(ring, Store(ring)));

    ring.RemoveHandle(second);
    KvGlyphObject& glyphs = ring.GetHandleGlyphObject();
    EXPECT_NEAR(ring.GetHandleAngleFromGlyphUserPointer(glyphs.GetGlyphList().front().GetUserPointer()), c_pi / 2,
                1e-5);
    ring.GetRingObject()->SetVisible(false);
    ring.GetDiscObject()->SetVisible(false);
    const QPointF middle = QRectF(FindInk(scene.Draw())).center();
    EXPECT_LT((middle - scene.Project(scene.fatherWorld.TransformPoint({1, 0, -7}))).manhattanLength(), 1.5);
    EXPECT_EQ(glyphs.GetMaterial(KvSceneObject::eOS_Normal).GetPropertyCount(), 1u);
    ring.RemoveHandle(first);
    EXPECT_EQ(glyphs.GetMaterial(KvSceneObject::eOS_Normal).GetPropertyCount(), 0u);
    EXPECT_TRUE(glyphs.GetAttributes().GetAttributeList().empty());
  }
}

TEST(DragHandles, ShowTheDragAndHideWithoutOne) {
  constexpr CbVector3f c_x{1, 0, 0}, c_z{0, 0, 1};
  constexpr float c_thin = 1e-4f;
  const KvTransformation placement(CbMatrix4Rf::CreateRotation(c_z, c_pi / 2) *
                                   CbMatrix4Rf::CreateTranslation({10, 0, 0}));
  KvVisualizeOperatorHandleRotationRing arc(placement, c_z, 2, 2, 9, c_thin);
  KvVisualizeOperatorHandleScalingTube scaling(placement, c_x, {4, 0, 1}, c_thin, false);
  KvVisualizeOperatorHandleTranslationTube along(placement, c_x, {4, 0, 1}, c_thin, false),
      across(placement, c_x, {4, 0, 1}, c_thin, true);
  const float root2 = std::sqrt(2.0f);
  const struct {
    KvVisualizeOperatorHandle& handle;
    CbMatrix4Rf drag;
    CbVector3f min, max;
  } cases[] = {{arc, CbMatrix4Rf::CreateRotation(c_z, c_pi / 4), {10 - root2, root2, 0}, {10, 2, 0}},
               {scaling, CbMatrix4Rf::CreateScaling({7, 1.5f, 7}), {10, 2, 1}, {10, 6, 1}},
               {along, CbMatrix4Rf::CreateTranslation({5, 3, 0}), {10, 1, 1}, {10, 4, 1}},
               {across, CbMatrix4Rf::CreateTranslation({5, 3, 0}), {5, 4, 1}, {10, 4, 1}}};
  CTestScene scene;  // goes before the handles
  KvGroupObject& objects = scene.GetSceneGraph().GetSceneObjects();
  for (const auto& [handle, drag, min, max] : cases) {
    const auto update = [&](const CbMatrix4Rf& matrix) { handle.Update(KvTransformation(matrix), {1, 1, 0}); };
    update(drag);  // without a scene
    handle.SetScene(scene);
    update(drag);
    update(drag);
    ASSERT_EQ(objects.GetObjectCount(), 1u);
    EXPECT_SAME_POINT(objects.GetBoundingBox().GetMin(), min);
    EXPECT_SAME_POINT(objects.GetBoundingBox().GetMax(), max);
    update({});
    EXPECT_EQ(objects.GetObjectCount(), 0u);
    update(drag);
    objects.RemoveAllItems();
  }
  arc.SetActive();
  EXPECT_EQ(objects.GetObjectCount(), 1u);
}

}  // namespace
