// Frames with one marker each. That with an empty group is the time to subtract.

#include "benchmarks/support/BenchmarkScene.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "view3d/markers/BackgroundGridObject.h"
#include "view3d/markers/BoxObjectArrow.h"
#include "view3d/markers/BoxObjectText.h"
#include "view3d/markers/CrossHairCursorObject.h"
#include "view3d/markers/DiskObjectGrid.h"
#include "view3d/markers/LabelObject.h"
#include "view3d/markers/MeasuringTapeObject.h"
#include "view3d/markers/RingObjectWithHandles.h"
#include "view3d/markers/RulerObject.h"
#include "view3d/markers/StockObject.h"

namespace {

void SetUp(KvSceneObject&) {}

void SetUp(KvDiskObjectGrid& disk) {
  disk.Init(*disk.GetSceneGraph());
  disk.SetOuterRadius(10);
  disk.SetGridWidth(1);
}

/// A thousand of them.
void SetUp(KvLabelObject& labels) {
  std::vector<CbVector3f> places;
  std::vector<QString> texts;
  for (int i = 0; i < 1000; ++i) {
    places.push_back({float(i % 40 - 20), 0, float(i / 40 - 12)});
    texts.push_back(QString::number(i));
  }
  labels.SetLabels(places, texts);
}

template <class TMarker>
void FrameWithMarker(benchmark::State& state) {
  EnsureGuiApplication();
  CBenchmarkScene scene;
  scene.Add(TestMeshes::MakeBall(10)).SetVisible(false);  // gives the camera something to frame
  SetUp(scene.GetSceneGraph().AppendItem(std::make_unique<TMarker>()));
  scene.Measure(state);
}

#define MARKER_BENCHMARK(TMarker) BENCHMARK(FrameWithMarker<TMarker>)->UseRealTime()->Unit(benchmark::kMillisecond)

MARKER_BENCHMARK(KvGroupObject);
MARKER_BENCHMARK(KvBackgroundGridObject);
MARKER_BENCHMARK(KvBoxObjectArrow);
MARKER_BENCHMARK(KvBoxObjectText);
MARKER_BENCHMARK(KvCrossHairCursorObject);
MARKER_BENCHMARK(KvDiskObjectGrid);
MARKER_BENCHMARK(KvLabelObject);
MARKER_BENCHMARK(KvMeasuringTapeObject);
MARKER_BENCHMARK(KvRingObjectWithHandles);
MARKER_BENCHMARK(KvRulerObject);
MARKER_BENCHMARK(KvStockObject);

}  // namespace
