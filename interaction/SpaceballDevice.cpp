#include "interaction/SpaceballDevice.h"

#include <sys/socket.h>

#include <QCoreApplication>
#include <QPointer>
#include <QSocketNotifier>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <utility>

// Last: it brings the macros of X11, which break Qt's headers.
#include <spnav.h>

namespace {

using Clock = std::chrono::steady_clock;

/// The daemon only tells when the deflection changes. It counts as one report in each such interval, so that the speed
/// does not depend on the frame rate.
constexpr std::chrono::milliseconds c_reportInterval{16};
/// After a pause of the program the view must not jump.
constexpr std::chrono::milliseconds c_longestStep{250};

CbVector3f ToVector(int x, int y, int z) {
  return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)};
}

/// The 3D mouse behind the daemon spacenavd. Its library has one connection for the process, aborts when it is polled
/// without one, and hangs when it asks a daemon that has died.
class CSpacenavDevice : public ISpaceballDevice {
 public:
  ~CSpacenavDevice() override { close(); }

  void Open() override {
    receive();
    if (!notifier_) connect();
    if (notifier_) lookForDevice();
  }

  bool IsPresent() const override { return isPresent_; }

  std::optional<SSpaceballMotion> Read() override {
    receive();  // with slow pictures the notifier's turn may not have come yet
    if (isAtRest()) return {};
    const Clock::time_point now = Clock::now();
    const Clock::duration elapsed = std::min<Clock::duration>(now - std::exchange(lastRead_, now), c_longestStep);
    const float reports = std::chrono::duration<float>(elapsed) / c_reportInterval;
    return SSpaceballMotion{deflection_.translation * reports, deflection_.rotation * reports};
  }

 private:
  void connect() {
    close();  // the notifier may have gone with an earlier application object
    if (spnav_open() < 0) return;
    notifier_ = new QSocketNotifier(spnav_fd(), QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier_, &QSocketNotifier::activated, [this] { receive(); });
  }

  void close() {
    if (notifier_) {
      notifier_->setEnabled(false);
      std::exchange(notifier_, nullptr)->deleteLater();  // this may run in its signal
    }
    if (spnav_fd() >= 0) spnav_close();
    deflection_ = {};
    isPresent_ = false;
  }

  /// The connection succeeds without a device, too.
  void lookForDevice() {
    deflection_ = {};  // the library drops waiting events when it asks
    isPresent_ = spnav_dev_name(nullptr, 0) > 0;
  }

  void receive() {
    if (!notifier_) return;
    spnav_event event;
    while (!hasDaemonEnded() && spnav_poll_event(&event) != 0) {
      if (event.type == SPNAV_EVENT_DEV && !hasDaemonEnded()) lookForDevice();
      if (event.type != SPNAV_EVENT_MOTION) continue;
      if (isAtRest()) lastRead_ = Clock::now() - c_reportInterval;
      const spnav_event_motion& motion = event.motion;
      deflection_ = {ToVector(motion.x, motion.y, motion.z), ToVector(motion.rx, motion.ry, motion.rz)};
    }
    if (hasDaemonEnded()) close();
  }

  /// The socket then stays readable, without anything to read.
  static bool hasDaemonEnded() {
    char byte;
    const ssize_t count = recv(spnav_fd(), &byte, 1, MSG_PEEK | MSG_DONTWAIT);
    return count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR);
  }

  bool isAtRest() const { return deflection_.translation == CbVector3f{} && deflection_.rotation == CbVector3f{}; }

  QPointer<QSocketNotifier> notifier_;  ///< while it is connected
  bool isPresent_ = false;
  SSpaceballMotion deflection_;
  Clock::time_point lastRead_;
};

std::unique_ptr<ISpaceballDevice> currentDevice;

}  // namespace

ISpaceballDevice& SpaceballDevice() {
  if (!currentDevice) currentDevice = std::make_unique<CSpacenavDevice>();
  return *currentDevice;
}

void SetSpaceballDevice(std::unique_ptr<ISpaceballDevice> device) { currentDevice = std::move(device); }
