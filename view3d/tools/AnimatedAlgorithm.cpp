#include "view3d/tools/AnimatedAlgorithm.h"

#include <sys/resource.h>
#include <unistd.h>

#include <QScopeGuard>
#include <algorithm>
#include <exception>
#include <functional>
#include <mutex>
#include <optional>
#include <semaphore>
#include <string>
#include <system_error>
#include <thread>
#include <utility>

const CbRTTI KvAnimatedAlgorithm::RTTI{"KvAnimatedAlgorithm", {&KvAnimationBase::RTTI}};

namespace {

constexpr const char* c_computationFailed = "The computation failed.";

}  // namespace

/// A thread that does the work once.
class KvAnimatedAlgorithm::CWorker {
 public:
  /// Returns when the thread runs.
  explicit CWorker(std::function<bool()> work) try : thread_([this, work = std::move(work)] { run(work); }) {
    started_.acquire();
  } catch (const std::system_error& failure) {
    throw CbException(std::string("The computation could not be started: ") + failure.what());
  }

  /// Waits for the end. The reason when the work failed.
  std::optional<std::string> Join() {
    if (thread_.joinable()) thread_.join();
    return failure_;
  }

  EPriority GetPriority() const { return priority_; }
  void ChangePriority(int32_t steps) {
    constexpr int32_t c_nicenessPerRung = -6;  // the ladder spans nearly all of the system's -20 to 19
    const int32_t rung = std::clamp(static_cast<int32_t>(priority_) + steps, static_cast<int32_t>(EPriority::Idle),
                                    static_cast<int32_t>(EPriority::TimeCritical));
    if (std::exchange(priority_, static_cast<EPriority>(rung)) == static_cast<EPriority>(rung)) return;
    const std::scoped_lock lock(mutex_);
    if (systemId_) setpriority(PRIO_PROCESS, static_cast<id_t>(*systemId_), normalNiceness_ + rung * c_nicenessPerRung);
  }

 private:
  void run(const std::function<bool()>& work) {
    setSystemId(gettid());
    started_.release();
    try {
      if (!work()) failure_ = c_computationFailed;
    } catch (const std::exception& failure) {
      failure_ = failure.what();
    } catch (...) {
      failure_ = c_computationFailed;
    }
    setSystemId(std::nullopt);  // the system may give it to another thread
  }
  void setSystemId(std::optional<pid_t> id) {
    const std::scoped_lock lock(mutex_);
    systemId_ = id;
  }

  EPriority priority_ = EPriority::Normal;
  const int normalNiceness_ = getpriority(PRIO_PROCESS, 0);  // a thread starts with that of its creator
  std::optional<std::string> failure_;
  std::mutex mutex_;
  std::optional<pid_t> systemId_;
  std::binary_semaphore started_{0};
  std::jthread thread_;  // the last member: it uses the others until it is joined
};

KvAnimatedAlgorithm::KvAnimatedAlgorithm() = default;
KvAnimatedAlgorithm::~KvAnimatedAlgorithm() = default;

bool KvAnimatedAlgorithm::Wait() { return !worker_ || !worker_->Join(); }

void KvAnimatedAlgorithm::compute() {
  Wait();
  if (!animationEnabled_) {
    if (!computeAlgorithm()) throw CbException(c_computationFailed);
    return;
  }
  prepareAnimation();
  worker_ = std::make_unique<CWorker>([this] { return computeAlgorithm(); });
  worker_->ChangePriority(std::exchange(pendingSteps_, 0));
  if (mode_ != EMode::Wait) return;

  const auto joinAndDrop = qScopeGuard([this] { worker_.reset(); });  // also when the animation throws
  const bool hasPlayed = runAnimation();
  if (const auto failure = worker_->Join()) throw CbException(*failure);
  if (!hasPlayed) throw CbException("The animation failed.");
}

KvAnimatedAlgorithm::EPriority KvAnimatedAlgorithm::GetPriority() const {
  return worker_ ? worker_->GetPriority() : EPriority::Normal;
}

void KvAnimatedAlgorithm::changePriority(int32_t steps) {
  if (worker_) {
    worker_->ChangePriority(steps);
  } else {
    pendingSteps_ += steps;
  }
}
