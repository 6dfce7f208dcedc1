#pragma once

#include <type_traits>
#include <vector>

#include "foundation/base/Exception.h"

class KvObserver;

/// Tells its observers what happens to it. Messages are numbers:
/// 0 destroyed, 2 changed, 6 regrouped or resized (data: the group), 7 visibility, 8 selection, 9 moved, 10 about to
/// render, 11 and 12 wait cursor on and off, 15 z-order, 19 sub-object or pickability, 20 visibility of an attribute,
/// 21 focus region, 22 rotation pivot.
///
/// Observers are called in the order of their registration. Meanwhile they may register, unregister and destroy
/// themselves, others or the observable: who left is not called any more, who came is called from the next message on.
class KvObservable {
 public:
  KvObservable() = default;
  KvObservable(const KvObservable&) {}                            // a copy starts without observers
  KvObservable& operator=(const KvObservable&) { return *this; }  // and the target keeps its own
  virtual ~KvObservable();                                        // sends message 0

  void NotifyObservers(int message, void* data = nullptr);
  /// Message 0 now, from the destructor of a derived class, whose observers want more than its address.
  /// Nothing is sent after it.
  void NotifyDestroyed();

  bool IsObserver(const KvObserver& observer) const;

 private:
  friend class KvObserver;
  static constexpr int c_allMessages = -1;

  struct SRegistration {
    KvObserver* observer;  // null: left while a message was on its way
    int message;
  };
  struct SRound {  // a running notification, innermost first
    SRound* outer;
    bool observableDied = false;
  };

  void add(KvObserver& observer, int message);
  void remove(const KvObserver& observer, int message);
  bool isRegistered(const KvObserver& observer, int message) const;
  void endRound(const SRound& round);

  std::vector<SRegistration> registrations_;
  SRound* round_ = nullptr;
  bool destroyed_ = false;
  bool hasGaps_ = false;
};

/// Observes any number of observables until it is destroyed. A copy observes the same things.
class KvObserver {
 public:
  KvObserver() = default;
  KvObserver(const KvObserver& other);
  KvObserver& operator=(const KvObserver& other);
  virtual ~KvObserver();

  void Observe(KvObservable& observable);               // all messages
  void Observe(KvObservable& observable, int message);  // twice counts once
  void Unobserve(KvObservable& observable);
  void Unobserve(KvObservable& observable, int message);
  bool IsObserving(const KvObservable& observable, int message) const;

  /// On message 0 only the address of the observable may be used, unless its class calls `NotifyDestroyed`.
  virtual void Update(KvObservable& /*observable*/, int /*message*/, void* /*data*/) {}

 private:
  friend class KvObservable;
  void observeLike(const KvObserver& other);
  void forget(const KvObservable& observable);
  void unobserveAll();

  std::vector<KvObservable*> observed_;
};

/// A pointer that becomes null when its target is destroyed.
template <class T>
class KvObservablePointerWeak : private KvObserver {
 public:
  KvObservablePointerWeak() = default;
  KvObservablePointerWeak(T* target) { *this = target; }
  KvObservablePointerWeak& operator=(T* target) {
    if (target == target_) return *this;
    if (target_) Unobserve(observable());
    target_ = target;
    if (target_) Observe(observable(), 0);
    return *this;
  }

  T* Get() const { return target_; }
  explicit operator bool() const { return target_ != nullptr; }
  T& operator*() const { return checked(); }
  T* operator->() const { return &checked(); }
  friend bool operator==(const KvObservablePointerWeak& a, const T* b) { return a.target_ == b; }
  friend bool operator==(const KvObservablePointerWeak& a, const KvObservablePointerWeak& b) {
    return a.target_ == b.target_;
  }

 private:
  void Update(KvObservable&, int, void*) override { target_ = nullptr; }
  KvObservable& observable() const { return const_cast<std::remove_const_t<T>&>(*target_); }
  T& checked() const {
    if (!target_) throw CbException("The object does not exist any more.");
    return *target_;
  }

  T* target_ = nullptr;
};
