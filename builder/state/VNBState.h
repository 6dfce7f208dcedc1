#pragma once

#include <QUuid>
#include "builder/state/AuxiliaryData.h"
#include "builder/state/AvailableModels.h"
#include "builder/state/BuildFactory.h"
#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "builder/state/Registry.h"
#include "builder/state/SystemVariables.h"

class CProgress;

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
  /// Replaces the file only when the whole document is written.
  bool SavePlatform(const QUuid&, const QString& path, QString& error);
  /// Its build task ends, too.
  void ClosePlatform(const QUuid&);

  /// Writes what is printed as STL; baseplates, columns, labels and supports go into a file of their own when
  /// `separatePath` is not empty. Both files are complete before the first one takes its place.
  /// @return false when it failed or was cancelled; all is as before then
  bool ExportPlatformFiles(const QUuid&, const QString& platformPath, const QString& separatePath,
                           CProgress* progress = nullptr);
  /// Move the source files of the printed models to a folder, or write the models there as they are placed: both where
  /// the model directory allows it. A designer's file is never replaced: a second "a.stl" becomes "a-2.stl".
  /// @param changedFiles gets those that stay because they hold another model by now, which is not printed yet
  /// @return false when any model failed; the others are done all the same
  bool MoveProcessedModelFiles(const QUuid&, const QString& folder, QStringList* changedFiles = nullptr) const;
  bool ReExportProcessedModelFiles(const QUuid&, const QString& folder) const;

  /// Lists the model directories anew, for the active platform.
  void RefreshAvailableModels(bool resetFilter);

  /// On failure the preferences are not what the file says.
  bool LoadPreferences(const QString& path, QString& error);
  /// Replaces the file only when all is written.
  bool SavePreferences(const QString& path);
  bool LoadRegistry();
  bool StoreRegistry();

 private:
  QUuid openPlatform(std::unique_ptr<CPlatform>);
  std::vector<const CModel*> getProcessedModels(const CPlatform&,
                                                const CStateAtom<bool> CModelDirectory::*isAllowed) const;
};
