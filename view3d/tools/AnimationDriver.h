#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "view3d/scenegraph/SceneControl.h"

/// Keeps the animations of one scene and steps them. Its owner calls Continue before each frame, on the scene's thread.
///
///     driver.SetScene(scene);
///     driver.AddAnimation(flight);
///     while (driver.Continue()) scene.Render();
///
/// The hooks of an animation may add and terminate animations, their own too. What they add has its first step with
/// the next Continue.
class KvAnimationDriver {
 public:
  /// Before the first animation. The scene must outlive the driver's use.
  void SetScene(KvD3DScene& scene) { scene_ = &scene; }

  /// Nothing happens when it is running already. One with a sync token waits for StartSynchronizedAnimations.
  /// Throws CbExceptionPreconditionViolation without a scene.
  void AddAnimation(std::shared_ptr<KvAnimatedObject> animation);
  /// The same for a control, which stays its parent's: the driver forgets it when it is destroyed.
  void AddAnimation(KvSceneControl& control);
  void StartSynchronizedAnimations(const std::string& token);

  /// One step of all that run, and the wish for a frame. True while any is running or paused.
  bool Continue();
  bool IsIdle() const { return running_.empty(); }            ///< Continue would only ask for a frame
  bool IsAnimating(const KvAnimatedObject& animation) const;  ///< running: neither waiting nor paused
  /// Pauses the running ones of that kind; when there is none, resumes the paused ones.
  void PauseOrResumeAnimation(const CbRTTI& type);

  // These end running animations: where they are, or with jumpToEnd in their final frame.

  void TerminateAnimation(const KvAnimatedObject& animation, bool jumpToEnd);
  void TerminateAnimations(const CbRTTI& type, bool jumpToEnd);
  void TerminateAnimations(uint32_t id, bool jumpToEnd);
  /// Those that call themselves equal to it. Such ones that are still waiting are dropped.
  void TerminateAnimations(const KvAnimatedObject& like, bool jumpToEnd);
  void TerminateAllAnimations();

 private:
  struct SEntry {
    std::shared_ptr<KvAnimatedObject> shared;
    KvObservablePointerWeak<KvSceneControl> control;

    KvAnimatedObject* Get() const { return shared ? shared.get() : control.Get(); }
  };
  /// By the number that an entry got when it came in. A walk goes by numbers, so hooks may change the list under it.
  using List = std::map<uint64_t, SEntry>;
  using Filter = std::function<bool(const KvAnimatedObject&)>;

  void add(const SEntry& entry);
  void start(const SEntry& entry);
  void append(List& list, const SEntry& entry) { list.emplace(nextNumber_++, entry); }
  /// Visits the entries that the list has now and still has when their turn comes. Destroyed controls are dropped.
  void forEach(List& list, const std::function<void(uint64_t number, const SEntry&)>& visit);
  /// Takes each matching entry out of the list before it hands it on.
  void takeEach(List& list, const Filter& matches, const std::function<void(const SEntry&)>& take);
  void terminate(const Filter& matches, bool jumpToEnd);

  KvD3DScene* scene_ = nullptr;
  List running_, waiting_, paused_;
  uint64_t nextNumber_ = 0;
};
