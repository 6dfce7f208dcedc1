// What each extra pass costs. The counter "ratio" is its frame's processor time against that of the same scene in plain
// opaque Phong, drawn by turns with it, so that other load on the machine hardly counts.

#include <benchmark/benchmark.h>

#include <ctime>
#include <functional>

#include "tests/support/Meshes.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/offscreen/RenderSceneObjectToTexture.h"
#include "view3d/offscreen/ShadowMapManager.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/passes/EffectPostProcessSMAA.h"
#include "view3d/passes/EffectPostProcessZoom.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

using ERenderer = KvTransparencyManager::ETransparencyRenderer;
using EMethod = KvShadowMapManager::EShadowMapMethod;
constexpr uint32_t c_width = 1280, c_height = 800;

/// 40 balls of 20,000 triangles, laid out like the models of a full platform.
struct CBalls : KvD3DScene {
  CBalls() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Benchmark") {
    SetWindowVisibilityIgnored(true);
    Create(c_width, c_height);
    graph.AppendViewItem(std::make_unique<KvGradientObject>());
    AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
    const auto mesh = std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBall(9, 71));
    for (int i = 0; i < 40; ++i) {
      auto& ball = graph.AppendItem(std::make_unique<KvTriangulationObject>(mesh));
      ball.GetCurrentMaterial().SetProperty(0, property);
      ball.SetTranslation({float(i % 8) * 20, float(i / 8) * 20, 0});
    }
    LookAt(graph.GetSceneObjects(), 0);
  }

  double MeasureFrame(benchmark::State& state) {
    const std::clock_t start = std::clock();
    if (!Render()) state.SkipWithError("The scene could not be drawn.");
    return double(std::clock() - start);
  }

  KvSceneGraph& graph = GetSceneGraph();
  std::shared_ptr<KvPropertyPhong> property = MakePhongProperty(KvColorRGBA::c_GOLD);
  KvShadowMapManager shadows{*this};
};

using SetUp = std::function<void(CBalls&)>;

void DrawWith(benchmark::State& state, const SetUp& setUp) {
  CBalls plain, scene;
  setUp(scene);
  plain.Render();
  scene.Render();
  double plainTime = 0, time = 0;
  for (auto _ : state) {
    state.PauseTiming();
    plainTime += plain.MeasureFrame(state);
    state.ResumeTiming();
    time += scene.MeasureFrame(state);
  }
  state.counters["ratio"] = time / plainTime;
}

SetUp Transparency(ERenderer renderer, float opacity) {
  return [=](CBalls& scene) {
    scene.graph.GetTransparencyManager()->SetTransparencyRenderer(renderer);
    scene.property->SetOpacity(opacity);
  };
}

SetUp Shadows(EMethod method) {
  return [=](CBalls& scene) {
    scene.shadows.SetShadowMapMethod(method);
    scene.shadows.SetEnabled(true);
  };
}

SetUp RenderToTexture(bool once) {
  return [=](CBalls& scene) {
    auto& texture = scene.graph.AppendViewItem(std::make_unique<KvTexture2DObject>(
        c_width, c_height, Graphics::EFormat::Color, KvTexture2DObject::EUsage::RenderTarget));
    scene.graph.AppendViewItem(std::make_unique<KvRenderSceneObjectToTexture>(scene.graph.GetSceneObjects(), texture))
        .SetDrawOnce(once);
  };
}

void KeptDepthTexture(CBalls& scene) {
  auto& depths = scene.graph.AppendViewItem(std::make_unique<KvTextureDepthObject>(c_width, c_height));
  depths.GetCamera() = scene.graph.GetActiveCameraObject()->GetCamera();
  for (KvSceneObject* const ball : scene.graph.GetSceneObjects().GetObjectList()) depths.AddDepthObject(*ball);
}

void AntiAliasing(CBalls& scene) { scene.graph.AppendPostProcess(std::make_unique<KvEffectPostProcessSMAA>()); }

void Zoom(CBalls& scene) {
  auto& zoom = scene.graph.AppendPostProcess(std::make_unique<KvEffectPostProcessZoom>());
  zoom.SetSourceRect({.left = 480, .right = 800, .top = 300, .bottom = 500});
  zoom.SetTargetRect({.right = c_width, .bottom = c_height});
}

// The numbers are the ratios to stay below.
const std::pair<const char*, SetUp> c_cases[] = {
    {"TextureEveryFrame", RenderToTexture(false)},                        // 2.2
    {"TextureKept", RenderToTexture(true)},                               // 1.05
    {"DepthTextureKept", KeptDepthTexture},                               // 1.05
    {"ShadowsClassic", Shadows(EMethod::Classic)},                        // 2
    {"ShadowsVariance", Shadows(EMethod::Variance)},                      // 2.5
    {"ShadowsPCF", Shadows(EMethod::PCF)},                                // 4
    {"AntiAliasing", AntiAliasing},                                       // 2.5
    {"Zoom", Zoom},                                                       // 1.3
    {"WeightedAverage", Transparency(ERenderer::WeightedAverage, 0.5f)},  // 3
    {"LinkedLists", Transparency(ERenderer::LinkedLists, 0.5f)},          // 6
    {"PeelingSRT", Transparency(ERenderer::DepthPeelingSRT, 0.5f)},
    {"PeelingMRT", Transparency(ERenderer::DepthPeelingMRT, 0.5f)},          // that of PeelingSRT
    {"OpaqueWeightedAverage", Transparency(ERenderer::WeightedAverage, 1)},  // 1.1
    {"OpaqueLinkedLists", Transparency(ERenderer::LinkedLists, 1)},          // 1.1
    {"OpaquePeelingMRT", Transparency(ERenderer::DepthPeelingMRT, 1)},       // 1.1
};

[[maybe_unused]] const bool c_areRegistered = [] {
  for (const auto& [name, setUp] : c_cases) {
    benchmark::RegisterBenchmark((std::string("DrawWith/") + name).c_str(), DrawWith, setUp)
        ->Unit(benchmark::kMillisecond)
        ->MeasureProcessCPUTime()
        ->Iterations(8);
  }
  return true;
}();

}  // namespace
