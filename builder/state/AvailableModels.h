#pragma once

#include <QDateTime>
#include <QStringList>
#include <set>
#include <vector>

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"
#include "builder/state/ModelSide.h"

class CModelDirectory;
class CPlaceholders;
class CPreferences;

/// The model files that wait in the model directories, with the operator's filter and selection.
class CAvailableModels : public CStateClass {
 public:
  using CStateClass::CStateClass;

  /// One model file.
  struct SItem {
    QString ID;    ///< what the file title says; may be empty
    QString Name;  ///< the file title
    QString FilePath;
    QDateTime DateModified;
    EModelSide Side = EModelSide::Unknown;
    QString DirectoryPreset;    ///< of the model directory; the list groups by it
    QString Preset;             ///< the one that the model gets
    bool IsMoreMarker = false;  ///< no file, but the "..." that ends a list cut off at its limit
    int Repetition = 0;         ///< how many items before it are the same file, as other directories see it

    /// Tells items apart: the file path, with a number before it for a repetition.
    QString GetKey() const;

    friend CStateHash HashValue(const SItem&);
  };

  CStateAtom<QString> Filter{this};
  CStateAtom<QString> ConfirmedFilter{this};  ///< in barcode mode, when Enter was pressed
  CStateAtom<std::vector<SItem>> Items{this};
  CStateAtom<std::set<QString>> KeysOfSelectedItems{this};
  CStateAtom<std::set<QString>> FilePathsOfSelectedItems{this};  ///< follows the keys
  CStateAtom<std::set<QString>> FilePathsOfInvalidItems{this};   ///< could not be added to a platform
  CStateAtom<CStateValidation> FilterValidation{this};

  bool SetFilter(const QString&);
  void ConfirmFilter();
  void ClearConfirmedFilter();
  void ClearItems();
  void ClearSelection();
  void SelectItem(const QString& key, bool select);
  /// Null when no item has this key.
  const SItem* FindItem(const QString& key) const;

  /// Appends the model files in the folders whose titles contain the filter and match the pattern: at most 200 of a
  /// preset with a filter, else 1000. The marker "..." says that there are more. Files of the wanted id come in any
  /// case.
  void ScanDirectories(const QStringList& folders, const QString& fileTitlePattern, const CPlaceholders&,
                       const QString& directoryPreset, const QString& preset, const QString& wantedId = {});
  /// The same for the folders of a model directory. Its models get "<Default>" unless its preset is among `presets`.
  void ScanModelDirectory(const CModelDirectory&, const CPreferences&, const QStringList& presets);

  /// The items that are added together with this one: all of the same id, or the one alone when it has none.
  /// Every file comes once, if possible as the directory of this item sees it.
  std::vector<SItem> GetLinkedItems(const QString& key) const;
  std::vector<SItem> GetSelectedItems() const;
  /// The linked items of each selected one; every id gives one group.
  std::vector<std::vector<SItem>> GetSelectedItemGroups() const;
};
