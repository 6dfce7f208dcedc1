#include "builder/state/AvailableModels.h"

#include <QFileInfo>

#include "builder/state/ModelFolder.h"
#include "builder/state/Preferences.h"
#include "foundation/base/Text.h"

CStateHash HashValue(const CAvailableModels::SItem& item) {
  return ReactiveState::Combine(item.ID, item.Name, item.FilePath, item.DateModified, item.Side, item.DirectoryPreset,
                                item.Preset, item.IsMoreMarker, item.Repetition);
}

QString CAvailableModels::SItem::GetKey() const {
  return Repetition == 0 ? FilePath : Text("%d:%s", Repetition, FilePath);
}

bool CAvailableModels::SetFilter(const QString& filter) {
  FilterValidation = CStateValidation();
  Filter = filter;
  return true;
}

void CAvailableModels::ConfirmFilter() { ConfirmedFilter = Filter.Get(); }

void CAvailableModels::ClearConfirmedFilter() { ConfirmedFilter = QString(); }

void CAvailableModels::ClearItems() {
  ClearSelection();
  Items = std::vector<SItem>();
}

void CAvailableModels::ClearSelection() {
  KeysOfSelectedItems = std::set<QString>();
  FilePathsOfSelectedItems = std::set<QString>();
}

void CAvailableModels::SelectItem(const QString& key, bool select) {
  const SItem* const item = FindItem(key);
  const QString path = item ? item->FilePath : key;
  if (select) {
    KeysOfSelectedItems.Modify().insert(key);
    FilePathsOfSelectedItems.Modify().insert(path);
    return;
  }
  KeysOfSelectedItems.Modify().erase(key);
  const bool isStillSelected = std::ranges::any_of(Items.Get(), [&](const SItem& other) {
    return other.FilePath == path && KeysOfSelectedItems->contains(other.GetKey());
  });
  if (!isStillSelected) FilePathsOfSelectedItems.Modify().erase(path);
}

const CAvailableModels::SItem* CAvailableModels::FindItem(const QString& key) const {
  const auto item = std::ranges::find(Items.Get(), key, &SItem::GetKey);
  return item == Items->end() ? nullptr : &*item;
}

void CAvailableModels::ScanDirectories(const QStringList& folders, const QString& fileTitlePattern,
                                       const CPlaceholders& placeholders, const QString& directoryPreset,
                                       const QString& preset, const QString& wantedId) {
  std::vector<SItem>& items = Items.Modify();
  const auto isOfPreset = [&](const SItem& item) { return item.Preset == preset; };
  bool isFull = std::ranges::any_of(items, [&](const SItem& item) { return item.IsMoreMarker && isOfPreset(item); });
  if (isFull && wantedId.isEmpty()) return;
  size_t count = std::ranges::count_if(items, isOfPreset);
  const size_t limit = Filter->isEmpty() ? 1000 : 200;
  std::map<QString, int> itemsOfFile;
  for (const SItem& item : items) ++itemsOfFile[item.FilePath];

  CFileTitleMatcher matcher(placeholders, fileTitlePattern);
  for (const QString& folder : folders) {
    for (const SModelFile& file : ListModelFiles(folder)) {
      std::map<QString, QString> values;
      if (!file.title.contains(Filter, Qt::CaseInsensitive) || !matcher.Match(file.title, values)) continue;

      const bool isWanted = !wantedId.isEmpty() && values["id"].compare(wantedId, Qt::CaseInsensitive) == 0;
      if (isFull && !isWanted) continue;
      SItem& item = items.emplace_back();
      item.DirectoryPreset = directoryPreset;
      item.Preset = preset;
      if (!isWanted && ++count > limit) {
        item.Name = "...";
        item.DateModified = QDateTime::currentDateTime();
        item.IsMoreMarker = true;
        if (wantedId.isEmpty()) return;
        isFull = true;
        continue;
      }
      item.ID = values["id"];
      item.Name = file.title;
      item.FilePath = folder + (folder.endsWith('/') ? "" : "/") + file.name;
      item.Repetition = itemsOfFile[item.FilePath]++;
      item.DateModified = QFileInfo(item.FilePath).lastModified();
      item.Side = GetModelSideOfTitle(values["side"]);
    }
  }
}

void CAvailableModels::ScanModelDirectory(const CModelDirectory& directory, const CPreferences& preferences,
                                          const QStringList& presets) {
  const QString& preset = directory.ModelPreset;
  ScanDirectories(preferences.ListFoldersInLocation(directory.Location), directory.FileTitlePattern,
                  preferences.Placeholders, preset, presets.contains(preset) ? preset : GetDefaultPresetName(),
                  preferences.EnableBarcodeMode ? ConfirmedFilter.Get() : QString());
}

std::vector<CAvailableModels::SItem> CAvailableModels::GetLinkedItems(const QString& key) const {
  const SItem* const item = FindItem(key);
  if (!item) return {};
  if (item->ID.isEmpty()) return {*item};
  std::vector<SItem> linked;
  for (const SItem& other : Items.Get()) {
    if (other.ID != item->ID) continue;
    const auto same = std::ranges::find(linked, other.FilePath, &SItem::FilePath);
    if (same == linked.end()) {
      linked.push_back(other);
    } else if (&other == item ||
               (same->DirectoryPreset != item->DirectoryPreset && other.DirectoryPreset == item->DirectoryPreset)) {
      *same = other;
    }
  }
  return linked;
}

std::vector<CAvailableModels::SItem> CAvailableModels::GetSelectedItems() const {
  std::vector<SItem> selected;
  std::ranges::copy_if(Items.Get(), std::back_inserter(selected),
                       [&](const SItem& item) { return KeysOfSelectedItems->contains(item.GetKey()); });
  return selected;
}

std::vector<std::vector<CAvailableModels::SItem>> CAvailableModels::GetSelectedItemGroups() const {
  std::vector<std::vector<SItem>> groups;
  std::set<QString> ids;
  for (const QString& key : KeysOfSelectedItems.Get()) {
    std::vector<SItem> group = GetLinkedItems(key);
    if (group.empty() || (!group[0].ID.isEmpty() && !ids.insert(group[0].ID).second)) continue;
    groups.push_back(std::move(group));
  }
  return groups;
}
