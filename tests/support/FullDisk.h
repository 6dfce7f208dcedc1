#pragma once

#include <sys/resource.h>

#include <csignal>

/// While it lives, files end after so many bytes, as if the disk were full.
class CFullDisk {
 public:
  /// What the system says then.
  static constexpr char c_reason[] = "File too large";

  explicit CFullDisk(rlim_t bytes) : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit full = {bytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  CFullDisk(const CFullDisk&) = delete;
  ~CFullDisk() {
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  void (*const handler_)(int);
  rlimit before_;
};
