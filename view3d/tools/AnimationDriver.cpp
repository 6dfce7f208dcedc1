#include "view3d/tools/AnimationDriver.h"

#include <algorithm>
#include <utility>

#include "view3d/render/D3DScene.h"

namespace {

void JumpToEnd(KvAnimatedObject& animation) {
  if (!animation.IsAnimationRunning() && !animation.ContinueAnimation()) return;
  animation.SetAnimationToLastFrame();
  // It also goes on when it is still flying to its start.
  if (animation.ContinueAnimation() && !animation.IsAnimationEndless()) animation.EndAnimation();
}

}  // namespace

void KvAnimationDriver::forEach(List& list, const std::function<void(uint64_t, const SEntry&)>& visit) {
  const uint64_t end = nextNumber_;
  for (auto next = list.begin(); next != list.end() && next->first < end;) {
    const auto [number, entry] = *next;  // a copy keeps the animation alive
    if (entry.Get()) {
      visit(number, entry);
    } else {
      list.erase(number);
    }
    next = list.upper_bound(number);
  }
}

void KvAnimationDriver::takeEach(List& list, const Filter& matches, const std::function<void(const SEntry&)>& take) {
  forEach(list, [&](uint64_t number, const SEntry& entry) {
    if (!matches(*entry.Get())) return;
    list.erase(number);
    take(entry);
  });
}

void KvAnimationDriver::AddAnimation(std::shared_ptr<KvAnimatedObject> animation) {
  add({.shared = std::move(animation)});
}

void KvAnimationDriver::AddAnimation(KvSceneControl& control) { add({.control = &control}); }

void KvAnimationDriver::add(const SEntry& entry) {
  if (!scene_ || !entry.Get()) throw CbExceptionPreconditionViolation("The driver needs a scene and an animation.");
  if (!entry.Get()->IsSynchronized()) {
    start(entry);
  } else if (!IsAnimating(*entry.Get())) {
    append(waiting_, entry);
  }
}

void KvAnimationDriver::start(const SEntry& entry) {
  if (IsAnimating(*entry.Get())) return;
  entry.Get()->InitAnimationObject(*scene_);
  append(running_, entry);
}

void KvAnimationDriver::StartSynchronizedAnimations(const std::string& token) {
  takeEach(
      waiting_, [&](const KvAnimatedObject& each) { return each.GetSyncToken() == token; },
      [&](const SEntry& entry) { start(entry); });
}

bool KvAnimationDriver::Continue() {
  forEach(running_, [&](uint64_t number, const SEntry& entry) {
    if (!entry.Get()->ContinueAnimation()) running_.erase(number);
  });
  std::erase_if(paused_, [](const auto& each) { return !each.second.Get(); });
  if (scene_) scene_->InitiateRendering();
  return !running_.empty() || !paused_.empty();
}

bool KvAnimationDriver::IsAnimating(const KvAnimatedObject& animation) const {
  return std::ranges::any_of(running_, [&](const auto& each) { return each.second.Get() == &animation; });
}

void KvAnimationDriver::PauseOrResumeAnimation(const CbRTTI& type) {
  const auto isOfType = [&](const KvAnimatedObject& each) { return each.GetRTTI().IsKindOf(type); };
  bool hasPaused = false;
  takeEach(running_, isOfType, [&](const SEntry& entry) {
    append(paused_, entry);
    entry.Get()->PauseAnimation();
    hasPaused = true;
  });
  if (!hasPaused) takeEach(paused_, isOfType, [&](const SEntry& entry) { append(running_, entry); });
}

void KvAnimationDriver::terminate(const Filter& matches, bool jumpToEnd) {
  takeEach(running_, matches, [&](const SEntry& entry) {
    if (!jumpToEnd) return entry.Get()->TerminateAnimation();
    JumpToEnd(*entry.Get());
    scene_->InitiateRendering();
  });
}

void KvAnimationDriver::TerminateAnimation(const KvAnimatedObject& animation, bool jumpToEnd) {
  terminate([address = &animation](const KvAnimatedObject& each) { return &each == address; }, jumpToEnd);
}

void KvAnimationDriver::TerminateAnimations(const CbRTTI& type, bool jumpToEnd) {
  terminate([&](const KvAnimatedObject& each) { return each.GetRTTI().IsKindOf(type); }, jumpToEnd);
}

void KvAnimationDriver::TerminateAnimations(uint32_t id, bool jumpToEnd) {
  terminate([&](const KvAnimatedObject& each) { return each.GetAnimationID() == id; }, jumpToEnd);
}

void KvAnimationDriver::TerminateAnimations(const KvAnimatedObject& like, bool jumpToEnd) {
  const KvAnimationDriver keptAlive = *this;  // `like` may be one of those that end
  const auto isAlike = [&](const KvAnimatedObject& each) { return each == like; };
  terminate(isAlike, jumpToEnd);
  takeEach(waiting_, isAlike, [](const SEntry&) {});
}

void KvAnimationDriver::TerminateAllAnimations() {
  terminate([](const KvAnimatedObject&) { return true; }, false);
}
