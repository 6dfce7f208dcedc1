// Calls from other threads, the inspection link, animations and controls.

#include <benchmark/benchmark.h>

#include <QTcpServer>

#include "benchmarks/support/BenchmarkScene.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Threads.h"
#include "view3d/controls/LayoutHandles.h"
#include "view3d/controls/LayoutManager.h"
#include "view3d/messages/SceneDocking.h"
#include "view3d/messages/SceneGraphMessageWrapper.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/AnimatedObjectKeyFrame.h"
#include "view3d/tools/AnimationDriver.h"
#include "view3d/tools/SceneObjectFactory.h"

namespace {

void SendFromAWorker(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  const KvSceneMessageHandler handler(scene);
  RunOnWorker([&] {
    const KvSceneGraphMessageWrapper graph(handler);
    for (auto _ : state) graph.Exists(nullptr);
  });
}
BENCHMARK(SendFromAWorker)->UseRealTime()->Unit(benchmark::kMicrosecond);

/// Without a link, and with one to a tool that never reads.
void FrameWithInspectionLink(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  KvSceneObjectFactory::Create(scene,
                               std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeRing(10, 4, 200, 100)));
  scene.LookAt(scene.GetSceneGraph().GetSceneObjects(), 0);
  QTcpServer tool;
  tool.listen(QHostAddress::LocalHost);
  KvSceneDocking docking;
  if (state.range(0)) docking.OnSceneConnect(tool.serverPort(), scene);
  scene.Render();
  for (auto _ : state) {
    docking.OnWantRefresh(tool.serverPort());
    QCoreApplication::processEvents();
    scene.Render();
  }
}
BENCHMARK(FrameWithInspectionLink)
    ->Arg(0)
    ->Arg(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void StepAThousandAnimations(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  KvAnimationDriver driver;
  driver.SetScene(scene);
  for (int i = 0; i < 1000; ++i) {
    const auto motion = std::make_shared<KvAnimatedObjectKeyFrameObject>();
    motion->SetAnimationDest(scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>()));
    for (const float x : {0.0f, 1.0f, 3.0f, 2.0f}) {
      const CbMatrix4Rf key = CbMatrix4Rf::CreateRotation({0, 0, 1}, x) * CbMatrix4Rf::CreateTranslation({x, x * x, 0});
      motion->AppendKeyFrame(KvTransformation(key), KvAnimatedObjectKeyFrame::EContinuity::Smooth, 600'000);
    }
    driver.AddAnimation(motion);
  }
  for (auto _ : state) driver.Continue();
}
BENCHMARK(StepAThousandAnimations)->Unit(benchmark::kMillisecond);

/// 20 rows of 10 buttons with a text each.
void AddButtons(KvSceneGraph& graph, KvLayoutManager& layout) {
  auto& texture = graph.AppendViewItem(std::make_unique<KvTexture2DObject>(32, 32));
  texture.GetTexelArray().fill(Qt::lightGray);
  layout.SetSceneGraph(graph);
  for (int row = 0; row < 20; ++row) {
    KvLayoutBox& box = layout.GetRootBox().AddBox();
    for (int column = 0; column < 10; ++column) {
      auto button = std::make_unique<KvSceneControlButton>();
      button->AddTexture(KvSceneControlButton::EState::Normal, &texture);
      button->SetText(QString("Model %1").arg(10 * row + column));
      button->SetSize(90, 24);
      KvLayoutButtonHandle(box.AddControl(std::move(button))).GrowWidth();
    }
  }
  layout.Recalculate();
}

void DrawTwoHundredControls(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  KvLayoutManager layout;
  AddButtons(scene.GetSceneGraph(), layout);
  scene.Render();
  for (auto _ : state) scene.Render();
}
BENCHMARK(DrawTwoHundredControls)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

void LayOutTwoHundredControls(benchmark::State& state) {
  KvSceneGraph graph;
  KvLayoutManager layout;
  AddButtons(graph, layout);
  for (auto _ : state) layout.Recalculate();
}
BENCHMARK(LayOutTwoHundredControls)->Unit(benchmark::kMillisecond);

}  // namespace
