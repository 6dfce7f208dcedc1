#include "interaction/ViewMode.h"

#include <iostream>

#include "interaction/ViewModeManager.h"

KvViewMode::~KvViewMode() { unregister(); }

void KvViewMode::unregister() {
  if (manager_) manager_->Unregister(*this);
}

bool KvViewMode::IsActive() const { return manager_ && manager_->IsActive(*this); }

KvD3DSceneInteractive* KvViewMode::getAssociatedScene() const { return manager_ ? &manager_->GetScene() : nullptr; }

void KvViewMode::onException(std::exception_ptr exception) {
  try {
    std::rethrow_exception(exception);
  } catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
  } catch (...) {
    std::cerr << "Unknown failure in a view mode.\n";
  }
}
