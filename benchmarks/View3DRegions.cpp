// Mesh operators, regions, scene algorithms and the simulation manager.

#include <benchmark/benchmark.h>

#include "benchmarks/support/BenchmarkScene.h"
#include "foundation/shapes/Polyline3D.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "view3d/analysis/TriangleRegionVisOpWeighted.h"
#include "view3d/mesh/MeshOperatorParameters.h"
#include "view3d/mesh/MeshOperatorThinShell.h"
#include "view3d/offscreen/OptimizeLookAt.h"
#include "view3d/offscreen/TriangulationToAmbientOcclusionValues.h"
#include "view3d/tools/ProjectLines.h"
#include "view3d/tools/RigidBodySimulationManager.h"

#define TIMED(name) BENCHMARK(name)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond)

namespace {

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

std::shared_ptr<Geometry::CTriangulation> MakeRingOf(uint32_t triangles) {
  return std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeRing(10, 4, triangles / 400, 200));
}

/// With the usual operators alone, and with unfolding, corner parameters or a thin shell.
void ConvertWithOneMoreOperator(benchmark::State& state) {
  constexpr Graphics::CVertexElement c_uv{Usage::TexCoord, 0, Format::Float2},
      c_position{Usage::Position, 0, Format::Float3}, c_normal{Usage::Normal, 0, Format::Float3};
  const KvTriangulationObject::OperatorList more{std::make_shared<KvMeshOperatorParametersUnfold>(c_uv),
                                                 std::make_shared<KvMeshOperatorTriangleParameters>(c_uv),
                                                 std::make_shared<KvMeshOperatorThinShell>(c_position, c_normal, 1)};
  const auto mesh = MakeRingOf(200'000);
  KvParametrizationCylindrical::Apply(*mesh);
  mesh->GetOrCreate(Geometry::Attributes::TriangleParameters);
  for (auto _ : state) {
    KvTriangulationObject object(mesh);
    if (state.range(0) > 0) object.GetMeshOperatorList().push_back(more[size_t(state.range(0) - 1)]);
    object.PrepareInit();
  }
}
TIMED(ConvertWithOneMoreOperator)->DenseRange(0, 3);

template <class TOperator>
void ShowHalfAsARegion(benchmark::State& state) {
  KvTriangulationObject object(MakeRingOf(200'000));
  const Geometry::CTriangleRegion half(*object.GetData(), [](uint32_t triangle) { return triangle < 100'000; });
  for (auto _ : state) {
    TOperator colors;
    colors.Initialize(&object);
    const uint32_t id = colors.RegisterRegion(half);
    colors.DefineRegionColor(id, KvColorRGBA::c_RED);
    colors.VisualizeRegion(id, false, true);
    object.PrepareInit();
  }
}
TIMED(ShowHalfAsARegion<KvTriangleRegionVisOpTriangleType>);
TIMED(ShowHalfAsARegion<KvTriangleRegionVisOpVertexColor>);
TIMED(ShowHalfAsARegion<KvTriangleRegionVisOpBorderFade>);

void AmbientOcclusionValues(benchmark::State& state) {
  EnsureGuiApplication();
  std::vector<float> values;
  KvMpTriangulationToAmbientOcclusionValues algorithm;
  algorithm.SetInput(MakeRingOf(100'000), values);
  for (auto _ : state) algorithm.Compute();
}
TIMED(AmbientOcclusionValues);

void OptimizeLookAt(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  scene.Add(*MakeRingOf(100'000));
  scene.Render();
  const KvMpOptimizeLookAt::Targets targets{{{0, 0, 0}, {1, 0, 0.5f}}};
  KvCamera camera;
  CbVector3f lookAt;
  KvMpOptimizeLookAt algorithm;
  algorithm.SetInput(scene, targets, camera, lookAt);
  for (auto _ : state) algorithm.Compute();
}
TIMED(OptimizeLookAt);

void ProjectAThousandVertices(benchmark::State& state) {
  KvTriangulationObject surface(MakeRingOf(100'000));
  KvPolyline3D line;
  for (int i = 0; i < 1000; ++i) line.AppendVertexTail({10, float(i) / 200, 5}).normal = {0, 0, 1};
  for (auto _ : state) KvFtProjectPolylineInNormalDir::Compute(line, surface, 20, 0, nullptr, nullptr);
}
TIMED(ProjectAThousandVertices);

/// Balls of 2,000 triangles in rows, each a little within its neighbours.
void StepFortySimulatedObjects(benchmark::State& state) {
  KvGroupObject group;
  KvRigidBodySimulationManager manager;
  manager.EnableCollisionDetection(true);
  const auto ball = std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBall(8, 22));
  for (int i = 0; i < 40; ++i) {
    auto& object = group.AppendItem(std::make_unique<KvTriangulationObject>(ball));
    object.SetTranslation({15.5f * float(i % 8), 15.5f * float(i / 8), 0});
    manager.AddTriangulationObject(object);
  }
  for (auto _ : state) {
    manager.WakeUp();
    manager.Simulate(0.01f);
  }
}
TIMED(StepFortySimulatedObjects)->Iterations(100);

}  // namespace
