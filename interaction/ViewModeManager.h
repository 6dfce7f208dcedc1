#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "interaction/EventManager.h"

class KvD3DSceneInteractive;
class KvViewMode;

/// The view modes of one scene, and the routing of input to them.
///
/// A press is offered to the active modes: higher priority first, among equals the one started last. The first handler
/// that returns 1 owns the drag and alone gets its moves and its release; other buttons are ignored meanwhile. An
/// interrupted drag is released at its last point, then the mode's onBreak is called. Handlers may start, stop and
/// destroy modes. What they throw goes to the mode's onException and ends its drag.
class KvViewModeManager {
 public:
  explicit KvViewModeManager(KvD3DSceneInteractive& scene) : scene_(scene) {}
  ~KvViewModeManager();
  KvViewModeManager(const KvViewModeManager&) = delete;
  KvViewModeManager& operator=(const KvViewModeManager&) = delete;

  KvD3DSceneInteractive& GetScene() const { return scene_; }

  // These return 1 when it is done, 0 when there was nothing to do

  int Register(KvViewMode& mode);  ///< only links the two: constructors may call it
  int Unregister(KvViewMode& mode);
  int Start(KvViewMode& mode);  ///< calls onInit, registerEventHandlers, onSetActive(true)
  int Stop(KvViewMode& mode);   ///< ends its drag, then calls onSetActive(false) and onExit(0)
  bool IsActive(const KvViewMode& mode) const { return find(mode) != nullptr; }

  /// Kept until the mode stops; to be called from its registerEventHandlers or later.
  void RegisterEventHandler(const KvMouseButtonRegistration& registration);
  void RegisterEventHandler(const KvMouseMoveRegistration& registration);
  void RegisterEventHandler(const KvMouseWheelRegistration& registration);
  void RegisterEventHandler(const KvSpaceballRegistration& registration);

  // Input, as the scene hands it on. True when a mode used it

  bool OnPress(EventManager::SClick click, QPoint point);
  bool OnMove(QPoint point);  ///< of a drag, or without a button
  bool OnRelease(Qt::MouseButton button, QPoint point);
  void OnEnter(QPoint point);
  void OnLeave(QPoint point);
  bool OnWheel(uint32_t flags, int delta, QPoint point);
  enum class ESpaceballPhase { Begin, Move, End };
  bool OnSpaceball(ESpaceballPhase phase, const SSpaceballMotion& motion);

  bool IsDragging() const { return drag_.has_value(); }
  void BreakDrag();

 private:
  struct SActive;
  using ActivePtr = std::shared_ptr<SActive>;
  struct SDrag {
    ActivePtr active;
    const KvMouseButtonRegistration* registration;
    QPoint point;
  };

  ActivePtr find(const KvViewMode& mode) const;
  template <class Registration>
  void keep(std::deque<Registration> SActive::* registrations, const Registration& registration);
  template <class Registration, class F>
  bool offer(std::deque<Registration> SActive::* registrations, F call);
  template <class F>
  static std::optional<int> invoke(const ActivePtr& active, F handler);

  KvD3DSceneInteractive& scene_;
  std::vector<KvViewMode*> registered_;
  std::vector<ActivePtr> active_;  ///< in the order in which they are asked
  std::optional<SDrag> drag_;
};
