#include <benchmark/benchmark.h>

#include "foundation/graphics/Device.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Meshes.h"
#include "view3d/cameras/Camera.h"
#include "view3d/cameras/PickInfo.h"
#include "view3d/cameras/PickMeshTriangles.h"
#include "view3d/meshops/MeshOperatorNormal.h"
#include "view3d/meshops/TriangulationToMesh.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/SceneGraph.h"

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

// A full platform seen from its side, so that the ray passes several models.
void PickScene(benchmark::State& state) {
  KvSceneGraph graph;
  for (int i = 0; i < 40; ++i) {
    auto& model = graph.AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(makeModel(20000))));
    model.SetTranslation({static_cast<float>(i % 8) * 60, static_cast<float>(i / 8) * 60, 0});
  }
  Graphics::CDevice device(64, 64);
  graph.Draw(device);
  KvCamera camera(KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::RightAbove);
  camera.SetWidth(1280);
  camera.SetHeight(800);
  camera.LookAt({{210, 120, 0}, 250}, 0);
  size_t hits = 0, picks = 0;
  for (auto _ : state) {
    KvPickInfoList list;
    graph.PickSceneObject(QPoint(static_cast<int>(400 + 37 * picks % 480), 400), camera, list);
    hits += list.Sort().GetCount();
    ++picks;
  }
  state.counters["hits"] = static_cast<double>(hits) / static_cast<double>(picks);
}
BENCHMARK(PickScene)->Unit(benchmark::kMicrosecond);

}  // namespace
