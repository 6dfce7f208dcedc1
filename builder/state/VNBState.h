#pragma once

#include <QUuid>
#include "builder/state/AuxiliaryData.h"
#include "builder/state/AvailableModels.h"
#include "builder/state/BuildFactory.h"
#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "builder/state/Registry.h"
#include "builder/state/SystemVariables.h"

/// All data of the application. Only actions change it.
class CVNBState : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CRegistry Registry{this};
  CSystemVariables SystemVariables{this};
  CPreferences Preferences{this};
  CAvailableModels AvailableModels{this};
  CStateArray<CPlatform> Platforms{this};  ///< in the order they were opened
  CStateAtom<QUuid> ActivePlatformUUID{this};
  CBuildFactory BuildFactory{this};
  CMainGUI MainGUI{this};
  CAuxiliaryData AuxiliaryData{this};

  /// Null when there is none.
  const CPlatform* FindPlatform(const QUuid&) const;
  CPlatform* FindPlatform(const QUuid&);
  const CPlatform* GetActivePlatform() const { return FindPlatform(ActivePlatformUUID); }
  CPlatform* GetActivePlatform() { return FindPlatform(ActivePlatformUUID); }
  const CAuxiliaryPlatformData* FindAuxiliaryPlatformData(const QUuid& platform) const;
  CAuxiliaryPlatformData* FindAuxiliaryPlatformData(const QUuid& platform);

  /// An empty lot number keeps the material's own.
  /// @return the new platform's id; the invalid one on failure, with the reason in `error`
  QUuid NewPlatform(const QString& name, const QString& printer, const QString& material, const QString& lotNumber,
                    QString& error);
  QUuid LoadPlatform(const QString& path, QString& error);
  /// Replaces the file only when the whole document is written; throws the reason otherwise.
  void SavePlatform(const QUuid&, const QString& path);
  /// Its build task ends, too.
  void ClosePlatform(const QUuid&);

  /// Lists the model directories anew, for the active platform.
  void RefreshAvailableModels(bool resetFilter);

  /// On failure the preferences are not what the file says.
  bool LoadPreferences(const QString& path, QString& error);
  /// Replaces the file only when all is written; throws the reason otherwise.
  void SavePreferences(const QString& path);
  bool LoadRegistry();
  bool StoreRegistry();

 private:
  QUuid openPlatform(std::unique_ptr<CPlatform>);
};
