#include <gmock/gmock.h>

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <nlohmann/json.hpp>

#include "builder/geometry/ModelFile.h"
#include "foundation/base/FileSystem.h"
#include "tests/support/Meshes.h"

namespace {

using testing::HasSubstr;

/// The program as its callers see it, with the models 1L and 1R at hand and a home folder of its own.
class PreparePlatform : public testing::Test {
 protected:
  PreparePlatform() {
    for (const char* name : {"1L.stl", "1R.stl"}) MakeModel(name, {8, 6, 4});
  }

  void MakeModel(const QString& name, CbVector3f size) const {
    SaveModelFileSTL(folder.filePath(name), TestMeshes::MakeBox({0, 0, 0}, size));
  }
  /// @return the exit code
  int Run(const QStringList& arguments) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("XDG_CONFIG_HOME", folder.filePath("config"));
    QProcess program;
    program.setProcessEnvironment(environment);
    program.setWorkingDirectory(folder.path());
    program.start(VNB_PREPARE_PLATFORM, arguments);
    EXPECT_TRUE(program.waitForFinished(-1) && program.exitStatus() == QProcess::NormalExit);
    answer = nlohmann::json::parse(program.readAllStandardOutput().toStdString(), nullptr, false);
    errors = program.readAllStandardError().toStdString();
    return program.exitCode();
  }
  std::string List(const QString& name) const {
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot;
    return QDir(folder.filePath(name)).entryList(all).join(' ').toStdString();
  }
  QByteArray Read(const QString& name) const {
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name.toStdString();
    return file.readAll();
  }

  QTemporaryDir folder;
  nlohmann::json answer;
  std::string errors;
};

TEST_F(PreparePlatform, WritesAllResultsAndExportsItsDocumentAgain) {
  ASSERT_EQ(Run({"--out", "first", "--name", "Monday", "1L.stl", "1R.stl"}), 0) << errors;
  EXPECT_EQ(answer["name"], "Monday");
  EXPECT_EQ(answer["placed"], 2);
  EXPECT_EQ(List("first"), "Monday.csv Monday.pdf Monday.stl Monday.vnb");

  ASSERT_EQ(Run({"--out", "again", "first/Monday.vnb"}), 0) << errors;
  EXPECT_TRUE(Read("again/Monday.stl") == Read("first/Monday.stl"));

  ASSERT_EQ(Run({"--out", "split", "--set", "VNB.PrinterProperties.Export.SplitComponents=true", "first/Monday.vnb"}),
            0)
      << errors;
  EXPECT_EQ(List("split"), "Monday.csv Monday.pdf Monday.stl Monday.vnb MondaySeparateComponent.stl");
  EXPECT_EQ(List("config"), "");
}

TEST_F(PreparePlatform, NotesInItsDocumentWhatIsPrinted) {
  ASSERT_EQ(Run({"--out", "first", "1L.stl"}), 0) << errors;
  QFile::remove(folder.filePath("1L.stl"));
  EXPECT_EQ(Run({"--out", "again", "first/Platform.vnb", "1R.stl"}), 0) << errors;
}

TEST_F(PreparePlatform, NamesWhatIsLeftOutAndGoesOn) {
  MakeModel("hugeL.stl", {200, 200, 200});
  KvFileSystem::ReplaceFile(folder.filePath("damagedR.stl"), "no model");
  EXPECT_EQ(Run({"--out", "out", "hugeL.stl", "damagedR.stl", "1L.stl"}), 1);
  EXPECT_THAT(errors, HasSubstr("'hugeL' does not fit"));
  EXPECT_THAT(errors, HasSubstr("'damagedR' could not be added"));
  EXPECT_EQ(answer["models"], 2);
  EXPECT_EQ(answer["placed"], 1);
  EXPECT_EQ(answer["layers"], 1);
  EXPECT_EQ(List("out"), "Platform.csv Platform.pdf Platform.stl Platform.vnb");
}

TEST_F(PreparePlatform, NamesWhatWillNotPrintAndWritesItsFiles) {
  EXPECT_EQ(Run({"--out", "out", "--set", "VNB.ModelProperties.Supports.Type=None", "1L.stl"}), 1);
  EXPECT_THAT(errors, HasSubstr("Standing on nothing:\n• '1L'\n"));
  EXPECT_EQ(List("out"), "Platform.csv Platform.pdf Platform.stl Platform.vnb");
}

TEST_F(PreparePlatform, GuessesNoSetting) {
  for (const char* setting :
       {"VNB.LayerProperties.Nesting.Distance=1", "VNB.LayerProperties.Baseplate.Type=Gold",
        "VNB.LayerProperties.Nesting.MinimumDistance=1,5", "VNB.ModelProperties.Orientation.VerticalOffset=high",
        "VNB.LayerProperties.Columns.CountAlongWidth=2.5", "VNB.PrinterProperties.Export.SplitComponents=yes"}) {
    EXPECT_EQ(Run({"--out", "out", "--set", setting, "1L.stl"}), 1) << setting;
    EXPECT_THAT(errors, HasSubstr(QString(setting).section('=', 0, 0).toStdString()));
  }
  EXPECT_EQ(List("out"), "");
}

}  // namespace
