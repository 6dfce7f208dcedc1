#include "foundation/base/Observable.h"

#include <algorithm>

// GCC 14 overlooks that a round leaves the observable before it ends, unless the observable has died.
#pragma GCC diagnostic ignored "-Wdangling-pointer"

KvObservable::~KvObservable() {
  NotifyDestroyed();
  for (SRound* round = round_; round; round = round->outer) round->observableDied = true;
  for (const SRegistration& registration : registrations_) {
    if (registration.observer) registration.observer->forget(*this);
  }
}

void KvObservable::NotifyObservers(EMessage message, void* data) {
  if (message == EMessage::Destroyed) return NotifyDestroyed();
  if (destroyed_ || registrations_.empty()) return;

  SRound round{round_};
  round_ = &round;
  struct SEnd {
    KvObservable* observable;
    const SRound& round;
    ~SEnd() {
      if (!round.observableDied) observable->endRound(round);
    }
  } end{this, round};

  const size_t count = registrations_.size();
  for (size_t i = 0; i < count; ++i) {
    const SRegistration registration = registrations_[i];
    if (!registration.observer) continue;
    if (registration.message != message && registration.message != c_allMessages) continue;
    registration.observer->Update(*this, message, data);
    if (round.observableDied) return;
  }
}

void KvObservable::NotifyDestroyed() {
  if (destroyed_) return;
  destroyed_ = true;

  SRound round{round_};
  round_ = &round;
  const size_t count = registrations_.size();
  for (size_t i = 0; i < count; ++i) {
    const SRegistration registration = registrations_[i];
    if (!registration.observer ||
        (registration.message != EMessage::Destroyed && registration.message != c_allMessages))
      continue;
    try {
      registration.observer->Update(*this, EMessage::Destroyed, nullptr);
    } catch (...) {
      // Destructors call this: the others must learn of the end all the same.
    }
    if (round.observableDied) return;
  }
  endRound(round);
}

bool KvObservable::IsObserver(const KvObserver& observer) const {
  return std::any_of(registrations_.begin(), registrations_.end(),
                     [&](const SRegistration& registration) { return registration.observer == &observer; });
}

void KvObservable::endRound(const SRound& round) {
  round_ = round.outer;
  if (round_ || !hasGaps_) return;
  std::erase_if(registrations_, [](const SRegistration& registration) { return !registration.observer; });
  hasGaps_ = false;
}

bool KvObservable::isRegistered(const KvObserver& observer, EMessage message) const {
  return std::any_of(registrations_.begin(), registrations_.end(), [&](const SRegistration& registration) {
    return registration.observer == &observer &&
           (registration.message == message || registration.message == c_allMessages);
  });
}

void KvObservable::add(KvObserver& observer, EMessage message) {
  if (isRegistered(observer, message)) return;
  if (message == c_allMessages) remove(observer, c_allMessages);  // they are part of all messages
  registrations_.push_back({&observer, message});
}

// All messages: whatever the observer is registered for.
void KvObservable::remove(const KvObserver& observer, EMessage message) {
  const auto leaves = [&](const SRegistration& registration) {
    return registration.observer == &observer && (message == c_allMessages || registration.message == message);
  };
  if (!round_) {
    std::erase_if(registrations_, leaves);
    return;
  }
  for (SRegistration& registration : registrations_) {
    if (leaves(registration)) {
      registration.observer = nullptr;
      hasGaps_ = true;
    }
  }
}

KvObserver::KvObserver(const KvObserver& other) { observeLike(other); }

KvObserver& KvObserver::operator=(const KvObserver& other) {
  if (this == &other) return *this;
  unobserveAll();
  observeLike(other);
  return *this;
}

KvObserver::~KvObserver() { unobserveAll(); }

void KvObserver::Observe(KvObservable& observable) { Observe(observable, KvObservable::c_allMessages); }

void KvObserver::Observe(KvObservable& observable, EMessage message) {
  observable.add(*this, message);
  if (std::find(observed_.rbegin(), observed_.rend(), &observable) == observed_.rend())
    observed_.push_back(&observable);
}

void KvObserver::Unobserve(KvObservable& observable) {
  observable.remove(*this, KvObservable::c_allMessages);
  forget(observable);
}

void KvObserver::Unobserve(KvObservable& observable, EMessage message) {
  observable.remove(*this, message);
  if (!observable.IsObserver(*this)) forget(observable);
}

bool KvObserver::IsObserving(const KvObservable& observable, EMessage message) const {
  return observable.isRegistered(*this, message);
}

void KvObserver::observeLike(const KvObserver& other) {
  for (KvObservable* observable : other.observed_) {
    const auto registrations = observable->registrations_;
    for (const auto& registration : registrations) {
      if (registration.observer == &other) Observe(*observable, registration.message);
    }
  }
}

void KvObserver::forget(const KvObservable& observable) {
  const auto entry = std::find(observed_.rbegin(), observed_.rend(), &observable);
  if (entry != observed_.rend()) observed_.erase(std::next(entry).base());
}

void KvObserver::unobserveAll() {
  for (KvObservable* observable : observed_) observable->remove(*this, KvObservable::c_allMessages);
  observed_.clear();
}
