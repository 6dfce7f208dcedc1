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
  properties.Set(VNB::PrinterProperties::BuildVolume::Height, 400.f);
  test.AddModel("left, at the front, on the top layer", MakeCube(5), {10, 40, 395});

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
    test.AddModel(QString::number(1000 + i) + "L", MakeCube(2), {5.f + 5 * (i % 10), 5.f + 5 * (i / 10), 2}).Preset =
        "Mold";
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

/// What is drawn on the pages, and the pictures' pixels.
std::vector<QByteArray> ReadStreams(const QByteArray& pdf) {
  const QByteArray begin = "\nstream\n", end = "\nendstream";
  std::vector<QByteArray> streams;
  for (qsizetype at = 0; (at = pdf.indexOf(begin, at)) >= 0;) {
    at += begin.size();
    const QByteArray anySize(4, '\0');
    streams.push_back(qUncompress(anySize + pdf.mid(at, pdf.indexOf(end, at) - at)));
  }
  return streams;
}

TEST(PDFReport, ShowsThePaperWhereTheLogoIsTransparent) {
  EnsureGuiApplication();
  STestPlatform test;
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");
  QImage logo(5, 4, QImage::Format_ARGB32);
  logo.fill(Qt::transparent);
  for (const char* name : {"logo.png", "logo.tiff"}) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(logo.save(folder.filePath(name)));
    CPDF3DReporter reporter(test.preferences, {}, test.platform, c_stamp);
    ASSERT_TRUE(reporter.SetLogo(folder.filePath(name)));
    ASSERT_TRUE(reporter.Write(path));
    EXPECT_EQ(std::ranges::count(ReadStreams(ReadFile(path)), QByteArray(5 * 4 * 3, '\xFF')), 1);
  }
}

TEST(PDFReport, KeepsLongNamesAboveTheCards) {
  EnsureGuiApplication();
  STestPlatform test;
  const QString name = QString("A name that takes more than one line ").repeated(3);
  for (CStateAtom<QString>* text : {&test.platform.Name, &test.platform.Printer.Name, &test.platform.Material.Name,
                                    &test.platform.Material.Color, &test.platform.Material.LotNumber})
    *text = name;
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");
  ASSERT_TRUE(CPDF3DReporter(test.preferences, {}, test.platform, c_stamp).Write(path));

  int texts = 0;
  for (const QByteArray& stream : ReadStreams(ReadFile(path))) {
    if (!stream.contains(" Tj\n") || stream.contains("Page 1")) continue;
    ++texts;
    const QByteArray place = stream.mid(stream.indexOf("1 0 0 1 ")).split('\n')[0];
    EXPECT_GT(place.split(' ')[5].toFloat(), 550) << stream.toStdString();
  }
  EXPECT_GE(texts, 17);
}

TEST(PDFReport, LeavesRoomBesideTheWideBarsOfAShortId) {
  EnsureGuiApplication();
  STestPlatform test;
  test.platform.Name = "";  // and no barcode
  test.AddModel("1R", MakeCube(2), {5, 5, 2});
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");
  ASSERT_TRUE(CPDF3DReporter(test.preferences, {}, test.platform, c_stamp).Write(path));

  const QByteArray pdf = ReadFile(path);
  const auto streams = ReadStreams(pdf);
  const auto isBarcode = [](const QByteArray& s) {
    return s.startsWith("\xFF\xFF\xFF") && s.size() > 3 && s.size() < 3000;
  };
  const auto barcode = std::ranges::find_if(streams, isBarcode);
  ASSERT_NE(barcode, streams.end());
  const float pixels = static_cast<float>(barcode->size()) / 3;
  const float margin = static_cast<float>(barcode->indexOf('\0')) / 3;
  const float pointsPerPixel = 107.75f / pixels;  // the width of a card without borders and padding
  EXPECT_GE(12 + margin * pointsPerPixel, 10 * 4 * pointsPerPixel);
}

}  // namespace
