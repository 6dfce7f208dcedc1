// Looks of a surface besides plain Phong, and those that measure it.

#include <cmath>
#include <vector>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/base/ColorMap.h"
#include "view3d/analysis/EffectIntersectionLine.h"
#include "view3d/analysis/EffectPhongDistance.h"
#include "view3d/analysis/EffectPhongUndercut.h"
#include "view3d/effects/EffectMetallic.h"
#include "view3d/effects/EffectPhongAmbientOcclusion.h"
#include "view3d/effects/EffectPhongNormalMap.h"
#include "view3d/effects/EffectPhongReflectionLines.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/mesh/MeshOperatorTangentBasis.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/textures/ColorMapTextureObject.h"
#include "view3d/textures/Texture2DProjectedObject.h"
#include "view3d/textures/Texture3DObject.h"

using Geometry::EPrimitiveType;
using Graphics::CVertexElement;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

namespace {

constexpr float c_radius = 5;
constexpr CVertexElement c_texCoord{Usage::TexCoord, 0, Format::Float2};

KvTriangulationObject& AddBall(CStage& stage, KvColorRGBA color = KvColorRGBA::c_WHITE) {
  auto& ball = stage.AddMesh(MakeShape(EPrimitiveType::Sphere, CbVector3f{2, 2, 2} * c_radius), color);
  stage.LookFrom();
  return ball;
}

/// Gives each vertex the function's value at its position, as an attribute of the triangulation and as a drawn element.
template <class TFunction>
void SetVertexValues(KvTriangulationObject& object, const char* name, const CVertexElement& element,
                     TFunction function) {
  using T = decltype(function(CbVector3f()));
  const Geometry::CAttributeId<T> attribute{Geometry::EDomain::Vertex, name, {}, true};
  const auto mesh = object.GetScopedAccessWrite();
  std::vector<T> values;
  for (const CbVector3f& position : mesh->GetPositions()) values.push_back(function(position));
  mesh->GetOrCreate(attribute) = std::move(values);
  object.UseMeshOperator(std::make_shared<KvMeshOperatorVertexAttribute<T>>(element, attribute));
}

CbVector2f SeenFromFront(const CbVector3f& p) { return {0.5f + p.x / (2 * c_radius), 0.5f + p.z / (2 * c_radius)}; }

template <class TTexture, class TFunction>
TTexture& AddTexture(CStage& stage, TFunction getTexel) {
  constexpr int c_size = 256;
  auto& texture = stage.AddToView<TTexture>(c_size, c_size);
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) texture.GetTexelArray().setPixel(x, y, getTexel(x, y));
  }
  return texture;
}

QRgb GetCheck(int x, int y) { return (x / 32 + y / 32) % 2 ? qRgb(255, 255, 255) : qRgb(x, y, 160); }
int GetRipple(int texel) { return 128 + static_cast<int>(70 * std::sin(static_cast<float>(texel) / 4)); }

void Metallic(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  const auto brass = std::make_shared<KvPropertyMetallic>();
  brass->SetColorDiffuse(KvColorRGBA::c_DARKGOLDENROD);
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, brass);
  DrawWith<KvEffectMetallic>(stage, ball);
}

void Texture2D(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  SetVertexValues(ball, "uv", c_texCoord, SeenFromFront);
  DrawWith<KvEffectPhongTexture2D>(stage, ball).SetTexture2D(&AddTexture<KvTexture2DObject>(stage, GetCheck));
}

void ProjectedTexture(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  auto& slide = AddTexture<KvTexture2DProjectedObject>(stage, GetCheck);
  slide.SetDimension(ball.GetBoundingBox(), KvTexture2DProjectedObject::ESide::MaxZ);
  DrawWith<KvEffectPhongTexture2D>(stage, ball).SetTexture2D(&slide);
}

void Texture3D(CStage& stage) {
  constexpr uint32_t c_size = 8;
  KvTriangulationObject& ball = AddBall(stage);
  const auto voxels = std::make_shared<KvArray3D<KvColorRGBA>>(c_size, c_size, c_size);
  for (uint32_t i = 0; i < voxels->GetElements().size(); ++i) {
    const auto channel = [&](uint32_t stride) { return static_cast<int>(i / stride % 2 * 155 + 100); };
    voxels->GetElements()[i] = {qRgb(channel(1), channel(c_size), channel(c_size * c_size))};
  }
  auto& texture = stage.AddToView<KvTexture3DProjectedObject>(c_size, c_size, c_size);
  texture.SetVoxelArray(voxels);
  texture.SetBoundingBox(ball.GetBoundingBox());
  DrawWith<KvEffectPhongTexture3D>(stage, ball).SetTexture3D(&texture);
}

void AmbientOcclusion(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_GOLD);
  // A floor below the ball would hide this much of the sky.
  SetVertexValues(ball, "occlusion", KvEffectPhongAmbientOcclusion::c_occlusion,
                  [](const CbVector3f& p) { return (1 - p.z / c_radius) / 4; });
  DrawWith<KvEffectPhongAmbientOcclusion>(stage, ball);
}

void ReflectionLines(CStage& stage) { DrawWith<KvEffectPhongReflectionLines>(stage, AddBall(stage)); }

