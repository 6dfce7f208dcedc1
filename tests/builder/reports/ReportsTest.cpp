#include <epoxy/gl.h>
#include <gmock/gmock.h>

#include <QFile>
#include <QRegularExpression>
#include <QScopedValueRollback>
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

  CCSVReporter(test.platform, c_stamp).Write(path);
  EXPECT_EQ(
      ReadFile(path).toStdString(),
      "sep=;\r\nPlatform;Layer;ID;Name;Preset;Printer;Material;Color;Hardness;Lot Number;User;Computer;Date\r\n"
      "\"Platform 7\";\"" +
          test.platform.Layers[0].Name->toStdString() +
          "\";\"4711L\";\"Says \"\"hi\"\"; twice\r\n\";\"\";\"Printer\";\"Clear\";\"\";\"\";\"\";\"Åsa\";\"lab-3\";"
          "\"04 Mar 2026 05:06:07\";\r\n");

  const QByteArray before = ReadFile(path);
  test.platform.Layers[0].AddModelUUID(QUuid::createUuid());
  EXPECT_THROW(CCSVReporter(test.platform, c_stamp).Write(path), CbException);
  EXPECT_EQ(ReadFile(path), before);
  EXPECT_THROW(CCSVReporter(test.platform, c_stamp).Write(folder.filePath("missing/report.csv")), CbException);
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

TEST(ReportScene, ShowsALevelFaceDarkerThanThePaper) {
  EnsureGuiApplication();
  STestPlatform test;
  test.AddModel("1L", {{{-9, -9, 0}, {9, -9, 0}, {0, 9, 0}}, {{0, 1, 2}}}, {20, 20, 5});
  CReport3DScene scene;
  ASSERT_TRUE(scene.RenderPicture(test.platform, test.platform.Layers[0], 400, 300));
  const auto& picture = scene.GetLayerPicture();
  EXPECT_EQ(qGray(picture.image.pixel(picture.farCorner - QPoint(1, 1))), 255);
  EXPECT_LT(qGray(picture.image.pixel(picture.models[0].position)), 230);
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
  EXPECT_THROW(CPDF3DReporter(test.preferences, {}, test.platform, c_stamp).Write(path), CbException);
  EXPECT_EQ(ReadFile(path), before);
}

