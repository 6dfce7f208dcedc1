#include "builder/state/ModelFolder.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>

namespace {

namespace fs = std::filesystem;

struct SListing {
  std::vector<SModelFile> files;
  fs::file_time_type folderChanged;
  bool isSettled;  // the folder had not just changed: another change would show in its time
};

bool IsModelExtension(QStringView extension) {
  return std::ranges::any_of(std::array{u"asc", u"hps", u"ply", u"stl"}, [&](const char16_t* known) {
    return extension.compare(QStringView(known), Qt::CaseInsensitive) == 0;
  });
}

/// As far as it can be read.
std::vector<SModelFile> ReadFolder(const fs::path& folder, std::error_code& error) {
  std::vector<SModelFile> files;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const std::string& path = entry->path().native();
    const QString name = QString::fromStdString(path.substr(path.rfind('/') + 1));
    const qsizetype dot = name.lastIndexOf('.');
    if (dot <= 0 || name.startsWith('.') || !IsModelExtension(QStringView(name).mid(dot + 1))) continue;
    std::error_code unreadable;
    if (entry->is_regular_file(unreadable)) files.push_back({name, name.left(dot)});
  }
  std::ranges::sort(files, {}, &SModelFile::name);
  return files;
}

}  // namespace

std::vector<SModelFile> ListModelFiles(const QString& folder) {
  static std::mutex mutex;
  static std::map<QString, SListing> listings;

  const fs::path path = folder.toStdString();
  std::error_code error;
  const fs::file_time_type changed = fs::last_write_time(path, error);
  if (error) return {};

  std::lock_guard lock(mutex);
  const auto known = listings.find(folder);
  if (known != listings.end() && known->second.isSettled && known->second.folderChanged == changed) {
    return known->second.files;
  }
  // Some file systems count in steps of two seconds.
  const bool isSettled = fs::file_time_type::clock::now() - changed > std::chrono::seconds(3);
  if (listings.size() >= 1000) listings.clear();  // dated folders come and go
  std::vector<SModelFile> files = ReadFolder(path, error);
  // The folder's time does not tell when a failure is over.
  if (!error) listings[folder] = {files, changed, isSettled};
  return files;
}
