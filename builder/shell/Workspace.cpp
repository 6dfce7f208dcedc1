#include "builder/shell/Workspace.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QIODevice>
#include <QWidget>

#include "foundation/base/OptionStore.h"

namespace {

using CStoredCommands = QMap<QString, QList<ECommand>>;

QString GetKey(const QString& name) { return "GUI 6.0/" + name; }
QString GetChecksumKey(const QString& name) { return GetKey(name) + " Checksum"; }

QString ComputeChecksum(const QByteArray& stored) {
  return QCryptographicHash::hash(stored, QCryptographicHash::Sha1).toHex();
}

}  // namespace

bool SWorkspace::Exists(const QString& name) { return OptionStore::Open()->contains(GetKey(name)); }

std::optional<SWorkspace> SWorkspace::Load(const QString& name) {
  const auto store = OptionStore::Open();
  const QByteArray stored = store->value(GetKey(name)).toByteArray();
  // Qt trusts an arrangement, and crashes on a damaged one.
  if (store->value(GetChecksumKey(name)).toString() != ComputeChecksum(stored)) return {};
  QDataStream stream(stored);
  SWorkspace workspace;
  CStoredCommands commands;
  stream >> workspace.arrangement >> commands >> workspace.isStatusBarHidden >> workspace.barsWithLabels >>
      workspace.unpinnedPanes >> workspace.windowWidth;
  if (stream.status() != QDataStream::Ok) return {};
  for (const auto& [holder, list] : commands.asKeyValueRange()) {
    workspace.commands[holder] = {list.begin(), list.end()};
  }
  return workspace;
}

void SWorkspace::Save(const QString& name) const {
  CStoredCommands lists;
  for (const auto& [holder, list] : commands.asKeyValueRange()) lists[holder] = {list.begin(), list.end()};
  QByteArray stored;
  QDataStream stream(&stored, QIODevice::WriteOnly);
  stream << arrangement << lists << isStatusBarHidden << barsWithLabels << unpinnedPanes << windowWidth;
  const auto store = OptionStore::Open();
  store->setValue(GetKey(name), stored);
  store->setValue(GetChecksumKey(name), ComputeChecksum(stored));
}

bool SWorkspace::HasPlaceFor(const QWidget& window) const {
  QByteArray name;  // as the arrangement spells it
  QDataStream stream(&name, QIODevice::WriteOnly);
  stream << window.objectName();
  return arrangement.contains(name);
}
