#pragma once

#include <functional>

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/Preferences.h"
#include "builder/state/Registry.h"

/// Edits copies of the preferences and of this computer's settings, which the caller takes when it is confirmed. Two
/// things act at once all the same: resetting the platform counter, and resetting the system location, which restarts
/// the program. The application's state goes on meanwhile, build tasks included.
class CPreferencesSheet : public ReactiveMFC::CPropertySheet {
 public:
  /// `beforeRestart` keeps what the program would keep when it is closed.
  CPreferencesSheet(const CPreferences&, const CRegistry&, std::function<void()> beforeRestart);

  const CPreferences& GetEditedPreferences() const { return preferences_.GetRootState(); }
  const CRegistry& GetEditedRegistry() const { return registry_.GetRootState(); }

 private:
  template <class TPage, class... T>
  void addPage(const QString& caption, const QString& icon, EHelpTopic, T&... arguments);

  CStateManager<CPreferences>& preferences_;
  CStateManager<CRegistry>& registry_;
  const std::function<void()> beforeRestart_;
};
