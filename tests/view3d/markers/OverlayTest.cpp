// Markers whose size counts in pixels.

#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "tests/support/Stored.h"
#include "tests/view3d/markers/Markers.h"
#include "view3d/markers/ArrowFlatObject.h"
#include "view3d/markers/BackgroundGridObject.h"
#include "view3d/markers/BillboardObject.h"
#include "view3d/markers/CrossHairCursorObject.h"
#include "view3d/markers/LabelObject.h"
#include "view3d/markers/MeasuringTapeObject.h"
#include "view3d/markers/RulerObject.h"
#include "view3d/markers/StockObject.h"

namespace {

constexpr KvColorRGBA c_paleYellow{0xFFFFFF80};

TEST(CrossHair, CrossesThePictureThroughItsPosition) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& hair = scene.AddMarker<KvCrossHairCursorObject>();
    const CbMatrix4Rf world = Place(hair, {1, 0, 1}, 0.5f, {1, 0, -2}) * scene.fatherWorld;
    for (const CbVector3f& position : {CbVector3f{3, 1, 2}, {-6, 2, -1}}) {
      hair.SetPosition(position);
      const QPointF point = scene.Project(world.TransformPoint(position));
      const QImage picture = scene.Draw();
      for (const QPointF end : {QPointF(0, point.y()), {299, point.y()}, {point.x(), 0}, {point.x(), 199}}) {
        EXPECT_TRUE(HasColorNear(picture, end, c_paleYellow));
      }
      EXPECT_LE(FindInk(picture, {0, 0, 5, 200}).height(), 3);
    }
    EXPECT_FALSE(hair.GetBoundingBox().IsValid());
    EXPECT_FALSE(hair.GetLightObjectList().front()->IsVisible());
    EXPECT_FALSE(scene.father.GetForceInit());
  }
}

TEST(CrossHair, SpansTheSceneInSpace) {
  CMarkerScene scene;
  auto& hair = scene.GetSceneGraph().AppendItem(std::make_unique<KvCrossHairCursorObject>());
  scene.Draw();
  hair.SetSceneType(KvCrossHairCursorObject::ESceneType::Space);
  hair.SetPosition({1, 30, 2});
  scene.Draw();
  ASSERT_EQ(hair.GetObjectCount(), 3u);
  const auto& line = dynamic_cast<KvPolylineObject&>(*hair.GetObject("y-hair"));
  EXPECT_EQ(line.GetData()->ComputeBoundingBox(), KvBoundingBox3D({1, -10, 2}, {1, 10, 2}));
  EXPECT_EQ(line.GetRenderer(), KvLineObject::eR_Tube);
}

TEST(Markers, ShowNothingInAFlatGroup) {
  CMarkerScene scene;
  scene.father.SetTransformation(KvTransformation(CbMatrix4Rf::CreateScaling({1, 1, 0}) * scene.fatherWorld));
  auto& hair = scene.AddMarker<KvCrossHairCursorObject>();
  hair.SetSceneType(KvCrossHairCursorObject::ESceneType::Space);
  auto& billboard = scene.AddMarker<KvBillboardTexturedObject>();
  billboard.SetUsePositionAsOrigin(true);
  for (KvSceneObject* const marker : {static_cast<KvSceneObject*>(&hair), static_cast<KvSceneObject*>(&billboard)}) {
    Place(*marker, {1, 2, 0}, 0.5f, {1, 1, 0});
    EXPECT_TRUE(FindInk(scene.Draw()).isNull()) << marker->GetName().toStdString();
    marker->SetVisible(false);
  }
}

TEST(MeasuringTape, JoinsItsPointsAndWritesBehindTheEnd) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& tape = scene.AddMarker<KvMeasuringTapeObject>();
    tape.SetStartPosition({0, 0, -8});
    scene.Draw();
    tape.SetEndPosition({0, 0, 3});
    EXPECT_TRUE(tape.HighLightStart(true));
    EXPECT_FALSE(tape.HighLightStart(true));
    const QImage picture = scene.Draw();
    const QPointF start = scene.Project({0, 0, -8}), end = scene.Project({0, 0, 3});
    EXPECT_TRUE(HasColorNear(picture, start + QPointF(5, 0), {0xFFFF8080}));
    EXPECT_TRUE(HasColorNear(picture, end - QPointF(5, 0), c_paleYellow));
    EXPECT_TRUE(HasColorNear(picture, (start + end) / 2, c_paleYellow));
    const QRect text = FindInk(picture, {0, 0, 300, int(end.y()) - 8});
    EXPECT_NEAR(text.center().x(), end.x(), 4);
    EXPECT_NEAR(text.bottom(), end.y() - 30, 8);

    EXPECT_TRUE(Load(tape, Store(tape)));
    tape.HighLightStart(true);
    EXPECT_EQ(scene.Draw(), picture);
  }
}

