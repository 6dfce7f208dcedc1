#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "builder/reports/PDF3DReporter.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Platforms.h"

/// 400 models of about 4,000 triangles on 4 layers. Set VNB_REPORT_FILE to keep the last report.
static void PDFReport(benchmark::State& state) {
  EnsureGuiApplication();
  STestPlatform test;
  test.platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Width, 115.f);
  test.platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Depth, 90.f);
  for (size_t layer = 0; layer < 4; ++layer) {
    if (layer > 0) test.platform.AddLayer(layer);
    for (int i = 0; i < 100; ++i)
      test.AddModel(QString::number(10000 * (layer + 1) + i) + (i % 2 ? "L" : "R"), TestMeshes::MakeBall(4, 32),
                    {6.f + 11 * (i % 10), 6.f + 8.5f * (i / 10), 4}, layer)
          .Preset = "Mold (clear)";
  }
  QTemporaryDir folder;
  const QString path = qEnvironmentVariable("VNB_REPORT_FILE", folder.filePath("report.pdf"));
  for (auto _ : state)
    if (!CPDF3DReporter(test.preferences, {}, test.platform).Write(path)) state.SkipWithError("not written");
}
BENCHMARK(PDFReport)->Unit(benchmark::kMillisecond);
