#include "builder/state/AvailableModels.h"

#include <QFileInfo>

#include "builder/state/ModelFolder.h"
#include "builder/state/Preferences.h"

CStateHash HashValue(const CAvailableModels::SItem& item) {
  return ReactiveState::Combine(item.ID, item.Name, item.FilePath, item.DateModified, item.Side, item.DirectoryPreset,
                                item.Preset, item.IsMoreMarker);
}

bool CAvailableModels::SetFilter(const QString& filter) {
  FilterValidation = CStateValidation();
  Filter = filter;
  return true;
}

void CAvailableModels::ConfirmFilter() { ConfirmedFilter = Filter.Get(); }

void CAvailableModels::ClearConfirmedFilter() { ConfirmedFilter = QString(); }

void CAvailableModels::ClearItems() {
  FilePathsOfSelectedItems = std::set<QString>();
  Items = std::vector<SItem>();
}

void CAvailableModels::SelectItem(const QString& path, bool select) {
  if (select) {
    FilePathsOfSelectedItems.Modify().insert(path);
  } else {
    FilePathsOfSelectedItems.Modify().erase(path);
  }
}

void CAvailableModels::ScanDirectories(const QStringList& folders, const QString& fileTitlePattern,
                                       const CPlaceholders& placeholders, const QString& directoryPreset,
                                       const QString& preset) {
  std::vector<SItem>& items = Items.Modify();
  const auto isOfPreset = [&](const SItem& item) { return item.Preset == preset; };
  if (std::ranges::any_of(items, [&](const SItem& item) { return item.IsMoreMarker && isOfPreset(item); })) return;
  size_t count = std::ranges::count_if(items, isOfPreset);
  const size_t limit = Filter->isEmpty() ? 1000 : 200;

  CFileTitleMatcher matcher(placeholders, fileTitlePattern);
  for (const QString& folder : folders) {
    for (const SModelFile& file : ListModelFiles(folder)) {
      std::map<QString, QString> values;
      if (!file.title.contains(Filter, Qt::CaseInsensitive) || !matcher.Match(file.title, values)) continue;

      SItem& item = items.emplace_back();
      item.DirectoryPreset = directoryPreset;
      item.Preset = preset;
      if (++count > limit) {
        item.Name = "...";
        item.DateModified = QDateTime::currentDateTime();
        item.IsMoreMarker = true;
        return;
      }
      item.ID = values["id"];
      item.Name = file.title;
      item.FilePath = folder + (folder.endsWith('/') ? "" : "/") + file.name;
      item.DateModified = QFileInfo(item.FilePath).lastModified();
      item.Side = GetModelSideOfTitle(values["side"]);
    }
  }
}

void CAvailableModels::ScanModelDirectory(const CModelDirectory& directory, const CPreferences& preferences,
                                          const QStringList& presets) {
  const QString& preset = directory.ModelPreset;
  ScanDirectories(preferences.ListFoldersInLocation(directory.Location), directory.FileTitlePattern,
                  preferences.Placeholders, preset, presets.contains(preset) ? preset : GetDefaultPresetName());
}

std::vector<CAvailableModels::SItem> CAvailableModels::GetLinkedItems(const QString& path) const {
  const auto item = std::ranges::find(Items.Get(), path, &SItem::FilePath);
  if (item == Items->end()) return {};
  if (item->ID.isEmpty()) return {*item};
  std::vector<SItem> linked;
  std::ranges::copy_if(Items.Get(), std::back_inserter(linked),
                       [&](const SItem& other) { return other.ID == item->ID; });
  return linked;
}

std::vector<CAvailableModels::SItem> CAvailableModels::GetSelectedItems() const {
  std::vector<SItem> selected;
  std::ranges::copy_if(Items.Get(), std::back_inserter(selected),
                       [&](const SItem& item) { return FilePathsOfSelectedItems->contains(item.FilePath); });
  return selected;
}

std::vector<std::vector<CAvailableModels::SItem>> CAvailableModels::GetSelectedItemGroups() const {
  std::vector<std::vector<SItem>> groups;
  std::set<QString> ids;
  for (const QString& path : FilePathsOfSelectedItems.Get()) {
    std::vector<SItem> group = GetLinkedItems(path);
    if (group.empty() || (!group[0].ID.isEmpty() && !ids.insert(group[0].ID).second)) continue;
    groups.push_back(std::move(group));
  }
  return groups;
}
