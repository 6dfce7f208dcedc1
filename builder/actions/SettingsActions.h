#pragma once

#include <memory>

#include "builder/framework/PropletData.h"

class CPreferences;
class CRegistry;
class CVNBState;

/// Only the given keys change. The settings are stored at once.
struct CSetLocalSettingsAction {
  vns::KvPropletData settings;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Only the given keys change.
struct CSetMainGUISettingsAction {
  vns::KvPropletData settings;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Replaces the preferences by an edited copy and stores them. The task of a deleted template ends; its document
/// stays open.
struct CSetPreferencesAction {
  explicit CSetPreferencesAction(const CPreferences&);

  std::shared_ptr<const CPreferences> preferences;

  void Execute(CVNBState&) const;
};

/// Replaces the registry state by an edited copy and stores it, when it differs.
struct CSetRegistryAction {
  explicit CSetRegistryAction(const CRegistry&);

  std::shared_ptr<const CRegistry> registry;

  void Execute(CVNBState&) const;
};

/// Forgets where the data directory is and starts the program again, which then asks for it. This one ends at once:
/// documents are to be closed before.
struct CResetDataPathAction {
  void Execute(CVNBState&) const;
};

struct CSetPlatformCounterAction {
  unsigned counter;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Reads the counter from its file.
struct CRefreshPlatformCounterAction {
  void Execute(CVNBState&) const;
};
