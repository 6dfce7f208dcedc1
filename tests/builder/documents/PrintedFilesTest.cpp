#include "builder/documents/PrintedFiles.h"

#include <utime.h>
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/builder/documents/DocumentsFixture.h"

namespace {

void WriteFile(const QString& path, const QByteArray& content) { KvFileSystem::ReplaceFile(path, content); }

class PrintedFiles : public CDocumentsFixture {
 protected:
  PrintedFiles() { platform.AddLayer(0); }

  /// Puts a model onto the base layer; its file is written first.
  void AddModel(const QString& name) {
    const auto added = platform.AddModel("", EModelSide::Left, "Name", MakeModel(name), "<Default>");
    ASSERT_TRUE(added.model) << added.message.toStdString();
    platform.MoveModelToLayer(added.model->UUID, platform.Layers[0].UUID);
  }
  void Export(const QString& printPath, const QString& separatePath) {
    CProgress progress;
    platform.BringUpToDate();
    EXPECT_TRUE(ExportPlatformFiles(platform, printPath, separatePath, progress));
  }
  void Move(const QString& target) {
    SMovedFiles moved;
    MoveProcessedModelFiles(platform, preferences, GetModelFileStates(platform, preferences), target, moved);
  }
  QStringList ListFiles(const QString& name) const { return QDir(Path(name)).entryList(QDir::Files); }

  CPreferences preferences;
  CPlatform platform;
};

TEST_F(PrintedFiles, MovesPrintedModelsWithoutReplacingAny) {
  for (const char* name : {"a", "b"}) {
    preferences.GetOrAddModelDirectory(Path(name), "{{*}}", "").ReExportModels = true;
  }
  preferences.GetOrAddModelDirectory(Path("fixed"), "{{*}}", "").AllowMoveModelFiles = false;
  for (const char* name : {"a/x.stl", "b/x.stl", "a/x-2.stl", "fixed/y.stl", "elsewhere/z.stl"}) {
    AddModel(name);
  }
  // The designers' files are not ours: their headers tell them apart.
  for (const char* name : {"a/x.stl", "b/x.stl", "a/x-2.stl"}) {
    WriteFile(Path(name), QByteArray(name).leftJustified(80) + Read(Path(name)).mid(80));
  }
  const auto readHeader = [this](const QString& path) { return Read(path).left(80).trimmed(); };
  AddModel("a/waiting.stl");
  platform.MoveModelToLayer(platform.Models[5].UUID, platform.TemporaryLayer.UUID);
  platform.MoveModelToLayer(platform.CloneModel(platform.Models[0].UUID).model->UUID, platform.Layers[0].UUID);

  const QString done = Path("done");
  Move(done);
  EXPECT_EQ(ListFiles("done"), QStringList({"x-2-2.stl", "x-2.stl", "x.stl"}));
  EXPECT_EQ(readHeader(done + "/x.stl"), "a/x.stl");
  EXPECT_EQ(readHeader(done + "/x-2.stl"), "b/x.stl");
  EXPECT_EQ(readHeader(done + "/x-2-2.stl"), "a/x-2.stl");
  EXPECT_EQ(ListFiles("a"), QStringList({"waiting.stl"})) << "it was not printed";
  EXPECT_EQ(ListFiles("fixed"), QStringList({"y.stl"}));
  EXPECT_EQ(ListFiles("elsewhere"), QStringList({"z.stl"}));

  for (int i = 0; i < 2; ++i) {
    ReExportProcessedModelFiles(platform, preferences, done);
    EXPECT_EQ(ListFiles("done").size(), 7) << "a second export replaces those of the first";
    EXPECT_EQ(readHeader(done + "/x.stl"), "a/x.stl") << "the designer's file stays";
  }
}

TEST_F(PrintedFiles, ExportsModelsWithTheirHandedness) {
  // A left ear must never come out as a right one. The corners of this piece have different distances from its middle.
  const Geometry::CTriangulation piece({{0, 0, 0}, {9, 0, 0}, {0, 6, 0}, {1, 1, 4}},
                                       {{0, 1, 2}, {0, 3, 1}, {1, 3, 2}, {2, 3, 0}});
  const auto getHandedness = [](const QString& path) {
    Geometry::CTriangulation mesh;
    EXPECT_TRUE(LoadModelFileDefault(path, mesh).success) << path.toStdString();
    std::vector<CbVector3f> corners(mesh.GetPositions().begin(), mesh.GetPositions().end());
    EXPECT_EQ(corners.size(), 4u);
    corners.resize(4);
    const CbVector3f middle = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25f;
    std::ranges::sort(corners, {}, [&](const CbVector3f& corner) { return (corner - middle).Length(); });
    return Dot(corners[1] - corners[0], Cross(corners[2] - corners[0], corners[3] - corners[0]));
  };
  const QString source = Path("a/x.stl");
  AddModel("a/x.stl");
  SaveModelFileSTL(source, piece);
  QString message;
  ASSERT_TRUE(platform.Models[0].LoadTriangulation(message)) << message.toStdString();
  platform.Models[0].Transformation =
      KvTransformation(CbMatrix4Rf::CreateRotation({1, 2, 3}, 1) * CbMatrix4Rf::CreateTranslation({20, 30, 8}));
  preferences.GetOrAddModelDirectory(Path("a"), "{{*}}", "").ReExportModels = true;

  const Geometry::SBuildVolume volume = platform.Printer.GetBuildVolume();
  for (const char* origin : {"Corner", "Center"}) {
    platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::Export::PositionOfOrigin, origin);
    Export(Path("print.stl"), "");
    ReExportProcessedModelFiles(platform, preferences, Path("done"));
    for (const char* name : {"print.stl", "done/x.stl"}) {
      const QString path = Path(name);
      EXPECT_NEAR(getHandedness(path), getHandedness(source), 0.01f) << name;
      Geometry::CTriangulation mesh;
      LoadModelFileDefault(path, mesh);
      // In the file y points away from the operator, in the program towards him.
      const CbVector3f centre = Geometry::ComputeBoundingBox(mesh).GetCenter();
      const bool isCorner = QString(origin) == "Corner";
      EXPECT_NEAR(centre.x, isCorner ? 20 : 20 - volume.width / 2, 5) << origin << " " << name;
      EXPECT_NEAR(-centre.y, isCorner ? volume.depth - 30 : volume.depth / 2 - 30, 5) << origin << " " << name;
    }
  }
}