void ProjectedNormalMap(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_LIGHTSKYBLUE);
  SetVertexValues(ball, "confidence", c_texCoord, [](const CbVector3f&) { return CbVector2f{1, 1}; });
  auto& map = AddTexture<KvTexture2DProjectedObject>(stage, [](int x, int) { return qRgb(GetRipple(x), 255, 128); });
  map.SetDimension(ball.GetBoundingBox(), KvTexture2DProjectedObject::ESide::MinY);
  DrawWith<KvEffectPhongNormalMap>(stage, ball).SetNormalMapTexture(0, &map);
}

void TangentSpaceNormalMap(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_LIGHTSKYBLUE);
  SetVertexValues(ball, "uv", c_texCoord, SeenFromFront);
  ball.UseMeshOperator(std::make_shared<KvMeshOperatorTangentBasis>(
      std::dynamic_pointer_cast<KvMeshOperatorNormal>(ball.FindMeshOperator(KvMeshOperatorNormal::RTTI)),
      CVertexElement{Usage::Position, 0, Format::Float3}, CVertexElement{Usage::Normal, 0, Format::Float3}, c_texCoord,
      CVertexElement{Usage::Tangent, 0, Format::Float4}));
  auto& map = AddTexture<KvTexture2DObject>(stage, [](int x, int y) { return qRgb(GetRipple(x), GetRipple(y), 255); });
  DrawWith<KvEffectPhongNormalMapTangentSpace>(stage, ball).SetTextureNormalMap(&map);
}

void Tweening(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_ORANGERED);
  SetVertexValues(ball, "positionInterpolated", KvEffectPhongTweening::c_targetPosition,
                  [](const CbVector3f& p) { return CbVector3f{p.x, p.y, p.z / 5}; });
  SetVertexValues(ball, "normalInterpolated", KvEffectPhongTweening::c_targetNormal,
                  [](const CbVector3f& p) { return CbVector3f{p.x, p.y, p.z * 5}.GetNormalized(); });
  DrawWith<KvEffectPhongTweening>(stage, ball).SetTweeningFactor(0.6f);
}

void Distance(CStage& stage) {
  constexpr uint32_t c_size = 256;
  KvTriangulationObject& ball = AddBall(stage, KvColorRGBA::c_GRAY);
  ball.SetVisible(false);
  auto& depths = stage.AddToView<KvTextureDepthObject>(c_size, c_size);
  depths.AddDepthObject(ball);
  KvCamera& above = depths.GetCamera();
  above.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Top);
  above.SetWidth(c_size);
  above.SetHeight(c_size);
  above.LookAt(ball.GetWorldBoundingSphere(), {0, 0, -1}, 0.1f);

  auto& colors = stage.AddToView<KvColorMapTextureObject>(c_size, false);
  colors.GetColorTable()->SetRange(0, c_radius);
  colors.GetColorTable()->AddColors(0, c_radius, KvColorMap(0, c_radius, KvColorRGBA::c_RED, KvColorRGBA::c_LIME));

  auto& plate = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {12, 12, 0.2f}, {0, 0, c_radius}), KvColorRGBA::c_WHITE);
  auto& effect = DrawWith<KvEffectPhongDistance>(stage, plate);
  effect.SetDepthTexture(0, &depths);
  effect.SetColorMapTexture(&colors);
  stage.LookFrom({0.5f, 1, 2});
}

void UndercutByDirection(CStage& stage) {
  AddBall(stage, KvColorRGBA::c_LIGHTGRAY);
  KvTriangulationObject& skin = AddBall(stage, KvColorRGBA::c_RED);
  skin.SetScaling(1.01f);
  DrawWith<KvEffectPhongUndercut>(stage, skin)
      .SetTechniqueActive(KvEffectPhongUndercut::ETechnique::DirectionalCulling);
}

void UndercutPrecalculated(CStage& stage) {
  KvTriangulationObject& ball = AddBall(stage);
  SetVertexValues(ball, "undercut", {Usage::TexCoord, 0, Format::Float1},
                  [](const CbVector3f& p) { return 0.5f - p.z / 12; });
  auto& effect = DrawWith<KvEffectPhongUndercut>(stage, ball);
  effect.SetTechniqueActive(KvEffectPhongUndercut::ETechnique::Precalculated);
  effect.SetUndercutRangeForObjectMaterialBlending({0, 0.4f});
}

void IntersectionLine(CStage& stage) {
  auto& volume = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {6, 6, 6}, {2, 3, 3}), KvColorRGBA::c_ROYALBLUE, 0.2f);
  // One object for the line, and one of the same shape for the surface.
  AddBall(stage, KvColorRGBA::c_GOLD);
  DrawWith<KvEffectIntersectionLine>(stage, AddBall(stage)).AddIntersectionObject(volume);
}

const SGalleryEntries c_entries{
    {"effect_ambient_occlusion", AmbientOcclusion},
    {"effect_distance", Distance},
    {"effect_intersection_line", IntersectionLine},
    {"effect_metallic", Metallic},
    {"effect_normal_map", ProjectedNormalMap},
    {"effect_normal_map_tangent_space", TangentSpaceNormalMap},
    {"effect_reflection_lines", ReflectionLines},
    {"effect_texture_2d", Texture2D},
    {"effect_texture_3d", Texture3D},
    {"effect_texture_projected", ProjectedTexture},
    {"effect_tweening", Tweening},
    {"effect_undercut", UndercutByDirection},
    {"effect_undercut_precalculated", UndercutPrecalculated},
};

}  // namespace
