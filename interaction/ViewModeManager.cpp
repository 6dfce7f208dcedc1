#include "interaction/ViewModeManager.h"

#include <algorithm>

#include "foundation/base/Exception.h"
#include "interaction/ViewMode.h"

/// An active mode with what it registered for. Every call of a handler holds a reference to it, so that a mode may
/// stop, and even be destroyed, in its own handler.
struct KvViewModeManager::SActive {
  KvViewMode* mode;  // null: stopped
  std::deque<KvMouseButtonRegistration> buttons;
  std::deque<KvMouseMoveRegistration> moves;
  std::deque<KvMouseWheelRegistration> wheels;
  std::deque<KvSpaceballRegistration> spaceballs;
};

namespace {

template <class Handler, class... Arguments>
int Call(const Handler& handler, const Arguments&... arguments) {
  return handler ? handler(arguments...) : 0;
}

}  // namespace

KvViewModeManager::~KvViewModeManager() {
  while (!registered_.empty()) Unregister(*registered_.back());
}

// Modes

int KvViewModeManager::Register(KvViewMode& mode) {
  if (mode.manager_) return 0;
  mode.manager_ = this;
  registered_.push_back(&mode);
  return 1;
}

int KvViewModeManager::Unregister(KvViewMode& mode) {
  if (mode.manager_ != this) return 0;
  Stop(mode);
  if (std::erase(registered_, &mode) > 0) mode.manager_ = nullptr;  // else it is gone: it has destroyed itself
  return 1;
}

int KvViewModeManager::Start(KvViewMode& mode) {
  if (mode.manager_ != this || IsActive(mode) || mode.onInit() == 0) return 0;
  const auto isAskedLater = [&](const ActivePtr& other) { return other->mode->getPriority() <= mode.getPriority(); };
  active_.insert(std::find_if(active_.begin(), active_.end(), isAskedLater), std::make_shared<SActive>(SActive{&mode}));
  mode.registerEventHandlers();
  mode.onSetActive(true);
  return 1;
}

int KvViewModeManager::Stop(KvViewMode& mode) {
  ActivePtr active = find(mode);
  if (!active) return 0;
  if (drag_ && drag_->active == active) {
    BreakDrag();
    active = find(mode);    // its release may have started it anew,
    if (!active) return 1;  // or have stopped or even destroyed it
  }
  active->mode = nullptr;
  std::erase(active_, active);
  mode.onSetActive(false);
  mode.onExit(0);
  return 1;
}

KvViewModeManager::ActivePtr KvViewModeManager::find(const KvViewMode& mode) const {
  const auto found = std::find_if(active_.begin(), active_.end(), [&](const auto& a) { return a->mode == &mode; });
  return found == active_.end() ? nullptr : *found;
}

template <class Registration>
void KvViewModeManager::keep(std::deque<Registration> SActive::* registrations, const Registration& registration) {
  const ActivePtr active = find(registration.mode);
  if (!active) throw CbExceptionPreconditionViolation("Only an active view mode can register for events.");
  (*active.*registrations).push_back(registration);
}

void KvViewModeManager::RegisterEventHandler(const KvMouseButtonRegistration& registration) {
  keep(&SActive::buttons, registration);
}
void KvViewModeManager::RegisterEventHandler(const KvMouseMoveRegistration& registration) {
  keep(&SActive::moves, registration);
}
void KvViewModeManager::RegisterEventHandler(const KvMouseWheelRegistration& registration) {
  keep(&SActive::wheels, registration);
}
void KvViewModeManager::RegisterEventHandler(const KvSpaceballRegistration& registration) {
  keep(&SActive::spaceballs, registration);
}

// Calling handlers

/// What the handler returns; nothing when it threw.
template <class F>
std::optional<int> KvViewModeManager::invoke(const ActivePtr& active, F handler) {
  try {
    return handler();
  } catch (...) {
    if (active->mode) active->mode->onException(std::current_exception());
    return {};
  }
}

/// Calls the registrations of all modes until one returns 1.
template <class Registration, class F>
bool KvViewModeManager::offer(std::deque<Registration> SActive::* registrations, F call) {
  for (const ActivePtr& active : std::vector(active_)) {
    for (const Registration& registration : *active.*registrations) {
      if (!active->mode) break;
      if (invoke(active, [&] { return call(registration); }).value_or(1) != 0) return true;
    }
  }
  return false;
}

bool KvViewModeManager::OnPress(EventManager::SClick click, QPoint point) {
  if (drag_) return true;
  for (const ActivePtr& active : std::vector(active_)) {
    for (const KvMouseButtonRegistration& registration : active->buttons) {
      if (!active->mode) break;
      if (registration.click != click) continue;
      const std::optional<int> used = invoke(active, [&] { return Call(registration.press, point); });
      if (used == 0) continue;
      if (active->mode) drag_ = SDrag{active, &registration, point};
      if (!used) BreakDrag();
      return true;
    }
  }
  return false;
}

bool KvViewModeManager::OnMove(QPoint point) {
  if (!drag_) {
    return offer(&SActive::moves, [&](const auto& registration) { return Call(registration.move, point); });
  }
  drag_->point = point;
  const SDrag drag = *drag_;
  if (!invoke(drag.active, [&] { return Call(drag.registration->move, point); })) BreakDrag();
  return true;
}

bool KvViewModeManager::OnRelease(Qt::MouseButton button, QPoint point) {
  if (!drag_ || drag_->registration->click.button != button) return drag_.has_value();
  const SDrag drag = *std::exchange(drag_, {});
  if (!invoke(drag.active, [&] { return Call(drag.registration->release, point); }) && drag.active->mode) {
    drag.active->mode->onBreak();
  }
  return true;
}

void KvViewModeManager::BreakDrag() {
  if (!drag_) return;
  const SDrag drag = *std::exchange(drag_, {});
  invoke(drag.active, [&] { return Call(drag.registration->release, drag.point); });
  if (drag.active->mode) drag.active->mode->onBreak();
}

void KvViewModeManager::OnEnter(QPoint point) {
  offer(&SActive::moves, [&](const auto& registration) { return Call(registration.enter, point), 0; });
}

void KvViewModeManager::OnLeave(QPoint point) {
  offer(&SActive::moves, [&](const auto& registration) { return Call(registration.leave, point), 0; });
}

bool KvViewModeManager::OnWheel(uint32_t flags, int delta, QPoint point) {
  return offer(&SActive::wheels,
               [&](const auto& registration) { return Call(registration.wheel, flags, delta, point); });
}

bool KvViewModeManager::OnSpaceball(ESpaceballPhase phase, const SSpaceballMotion& motion) {
  return offer(&SActive::spaceballs, [&](const auto& registration) {
    return Call(phase == ESpaceballPhase::Begin  ? registration.begin
                : phase == ESpaceballPhase::Move ? registration.move
                                                 : registration.end,
                motion);
  });
}
