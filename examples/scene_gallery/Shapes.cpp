// Primitives, glyphs, texts, tubes, splines, planes, points and surfels.

#include <algorithm>
#include <cmath>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/math/Pi.h"
#include "view3d/effects/EffectPhongSplat.h"
#include "view3d/effects/PropertyPhongSurfel.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/LineWidthManager.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/markers/PlaneObject.h"
#include "view3d/objects/OctreeObject.h"
#include "view3d/objects/OrientedSurfaceCursorObject.h"
#include "view3d/objects/PointCloudObject.h"
#include "view3d/objects/SurfelCollectionObject.h"
#include "view3d/objects/TetrahedralizationObject.h"
#include "view3d/objects/Text3DObject.h"
#include "view3d/render/RenderStates.h"
#include "view3d/tools/StandardScene.h"

using Geometry::EPrimitiveType;

namespace {

/// Evenly spread over the sphere of radius 1.
std::vector<CbVector3f> SpreadOverSphere(int count) {
  constexpr float c_goldenAngle = 2.399963f;
  std::vector<CbVector3f> points;
  for (int i = 0; i < count; ++i) {
    const float z = 1 - float(2 * i + 1) / float(count), radius = std::sqrt(1 - z * z);
    points.push_back({radius * std::cos(c_goldenAngle * float(i)), radius * std::sin(c_goldenAngle * float(i)), z});
  }
  return points;
}

KvColorRGBA GetColorOf(const CbVector3f& direction) {
  return KvColorRGBA::ConvertToUInt32((direction.x + 1) / 2, (direction.y + 1) / 2, (direction.z + 1) / 2, 1);
}

void Primitives(CStage& stage) {
  using enum EPrimitiveType;
  int place = 0;
  for (const EPrimitiveType type :
       {Arrow, Cone, Cube, Cylinder, Sphere, SphereSegment, CylinderSegment, Dodecahedron, Icosahedron, Octahedron,
        WireBox, Box, Disc, Square, FlatArrow, DashedLine, TorusElliptical}) {
    auto& object = stage.Add<KvPrimitiveObject>();
    if (!object.SetPrimitiveType(type)) object.SetPrimitiveType(type, {.torus = {.tubeRadius = 0.15f, .endAngle = 5}});
    object.SetTranslation({float(place % 5) * 2, float(place / 5) * 2, 0});
    Paint(object, place++ % 2 ? KvColorRGBA::c_GOLD : KvColorRGBA::c_ROYALBLUE);
  }
  stage.LookFrom({0.5f, 2, 2});
}

void Glyphs(CStage& stage) {
  auto& arrows = stage.Add<KvGlyphObject>(EPrimitiveType::Arrow);
  auto& dots = stage.Add<KvGlyphObject>(EPrimitiveType::Sphere);
  for (const CbVector3f& direction : SpreadOverSphere(80)) {
    arrows.AddGlyphInstance({KvGlyphObject::CreateArrowMatrix(direction * 4, direction * 7, 4), direction.z > 0});
    dots.AddGlyphInstance(CbMatrix4Rf::CreateTranslation(direction * 4));
  }
  Paint(arrows, KvColorRGBA::c_ROYALBLUE, 0);
  Paint(arrows, KvColorRGBA::c_ORANGERED, 1);
  Paint(dots, KvColorRGBA::c_GOLD);
  dots.EnableAutoSize(true);  // they stay 16 pixels wide when the view is zoomed
  dots.SetAutoSize(16);
  stage.LookFrom();
}

void Octree(CStage& stage) {
  const auto octree = std::make_shared<KvOctree>(KvBoundingBox3D({0, 0, 0}, {8, 8, 8}), 3);
  auto& dots = stage.Add<KvGlyphObject>(EPrimitiveType::Sphere);
  for (const CbVector3f& point : {CbVector3f{0.5f, 6.5f, 1.5f}, {6.5f, 2.5f, 5.5f}, {7.5f, 3.5f, 7.5f}}) {
    octree->Insert(point);
    dots.AddGlyphInstance(CbMatrix4Rf::CreateTranslation(point)).SetScaling(0.6f);
  }
  Paint(dots, KvColorRGBA::c_ORANGERED);
  auto& cells = stage.Add<KvOctreeObject>(octree);
  cells.Visualize();
  Paint(cells, KvColorRGBA::c_ROYALBLUE);
  stage.LookFrom();
}

void SurfaceCursor(CStage& stage) {
  stage.AddMesh(MakeShape(EPrimitiveType::Sphere, {10, 10, 10}), KvColorRGBA::c_GOLD);
  const CbVector3f normal = CbVector3f{2, 1, 2}.GetNormalized();
  auto& cursor = stage.Add<KvOrientedSurfaceCursorObject>(EPrimitiveType::Cone);
  cursor.SetTranslation(normal * 5);
  cursor.SetOrientation(normal);
  Paint(cursor, KvColorRGBA::c_ORANGERED);
  stage.LookFrom();
}

void Text(CStage& stage) {
  auto& text = stage.Add<KvText3DObject>();
  text.SetText("Links 4711");
  text.SetTextDepth(0.2f);
  text.SetRotation(CbMatrix4Rf::CreateRotation({1, 0, 0}, c_pi / 2));  // upright, towards the operator
  Paint(text, KvColorRGBA::c_ROYALBLUE);
  stage.LookFrom({0.8f, 2.5f, 0.8f});
}

void Tetrahedra(CStage& stage) {
  const auto volume = std::make_shared<KvTetrahedralization>();
  for (int i = 0; i < 8; ++i) volume->vertices.push_back(KvBoundingBox3D({0, 0, 0}, {1, 1, 1}).GetCorner(i));
  volume->tetrahedra = {{0, 1, 3, 4}, {2, 1, 3, 6}, {7, 3, 4, 6}, {1, 3, 4, 6}};  // a cube without one corner
  for (const bool isWireFrame : {false, true}) {
    auto& object = stage.Add<KvTetrahedralizationObject>(volume, false);
    Paint(object, KvColorRGBA::c_RED, Geometry::c_innerFaceType);
    Paint(object, KvColorRGBA::c_ROYALBLUE, Geometry::c_outerFaceType);
    if (!isWireFrame) continue;
    object.SetTranslation({1.6f, 0, 0});
    object.GetRenderStates().GetRasterizerState().SetFillMode(Graphics::EFillMode::Wireframe);
  }
  stage.LookFrom({1.5f, -2, 2});
}

void Tubes(CStage& stage) {
  const auto knot = std::make_shared<KvPolyline3D>();
  knot->SetClosed();
  knot->SetHasColors(true);
  for (int i = 0; i < 120; ++i) {
    const float t = 2 * c_pi * float(i) / 120;
    const CbVector3f point{std::sin(t) + 2 * std::sin(2 * t), -std::sin(3 * t), std::cos(t) - 2 * std::cos(2 * t)};
    knot->AppendVertexTail(point).color = GetColorOf(point.GetNormalized());
  }
  auto &colored = stage.Add<KvPolylineObject>(knot), &dashed = stage.Add<KvPolylineObject>(knot);
  auto& widths = stage.Keep<KvLineWidthManager>();
  for (KvPolylineObject* line : {&colored, &dashed}) {
    line->SetRenderer(KvLineObject::eR_Tube);
    line->SetTubeSegments(16);
    line->SetLineWidth(line == &colored ? 0.2f : 0.04f);
    widths.AddObject(*line);
  }
  widths.SetLineWidthMultiplier(1.5f);
  const auto property = MakePhongProperty(KvColorRGBA::c_WHITE);
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  colored.GetCurrentMaterial().SetProperty(0, property);
  dashed.SetStyle(KvLineObject::eS_Dashed);
  dashed.SetTranslation({7, 0, 0});
  stage.LookFrom();
}

void Spline(CStage& stage) {
  const auto spline = std::make_shared<KvHermiteSpline>();
  spline->SetClosed();
  for (int i = 0; i < 8; ++i) {
    const float angle = c_pi * float(i) / 4;
    spline->AppendControlVertex({10 * std::cos(angle), 10 * std::sin(angle), float(i % 2) * 4}).flags =
        KvHermiteSplineVertex::c_mediumDot;
  }
  spline->ModifyControlVertices().front().continuity = KvHermiteSplineVertex::EContinuity::Corner;
  auto& object = stage.Add<KvHermiteSplineObject>(spline);
  object.SetRenderer(KvLineObject::eR_Tube);
  object.SetLineWidth(0.3f);
  object.SetHighlighting(true);
  object.SetHighlightedByRadius(20, 6);
  stage.LookFrom();
}

void Planes(CStage& stage) {
  const auto add = [&](const KvPlanarRegion& region, float x, KvColorRGBA color) {
    auto& object = stage.Add<KvPlaneObject>(region, 10.0f, true);
    object.SetTranslation({x, 0, 0});
    Paint(object.GetTriangulationObject(), color);
  };
  const KvPlane plane({0, 1, 3}, 0.0f), left({1, 0, 0}, -3.0f), right({1, 0, 0}, 3.0f);
  add(plane, -20, KvColorRGBA::c_ROYALBLUE);
  add(KvPlaneHalf(plane, left), 0, KvColorRGBA::c_MEDIUMSEAGREEN);
  add(KvPlaneStrip(plane, left, right), 16, KvColorRGBA::c_PLUM);
  stage.LookFrom();
}

void PointCloud(CStage& stage) {
  const auto cloud = std::make_shared<Geometry::CPointCloud>(SpreadOverSphere(30000));
  std::ranges::transform(cloud->GetPositions(), cloud->GetOrCreate(Geometry::Attributes::Color).begin(), GetColorOf);
  stage.Add<KvPointCloudObject>(cloud);
  stage.LookFrom();
}

void AddSurfelBall(CStage& stage, KvShader& effect, float radius) {
  using enum KvSurfelCollectionBase::ESurfelAttribute;
  const auto ball = std::make_shared<KvSurfelCollectionBase>(KvSurfelCollectionBase({Normal, Color}));
  ball->SetDefaultRadius(radius);
  for (const CbVector3f& normal : SpreadOverSphere(600)) {
    ball->GetSurfels().push_back({.position = normal, .normal = normal, .color = GetColorOf(normal)});
  }
  const auto property = std::make_shared<KvPropertyPhongSurfel>();
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  KvMaterial& material = stage.Add<KvSurfelCollectionObject>(ball).GetCurrentMaterial();
  material.SetShader(0, &effect);
  material.SetProperty(0, property);
  stage.LookFrom();
}

void Surfels(CStage& stage) { AddSurfelBall(stage, stage.AddToView<KvEffectPhongSurfel>(), 0.06f); }

void Splats(CStage& stage) { AddSurfelBall(stage, stage.AddToView<KvEffectPhongSplat>(), 0.18f); }

const SGalleryEntries c_entries{
    {"primitives", Primitives}, {"glyphs", Glyphs},          {"octree", Octree},   {"surface_cursor", SurfaceCursor},
    {"text_3d", Text},          {"tetrahedra", Tetrahedra},  {"tubes", Tubes},     {"spline", Spline},
    {"planes", Planes},         {"point_cloud", PointCloud}, {"surfels", Surfels}, {"splats", Splats},
};

}  // namespace
