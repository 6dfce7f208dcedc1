#pragma once

#include <type_traits>
#include <vector>

#include "foundation/base/Exception.h"

class KvObserver;

/// What has happened to an observable. Each class says which messages it sends, and with what data.
enum class EMessage {
  Destroyed = 0,
  Changed = 2,
  Regrouped = 6,  ///< members of a group came, went or changed places
  Resized = 6,    ///< of a control
  Visibility = 7,
  Selection = 8,
  Moved = 9,
  BeforeRender = 10,
  WaitBegun = 11,  ///< the wait cursor is to be shown
  WaitEnded = 12,
  ZOrder = 15,
  SubObjectChanged = 19,  ///< a part of the object, or whether it can be picked
  AttributeVisibility = 20,
  FocusRegion = 21,
  RotationPivot = 22,
};

/// Tells its observers what happens to it.
///
/// Observers are called in the order of their registration. Meanwhile they may register, unregister and destroy
/// themselves, others or the observable: who left is not called any more, who came is called from the next message on.
class KvObservable {
 public:
  KvObservable() = default;
  KvObservable(const KvObservable&) {}                            // a copy starts without observers
  KvObservable& operator=(const KvObservable&) { return *this; }  // and the target keeps its own
  virtual ~KvObservable();                                        // sends message Destroyed

  void NotifyObservers(EMessage message, void* data = nullptr);
  /// Message Destroyed now, from the destructor of a derived class, whose observers want more than its address.
  /// Nothing is sent after it.
  void NotifyDestroyed();

  bool IsObserver(const KvObserver& observer) const;

 private:
  friend class KvObserver;
  static constexpr EMessage c_allMessages{-1};

  struct SRegistration {
    KvObserver* observer;  // null: left while a message was on its way
    EMessage message;
  };
  struct SRound {  // a running notification, innermost first
    SRound* outer;
    bool observableDied = false;
  };

  void add(KvObserver& observer, EMessage message);
  void remove(const KvObserver& observer, EMessage message);
  bool isRegistered(const KvObserver& observer, EMessage message) const;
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

  void Observe(KvObservable& observable);                    // all messages
  void Observe(KvObservable& observable, EMessage message);  // twice counts once
  void Unobserve(KvObservable& observable);
  void Unobserve(KvObservable& observable, EMessage message);
  bool IsObserving(const KvObservable& observable, EMessage message) const;

  /// On message Destroyed only the address of the observable may be used, unless its class calls `NotifyDestroyed`.
  virtual void Update(KvObservable& /*observable*/, EMessage /*message*/, void* /*data*/) {}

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
    if (target_) Observe(observable(), EMessage::Destroyed);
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
  void Update(KvObservable&, EMessage, void*) override { target_ = nullptr; }
  KvObservable& observable() const { return const_cast<std::remove_const_t<T>&>(*target_); }
  T& checked() const {
    if (!target_) throw CbException("The object does not exist any more.");
    return *target_;
  }

  T* target_ = nullptr;
};
