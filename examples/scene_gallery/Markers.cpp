// Cursors, arrows, grids, boxes, charts, rulers and the handles of a drag.

#include "examples/scene_gallery/Gallery.h"
#include "foundation/math/Pi.h"
#include "view3d/controls/ColorScaleLegend.h"
#include "view3d/markers/ArrowFlatObject.h"
#include "view3d/markers/BackgroundGridObject.h"
#include "view3d/markers/BoundedPlaneObject.h"
#include "view3d/markers/BoxObjectArrow.h"
#include "view3d/markers/BoxObjectText.h"
#include "view3d/markers/ChartObject.h"
#include "view3d/markers/CoordinateSystemObject.h"
#include "view3d/markers/CrossHairCursorObject.h"
#include "view3d/markers/CursorObject.h"
#include "view3d/markers/DiskObjectGrid.h"
#include "view3d/markers/LabelObject.h"
#include "view3d/markers/MeasuringTapeObject.h"
#include "view3d/markers/RingObjectWithHandles.h"
#include "view3d/markers/RulerObject.h"
#include "view3d/markers/StockObject.h"
#include "view3d/markers/VisualizeOperatorHandle.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/tools/StandardScene.h"

using Geometry::EPrimitiveType;

namespace {

KvTriangulationObject& AddCube(CStage& stage, float side, float opacity = 1) {
  auto& cube = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {side, side, side}), KvColorRGBA::c_ROYALBLUE, opacity);
  stage.LookFrom();
  return cube;
}

/// Tape, ruler and screen cross hair are made for a dark ground.
void Darken(CStage& stage) {
  KvSceneGraph& graph = stage.GetSceneGraph();
  if (KvSceneObject* const gradient = graph.GetObject(KvGradientObject::RTTI)) gradient->SetVisible(false);
  stage.SetBackgroundColor({0xFF202830});
}

void Cursors(CStage& stage) {
  constexpr CbVector3f c_place{30, 40, 20};
  AddCube(stage, 200, 0.3f);
  auto& hair = stage.Add<KvCrossHairCursorObject>();
  hair.SetSceneType(KvCrossHairCursorObject::ESceneType::Space);
  hair.SetPosition(c_place);
  auto& ball = stage.Add<KvCursorObject>();
  ball.SetScaling(30);
  ball.SetTranslation(c_place);
}

void Measuring(CStage& stage) {
  Darken(stage);
  AddCube(stage, 10);
  auto& tape = stage.Add<KvMeasuringTapeObject>();
  tape.SetStartPosition({5, 5, -5});
  tape.SetEndPosition({-5, -5, 5});
  tape.SetTextFormatting("%.1f [%.0f, %.0f, %.0f] mm");
  tape.HighLightStart(true);
  stage.Add<KvCrossHairCursorObject>().SetPosition({-5, 5, -5});
  auto& ruler = stage.Add<KvRulerObject>();
  ruler.SetRepeat(3);
  ruler.SetRightText("3 mm");
  ruler.SetShowText(true);
  stage.Add<KvStockObject>();
}

void FlatArrowAndLabels(CStage& stage) {
  AddCube(stage, 10);
  const auto way = std::make_shared<KvPolyline3D>();
  for (const CbVector3f& point : {CbVector3f{-7, 0, -3}, {0, 0, -3}, {5, 0, 0}}) way->AppendVertexTail(point);
  stage.Add<KvArrowFlatObject>(way);
  const std::vector<CbVector3f> places{{0, 0, 6}, {7, 0, 3}, {0, -6, 7}};
  stage.Add<KvLabelObject>().SetLabels(places, {"top", "right", "faces away"}, {{0, 0, 1}, {1, 0, 0}, {0, -1, 0}});
}

void BackgroundGrid(CStage& stage) {
  Darken(stage);
  AddCube(stage, 10);
  auto& grid = stage.AddToView<KvBackgroundGridObject>();
  grid.SetLabels(
      {{.spacing = 4, .color = KvColorRGBA::c_WHITE, .formatter = [](int n) { return QString::number(4 * n); }}});
  grid.SetLabelsLeft(true);
  grid.SetLabelsBottom(true);
}

void Boxes(CStage& stage) {
  KvTriangulationObject& cube = AddCube(stage, 100);
  auto& texts = stage.Add<KvBoxObjectText>();
  auto& arrows = stage.Add<KvBoxObjectArrow>();
  texts.SetTextScaling(40);
  arrows.SetScaling(60);
  for (const KvBoxObject::ESide side : KvBoxObject::c_sides) {
    texts.SetColor(side, KvColorRGBA::c_FORESTGREEN);
    arrows.SetColor(side, KvColorRGBA::c_ORANGERED);
  }
  texts.AddObject(cube);
  arrows.AddObject(cube);
  stage.LookFrom();
}

void BoundedPlane(CStage& stage) {
  Darken(stage);
  auto& plane = stage.Add<KvBoundedPlaneObject>();
  plane.SetBoundingBox({{-100, -100, -100}, {100, 100, 100}});
  plane.SetInitialPlaneNormal({1, 1, 1});
  plane.ShowLine(true);
  AddCube(stage, 60);
}

