#include <benchmark/benchmark.h>
#include <tbb/parallel_for.h>

#include <QTemporaryDir>

#include "benchmarks/support/LargeModels.h"
#include "builder/geometry/ModelFile.h"
#include "builder/geometry/Nesting.h"
#include "builder/geometry/Orientation.h"
#include "builder/geometry/Supports.h"
#include "foundation/shapes/Field2D.h"
#include "foundation/shapes/SpatialIndex.h"

using namespace Geometry;

namespace {

const SBuildVolume c_plate{EContour::Rectangle, 119, 67, 75};

/// Ear moulds above a baseplate, as many as asked for, with 4000 * parts * parts triangles each.
struct SMoulds {
  std::vector<CTriangulation> meshes;
  std::vector<CbMatrix4Rf> poses;
  std::vector<std::unique_ptr<CSpatialIndex>> indices;

  SMoulds(size_t count, uint32_t parts) : meshes(count), poses(count), indices(count) {
    tbb::parallel_for(size_t(0), count, [&](size_t i) {
      meshes[i] = LargeModels::MakeModel(uint32_t(i), parts);
      poses[i] = CbMatrix4Rf::CreateTranslation({0, 0, 3.6f - ComputeBoundingBox(meshes[i]).GetMin().z});
      indices[i] = std::make_unique<CSpatialIndex>(meshes[i]);
    });
  }
};

/// Square millimetres seen from above.
float ComputeShadow(const CTriangulation& mesh) {
  constexpr float c_cell = 0.2f;
  const KvBoundingBox3D box = ComputeBoundingBox(mesh);
  KvField2D<char> field(int(box.GetWidth() / c_cell) + 1, int(box.GetHeight() / c_cell) + 1);
  const auto at = [&](uint32_t vertex) { return (mesh.GetPositions()[vertex] - box.GetMin()) / c_cell; };
  for (const auto& [a, b, c] : mesh.GetTriangles())
    field.VisitTriangle(at(a), at(b), at(c), [](char& cell, float) { cell = 1; });
  return float(std::ranges::count(field.GetValues(), 1)) * c_cell * c_cell;
}

/// As many moulds as cast shadows over so many percent of the plate, 0.5 mm apart.
void Nest(benchmark::State& state) {
  const SMoulds moulds(60, 1);
  std::vector<SNestingPiece> pieces;
  const float plate = c_plate.width * c_plate.depth;
  float shadow = 0;
  for (size_t i = 0; shadow < plate * float(state.range(0)) / 100; ++i) {
    shadow += ComputeShadow(moulds.meshes[i]);
    pieces.push_back({&moulds.meshes[i], nullptr, moulds.poses[i]});
  }
  size_t placed = 0;
  for (auto _ : state) {
    const auto places = NestPieces(pieces, {}, c_plate, {.minimumDistance = 0.5f});
    placed = size_t(std::ranges::count_if(places, [](const auto& place) { return place.has_value(); }));
  }
  state.counters["pieces"] = double(pieces.size());
  state.counters["placed"] = double(placed);
}

/// Orders that arrive one by one: the moulds that stand stay where they are. The argument asks for "from the centre".
void NestPairByPair(benchmark::State& state) {
  const SMoulds moulds(40, 1);
  std::vector<SNestingPiece> standing;
  for (auto _ : state) {
    standing.clear();
    for (size_t first = 0; first < moulds.meshes.size(); first += 2) {
      std::vector<SNestingPiece> pair;
      for (size_t i : {first, first + 1}) pair.push_back({&moulds.meshes[i], nullptr, moulds.poses[i]});
      const auto places =
          NestPieces(pair, standing, c_plate, {.minimumDistance = 0.5f, .fromCentre = state.range(0) != 0});
      for (size_t i = 0; i < pair.size(); ++i)
        if (places[i]) standing.push_back({pair[i].model, nullptr, pair[i].pose * *places[i]});
    }
  }
  state.counters["pairs"] = double(moulds.meshes.size() / 2);
  state.counters["placed"] = double(standing.size());
}

void OrientBySearch(benchmark::State& state) {
  const SMoulds moulds(40, 2);
  for (auto _ : state)
    tbb::parallel_for(size_t(0), moulds.meshes.size(), [&](size_t i) {
      benchmark::DoNotOptimize(ComputeOrientation(moulds.meshes[i], {EOrientationStrategy::Search, 1.2f}));
    });
}

void Support(benchmark::State& state) {
  const SMoulds moulds(40, uint32_t(state.range(0)));
  for (auto _ : state)
    tbb::parallel_for(size_t(0), moulds.meshes.size(), [&](size_t i) {
      const CSpatialIndex& index = *moulds.indices[i];
      const auto points = PlaceSupports(moulds.meshes[i], index, moulds.poses[i], {});
      benchmark::DoNotOptimize(BuildSupports(index, moulds.poses[i], points, {}));
    });
}

/// A whole platform of 40 models with 100,000 triangles each.
void WritePrintFile(benchmark::State& state) {
  const SMoulds moulds(40, 5);
  const QTemporaryDir folder;
  std::vector<ModelFiles::SPlacedMesh> parts;
  for (size_t i = 0; i < moulds.meshes.size(); ++i) parts.push_back({&moulds.meshes[i], moulds.poses[i]});
  for (auto _ : state) SaveModelFileSTL(folder.filePath("a.stl"), parts, {});
}

}  // namespace

BENCHMARK(Nest)->Arg(50)->Arg(74)->Arg(80)->Arg(120)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(NestPairByPair)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(OrientBySearch)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Support)->Arg(2)->Arg(5)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(WritePrintFile)->Unit(benchmark::kMillisecond)->UseRealTime();
