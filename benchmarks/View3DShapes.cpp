// Glyphs, tubes, points and surfels at 1280 x 800. Surfels and splats are to be held against DrawMeshOfAsManyVertices.

#include <cmath>

#include "benchmarks/support/BenchmarkScene.h"
#include "tests/support/Meshes.h"
#include "view3d/effects/EffectPhongSplat.h"
#include "view3d/effects/PropertyPhongSurfel.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/objects/PointCloudObject.h"
#include "view3d/objects/SurfelCollectionObject.h"

namespace {

constexpr float c_radius = 10;
constexpr uint32_t c_stepsFor100000 = 224, c_stepsForMillion = 708;  // vertices of a ball

std::vector<CbVector3f> MakePoints(uint32_t steps) {
  const Geometry::CTriangulation ball = TestMeshes::MakeBall(c_radius, steps);
  return {ball.GetPositions().begin(), ball.GetPositions().end()};
}

template <class TEffect>
void AddSurfels(CBenchmarkScene& scene) {
  constexpr float c_surfelRadius = 0.2f;  // 1.5 spacings
  const auto ball = std::make_shared<KvSurfelCollectionBase>(
      KvSurfelCollectionBase({KvSurfelCollectionBase::ESurfelAttribute::Normal}));
  ball->SetDefaultRadius(c_surfelRadius);
  for (const CbVector3f& point : MakePoints(c_stepsFor100000)) {
    ball->GetSurfels().push_back({.position = point, .normal = point / c_radius});
  }
  auto& object = scene.GetSceneGraph().AppendItem(std::make_unique<KvSurfelCollectionObject>(ball));
  object.GetCurrentMaterial().SetProperty(0, std::make_shared<KvPropertyPhongSurfel>());
  scene.Use<TEffect>(object);
}

void DrawThousandGlyphs(benchmark::State& state) {
  CBenchmarkScene scene;
  auto& glyphs = scene.GetSceneGraph().AppendItem(std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Sphere));
  for (int i = 0; i < 1000; ++i) {
    glyphs.AddGlyphInstance(
        CbMatrix4Rf::CreateTranslation(CbVector3f{float(i % 10), float(i / 10 % 10), float(i / 100)} * 2));
  }
  scene.Measure(state);
}

void BuildTubeOf10000Segments(benchmark::State& state) {
  CBenchmarkScene scene;
  const auto helix = std::make_shared<KvPolyline3D>();
  for (int i = 0; i <= 10000; ++i) {
    const float angle = float(i) / 10;
    helix->AppendVertexTail(CbVector3f{c_radius * std::cos(angle), c_radius * std::sin(angle), angle / 20});
  }
  auto& tube = scene.GetSceneGraph().AppendItem(std::make_unique<KvPolylineObject>(helix));
  tube.SetRenderer(KvLineObject::eR_Tube);
  tube.SetLineWidth(0.1f);
  for (auto _ : state) {
    tube.Update();
    tube.Init(*scene.GetDevice());
  }
}

void DrawMillionPoints(benchmark::State& state) {
  CBenchmarkScene scene;
  const auto cloud = std::make_shared<Geometry::CPointCloud>(MakePoints(c_stepsForMillion));
  scene.GetSceneGraph().AppendItem(std::make_unique<KvPointCloudObject>(cloud));
  scene.Measure(state);
}

void DrawMeshOfAsManyVertices(benchmark::State& state) {
  CBenchmarkScene scene;
  state.counters["vertices"] =
      scene.Add(TestMeshes::MakeBall(c_radius, c_stepsFor100000)).GetScopedAccessRead()->GetVertexCount();
  scene.Measure(state);
}

template <class TEffect>
void DrawSurfels(benchmark::State& state) {
  CBenchmarkScene scene;
  AddSurfels<TEffect>(scene);
  scene.Measure(state);
}

void PickSurfel(benchmark::State& state) {
  CBenchmarkScene scene;
  AddSurfels<KvEffectPhongSurfel>(scene);
  scene.LookAt(scene.GetSceneGraph().GetSceneObjects(), 0);
  scene.Render();
  int i = 0;  // the scene remembers the answer for one point
  for (auto _ : state) benchmark::DoNotOptimize(scene.Pick({600 + ++i % 2, 400}));
}

}  // namespace

BENCHMARK(DrawThousandGlyphs)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BuildTubeOf10000Segments)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(DrawMillionPoints)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(DrawMeshOfAsManyVertices)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(DrawSurfels<KvEffectPhongSurfel>)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(DrawSurfels<KvEffectPhongSplat>)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PickSurfel)->Unit(benchmark::kMillisecond)->UseRealTime();