TEST_F(PrintedFiles, LeavesNoNewSupportsBesideAnOldPrintFile) {
  AddModel("a/x.stl");
  const QString print = Path("out/print.stl"), separate = Path("out/separate.stl");
  QDir().mkpath(print);  // cannot be replaced, as a file that the printer holds open on a network drive
  EXPECT_THROW(Export(print, separate), CbException);
  EXPECT_EQ(Read(separate), "<missing>");
  WriteFile(separate, "old");
  EXPECT_THROW(Export(print, separate), CbException);
  EXPECT_EQ(Read(separate), "old");
}

TEST_F(PrintedFiles, LeavesNoEmptyFolderBehind) {
  AddModel("a/x.stl");
  Move(Path("done"));
  EXPECT_FALSE(QDir(Path("done")).exists());
}

TEST_F(PrintedFiles, ReportsModelsThatCannotBeWritten) {
  preferences.GetOrAddModelDirectory(Path("a"), "{{*}}", "").ReExportModels = true;
  AddModel("a/x.stl");
  WriteFile(Path("file"), "");
  EXPECT_THROW(Move(Path("file/below")), CbException);
  EXPECT_THROW(ReExportProcessedModelFiles(platform, preferences, Path("file/below")), CbException);
  EXPECT_EQ(ListFiles("a"), QStringList({"x.stl"}));
}

TEST_F(PrintedFiles, RemovesOnlyTheTemporaryFoldersThatWereAbandoned) {
  for (const auto& [name, minutes] : {std::pair{"out/.VNBuilder-killed", 70}, {"out/.VNBuilder-active", 50}}) {
    QDir().mkpath(Path(name));
    const time_t time = QDateTime::currentSecsSinceEpoch() - minutes * 60;
    const utimbuf times{.actime = time, .modtime = time};
    ASSERT_EQ(utime(qPrintable(Path(name)), &times), 0);
  }
  AddModel("a/x.stl");
  Export(Path("out/p.stl"), Path("out/s.stl"));
  EXPECT_EQ(List("out"), ".VNBuilder-active/ p.stl s.stl");
}

}  // namespace