void PieChartAndLegend(CStage& stage) {
  const auto pie = std::make_shared<KvChartOperatorPie>();
  pie->SetExplodePie(0.08f);
  auto& chart = stage.Add<KvChartObject>();
  chart.SetOperator(pie);
  chart.AddValue(5, "shells", KvColorRGBA::c_GOLD);
  chart.AddValue(3, "moulds", KvColorRGBA::c_ROYALBLUE);
  chart.AddValue(2, "monitors", KvColorRGBA::c_ORANGERED);
  chart.GetTransformation().SetScaling({1, 1, 0.2f});
  chart.Init(*stage.GetDevice());  // for its bounds
  stage.LookFrom();

  auto& legend = stage.GetSceneGraph().AppendControl(std::make_unique<KvColorScaleLegend>());
  legend.SetPosition({60, 30});
  legend.SetSize(16, 200);
  legend.SetFont("Segoe UI", 12);
  legend.AddColor(0, KvColorRGBA::c_BLUE);
  legend.AddColor(1, KvColorRGBA::c_LIME);
  legend.AddColor(2, KvColorRGBA::c_RED);
  legend.SetTextAtPos(1.5f, "limit", KvColorScaleLegend::ETextSide::Left);
  legend.CreateScale();
}

void CoordinateSystemsOnADisk(CStage& stage) {
  auto& floor = stage.Add<KvDiskObjectGrid>();
  floor.Init(stage.GetSceneGraph());
  floor.SetInnerRadius_NoCommit(6);
  floor.SetOuterRadius_NoCommit(10);
  floor.SetGridWidth_NoCommit(1);
  floor.CommitChanges(true);
  floor.SetDiskColor(KvColorRGBA::c_LIGHTSKYBLUE);
  floor.SetGridColor(KvColorRGBA::c_WHITE);

  auto& systems = stage.Add<KvCoordinateSystemObject>();
  systems.SetCoordinateSystem("world", CbMatrix4Rf::CreateTranslation({0, 0, 1}));
  systems.SetCoordinateSystem("turned",
                              CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.6f) * CbMatrix4Rf::CreateTranslation({6, 0, 3}));
  systems.SetCoordinateSystem("scaled",
                              CbMatrix4Rf::CreateScaling({2, 1, 1}) * CbMatrix4Rf::CreateTranslation({-6, 2, 2}));
  stage.LookFrom();
}

void RingWithHandles(CStage& stage) {
  auto& ring = stage.Add<KvRingObjectWithHandles>();
  ring.SetRingObject({}, {}, {0, 0.3f, 1}, 40);
  ring.SetRingThickness(0.8f);
  ring.EnableArrow(true);
  ring.SetZeroAngleDirectionForHandles({1, 0, 0});
  ring.AddHandle(c_pi / 3, KvColorRGBA::c_RED, KvColorRGBA::c_YELLOW);
  ring.AddHandle(c_pi, KvColorRGBA::c_BLUE, KvColorRGBA::c_YELLOW);
  stage.LookFrom();
}

void DragHandles(CStage& stage) {
  const KvTransformation placement = AddCube(stage, 10, 0.4f).GetTransformation();
  const auto show = [&](KvVisualizeOperatorHandle& handle, KvColorRGBA color, const CbMatrix4Rf& drag) {
    handle.SetScene(stage);
    handle.SetProperty(MakePhongProperty(color));
    handle.Update(KvTransformation(drag), {-1, 1, 0});
  };
  constexpr CbVector3f c_x{1, 0, 0}, c_z{0, 0, 1};
  show(stage.Keep<KvVisualizeOperatorHandleRotationRing>(placement, c_z, 8.0f, 8.0f, 8.0f, 0.2f), KvColorRGBA::c_GOLD,
       CbMatrix4Rf::CreateRotation(c_z, 2));
  show(stage.Keep<KvVisualizeOperatorHandleScalingTube>(placement, c_z, c_z * 5, 0.2f, false), KvColorRGBA::c_RED,
       CbMatrix4Rf::CreateScaling({1, 1, 1.4f}));
  show(stage.Keep<KvVisualizeOperatorHandleTranslationTube>(placement, c_x, c_x * -5, 0.2f, false), KvColorRGBA::c_LIME,
       CbMatrix4Rf::CreateTranslation(c_x * 3));
}

const SGalleryEntries c_entries{
    {"cursors", Cursors},
    {"measuring", Measuring},
    {"flat_arrow_and_labels", FlatArrowAndLabels},
    {"background_grid", BackgroundGrid},
    {"boxes", Boxes},
    {"bounded_plane", BoundedPlane},
    {"pie_chart_and_legend", PieChartAndLegend},
    {"coordinate_systems_on_a_disk", CoordinateSystemsOnADisk},
    {"ring_with_handles", RingWithHandles},
    {"drag_handles", DragHandles},
};

}  // namespace
