// An operator's whole job on 40 models of 100,000 triangles.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QProcess>
#include <QTemporaryDir>

#include "benchmarks/support/LargeModels.h"

namespace {

constexpr uint32_t c_modelCount = 40;
constexpr double c_kilobytesPerMegabyte = 1024;

/// From the model files to document, print file and reports. A process of its own, so that its memory can be told.
void WholeJob(benchmark::State& state) {
  const QTemporaryDir folder;
  QStringList arguments{"--out", folder.filePath("out"), "--printer", "Formlabs/Form 3L/3BL"};
  for (uint32_t i = 0; i < c_modelCount; ++i) {
    arguments.append(folder.filePath(QString("%1%2.stl").arg(1000 + i / 2).arg(i % 2 ? 'R' : 'L')));
    ModelFiles::WriteStl(arguments.back(), LargeModels::MakeModel(i), "");
  }
  for (auto _ : state) {
    QProcess program;
    program.start(VNB_PREPARE_PLATFORM, arguments);
    program.waitForFinished(-1);
    if (!QFile::exists(folder.filePath("out/Platform.pdf"))) state.SkipWithError("nothing was exported");
  }
  rusage children{};
  getrusage(RUSAGE_CHILDREN, &children);
  state.counters["peak_MB"] = static_cast<double>(children.ru_maxrss) / c_kilobytesPerMegabyte;
}

}  // namespace

BENCHMARK(WholeJob)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
