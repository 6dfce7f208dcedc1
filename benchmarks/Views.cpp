#include <benchmark/benchmark.h>

#include "benchmarks/support/LargeModels.h"
#include "builder/actions/RigidBodySimulator.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "tests/support/GuiApplication.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr QPoint c_abovePlatform(640, 150);  // a press on a model would grab it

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

QPoint GetPixelOfAModel() {
  const CModel& inFrontRow = State()->FindPlatform(Platform().id)->Models[45];
  QPoint pixel;
  Platform().scene.GetSceneGraph().GetActiveCameraObject()->GetCamera().GetDeviceCoordinates(
      inFrontRow.Transformation->GetTranslation(), pixel);
  return pixel;
}

/// The operator turns the view. To stay below 100 ms on the software renderer.
void TurnPlatform(benchmark::State& state) {
  CPlatform3DScene& scene = Platform().scene;
  scene.OnMousePress(EventManager::ClickLeft, c_abovePlatform);
  int x = 0;
  for (auto _ : state) {
    x = (x + 5) % 300;
    scene.OnMouseMove(c_abovePlatform + QPoint(x, 0), Qt::LeftButton);
    scene.OnIdleRender(0);
  }
  scene.OnMouseRelease(Qt::LeftButton, c_abovePlatform);
}
BENCHMARK(TurnPlatform)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// The same picture with smoothed edges, as it is drawn when the view rests.
void SmoothPlatform(benchmark::State& state) {
  CPlatform3DScene& scene = Platform().scene;
  KvSceneObject& smoothing = *scene.GetSceneGraph().GetPostProcessObjects().GetObjectList().front();
  for (auto _ : state) {
    smoothing.SetVisible(true);
    scene.Render();
  }
  smoothing.SetVisible(false);
}
BENCHMARK(SmoothPlatform)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// The operator drags a model, which the simulation moves. To be as fast as turning the view.
void DragModel(benchmark::State& state) {
  CPlatform3DScene& scene = Platform().scene;
  CRigidBodySimulator simulator;
  simulator.AttachPlatform(Platform().id);
  simulator.Start();
  while (simulator.Synchronize()) State().Update();
  const QPoint grabbed = GetPixelOfAModel();
  scene.OnMousePress(EventManager::ClickRight, grabbed);
  int x = 0;
  for (auto _ : state) {
    x = (x + 5) % 100;
    scene.OnMouseMove(grabbed + QPoint(x, 0), Qt::RightButton);
    simulator.Synchronize();
    State().Update();
    scene.Render();
  }
  scene.OnMouseRelease(Qt::RightButton, grabbed);
  if (scene.GetSelectedModelId().isNull()) state.SkipWithError("No model was grabbed.");
}
BENCHMARK(DragModel)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// The operator turns a model by hand. A move is to be as fast as turning the view; with the release, after which the
/// supports follow, it is to take less than 200 ms.
void TurnModel(benchmark::State& state) {
  namespace Tools = VNB::GUISettings::Tools;
  const bool releases = state.range(0) != 0;
  CPlatform3DScene& scene = Platform().scene;
  const auto useTool = [](const QString& tool) {
    State().Modify(
        [&](CVNBState& root) { root.FindPlatform(Platform().id)->GUI.Settings.Modify().Set(Tools::Mode, tool); });
    State().Update();
  };
  useTool(Tools::ModeOptions::Rotate);
  QPoint point = GetPixelOfAModel();
  int step = 3;
  for (auto _ : state) {
    scene.OnMousePress(EventManager::ClickLeft, point);  // ignored while the drag runs
    point.rx() += step = -step;
    scene.OnMouseMove(point, Qt::LeftButton);
    if (releases) scene.OnMouseRelease(Qt::LeftButton, point);
    State().Update();
    scene.OnIdleRender(0);
  }
  if (scene.GetSelectedModelId().isNull()) state.SkipWithError("No model was grabbed.");
  useTool(Tools::ModeOptions::Drag);
}
BENCHMARK(TurnModel)
    ->ArgName("release")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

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
