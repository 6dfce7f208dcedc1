// The real program on a display of its own: what happens when the desktop, a signal or a crash ends it.

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <QDirIterator>
#include <QProcess>
#include <csignal>

#include "tests/delivery/DeliveryFixture.h"
#include "tests/delivery/SessionManager.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Titles of windows, as regular expressions.
constexpr char c_savedWindow[] = "^4711 .ERP-Link", c_unsavedWindow[] = "^4711[*]", c_question[] = "^VNBuilder$";

/// The program has the platform of a job open.
class Desktop : public CDeliveryTest {
 protected:
  void SetUp() override {
    display_.start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp", "-noreset", "-screen", "0", "1024x768x24"});
    while (!display_.canReadLine()) ASSERT_TRUE(display_.waitForReadyRead(-1)) << "scripts/setup --tests brings Xvfb";
    environment_.insert("DISPLAY", ":" + display_.readLine().trimmed());
    environment_.insert("QT_QPA_PLATFORM", "xcb");
    environment_.insert("SESSION_MANAGER", session.GetAddress());

    PrepareHomeFolder();
    program.setProcessEnvironment(environment_);
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.setChildProcessModifier([] {
      const rlimit noCoreFile{};
      setrlimit(RLIMIT_CORE, &noCoreFile);
    });
    program.start(VNB_PROGRAM, {"-execute", WriteJob()});
    ASSERT_TRUE(Wait([&] { return session.HasProgram() && IsShown(c_savedWindow); }));
  }
  ~Desktop() override {
    program.kill();
    program.waitForFinished();
    display_.terminate();  // it removes its socket then
    display_.waitForFinished();
  }

  bool Wait(const std::function<bool()>& isTrue) {
    return WaitUntil([&] {
      session.Serve();
      return isTrue();
    });
  }
  bool WaitForEnd() {
    return Wait([&] { return program.waitForFinished(0) || program.state() == QProcess::NotRunning; });
  }
  bool IsShown(const QString& title) const { return runOnWindow(title, {}); }
  /// Waits for the window, and types into it.
  bool Press(const QString& title, const QStringList& keys) {
    return Wait([&] { return runOnWindow(title, {"windowfocus", "--sync", "%1"}); }) &&
           runTool(QStringList("key") + keys);
  }
  void ChangePlatform() {
    ASSERT_TRUE(Press(c_savedWindow, {"alt+e", "Up", "Up", "Up", "Return"}));  // Edit > Add Layer
    ASSERT_TRUE(Wait([&] { return IsShown(c_unsavedWindow); }));
  }
  void Signal(int signal) const { ::kill(static_cast<pid_t>(program.processId()), signal); }
  QStringList FindFiles(const QString& pattern) const {
    QStringList names;
    for (QDirIterator files(Path({}), {pattern}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
      names << files.nextFileInfo().fileName();
    }
    return names;
  }

  CSessionManager session;
  QProcess program;

 private:
  bool runOnWindow(const QString& title, const QStringList& commands) const {
    return runTool(QStringList{"search", "--onlyvisible", "--name", title} + commands);
  }
  bool runTool(const QStringList& arguments) const {
    QProcess tool;
    tool.setProcessEnvironment(environment_);
    tool.start("xdotool", arguments);
    return tool.waitForFinished() && tool.exitCode() == 0;
  }

  QProcessEnvironment environment_ = QProcessEnvironment::systemEnvironment();
  QProcess display_;
};

TEST_F(Desktop, LoggingOutAsksAboutAnUnsavedPlatformAndCanBeCancelled) {
  const auto hasAnswered = [&] { return session.IsLogoutAllowed().has_value(); };
  session.RequestLogout();
  ASSERT_TRUE(Wait(hasAnswered));
  EXPECT_EQ(session.IsLogoutAllowed(), true);

  ASSERT_NO_FATAL_FAILURE(ChangePlatform()) << "the window stays, since another program may still cancel";
  session.RequestLogout();
  ASSERT_TRUE(Press(c_question, {"Escape"}));
  ASSERT_TRUE(Wait(hasAnswered));
  EXPECT_EQ(session.IsLogoutAllowed(), false);
  EXPECT_THAT(FindFiles("*.vnb"), IsEmpty());

  session.RequestLogout();
  ASSERT_TRUE(Press(c_question, {"alt+y"}));
  ASSERT_TRUE(Wait(hasAnswered));
  EXPECT_EQ(session.IsLogoutAllowed(), true);
  EXPECT_THAT(FindFiles("*.vnb"), ElementsAre("4711.vnb"));
}

TEST_F(Desktop, ASignalToEndAsksAboutAnUnsavedPlatform) {
  ASSERT_NO_FATAL_FAILURE(ChangePlatform());
  Signal(SIGTERM);
  ASSERT_TRUE(Press(c_question, {"alt+y"}));
  ASSERT_TRUE(WaitForEnd());
  EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
  EXPECT_THAT(FindFiles("*.vnb"), ElementsAre("4711.vnb"));
  EXPECT_TRUE(ReadReplies().contains("<code>closed</code>"));
}

TEST_F(Desktop, ACrashIsOfferedForReportingOnce) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "there is no handler under the sanitizers";
#endif
  Signal(SIGSEGV);
  ASSERT_TRUE(WaitForEnd());
  EXPECT_EQ(program.exitStatus(), QProcess::CrashExit);

  constexpr char c_reporter[] = "^Vantrel Builder [0-9]";
  ASSERT_TRUE(Press(c_reporter, {"Escape"}));
  // Under this name the next start does not offer it again.
  EXPECT_TRUE(Wait([&] { return FindFiles("*.dmp") == QStringList("VNBuilder_minidump.dmp"); }));
  EXPECT_TRUE(Wait([&] { return !IsShown(c_reporter); }));
}

}  // namespace
