// Surface effects, clip planes and CSG at 1280 x 800. Each is to be held against DrawSurface/Phong or DrawSolids/Plain.

#include <benchmark/benchmark.h>

#include "benchmarks/support/BenchmarkScene.h"
#include "foundation/base/ColorMap.h"
#include "tests/support/Meshes.h"
#include "view3d/analysis/EffectIntersectionLine.h"
#include "view3d/analysis/EffectPhongDistance.h"
#include "view3d/analysis/EffectPhongUndercut.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/effects/EffectMetallic.h"
#include "view3d/effects/EffectPhongAmbientOcclusion.h"
#include "view3d/effects/EffectPhongNormalMap.h"
#include "view3d/effects/EffectPhongReflectionLines.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/mesh/MeshOperatorTangentBasis.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/textures/ColorMapTextureObject.h"
#include "view3d/textures/Texture2DProjectedObject.h"
#include "view3d/textures/Texture3DObject.h"

namespace {

using Geometry::CTriangulation;
using Graphics::CVertexElement;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

constexpr uint32_t c_steps = 72;  // of a ball with 20,000 triangles
constexpr uint32_t c_textureSize = 512;

/// Fills the element with values made from the positions.
template <class T>
void AddElement(KvTriangulationObject& object, const CVertexElement& element, const char* name,
                T (*convert)(const CbVector3f&)) {
  const Geometry::CAttributeId<T> attribute{Geometry::EDomain::Vertex, name, {}, false};
  const auto mesh = object.GetScopedAccessWrite();
  std::vector<T> values;
  for (const CbVector3f& position : mesh->GetPositions()) values.push_back(convert(position));
  mesh->GetOrCreate(attribute) = std::move(values);
  object.UseMeshOperator(std::make_shared<KvMeshOperatorVertexAttribute<T>>(element, attribute));
}

void AddTexCoords(KvTriangulationObject& object) {
  AddElement<CbVector2f>(object, {Usage::TexCoord, 0, Format::Float2}, "uv",
                         [](const CbVector3f& p) { return CbVector2f{p.x / 2 + 0.5f, p.z / 2 + 0.5f}; });
}

void AddTangents(KvTriangulationObject& object) {
  object.UseMeshOperator(std::make_shared<KvMeshOperatorTangentBasis>(
      std::dynamic_pointer_cast<KvMeshOperatorNormal>(object.FindMeshOperator(KvMeshOperatorNormal::RTTI)),
      CVertexElement{Usage::Position, 0, Format::Float3}, CVertexElement{Usage::Normal, 0, Format::Float3},
      CVertexElement{Usage::TexCoord, 0, Format::Float2}, CVertexElement{Usage::Tangent, 0, Format::Float4}));
}

using Ball = KvTriangulationObject;

void Phong(CBenchmarkScene&, Ball&) {}
void PhongUnculled(CBenchmarkScene&, Ball& ball) { ball.GetScopedAccessWrite()->AddTriangle(0, 2, 3); }
void Clipped(CBenchmarkScene& scene, Ball& ball) {
  ball.GetClipPlaneAttributes().AddClipPlane(scene.AddToView<KvClipPlaneObject>(KvPlane({0, 0, -1}, -0.5f)));
}
void Metallic(CBenchmarkScene& scene, Ball& ball) { scene.Use<KvEffectMetallic>(ball); }
void ReflectionLines(CBenchmarkScene& scene, Ball& ball) { scene.Use<KvEffectPhongReflectionLines>(ball); }
void Texture2D(CBenchmarkScene& scene, Ball& ball) {
  scene.Use<KvEffectPhongTexture2D>(ball).SetTexture2D(
      &scene.AddToView<KvTexture2DObject>(c_textureSize, c_textureSize));
}
void Texture3D(CBenchmarkScene& scene, Ball& ball) {
  scene.Use<KvEffectPhongTexture3D>(ball).SetTexture3D(&scene.AddToView<KvTexture3DProjectedObject>(64, 64, 64));
}
void AmbientOcclusion(CBenchmarkScene& scene, Ball& ball) {
  AddElement<float>(ball, KvEffectPhongAmbientOcclusion::c_occlusion, "occlusion",
                    [](const CbVector3f& p) { return p.x; });
  scene.Use<KvEffectPhongAmbientOcclusion>(ball);
}
void NormalMaps(CBenchmarkScene& scene, Ball& ball) {
  auto& effect = scene.Use<KvEffectPhongNormalMap>(ball);
  for (const uint32_t slot : {0, 1}) {
    effect.SetNormalMapTexture(slot, &scene.AddToView<KvTexture2DProjectedObject>(c_textureSize, c_textureSize));
  }
}
void TangentSpace(CBenchmarkScene& scene, Ball& ball) {
  AddTangents(ball);
  scene.Use<KvEffectPhongNormalMapTangentSpace>(ball).SetTextureNormalMap(
      &scene.AddToView<KvTexture2DObject>(c_textureSize, c_textureSize));
}
void Tweening(CBenchmarkScene& scene, Ball& ball) {
  for (const CVertexElement& element :
       {KvEffectPhongTweening::c_targetPosition, KvEffectPhongTweening::c_targetNormal}) {
    AddElement<CbVector3f>(ball, element, "target", [](const CbVector3f& p) { return p; });
  }
  scene.Use<KvEffectPhongTweening>(ball).SetTweeningFactor(0.5f);
}
void Distance(CBenchmarkScene& scene, Ball& ball) {
  auto& effect = scene.Use<KvEffectPhongDistance>(ball);
  effect.SetDepthTexture(0, &scene.AddToView<KvTextureDepthObject>(c_textureSize, c_textureSize));
  effect.SetColorMapTexture(&scene.AddToView<KvColorMapTextureObject>(c_textureSize, false));
}
void Undercut(CBenchmarkScene& scene, Ball& ball) {
  scene.Use<KvEffectPhongUndercut>(ball).SetTechniqueActive(KvEffectPhongUndercut::ETechnique::Precalculated);
}
void IntersectionLine(CBenchmarkScene& scene, Ball& ball) {
  KvTriangulationObject& volume = scene.Add(TestMeshes::MakeBox({0, 0, 0}, {0.6f, 0.6f, 0.8f}));
  volume.SetVisible(false);
  scene.Use<KvEffectIntersectionLine>(ball).AddIntersectionObject(volume);
}

/// A ball as high as the picture. At most 1.5 times Phong; the undercut 2 times, the intersection line 4 times; clipped
/// at most 1.5 times the unculled one. Tweening and the undercut miss that: they cannot leave out back faces as Phong
/// does, which alone takes twice the time.
void DrawSurface(benchmark::State& state, void (*setUp)(CBenchmarkScene&, Ball&)) {
  CBenchmarkScene scene;
  Ball& ball = scene.Add(TestMeshes::MakeBall(1, c_steps));
  AddTexCoords(ball);
  setUp(scene, ball);
  scene.Measure(state);
}

#define VNB_SURFACE(name) \
  BENCHMARK_CAPTURE(DrawSurface, name, name)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()
VNB_SURFACE(Phong);
VNB_SURFACE(PhongUnculled);
VNB_SURFACE(Clipped);
VNB_SURFACE(Metallic);
VNB_SURFACE(ReflectionLines);
VNB_SURFACE(Texture2D);
VNB_SURFACE(Texture3D);
VNB_SURFACE(AmbientOcclusion);
VNB_SURFACE(NormalMaps);
VNB_SURFACE(TangentSpace);
VNB_SURFACE(Tweening);
VNB_SURFACE(Distance);
VNB_SURFACE(Undercut);
VNB_SURFACE(IntersectionLine);

/// A box less two balls. At most 30 times the plain group, translucent 100 times.
void DrawSolids(benchmark::State& state, bool isProduct, float opacity) {
  CBenchmarkScene scene;
  auto& product = scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
  product.EnableCSG(isProduct);
  KvTriangulationObject& box = scene.Add(TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1}));
  box.GetCurrentMaterial().GetProperty(0)->SetOpacity(opacity);
  box.MoveTo(product);
  for (const float x : {-0.6f, 0.6f}) {
    KvTriangulationObject& ball = scene.Add(TestMeshes::MakeBall(0.8f, c_steps));
    ball.SetTranslation({x, 0.5f, 0.5f});
    ball.MoveTo(product);
    product.SetComplemented(ball, true);
  }
  scene.Measure(state);
}
BENCHMARK_CAPTURE(DrawSolids, Plain, false, 1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(DrawSolids, Product, true, 1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(DrawSolids, Translucent, true, 0.5f)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

/// 200,000 triangles: the tangents may add 200 ms.
void ConvertWithTangents(benchmark::State& state) {
  KvTriangulationObject ball(std::make_shared<CTriangulation>(TestMeshes::MakeBall(1, 224)));
  AddTexCoords(ball);
  if (state.range(0)) AddTangents(ball);
  for (auto _ : state) {
    ball.Update();
    ball.PrepareInit();
  }
}
BENCHMARK(ConvertWithTangents)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}  // namespace
