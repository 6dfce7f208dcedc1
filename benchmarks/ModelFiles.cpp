#include "foundation/modelfiles/ModelFiles.h"

#include <benchmark/benchmark.h>
#include <tbb/parallel_for.h>

#include <QTemporaryDir>

#include "benchmarks/support/LargeModels.h"

namespace {

/// Reading and welding 40 STL files of 100,000 triangles each, in parallel.
void ReadStl40(benchmark::State& state) {
  const QTemporaryDir folder;
  const auto path = [&](int i) { return folder.filePath(QString("%1.stl").arg(i)); };
  tbb::parallel_for(0, 40, [&](int i) { ModelFiles::WriteStl(path(i), LargeModels::MakeModel(uint32_t(i)), "x"); });
  size_t bytes = 0;
  for (auto _ : state) {
    std::vector<Geometry::CTriangulation> meshes(40);
    tbb::parallel_for(0, 40, [&](int i) { meshes[i] = ModelFiles::Read(path(i)); });
    bytes = 0;
    for (const auto& mesh : meshes) bytes += mesh.GetPositions().size_bytes() + mesh.GetTriangles().size_bytes();
  }
  state.counters["MB of meshes"] = double(bytes) / 1e6;
}
BENCHMARK(ReadStl40)->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteStl(benchmark::State& state) {
  const QTemporaryDir folder;
  const Geometry::CTriangulation mesh = LargeModels::MakeModel(0);
  for (auto _ : state) ModelFiles::WriteStl(folder.filePath("x.stl"), mesh, "x");
}
BENCHMARK(WriteStl)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
