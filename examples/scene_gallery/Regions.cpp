// Regions and areas on a surface, and what mesh operators and scene algorithms make of one.

#include "examples/scene_gallery/Gallery.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/analysis/RegionSelectionObject.h"
#include "view3d/analysis/TriangleRegionVisOpWeighted.h"
#include "view3d/analysis/VisualizeOperatorAreaSphere.h"
#include "view3d/analysis/VisualizeOperatorAreaVertexColoring.h"
#include "view3d/effects/EffectPhongAmbientOcclusion.h"
#include "view3d/effects/EffectPhongTexture.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/mesh/MeshOperatorParameters.h"
#include "view3d/mesh/MeshOperatorThinShell.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/objects/TriangulationObjectRegion.h"
#include "view3d/offscreen/TriangulationToAmbientOcclusionValues.h"
#include "view3d/textures/Texture2DObject.h"
#include "view3d/tools/ProjectLines.h"
#include "view3d/tools/StandardScene.h"

using Geometry::CTriangleRegion;
using Geometry::CTriangulation;
using Geometry::CVertexRegion;
using Geometry::EPrimitiveType;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

namespace {

// Two places on the ball that face the camera.
constexpr CbVector3f c_one{3.4f, 3, 2.1f}, c_other{-0.3f, 4.3f, 2.5f};

KvTriangulationObject& AddBall(CStage& stage, KvColorRGBA color = KvColorRGBA::c_WHITESMOKE) {
  CTriangulation ball = Geometry::MakePrimitive(EPrimitiveType::Sphere, {.tessellation = 4});
  Geometry::Transform(ball, CbMatrix4Rf::CreateScaling({10, 10, 10}));
  KvTriangulationObject& object = stage.AddMesh(std::move(ball), color);
  stage.LookFrom();
  return object;
}

CVertexRegion VerticesAround(const CTriangulation& mesh, const CbVector3f& place, float radius) {
  return {mesh, [&](uint32_t vertex) { return (mesh.GetPositions()[vertex] - place).Length() < radius; }};
}

CTriangleRegion TrianglesAround(const CTriangulation& mesh, const CbVector3f& place, float radius) {
  const CVertexRegion vertices = VerticesAround(mesh, place, radius);
  return {mesh, [&](uint32_t triangle) { return vertices.IsInside(mesh.GetTriangles()[triangle][0]); }};
}

void RegionObject(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  ball.SetVisible(false);
  const auto chooser = std::make_shared<KvTriObjRegionOpRegion>();
  chooser->SetRegion(stage.Keep<CTriangleRegion>(TrianglesAround(*ball.GetData(), c_one, 4)));
  Paint(stage.Add<KvTriangulationObjectRegion>(ball.GetData(), chooser), KvColorRGBA::c_GOLD);
}

template <class TOperator>
void TwoRegions(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  const CTriangleRegion one = TrianglesAround(*ball.GetData(), c_one, 2.8f),
                        other = TrianglesAround(*ball.GetData(), c_other, 2.8f);
  TOperator colors;
  colors.Initialize(&ball);
  const uint32_t red = colors.RegisterRegion(one), blue = colors.RegisterRegion(other);
  colors.DefineRegionColor(red, KvColorRGBA::c_ORANGERED);
  colors.DefineRegionColor(blue, KvColorRGBA::c_ROYALBLUE);
  colors.DefineRegionColor(red | blue, KvColorRGBA::c_MEDIUMORCHID);
  for (const uint32_t id : {red, blue}) colors.VisualizeRegion(id, false, true);
}

void Selection(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  stage
      .Add<KvRegionSelectionObject>(ball, VerticesAround(*ball.GetData(), c_one, 1),
                                    TrianglesAround(*ball.GetData(), c_other, 2))
      .SetShowMode(KvRegionSelectionObject::eSM_TrianglesAndVertices);
}

void AreaSphere(CStage& stage) {
  struct SBrush : KvVisualizeOperatorAreaSphere {
    std::shared_ptr<KvShaderProperty> createUnaffectedProperty() const override { return nullptr; }
    KvColorRGBA getAffectedColor() const override { return KvColorRGBA::c_ORANGERED; }
    KvColorRGBA getUnaffectedColor() const override { return KvColorRGBA::c_WHITE; }
  };
  auto& brush = stage.Keep<SBrush>();
  brush.Initialize(AddBall(stage), stage);
  brush.SetPosition(c_other);
  brush.SetRadius(3);
  brush.SetThickness(0.5f);
  brush.EnableVisualization();
}

void AreaColors(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  auto& area = stage.Keep<KvVisualizeOperatorAreaVertexColoringSelection>();
  area.Initialize(ball);
  area.EnableVisualization();
  area.SetCursorRegion(std::make_shared<CVertexRegion>(VerticesAround(*ball.GetData(), c_one, 1.5f)));
  area.SetRegion(std::make_shared<CVertexRegion>(VerticesAround(*ball.GetData(), c_other, 3.5f)), nullptr);
}

void ThinShell(CStage& stage) {
  KvTriangulationObject& bowl = AddBall(stage, KvColorRGBA::c_GOLD);
  CTriangulation& mesh = *bowl.GetData();
  std::vector<bool> isUpper;
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    isUpper.push_back(mesh.GetPositions()[a].z + mesh.GetPositions()[b].z + mesh.GetPositions()[c].z > 0);
  }
  mesh.RemoveTriangles(isUpper);
  bowl.GetMeshOperatorList().push_back(
      std::make_shared<KvMeshOperatorThinShell>(Graphics::CVertexElement{Usage::Position, 0, Format::Float3},
                                                Graphics::CVertexElement{Usage::Normal, 0, Format::Float3}, 0.8f));
}