TEST(MeasuringTape, EndsAtTheNearPlane) {
  CMarkerScene scene(KvCamera::EProjectionMode::Perspective);
  const CbVector3f eye = scene.GetCamera().GetEyePt(), right = scene.GetCamera().GetBillboardMatrix().GetRow(0);
  const CbVector3f behind = eye * 2 + right * 8;
  auto& tape = scene.AddMarker<KvMeasuringTapeObject>();
  tape.SetEndPosition(behind);
  QRect ink = FindInk(scene.Draw());
  EXPECT_TRUE(QRect(143, 93, 157, 14).contains(ink)) << "the start's cross, and the line from it to the right";
  EXPECT_EQ(ink.right(), 299);
  tape.SetStartPosition(eye * 3);
  EXPECT_TRUE(FindInk(scene.Draw()).isNull());
}

TEST(MeasuringTape, TakesOnlyFormatsForFourNumbers) {
  KvMeasuringTapeObject tape;
  tape.SetEndPosition({3, 4, 0});
  tape.SetUnitFactor(2);
  for (const char* format : {"%s%n%f%f", "%f", "%f %f %f %f %f", "%999999999f %f %f %f"}) {
    tape.SetTextFormatting(format);
    EXPECT_EQ(tape.GetText(), "10.00 [6.00, 8.00, 0.00] px");
  }
  tape.SetTextFormatting("%.1f%% %g %g %3.0f");
  EXPECT_EQ(tape.GetText(), "10.0% 6 8   0");
}

TEST(ArrowFlat, FollowsItsPolylineInFrontOfEverything) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    scene.AddUnlit(TestMeshes::MakeBall(12), KvColorRGBA::c_BLUE);
    const auto way = std::make_shared<KvPolyline3D>();
    scene.AddMarker<KvArrowFlatObject>(way).SetColor(KvColorRGBA::c_RED);
    way->AppendVertexTail({-8, 0, 0});
    QPointF before = scene.Project(scene.fatherWorld.TransformPoint({-8, 0, 0}));
    EXPECT_FALSE(HasColorNear(scene.Draw(), before, KvColorRGBA::c_RED));
    for (const CbVector3f& point : {CbVector3f{4, 0, 0}, {4, 0, 7}}) {
      way->AppendVertexTail(point);
      const QPointF tail = scene.Project(scene.fatherWorld.TransformPoint(point)), step = tail - before;
      const QImage picture = scene.Draw();
      EXPECT_TRUE(HasColorNear(picture, tail - step / 2, KvColorRGBA::c_RED));
      EXPECT_TRUE(HasColorNear(picture, tail + step * (22 / std::hypot(step.x(), step.y())), KvColorRGBA::c_RED));
      before = tail;
    }
  }
}

TEST(ArrowFlat, MayStartBehindTheEye) {
  CMarkerScene scene(KvCamera::EProjectionMode::Perspective);
  const auto way = std::make_shared<KvPolyline3D>();
  way->AppendVertexTail(scene.GetCamera().GetEyePt() * 2 + scene.GetCamera().GetBillboardMatrix().GetRow(0) * 8);
  way->AppendVertexTail({});
  scene.GetSceneGraph().AppendItem(std::make_unique<KvArrowFlatObject>(way)).SetColor(KvColorRGBA::c_RED);
  const QImage picture = scene.Draw();
  EXPECT_TRUE(HasColorNear(picture, {280, 100}, KvColorRGBA::c_RED));
  EXPECT_FALSE(HasColorNear(picture, {100, 100}, KvColorRGBA::c_RED));
}

