#pragma once

#include <functional>

#include "builder/reactivemfc/PropletGridPage.h"

class CPreferences;
class CRegistry;

// The pages of the preferences that consist of single values.

class CLocalSettingsPreferencesPage : public ReactiveMFC::CPropletGridPage {
 public:
  explicit CLocalSettingsPreferencesPage(CStateManager<CRegistry>&);
};

/// Shows where the data directory is. Giving it up restarts the program, and is refused while a document is open.
class CSystemSettingsPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  CSystemSettingsPreferencesPage(CStateManager<CRegistry>&, const std::function<void()>& beforeRestart);
};

/// Defaults and switches, and the application's platform counter.
class CWorkflowPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  explicit CWorkflowPreferencesPage(CStateManager<CPreferences>&);
};

class CColorSettingsPreferencesPage : public ReactiveMFC::CPropletGridPage {
 public:
  explicit CColorSettingsPreferencesPage(CStateManager<CPreferences>&);
};

/// Placeholders and the ERP link.
class CMiscellaneousPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  explicit CMiscellaneousPreferencesPage(CStateManager<CPreferences>&);
};