TEST(PDFReport, FailsWithTheReasonWhenTheModelsCannotBeDrawn) {
  EnsureGuiApplication();
  STestPlatform test;
  test.AddModel("1L", MakeCube(2), {5, 5, 2});
  const QScopedValueRollback<PFNGLLINKPROGRAMPROC> refusingDriver(epoxy_glLinkProgram, [](GLuint) {});
  EXPECT_THAT([&] { CPDF3DReporter(test.preferences, {}, test.platform, c_stamp).Compose(nullptr); },
              testing::ThrowsMessage<CbException>(testing::HasSubstr("refuses the program \"phong\".\nRenderer: ")));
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

/// The streams of the platform's report.
std::vector<QByteArray> WriteReport(const STestPlatform& test, const CPDF3DReporter::Texts& customValues = {}) {
  EnsureGuiApplication();
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");
  EXPECT_TRUE(CPDF3DReporter(test.preferences, customValues, test.platform, c_stamp).Write(path));
  return ReadStreams(ReadFile(path));
}

/// A text box as it is drawn.
struct SText {
  float x, y, size;   // of its lower-left corner and its font
  std::string lines;  // joined by "|"
};

std::vector<SText> FindTexts(const std::vector<QByteArray>& streams) {
  static const QRegularExpression box(R"((\S+) (\S+) cm\n /\S+ (\S+) Tf\n(?s:(.*?))\nET\n)"), line(R"(\((.*)\) Tj)");
  std::vector<SText> texts;
  for (const QByteArray& stream : streams) {
    for (const auto& found : box.globalMatch(QString::fromLatin1(stream))) {
      QStringList lines;
      for (const auto& each : line.globalMatch(found.captured(4))) lines += each.captured(1).replace("\\\\", "\\");
      texts.push_back({found.captured(1).toFloat(), found.captured(2).toFloat(), found.captured(3).toFloat(),
                       lines.join('|').toStdString()});
    }
  }
  return texts;
}

bool IsOnACard(const SText& text) { return text.y > 50 && text.y < 550; }
bool IsInThePicture(const SText& text) { return text.x < 380 && text.y > 550 && text.y < 780; }

TEST(PDFReport, NamesEveryPieceUnderItsNumberInThePicture) {
  STestPlatform test;
  test.preferences.GetOrAddModelDirectory("/any", "{{*}}", "");
  test.AddModel("4711R", MakeCube(2), {40, 5, 2}).Preset = "Soft\\new";
  test.AddModel("4711L", MakeCube(2), {10, 5, 2}).Preset = "Mold";
  test.AddModel("4712", MakeCube(2), {20, 5, 2}).FilePath = "/any/order.stl";
  test.AddModel("", MakeCube(2), {30, 5, 2}).FilePath = "C:\\scans\\4713L.stl";
  test.AddModel("", MakeCube(2), {50, 5, 2}).FilePath = "\\any\\4714.v2.stl";

  std::vector<std::string> cards;
  std::map<float, std::string> numbers;
  for (const SText& text : FindTexts(WriteReport(test, {{"id", "of the platform"}}))) {
    if (IsOnACard(text)) cards.push_back(text.lines);
    if (IsInThePicture(text)) numbers[text.x] = text.lines;
  }
  EXPECT_EQ(cards, (std::vector<std::string>{"3", "Invalid model directory!|4713L.stl", "1", "4711L|Mold", "2", "4712",
                                             "4", "4711R|Soft\\new", "5", "4714.v2"}));
  std::string fromTheLeft;
  for (const auto& [x, number] : numbers) fromTheLeft += number;
  EXPECT_EQ(fromTheLeft, "12345");
}

TEST(PDFReport, JoinsLinkedModelsOfOneLayer) {
  STestPlatform test;
  test.platform.AddLayer(1);
  const auto countLines = [&] {
    return std::ranges::count_if(WriteReport(test), [](const QByteArray& s) { return s.contains(" l\n S\n"); });
  };
  for (size_t i = 0; i < 4; ++i) test.AddModel("1L", MakeCube(2), {10 + 10 * float(i), 5, 2}, i / 3);
  const auto withoutLinks = countLines();
  for (CModel& model : test.platform.Models) {
    for (const CModel& other : test.platform.Models) {
      if (&other != &model) model.LinkedModelUUIDs.Modify().insert(other.UUID);
    }
  }
  EXPECT_EQ(countLines(), withoutLinks + 2) << "two of the three, and none for the one that is alone on its layer";
}

TEST(PDFReport, KeepsCrowdedNumbersApart) {
  STestPlatform test;
  auto& properties = test.platform.Printer.Properties.Modify();
  properties.Set(VNB::PrinterProperties::BuildVolume::Width, 250.f);
  properties.Set(VNB::PrinterProperties::BuildVolume::Depth, 100.f);
  for (int i = 0; i < 125; ++i) test.AddModel("1L", MakeCube(2), {5.f + 10 * (i % 25), 10.f + 20 * (i / 25), 2});
  const std::vector<SText> texts = FindTexts(WriteReport(test));
  const auto left = std::ranges::find(texts, "110", &SText::lines),
             right = std::ranges::find(texts, "115", &SText::lines);
  ASSERT_TRUE(left != texts.end() && right != texts.end() && IsInThePicture(*left) && std::abs(left->y - right->y) < 1);
  const float digit = 0.556f * left->size;
  EXPECT_GT(right->x - left->x, 3.7f * digit) << "three digits and most of a fourth";
}

TEST(PDFReport, ShowsThePaperWhereTheLogoIsTransparent) {
  EnsureGuiApplication();
  STestPlatform test;
  QTemporaryDir folder;
  const QString path = folder.filePath("report.pdf");
  QImage logo(5, 4, QImage::Format_ARGB32);
  logo.fill(Qt::transparent);
  logo.setPixel(4, 3, qRgb(0, 0, 0));
  const QByteArray samples = QByteArray(19 * 3, '\xFF') + QByteArray(3, '\0');
  for (const char* name : {"logo.png", "logo.tiff", "logo@2x.png"}) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(logo.save(folder.filePath(name)));
    CPDF3DReporter reporter(test.preferences, {}, test.platform, c_stamp);
    ASSERT_TRUE(reporter.SetLogo(folder.filePath(name)));
    ASSERT_TRUE(reporter.Write(path));
    EXPECT_EQ(std::ranges::count(ReadStreams(ReadFile(path)), samples), 1);
  }
}

TEST(PDFReport, KeepsLongNamesAboveTheCards) {
  STestPlatform test;
  const QString name = QString("A name that takes more than one line ").repeated(3);
  for (CStateAtom<QString>* text : {&test.platform.Printer.Name, &test.platform.Material.Name,
                                    &test.platform.Material.Color, &test.platform.Material.LotNumber})
    *text = name;

  const std::vector<SText> texts = FindTexts(WriteReport(test));
  EXPECT_EQ(std::ranges::count_if(texts, [](const SText& text) { return text.lines.starts_with("A name"); }), 4);
  EXPECT_TRUE(std::ranges::none_of(texts, IsOnACard));
  const auto platform = std::ranges::find(texts, "Platform 7", &SText::lines);
  ASSERT_NE(platform, texts.end());
  EXPECT_EQ(platform->size, 10) << "short values stay as they are";
}

TEST(PDFReport, LeavesRoomBesideTheWideBarsOfAShortId) {
  STestPlatform test;
  test.platform.Name = "";  // and no barcode
  test.AddModel("1R", MakeCube(2), {5, 5, 2});

  const auto streams = WriteReport(test);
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

TEST(PDFReport, SaysWhereATextIsTooLongForABarcode) {
  const auto findNotes = [](const QString& platformName, const QString& modelName) {
    STestPlatform test;
    test.platform.Name = platformName;
    test.AddModel("1R", MakeCube(2), {5, 5, 2});
    test.AddModel(modelName, MakeCube(2), {15, 5, 2});
    std::string places;
    for (const SText& text : FindTexts(WriteReport(test)))
      if (text.lines.find("too long for a barcode") != std::string::npos) places += IsOnACard(text) ? "card" : "job";
    return places;
  };
  const QString tooLong(70, 'x');
  EXPECT_EQ(findNotes("Platform 7", "2L"), "");
  EXPECT_EQ(findNotes("", "2L"), "");
  EXPECT_EQ(findNotes(tooLong, "2L"), "job");
  EXPECT_EQ(findNotes("Platform 7", tooLong + "L"), "card");
}

}  // namespace