TEST(BackgroundGrid, DrawsTheLevelsThatFitWithTheAxesOnTop) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    scene.LookFrom({0, 0, 1});
    const double unit = scene.GetPixelsPerUnit();
    scene.GetCamera().Translate({3, -2, 0});
    auto& grid = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvBackgroundGridObject>());
    grid.SetColor(1, 0, KvColorRGBA::c_BLUE);
    const QPointF origin = scene.Project({});
    QImage picture = scene.Draw();
    EXPECT_TRUE(HasColorNear(picture, origin + QPointF(2 * unit, 0), KvColorRGBA::c_RED));
    EXPECT_TRUE(HasColorNear(picture, origin + QPointF(0, 2 * unit), KvColorRGBA::c_LIME));
    EXPECT_TRUE(HasColorNear(picture, origin + QPointF(-8, 2) * unit, KvColorRGBA::c_BLUE));
    EXPECT_FALSE(HasColorNear(picture, origin + QPointF(2, 2) * unit, {0xFF333333}));

    grid.SetMinDistance(0, 0, 1);
    grid.SetFixedOrigin(true);
    picture = scene.Draw();
    EXPECT_TRUE(HasColorNear(picture, QPointF(150, 100) + QPointF(2, 2) * unit, {0xFF333333}));
    EXPECT_TRUE(HasColorNear(picture, QPointF(150, 100) + QPointF(4, 2) * unit, KvColorRGBA::c_BLUE));

    scene.AddUnlit(TestMeshes::MakeBall(10), KvColorRGBA::c_WHITE);
    EXPECT_TRUE(FindInk(scene.Draw(), {140, 90, 20, 20}).isNull());
  }
}

TEST(BackgroundGrid, WritesLabelsAtTheNamedEdge) {
  using Grid = KvBackgroundGridObject;
  const std::pair<void (Grid::*)(bool), QRect> cases[] = {{&Grid::SetLabelsLeft, {0, 0, 25, 200}},
                                                          {&Grid::SetLabelsRight, {275, 0, 25, 200}},
                                                          {&Grid::SetLabelsTop, {0, 0, 300, 25}},
                                                          {&Grid::SetLabelsBottom, {0, 175, 300, 25}}};
  CMarkerScene scene;
  auto& grid = scene.GetSceneGraph().AppendViewItem(std::make_unique<Grid>());
  for (const uint32_t direction : {0u, 1u}) {
    grid.SetMaxLevel(direction, 0);
    grid.SetShowAxes(direction, false);
  }
  const auto write = [](int) { return QString("8"); };
  grid.SetLabels({{.spacing = 0, .formatter = write}, {.spacing = 8, .formatter = write}});
  for (const auto& [setEdge, strip] : cases) {
    (grid.*setEdge)(true);
    EXPECT_TRUE(strip.contains(FindInk(scene.Draw())));
    (grid.*setEdge)(false);
  }
}

TEST(Label, StandsAtItsPointWhileThatFacesTheViewer) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& label = scene.AddMarker<KvLabelObject>();
    const CbMatrix4Rf world = Place(label, {0, 0, 1}, c_pi, {2, 0, 1}) * scene.fatherWorld;
    label.SetLabels({{3, 1, 2}, {-5, 0, 0}, {0, 0, 9}}, {"F", "hidden"}, {{0, -1, 0}, {0, 1, 0}});
    const QRect ink = FindInk(scene.Draw());
    const QPoint anchor = scene.Project(world.TransformPoint({3, 1, 2})).toPoint();
    EXPECT_TRUE(QRect(anchor, QSize(10, 16)).contains(ink));
    auto& ball = scene.AddUnlit(TestMeshes::MakeBall(12), KvColorRGBA::c_LIME);
    ball.SetTranslation(scene.GetCamera().GetViewDir() * 20);  // behind the label, but drawn after it
    int letter = 0, ground = 0;
    const QImage part = scene.Draw().copy(ink);
    for (int i = 0; i < part.width() * part.height(); ++i) {
      ++(part.pixel(i % part.width(), i / part.width()) == KvColorRGBA::c_LIME.value ? ground : letter);
    }
    EXPECT_GT(std::min(letter, ground), 5);
    ball.SetTranslation({});
    ball.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_WHITE));
    EXPECT_TRUE(FindInk(scene.Draw()).isNull());
  }
}

