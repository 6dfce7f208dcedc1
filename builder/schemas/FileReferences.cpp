#include "builder/schemas/FileReferences.h"

#include <QFileInfo>
#include <set>

#include "foundation/base/FileSystem.h"
#include "foundation/base/OptionStore.h"

namespace {

const QString c_operator = "u: ", c_predefined = "p: ";

QString GetOperatorFolder(EFileFolder folder) {
  return OperatorFolder() ? KvFileSystem::FromForeign(OperatorFolder()(folder)) : QString();
}

QString Join(const QString& folder, const QString& name) {
  return folder.isEmpty() ? QString() : KvFileSystem::FromForeign(folder + "/" + name);
}

}  // namespace

std::function<QString(EFileFolder)>& OperatorFolder() {
  static std::function<QString(EFileFolder)> folder;
  return folder;
}

QString GetPredefinedFolder(EFileFolder folder) {
  return OptionStore::GetInstalledDataFolder() +
         (folder == EFileFolder::Baseplates ? "Baseplates/" : "ReferenceBlocks/");
}

bool IsFileChosen(const QString& reference) {
  return !reference.isEmpty() && reference != c_operator && reference != c_predefined;
}

QString ResolveFileReference(EFileFolder folder, const QString& reference) {
  if (reference.startsWith(c_operator)) return Join(GetOperatorFolder(folder), reference.mid(c_operator.size()));
  if (reference.startsWith(c_predefined)) return Join(GetPredefinedFolder(folder), reference.mid(c_predefined.size()));
  return reference;
}

QString UpgradeFileReference(const QString& reference) {
  const QString old = "Predefined\\";
  return reference.startsWith(old) ? c_predefined + reference.mid(old.size()) : c_operator + reference;
}

QStringList ListFileReferences(EFileFolder folder) {
  QStringList references;
  const auto add = [&](const QString& prefix, const QString& path) {
    if (path.isEmpty()) return;
    for (const QString& file : FindFilesByExtension(path, "stl")) references.append(prefix + file);
  };
  add(c_operator, GetOperatorFolder(folder));
  add(c_predefined, GetPredefinedFolder(folder));
  return references;
}

QStringList FindFilesByExtension(const QString& folder, const QString& extension) {
  QStringList files;
  QStringList folders{""};
  std::set<QString> visited;  // links may lead back up
  for (qsizetype i = 0; i < folders.size(); ++i) {
    const QString below = folders[i];
    if (!visited.insert(QFileInfo(folder + "/" + below).canonicalFilePath()).second) continue;
    for (const KvFileSystem::SFolderEntry& entry : KvFileSystem::ListFolder(folder + "/" + below)) {
      if (entry.isHidden) continue;
      const QString path = below + entry.name;
      if (entry.isFolder) {
        folders.append(path + "/");
      } else if (path.endsWith("." + extension, Qt::CaseInsensitive)) {
        files.append(path);
      }
    }
  }
  return files;
}
