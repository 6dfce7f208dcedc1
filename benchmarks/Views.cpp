#include <benchmark/benchmark.h>

#include "benchmarks/support/LargeModels.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "tests/support/GuiApplication.h"

namespace {

constexpr QPoint c_middle(640, 400);

/// A full platform: 50 models of 16,000 triangles, tilted and close above the floor, at 1280 x 800.
class CFullPlatform {
 public:
  CFullPlatform() {
    State().Modify([this](CVNBState& state) { fill(state); });
    State().Update();
    scene.SetWindowVisibilityIgnored(true);
    scene.Create(1280, 800);
    scene.AttachPlatform(id);
    State().Update();
    scene.OnIdleRender(0);
  }

  QUuid id;
  CPlatform3DScene scene;

 private:
  void fill(CVNBState& state) {
    namespace Keys = VNB::PrinterProperties::BuildVolume;
    CPlatform& platform = state.Platforms.Append();
    id = platform.UUID;
    vns::KvPropletData& printer = platform.Printer.Properties.Modify();
    printer.Set(Keys::Width, 300);
    printer.Set(Keys::Depth, 160);
    const QUuid layer = platform.AddLayer(0).UUID;
    platform.SetWorkingLayer(layer);
    for (int i = 0; i < 50; ++i) {
      auto model = std::make_unique<CModel>();
      model->Triangulation = LargeModels::MakeModel(static_cast<uint32_t>(i), 2);
      KvTransformation place;
      place.SetRotation(CbMatrix4Rf::CreateRotation({1, 0, 0}, 0.7f) *
                        CbMatrix4Rf::CreateRotation({0, 0, 1}, static_cast<float>(i)));
      model->Transformation = place;
      const float height = 0.5f - model->GetBoundingBox().GetMin().z;
      place.SetTranslation({static_cast<float>(i % 10) * 28 + 20, static_cast<float>(i / 10) * 28 + 20, height});
      model->Transformation = place;
      platform.MoveModelToLayer(platform.AddModel(std::move(model)).UUID, layer);
    }
    platform.SelectAllModels(false);
  }
};

CFullPlatform& Platform() {
  EnsureGuiApplication();  // for the texts
  static CFullPlatform platform;
  return platform;
}

/// The operator turns the view. To stay below 100 ms on the software renderer.
void TurnPlatform(benchmark::State& state) {
  CPlatform3DScene& scene = Platform().scene;
  scene.OnMousePress(EventManager::ClickLeft, c_middle);
  int x = 0;
  for (auto _ : state) {
    x = (x + 5) % 300;
    scene.OnMouseMove(c_middle + QPoint(x, 0), Qt::LeftButton);
    scene.OnIdleRender(0);
  }
  scene.OnMouseRelease(Qt::LeftButton, c_middle);
}
BENCHMARK(TurnPlatform)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// A window on the platform opens: everything is new to it.
void OpenView(benchmark::State& state) {
  const QUuid id = Platform().id;
  for (auto _ : state) {
    CPlatform3DScene scene;
    scene.SetWindowVisibilityIgnored(true);
    scene.Create(1280, 800);
    scene.AttachPlatform(id);
    State().Update();
    scene.OnIdleRender(0);
  }
}
BENCHMARK(OpenView)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// One model moves, as while it is dragged: what the view needs to follow, without the picture.
void FollowMovedModel(benchmark::State& state) {
  CFullPlatform& platform = Platform();
  float x = 0;
  for (auto _ : state) {
    x = x > 1 ? 0 : x + 0.01f;
    State().Modify([&](CVNBState& root) {
      root.FindPlatform(platform.id)->Models[7].Transformation.Modify().SetTranslation({20 + x, 20, 18});
    });
    State().Update();
  }
}
BENCHMARK(FollowMovedModel)->Unit(benchmark::kMicrosecond);

}  // namespace
