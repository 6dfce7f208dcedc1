#pragma once

#include "foundation/base/Observable.h"

/// Shows the wait cursor for as long as it lives. Guards nest and may stand on several threads.
class KvWaitCursor {
 public:
  KvWaitCursor();
  ~KvWaitCursor();
  KvWaitCursor(const KvWaitCursor&) = delete;
  KvWaitCursor& operator=(const KvWaitCursor&) = delete;

  static bool IsWaitCursor();

  /// Message WaitBegun when the first guard begins, WaitEnded when the last one ends, on that guard's thread and under
  /// a lock: an observer must not wait for another thread's guard.
  static void AddObserver(KvObserver& observer);
  static void RemoveObserver(KvObserver& observer);
};
