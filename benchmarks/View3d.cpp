#include <benchmark/benchmark.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Meshes.h"
#include "view3d/cameras/PickMeshTriangles.h"
#include "view3d/meshops/MeshOperatorNormal.h"
#include "view3d/meshops/TriangulationToMesh.h"

namespace {

// A ring with hard edges here and there, as models have them.
Geometry::CTriangulation makeModel(uint32_t triangles) {
  const auto thin = static_cast<uint32_t>(std::sqrt(triangles / 4.0));
  Geometry::CTriangulation model = TestMeshes::MakeRing(20, 8, 2 * thin, thin);
  auto& sets = model.GetOrCreate(Geometry::Attributes::NormalSet);
  for (size_t i = 0; i < sets.size(); ++i) sets[i] = static_cast<int32_t>(i / (sets.size() / 10));
  return model;
}

void TriangulationToMesh(benchmark::State& state) {
  const Geometry::CTriangulation model = makeModel(static_cast<uint32_t>(state.range(0)));
  const Graphics::CVertexDeclarationBuilderDynamic builder(
      {Graphics::VertexUsage::Position, Graphics::VertexUsage::Normal});
  const KvMpTriangulationToMesh::OperatorList operators{
      std::make_shared<KvMeshOperatorPosition>(
          Graphics::CVertexElement{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float3}),
      std::make_shared<KvMeshOperatorNormal>(
          Graphics::CVertexElement{Graphics::VertexUsage::Normal, 0, Graphics::VertexFormat::Float3}, 0, false)};
  for (auto _ : state) {
    KvMesh mesh;
    KvMpTriangulationToMesh conversion;
    conversion.SetInput(Kv3DView::EMeshUpdateMode::FullBuild, model, builder, operators, mesh);
    conversion.Compute();
    benchmark::DoNotOptimize(mesh.GetVertexCount());
  }
}
BENCHMARK(TriangulationToMesh)->Arg(20000)->Arg(100000)->Unit(benchmark::kMillisecond)->UseRealTime();

// All triangles of one model against one ray.
void PickMeshTriangles(benchmark::State& state) {
  const Geometry::CTriangulation model = makeModel(static_cast<uint32_t>(state.range(0)));
  const KvMpPickMeshTriangles::SMeshBuffer buffer{.vertexData = model.GetPositions().data(),
                                                  .vertexStride = sizeof(CbVector3f),
                                                  .vertexCount = model.GetVertexCount(),
                                                  .indexData = model.GetTriangles().data(),
                                                  .triangleCount = model.GetTriangleCount()};
  const KvRay ray{{-100, 3, 1}, {1, 0.01f, 0}};
  KvMpPickMeshTriangles::SIntersectData data;
  for (auto _ : state) {
    KvMpPickMeshTriangles::Compute(buffer, ray, data);
    benchmark::DoNotOptimize(data.nearest);
  }
}
BENCHMARK(PickMeshTriangles)->Arg(20000)->Arg(100000)->Unit(benchmark::kMicrosecond);

}  // namespace
