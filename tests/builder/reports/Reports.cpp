#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "builder/reports/CSVReporter.h"
#include "builder/reports/PDF3DReporter.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Platforms.h"

namespace {

const SReportStamp c_stamp{"Åsa", "lab-3", QDateTime({2026, 3, 4}, {5, 6, 7})};

QByteArray ReadFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

Geometry::CTriangulation MakeCube(float size) { return TestMeshes::MakeBox({-size, -size, -size}, {size, size, size}); }

TEST(CSVReport, HasARowForEveryModelOnALayer) {
  STestPlatform test;
  test.AddModel("4711L", MakeCube(5), {20, 20, 5}).Name = "Says \"hi\"; twice\r\n";
  QTemporaryDir folder;
  const QString path = folder.filePath("report.csv");

  ASSERT_TRUE(CCSVReporter(test.platform, c_stamp).Write(path));
  EXPECT_EQ(
      ReadFile(path).toStdString(),
      "sep=;\r\nPlatform;Layer;ID;Name;Preset;Printer;Material;Color;Hardness;Lot Number;User;Computer;Date\r\n"
      "\"Platform 7\";\"" +
          test.platform.Layers[0].Name->toStdString() +
          "\";\"4711L\";\"Says \"\"hi\"\"; twice\r\n\";\"\";\"Printer\";\"Clear\";\"\";\"\";\"\";\"Åsa\";\"lab-3\";"
          "\"04 Mar 2026 05:06:07\";\r\n");

  const QByteArray before = ReadFile(path);
  test.platform.Layers[0].AddModelUUID(QUuid::createUuid());
  EXPECT_FALSE(CCSVReporter(test.platform, c_stamp).Write(path));
  EXPECT_EQ(ReadFile(path), before);
  EXPECT_FALSE(CCSVReporter(test.platform, c_stamp).Write(folder.filePath("missing/report.csv")));
}

TEST(ReportScene, TellsWhereTheModelsAre) {
  EnsureGuiApplication();
  STestPlatform test;
  auto& properties = test.platform.Printer.Properties.Modify();
  properties.Set(VNB::PrinterProperties::BuildVolume::Width, 100.f);
  properties.Set(VNB::PrinterProperties::BuildVolume::Depth, 50.f);
  test.AddModel("far right, at the back", MakeCube(5), {90, 10, 5});
  test.AddModel("left, at the front", MakeCube(5), {10, 40, 5});

  CReport3DScene scene;
  ASSERT_TRUE(scene.RenderPicture(test.platform, test.platform.Layers[0], 400, 300));
  const auto& picture = scene.GetLayerPicture();
  EXPECT_EQ(picture.origin, QPoint(0, 50));  // 4 pixels a millimetre, in the middle of the height
  EXPECT_EQ(picture.farCorner, QPoint(400, 250));
  ASSERT_EQ(picture.models.size(), 2u);
  EXPECT_EQ(picture.models[0].position, QPoint(40, 210));
  EXPECT_EQ(picture.models[1].position, QPoint(360, 90));
  EXPECT_NE(picture.image.pixel(40, 210), picture.image.pixel(200, 150));
  EXPECT_NE(picture.image.pixel(360, 90), picture.image.pixel(200, 150));
}

TEST(PDFReport, HasPagesForEveryLayer) {
  EnsureGuiApplication();
  STestPlatform test;
  test.platform.AddLayer(1);
  for (int i = 0; i < 40; ++i)  // ten rows of cards: the ninth is the last one on a first page
    test.AddModel(QString::number(1000 + i) + "L", MakeCube(2), {5.f + 5 * (i % 10), 5.f + 5 * (i / 10), 2}).Preset = "Mold";
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");

  CPDF3DReporter reporter(test.preferences, {}, test.platform, c_stamp);
  EXPECT_FALSE(reporter.SetLogo(folder.filePath("missing.png")));
  ASSERT_TRUE(reporter.Write(path));
  EXPECT_TRUE(ReadFile(path).contains("/Count 3"));

  const QByteArray before = ReadFile(path);
  test.platform.Layers[1].AddModelUUID(QUuid::createUuid());
  EXPECT_FALSE(CPDF3DReporter(test.preferences, {}, test.platform, c_stamp).Write(path));
  EXPECT_EQ(ReadFile(path), before);
}

}  // namespace
