// Both products as their users get them: installed, and moved away from where they were installed.

#include <gmock/gmock.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>

#include "builder/state/DataDirectory.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBState.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"
#include "tests/support/SourceTree.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr std::chrono::minutes c_patience{2};
constexpr int c_pollMilliseconds = 50;

std::string ReadFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : std::string();
}

class InstalledProducts : public testing::Test {
 protected:
  void SetUp() override {
    qputenv("XDG_CONFIG_HOME", Path("config").toUtf8());
    qputenv("XDG_DATA_HOME", Path("data").toUtf8());
    Run(VNB_CMAKE, {"--install", VNB_BUILD_DIR, "--prefix", Path("installed")});
    ASSERT_TRUE(QDir().rename(Path("installed"), Path("prefix")));
  }

  QString Path(const QString& name) const { return folder_.filePath(name); }

  /// What the program printed; it has to succeed.
  std::string Run(const QString& program, const QStringList& arguments = {}) const {
    QProcess process;
    process.setWorkingDirectory(folder_.path());
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, arguments);
    const bool hasEnded = process.waitForFinished(-1) && process.exitStatus() == QProcess::NormalExit;
    const std::string output = process.readAll().toStdString();
    EXPECT_TRUE(hasEnded && process.exitCode() == 0) << program.toStdString() << "\n" << output;
    return output;
  }

  void ExpectOnlyInstalledLibraries(const QString& program) const {
    const std::string libraries = Run("ldd", {QFileInfo(program).canonicalFilePath()});
    EXPECT_THAT(libraries, HasSubstr("libKv3DView.so.6 => " + Path("prefix").toStdString()));
    EXPECT_THAT(libraries, Not(HasSubstr(VNB_BUILD_DIR)));
    EXPECT_THAT(libraries, Not(HasSubstr("not found")));
  }

  /// What the first start leaves behind: a data directory with preferences and a printer.
  void PrepareHomeFolder() const {
    CVNBState state;
    state.Registry.DataPath = Path(c_dataDirectoryName);
    state.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::InputSupport::SpaceballEnabled, false);
    state.StoreRegistry();
    FillPredefinedPrinterTable(state.Preferences);
    state.Preferences.GetOrAddPrinter("MAX") =
        *state.Preferences.FindPredefinedPrinterCompany("Asiga")->FindPrinter("MAX");
    state.Preferences.DefaultPrinter = "MAX";
    const QString preferences = GetDefaultPreferencesFilePath(state.Registry.DataPath);
    QDir().mkpath(QFileInfo(preferences).path());
    state.SavePreferences(preferences);
    ASSERT_TRUE(QFile::exists(preferences));
  }

 private:
  QTemporaryDir folder_;
};

TEST_F(InstalledProducts, TheProgramAnswersAJob) {
  ExpectOnlyInstalledLibraries(Path("prefix/bin/VNBuilder"));
  const QString programFolder = QFileInfo(Path("prefix/bin/VNBuilder")).canonicalPath();
  const QString data = OptionStore::GetInstalledDataFolder(programFolder);
  EXPECT_TRUE(data.startsWith(Path("prefix")));
  EXPECT_TRUE(QFile::exists(data + "Baseplates/Hex_Pico.stl"));
  EXPECT_TRUE(QFile::exists(FindHelpPage(data, "de", {})));

  PrepareHomeFolder();
  KvFileSystem::ReplaceFile(Path("job.xml"),
                            "<erp_link version='6.0'><messages><message_start_building><id>4711</id>"
                            "<printer><name>MAX</name></printer><material><name/><lot_number/></material>"
                            "<response_channel><file>" +
                                Path("replies.xml").toUtf8() +
                                "</file></response_channel>"
                                "</message_start_building></messages></erp_link>");
  QProcess program;
  program.setProcessChannelMode(QProcess::ForwardedChannels);
  program.start(Path("prefix/bin/VNBuilder"), {"-execute", Path("job.xml")});
  const QDeadlineTimer deadline(c_patience);
  while (!program.waitForFinished(c_pollMilliseconds) && !deadline.hasExpired()) {
    if (ReadFile(Path("replies.xml")).find("</erp_link>") != std::string::npos) break;
  }
  EXPECT_THAT(ReadFile(Path("replies.xml")), HasSubstr("<code>opened</code>"));
  EXPECT_EQ(program.state(), QProcess::Running) << "it waits for the operator";
  program.kill();
  program.waitForFinished();
}

TEST_F(InstalledProducts, AnotherProjectDrawsWithTheLibrary) {
  Run(VNB_CMAKE, {"-G", "Ninja", "-S", InSourceTree("examples/own_project"), "-B", "own",
                  "-DCMAKE_PREFIX_PATH=" + Path("prefix"), "-DCMAKE_CXX_FLAGS=" VNB_SANITIZERS});
  EXPECT_THAT(Run(VNB_CMAKE, {"--build", "own", "--verbose"}), Not(HasSubstr("-Wall")));
  ExpectOnlyInstalledLibraries(Path("own/draw_ball"));

  Run(Path("own/draw_ball"));
  const QImage ball(Path("ball.png"));
  ASSERT_EQ(ball.size(), QSize(320, 240));
  EXPECT_EQ(ball.pixelColor(0, 0), Qt::white);
  EXPECT_NEAR(ball.pixelColor(140, 100).hue(), QColor("gold").hue(), 5);

  Run(Path("own/view_model"),
      {InSourceTree("data/Examples/Modeling Output/Example_MoldL.stl"), "--picture", "mold.png"});
  EXPECT_FALSE(QImage(Path("mold.png")).allGray());
}

}  // namespace