void UnfoldedTexture(CStage& stage) {
  constexpr int c_size = 256, c_check = 16;
  KvTriangulationObject& ball = AddBall(stage);
  ball.SetRotation(CbMatrix4Rf::CreateRotation({0, 0, 1}, 1.2f));  // the seam to the front
  KvParametrizationCylindrical::Apply(*ball.GetData());
  ball.UseMeshOperator(
      std::make_shared<KvMeshOperatorParametersUnfold>(Graphics::CVertexElement{Usage::TexCoord, 0, Format::Float2}));
  auto& texture = stage.AddToView<KvTexture2DObject>(c_size, c_size);
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) {
      texture.GetTexelArray().setPixel(x, y,
                                       (x / c_check + y / c_check) % 2 ? qRgb(255, 255, 255) : qRgb(x, 90, 255 - x));
    }
  }
  auto& effect = stage.AddToView<KvEffectPhongTexture2D>();
  effect.SetTexture2D(&texture);
  ball.GetCurrentMaterial().SetShader(0, &effect);
}

void ComputedOcclusion(CStage& stage) {
  constexpr Geometry::CAttributeId<float> c_occlusion{Geometry::EDomain::Vertex, "occlusion", 0, true};
  CTriangulation balls;
  for (const CbVector3f& place : {CbVector3f{-4, 0, 0}, {4, 0, 0}, {0, 0, 6}, {0, -6, 2}}) {
    Geometry::Append(balls, MakeShape(EPrimitiveType::Sphere, {10, 10, 10}, place));
  }
  std::vector<float> values;
  KvMpTriangulationToAmbientOcclusionValues occlusion;
  occlusion.SetInput(balls, values);
  occlusion.Compute();
  balls.GetOrCreate(c_occlusion) = values;
  KvTriangulationObject& object = stage.AddMesh(std::move(balls), KvColorRGBA::c_WHITESMOKE);
  object.UseMeshOperator(
      std::make_shared<KvMeshOperatorVertexAttribute<float>>(KvEffectPhongAmbientOcclusion::c_occlusion, c_occlusion));
  DrawWith<KvEffectPhongAmbientOcclusion>(stage, object);
  stage.LookFrom();
}

void ProjectedSpline(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_LIGHTSKYBLUE);
  auto& line = stage.Add<KvHermiteSplineObject>();
  for (const CbVector3f& point : {CbVector3f{3, 0, 0}, {0, 0, 3}, {-3, 0, 0}, {0, 0, -3}})
    line.GetData()->AppendControlVertex(point);
  line.GetData()->SetClosed();
  line.SetRenderer(KvLineObject::eR_Tube);
  line.SetLineWidth(0.1f);
  using Tool = KvFtProjectHermiteSplineSegmentsToMesh;
  Tool::Compute(line, ball, stage.GetCamera(), Tool::EMode::ViewingRays, 0, nullptr, nullptr);
  stage.LookFrom({2, 2, 1});
}

const SGalleryEntries c_entries{
    {"area_sphere", AreaSphere},
    {"area_vertex_colors", AreaColors},
    {"mesh_ambient_occlusion", ComputedOcclusion},
    {"mesh_projected_spline", ProjectedSpline},
    {"mesh_thin_shell", ThinShell},
    {"mesh_unfolded_texture", UnfoldedTexture},
    {"region_border_fade", TwoRegions<KvTriangleRegionVisOpBorderFade>},
    {"region_object", RegionObject},
    {"region_selection", Selection},
    {"region_triangle_types", TwoRegions<KvTriangleRegionVisOpTriangleType>},
    {"region_vertex_colors", TwoRegions<KvTriangleRegionVisOpVertexColor>},
};

}  // namespace
