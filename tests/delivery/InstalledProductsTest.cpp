// Both products as their users get them: installed, and moved away from where they were installed.

#include <gmock/gmock.h>

#include <QDir>
#include <QImage>
#include <QProcess>

#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"
#include "tests/delivery/DeliveryFixture.h"
#include "tests/support/SourceTree.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class InstalledProducts : public CDeliveryTest {
 protected:
  void SetUp() override {
    Run(VNB_CMAKE, {"--install", VNB_BUILD_DIR, "--prefix", Path("installed")});
    ASSERT_TRUE(QDir().rename(Path("installed"), Path("prefix")));
  }

  /// What the program printed; it has to succeed.
  std::string Run(const QString& program, const QStringList& arguments = {}) const {
    QProcess process;
    process.setWorkingDirectory(Path({}));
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
};

TEST_F(InstalledProducts, TheProgramAnswersAJob) {
  ExpectOnlyInstalledLibraries(Path("prefix/bin/VNBuilder"));
  const QString programFolder = QFileInfo(Path("prefix/bin/VNBuilder")).canonicalPath();
  const QString data = OptionStore::GetInstalledDataFolder(programFolder);
  EXPECT_TRUE(data.startsWith(Path("prefix")));
  EXPECT_TRUE(QFile::exists(data + "Baseplates/Hex_Pico.stl"));
  EXPECT_TRUE(QFile::exists(FindHelpPage(data, "de", {})));

  PrepareHomeFolder();
  QProcess program;
  program.setProcessChannelMode(QProcess::ForwardedChannels);
  program.start(Path("prefix/bin/VNBuilder"), {"-execute", WriteJob()});
  WaitUntil([&] { return program.waitForFinished(0) || ReadReplies().contains("</erp_link>"); });
  EXPECT_THAT(ReadReplies().toStdString(), HasSubstr("<code>opened</code>"));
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
