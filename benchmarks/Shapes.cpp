#include <benchmark/benchmark.h>

#include <array>

#include "benchmarks/support/LargeModels.h"
#include "foundation/shapes/SpatialIndex.h"

using namespace Geometry;

namespace {

const CTriangulation& GetModel() {
  static const CTriangulation model = LargeModels::MakeModel(0);  // 100,000 triangles
  return model;
}

template <class F>
void Measure(benchmark::State& state, F&& f) {
  const CTriangulation& model = GetModel();
  for (auto _ : state) benchmark::DoNotOptimize(f(model));
}
template <class F>
void MeasureChange(benchmark::State& state, F&& f) {
  for (auto _ : state) {
    state.PauseTiming();
    CTriangulation model = GetModel();
    state.ResumeTiming();
    f(model);
  }
}

void Adjacency(benchmark::State& state) {
  Measure(state, [](const auto& mesh) { return CAdjacency(mesh); });
}
void Components(benchmark::State& state) { Measure(state, FindComponents); }
void MassProperties(benchmark::State& state) { Measure(state, ComputeMassProperties); }
void NormalSets(benchmark::State& state) {
  MeasureChange(state, [](auto& mesh) { IdentifyNormalSets(mesh); });
}
void Simplify2000(benchmark::State& state) {
  MeasureChange(state, [](auto& mesh) { Simplify(mesh, 2000); });
}
void Cut(benchmark::State& state) {
  MeasureChange(state, [](auto& mesh) { CutToBox(mesh, KvBoundingBox3D({-99, -99, 3}, {99, 2, 99})); });
}
void SpatialIndexBuild(benchmark::State& state) {
  Measure(state, [](const auto& mesh) { return CSpatialIndex(mesh).FindNearest({}); });
}
void SpatialIndexHit(benchmark::State& state) {
  const CSpatialIndex index(GetModel());
  float angle = 0;
  for (auto _ : state) {
    angle += 1;
    benchmark::DoNotOptimize(index.FindFirstHit({{0, 0, 10}, {std::cos(angle), std::sin(angle), std::sin(3 * angle)}}));
  }
}
void SpatialIndexNearest(benchmark::State& state) {
  const CSpatialIndex index(GetModel());
  float angle = 0;
  for (auto _ : state) {
    angle += 1;
    benchmark::DoNotOptimize(index.FindNearest({9 * std::cos(angle), 9 * std::sin(angle), 10}));
  }
}
BENCHMARK(Adjacency)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Components)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(MassProperties)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(NormalSets)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Simplify2000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Cut)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(SpatialIndexBuild)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(SpatialIndexHit)->UseRealTime();
BENCHMARK(SpatialIndexNearest)->UseRealTime();

/// A scan of 20,000 points with normals; "mm off" is the largest distance from the original surface, either way.
void PointScan(benchmark::State& state) {
  CTriangulation original = GetModel(), scanned = LargeModels::MakeModel(0, 4);
  Simplify(scanned, 40000);
  ComputeNormals(scanned);
  std::vector<CbVector3f> points, normals;
  const CSpatialIndex surface(original);
  for (uint32_t i = 0; i < scanned.GetVertexCount(); ++i) {
    points.push_back(surface.FindNearest(scanned.GetPositions()[i])->position);
    normals.push_back((*scanned.Find(Attributes::Normal))[i]);
  }
  CTriangulation result;
  for (auto _ : state) result = SurfaceFromPoints(points, normals);

  const CSpatialIndex found(result);
  float off = 0;
  for (const CbVector3f& p : result.GetPositions()) off = std::max(off, surface.FindNearest(p)->distance);
  for (const CbVector3f& p : original.GetPositions()) off = std::max(off, found.FindNearest(p)->distance);
  state.counters["mm off"] = off;
  state.counters["points"] = double(points.size());
  state.counters["open edges"] = CountOpenEdges(result);
}
BENCHMARK(PointScan)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
