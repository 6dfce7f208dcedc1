#include <benchmark/benchmark.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "builder/state/VNBState.h"
#include "tests/support/Meshes.h"

namespace {

/// A state with a platform of 40 models with 100,000 triangles each.
class Document : public benchmark::Fixture {
 public:
  void SetUp(benchmark::State&) override {
    state = std::make_unique<CVNBState>();
    state->Preferences.GetOrAddPrinter("P");
    platform = state->NewPlatform("Name", "P", "<Default>", "", error);
    for (int i = 0; i < 40; ++i) {
      auto model = std::make_unique<CModel>();
      model->Triangulation = TestMeshes::MakeBall(8.f + 0.1f * i, 159);
      state->FindPlatform(platform)->AddModel(std::move(model));
    }
    state->SavePlatform(platform, folder.filePath("a.vnb"));
  }
  void TearDown(benchmark::State&) override { state.reset(); }

  QTemporaryDir folder;
  std::unique_ptr<CVNBState> state;
  QUuid platform;
  QString error;
};

BENCHMARK_F(Document, Save)(benchmark::State& run) {
  for (auto _ : run) state->SavePlatform(platform, folder.filePath("b.vnb"));
  run.counters["MB"] = static_cast<double>(QFile(folder.filePath("b.vnb")).size()) / 1e6;
}

BENCHMARK_F(Document, Open)(benchmark::State& run) {
  for (auto _ : run) {
    const QUuid loaded = state->LoadPlatform(folder.filePath("a.vnb"), error);
    if (loaded.isNull()) run.SkipWithError("not loaded");
    state->ClosePlatform(loaded);
  }
}

/// 20,000 files in 20 model directories; with argument 1 a filter looks through all of them.
void RefreshAvailableModels(benchmark::State& run) {
  const QTemporaryDir folder;
  CVNBState state;
  QString error;
  state.Preferences.GetOrAddPrinter("P");
  state.ActivePlatformUUID = state.NewPlatform("Name", "P", "<Default>", "", error);
  for (int d = 0; d < 20; ++d) {
    const QString name = folder.filePath(QString::number(d));
    QDir().mkpath(name);
    state.Preferences.GetOrAddModelDirectory(name, "{{id}}{{side}}", "");
    for (int i = 0; i < 1000; ++i) {
      QFile file(QString("%1/%2%3.stl").arg(name).arg(i).arg(i % 2 ? 'L' : 'R'));
      if (!file.open(QIODevice::WriteOnly)) run.SkipWithError("no files");
    }
  }
  if (run.range(0)) state.AvailableModels.SetFilter("99");
  for (auto _ : run) state.RefreshAvailableModels(false);
}
BENCHMARK(RefreshAvailableModels)->Arg(0)->Arg(1);

}  // namespace
