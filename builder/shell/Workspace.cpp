#include "builder/shell/Workspace.h"

#include <QDataStream>
#include <QIODevice>
#include <QWidget>

#include "foundation/base/OptionStore.h"

namespace {

using CStoredCommands = QMap<QString, QList<ECommand>>;

QString GetKey(const QString& name) { return "GUI 6.0/" + name; }

}  // namespace

bool SWorkspace::Exists(const QString& name) { return OptionStore::Open()->contains(GetKey(name)); }

std::optional<SWorkspace> SWorkspace::Load(const QString& name) {
  const QByteArray stored = OptionStore::Open()->value(GetKey(name)).toByteArray();
  QDataStream stream(stored);
  SWorkspace workspace;
  CStoredCommands commands;
  stream >> workspace.arrangement >> commands >> workspace.isStatusBarHidden;
  const bool isOfFirstFormat = stream.atEnd();  // which knew only the main tool bars, by their bare titles
  if (!isOfFirstFormat) stream >> workspace.barsWithLabels >> workspace.unpinnedPanes >> workspace.windowWidth;
  if (stream.status() != QDataStream::Ok) return {};
  for (const auto& [holder, list] : commands.asKeyValueRange()) {
    workspace.commands[isOfFirstFormat ? "Toolbar: " + holder : holder] = {list.begin(), list.end()};
  }
  return workspace;
}

void SWorkspace::Save(const QString& name) const {
  CStoredCommands lists;
  for (const auto& [holder, list] : commands.asKeyValueRange()) lists[holder] = {list.begin(), list.end()};
  QByteArray stored;
  QDataStream stream(&stored, QIODevice::WriteOnly);
  stream << arrangement << lists << isStatusBarHidden << barsWithLabels << unpinnedPanes << windowWidth;
  OptionStore::Open()->setValue(GetKey(name), stored);
}

bool SWorkspace::HasPlaceFor(const QWidget& window) const {
  QByteArray name;  // as the arrangement spells it
  QDataStream stream(&name, QIODevice::WriteOnly);
  stream << window.objectName();
  return arrangement.contains(name);
}
