// The 3D mouse of the system, with the real daemon, to which a pseudo terminal plays a serial device.

#include "interaction/SpaceballDevice.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <array>
#include <cstdlib>
#include <thread>

#include "tests/support/SourceTree.h"
#include "tests/support/Threads.h"
#include "tests/support/WidgetApplication.h"

namespace {

class Spacenav : public WidgetTest {
 protected:
  Spacenav() {
    QDir(folder_.path()).mkdir("run");  // Debian's daemon binds the relative path run/spnav.sock
    qputenv("SPNAV_SOCKET", folder_.filePath("run/spnav.sock").toUtf8());
  }
  ~Spacenav() override {
    SetSpaceballDevice(nullptr);
    KillDaemon();
    answering_ = {};
    ::close(terminal_);
    qunsetenv("SPNAV_SOCKET");
  }

  void StartDaemon(const QString& program) {
    ASSERT_TRUE(grantpt(terminal_) == 0 && unlockpt(terminal_) == 0);
    QFile settings(folder_.filePath("rc"));
    ASSERT_TRUE(settings.open(QIODevice::WriteOnly));
    settings.write(QByteArray("serial = ") + ptsname(terminal_) + "\n");
    settings.close();
    answering_ = std::jthread([this](const std::stop_token& stop) { answer(stop); });
    daemon_.setWorkingDirectory(folder_.path());
    daemon_.start(program, {"-d", "-c", settings.fileName()});
  }
  void KillDaemon() {
    daemon_.kill();
    daemon_.waitForFinished();
  }
  void Report(const std::array<int, 6>& axes) {
    constexpr int c_zero = 0x8000;
    QByteArray report = "d";
    for (const int value : axes) {
      for (const int shift : {12, 8, 4, 0}) report += "0AB3D56GH9:K<MN?"[(value + c_zero) >> shift & 0xF];
    }
    send(report + "\r");
  }
  bool IsDaemonListening() const { return QFile::exists(folder_.filePath("run/spnav.sock")); }

 private:
  void send(const QByteArray& bytes) { EXPECT_EQ(::write(terminal_, bytes.data(), bytes.size()), bytes.size()); }
  /// The daemon asks once for the device's version and waits a quarter of a second, whatever else the test does.
  void answer(const std::stop_token& stop) {
    for (; !stop.stop_requested(); QTest::qSleep(1)) {
      char received[256];
      const ssize_t count = ::read(terminal_, received, sizeof received);
      if (count > 0 && QByteArray(received, count).contains("vQ")) send("v  MAGELLAN  Version 6.60\r");
    }
  }

  QTemporaryDir folder_;
  const int terminal_ = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  QProcess daemon_;
  std::jthread answering_;
};

}  // namespace

TEST_F(Spacenav, WithoutTheDaemonThereIsNoDevice) {
  SpaceballDevice().Open();
  EXPECT_FALSE(SpaceballDevice().IsPresent());
  EXPECT_FALSE(SpaceballDevice().Read());
}

TEST_F(Spacenav, ADeflectionActsByTimeUntilItEndsOrTheDaemonDies) {
  const QString program = InSourceTree("build/tools/usr/bin/spacenavd");
  if (!QFile::exists(program)) GTEST_SKIP() << "scripts/setup --tests brings the daemon";
  StartDaemon(program);
  ISpaceballDevice& device = SpaceballDevice();
  ASSERT_TRUE(ProcessEventsUntil([&] { return IsDaemonListening() && (device.Open(), device.IsPresent()); }));
  EXPECT_FALSE(device.Read());

  Report({100, 200, 300, 40, 50, 60});
  ASSERT_TRUE(ProcessEventsUntil([&] { return device.Read().has_value(); }));
  QElapsedTimer timer;
  timer.start();
  device.Read();
  QTest::qSleep(48);
  const SSpaceballMotion motion = device.Read().value();
  const float reports = motion.translation.x / 100;
  EXPECT_GE(reports, 48 / 16);
  EXPECT_LE(reports, static_cast<float>(timer.elapsed() + 1) / 16);
  EXPECT_LT((motion.translation / reports - CbVector3f{100, 200, -300}).Length(), 0.01);
  EXPECT_LT((motion.rotation / reports - CbVector3f{40, 50, -60}).Length(), 0.01);

  Report({});
  EXPECT_TRUE(ProcessEventsUntil([&] { return !device.Read(); }));

  Report({100});
  ASSERT_TRUE(ProcessEventsUntil([&] { return device.Read().has_value(); }));
  KillDaemon();
  EXPECT_TRUE(ProcessEventsUntil([&] { return !device.IsPresent(); })) << "the event loop alone notices it";
  EXPECT_FALSE(device.Read());
  device.Open();
  EXPECT_FALSE(device.IsPresent());
}