TEST(Ruler, ShowsTheSegmentsThatFit) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& ruler = scene.AddMarker<KvRulerObject>();
    ruler.SetWidth(float(100 / scene.GetPixelsPerUnit()));
    ruler.SetRepeat(3);
    const QImage picture = scene.Draw();
    for (const double x : {35, 135, 235}) EXPECT_TRUE(HasColorNear(picture, {x, 157}, KvColorRGBA::c_YELLOW)) << x;
    EXPECT_TRUE(HasColorNear(picture, {200, 165}, KvColorRGBA::c_YELLOW));
    EXPECT_TRUE(QRect(33, 153, 205, 25).contains(FindInk(picture)));

    ruler.SetOrigin(20, 100);
    ruler.SetRepeat(1);
    ruler.SetShowText(true);
    ruler.SetColor(KvColorRGBA::c_BLACK);
    scene.SetBackgroundColor(KvColorRGBA::c_BLACK);
    QImage texts = scene.Draw();
    texts.invertPixels();
    EXPECT_TRUE(QRect(16, 103, 135, 13).contains(FindInk(texts)));
    ruler.Release();  // else the materials name its effect, which reading does not bring back
    ExpectSoundStoredForm(ruler);
    scene.father.RemoveAllItems();
    scene.AddMarker<KvRulerObject>().SetWidth(1e-9f);
    scene.Draw();
  }
}

TEST(Scales, AreTrueWithAFocusRegion) {
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    scene.LookFrom({0, 0, 1});
    scene.GetCamera().SetFocusRegion({.left = 20, .right = 220, .top = 10, .bottom = 110});
    QPoint eightUnits, origin;
    scene.GetCamera().GetDeviceCoordinates({}, origin);
    scene.GetCamera().GetDeviceCoordinates({8, 0, 0}, eightUnits);
    scene.AddMarker<KvRulerObject>().SetWidth(8);
    EXPECT_NEAR(FindInk(scene.Draw()).width(), eightUnits.x() - origin.x(), 2);

    auto& grid = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvBackgroundGridObject>());
    grid.SetSize(0, 0.8f);
    grid.SetColor(1, 0, KvColorRGBA::c_BLUE);
    EXPECT_TRUE(HasColorNear(scene.Draw(), eightUnits + QPoint(0, 6), KvColorRGBA::c_BLUE));
  }
}

TEST(Stock, ShowsTheAxesInItsSquareInFrontOfTheScene) {
  using enum KvStockObject::EPosition;
  for (const auto projection : c_projections) {
    CMarkerScene scene(projection);
    auto& stock = scene.AddMarker<KvStockObject>();
    scene.AddUnlit(TestMeshes::MakeBox({-30, 9, -30}, {30, 10, 30}), KvColorRGBA::c_WHITE);
    const CbMatrix4Rf toView = scene.fatherWorld * scene.GetCamera().GetBillboardMatrix().GetTransposed();
    for (const auto& [position, corner] :
         {std::pair{MiddleRight, QPoint(190, 60)}, {BottomLeft, {43, 85}}, {MiddleLeft, {20, 60}}}) {
      stock.SetPosition(position);
      const QImage picture = scene.Draw();
      EXPECT_TRUE(QRect(corner, QSize(80, 80)).contains(FindInk(picture)));
      for (int axis = 0; axis < 3; ++axis) {
        const CbVector3f head = toView.GetRow(axis) * 30;
        const QRgb pixel = picture.pixel(corner + QPoint(40 + int(head.x), 40 - int(head.y)));
        const int channels[] = {qRed(pixel), qGreen(pixel), qBlue(pixel)};
        EXPECT_GT(channels[axis], channels[(axis + 1) % 3] + channels[(axis + 2) % 3]) << axis;
      }
    }
    EXPECT_FALSE(scene.father.GetBoundingSphere().IsValid());
    EXPECT_FALSE(scene.father.ComputeVisibleBoundingBox().IsValid());
    scene.OnSize(300, 60);
    EXPECT_TRUE(FindInk(scene.Draw()).isNull());
    stock.SetColorYAxis(KvColorRGBA::c_GOLD);
    ExpectSoundStoredForm(stock);
  }
}

TEST(Overlays, LeaveWhatIsDrawnAfterThemAlone) {
  CMarkerScene scene(KvCamera::EProjectionMode::Perspective);
  scene.Add(TestMeshes::MakeBall(3), KvColorRGBA::c_GOLD).SetTranslation({0, 0, -6});
  const QRect area(125, 105, 50, 50);
  const QImage alone = scene.Draw().copy(area);
  ASSERT_FALSE(FindInk(alone).isNull());
  scene.AddMarker<KvStockObject>();
  scene.AddMarker<KvRulerObject>();
  scene.AddMarker<KvCrossHairCursorObject>().SetPosition({12, 0, 12});
  auto& tape = scene.AddMarker<KvMeasuringTapeObject>();
  tape.SetStartPosition({0, 0, 8});
  tape.SetEndPosition({0, 0, 9});
  EXPECT_EQ(scene.Draw().copy(area), alone);
}

}  // namespace
