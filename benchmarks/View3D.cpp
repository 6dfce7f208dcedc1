#include <benchmark/benchmark.h>

#include <cmath>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Meshes.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/mesh/MeshOperatorNormal.h"
#include "view3d/mesh/TriangulationToMesh.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/PickMeshTriangles.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

using Geometry::CTriangulation;

/// A closed bumpy shape of 20,000 triangles, as large as an ear mould.
CTriangulation MakeModel() {
  constexpr uint32_t c_around = 100, c_rings = 101;
  std::vector<CbVector3f> positions{{0, 0, 10}, {0, 0, -10}};
  std::vector<CTriangulation::Triangle> triangles;
  const auto vertex = [](uint32_t ring, uint32_t i) { return 2 + (ring - 1) * c_around + i % c_around; };
  for (uint32_t ring = 1; ring < c_rings; ++ring) {
    const float theta = c_pi * static_cast<float>(ring) / c_rings;
    for (uint32_t i = 0; i < c_around; ++i) {
      const float phi = 2 * c_pi * static_cast<float>(i) / c_around;
      const float radius = 8 + std::sin(3 * phi) * std::sin(5 * theta);
      positions.push_back({radius * std::sin(theta) * std::cos(phi), radius * std::sin(theta) * std::sin(phi),
                           (radius + 2) * std::cos(theta)});
    }
  }
  for (uint32_t i = 0; i < c_around; ++i) {
    triangles.push_back({0, vertex(1, i), vertex(1, i + 1)});
    triangles.push_back({1, vertex(c_rings - 1, i + 1), vertex(c_rings - 1, i)});
    for (uint32_t ring = 1; ring + 1 < c_rings; ++ring) {
      triangles.push_back({vertex(ring, i), vertex(ring + 1, i), vertex(ring + 1, i + 1)});
      triangles.push_back({vertex(ring, i), vertex(ring + 1, i + 1), vertex(ring, i + 1)});
    }
  }
  return {std::move(positions), std::move(triangles)};
}

/// What an operator has on the screen all day: a full platform, its build volume and the volume of the layer.
class CPlatformLikeScene : public KvD3DScene {
 public:
  CPlatformLikeScene() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Benchmark") {
    SetWindowVisibilityIgnored(true);
    Create(1280, 800);
    KvSceneGraph& graph = GetSceneGraph();
    graph.AppendViewItem(std::make_unique<KvGradientObject>());
    camera =
        &AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove).GetCamera();

    KvTriangulationObject& buildVolume = Add(makeBox({-5, -5, -5}, {165, 105, 60}), KvColorRGBA::c_BLACK);
    buildVolume.SetVisible(false);
    auto& marking = graph.AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
    marking.SetPenetrationColor({0xFFFF1199});
    marking.SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Outside);
    marking.AddPenetratingObject(buildVolume);

    const CTriangulation model = MakeModel();
    for (int i = 0; i < 40; ++i) {
      KvTriangulationObject& object = Add(model, KvColorRGBA::c_GOLD);
      object.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &marking);
      object.SetTranslation({static_cast<float>(i % 8) * 20 + 10, static_cast<float>(i / 8) * 20 + 10, 12});
      models.push_back(&object);
    }
    addVolume(makeBox({-2, -2, 0}, {162, 102, 26}), 0.3f);
    addVolume(makeBox({-4, -4, -4}, {164, 104, 40}), 0.1f);
    LookAt(graph.GetSceneObjects(), -0.8f);
    Render();
  }

  KvTriangulationObject& Add(const CTriangulation& mesh, KvColorRGBA color) {
    auto& object =
        GetSceneGraph().AppendItem(std::make_unique<KvTriangulationObject>(std::make_shared<CTriangulation>(mesh)));
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(color));
    return object;
  }

  KvCamera* camera;
  std::vector<KvTriangulationObject*> models;

 private:
  static CTriangulation makeBox(const CbVector3f& min, const CbVector3f& max) {
    CTriangulation box = Geometry::MakePrimitive(Geometry::EPrimitiveType::Cube);
    Geometry::Transform(box, CbMatrix4Rf::CreateScaling(max - min) * CbMatrix4Rf::CreateTranslation((min + max) / 2));
    return box;
  }
  void addVolume(const CTriangulation& box, float opacity) {
    Add(box, KvColorRGBA::c_BLACK).GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0)->SetOpacity(opacity);
  }
};

CPlatformLikeScene& Scene() {
  static CPlatformLikeScene scene;
  return scene;
}

/// 40 models of 20,000 triangles in two translucent volumes at 1280 x 800, while the operator turns the view. To stay
/// below 100 ms on the software renderer with 8 cores.
void DrawPlatform(benchmark::State& state) {
  CPlatformLikeScene& scene = Scene();
  const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotation({0, 0, 1}, 0.05f);
  for (auto _ : state) {
    const CbVector3f lookAt = scene.camera->GetLookAt();
    scene.camera->SetEyePt(lookAt + turn.TransformDirection(scene.camera->GetEyePt() - lookAt));
    if (!scene.Render()) state.SkipWithError("The scene could not be drawn.");
  }
}
BENCHMARK(DrawPlatform)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// The same with one model new in every picture.
void DrawPlatformWithChangedModel(benchmark::State& state) {
  CPlatformLikeScene& scene = Scene();
  size_t next = 0;
  for (auto _ : state) {
    scene.models[next++ % scene.models.size()]->Update();
    scene.Render();
  }
}
BENCHMARK(DrawPlatformWithChangedModel)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// What lies under the mouse, for points all over the picture. To stay below 1 ms.
void PickModel(benchmark::State& state) {
  CPlatformLikeScene& scene = Scene();
  KvPickInfoList hits;
  int i = 0;
  for (auto _ : state) {
    ++i;
    benchmark::DoNotOptimize(scene.Pick(QPoint(i * 37 % 1280, i * 53 % 800), hits));
  }
}
BENCHMARK(PickModel)->Unit(benchmark::kMicrosecond);

/// A ring of any size, with hard edges here and there.
CTriangulation MakeHardRing(uint32_t triangles) {
  const auto thin = static_cast<uint32_t>(std::sqrt(triangles / 4.0));
  CTriangulation model = TestMeshes::MakeRing(20, 8, 2 * thin, thin);
  auto& sets = model.GetOrCreate(Geometry::Attributes::NormalSet);
  for (size_t i = 0; i < sets.size(); ++i) sets[i] = static_cast<int32_t>(i / (sets.size() / 10));
  return model;
}

/// What a new or changed model costs before it is uploaded. 100,000 triangles shall take some 10 ms.
void TriangulationToMesh(benchmark::State& state) {
  const CTriangulation model = MakeHardRing(static_cast<uint32_t>(state.range(0)));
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

/// All triangles of one model against one ray.
void PickMeshTriangles(benchmark::State& state) {
  const CTriangulation model = MakeHardRing(static_cast<uint32_t>(state.range(0)));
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
