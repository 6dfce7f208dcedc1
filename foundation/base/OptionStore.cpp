#include "foundation/base/OptionStore.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

#include "foundation/base/FileSystem.h"

namespace OptionStore {
namespace {

const QString c_typeSuffix = "___TYPE";

CbVariant Parse(const QString& text, uint32_t code) {
  CbVariant value = CbVariant::CreateEmpty(code);
  std::visit(
      [&](auto& alternative) {
        using T = std::decay_t<decltype(alternative)>;
        if constexpr (!std::is_same_v<T, std::monostate>) alternative = CbVariant(text).ConvertTo<T>();
      },
      static_cast<CbVariantBase&>(value));
  return value;
}

}  // namespace

std::unique_ptr<QSettings> Open() {
  const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
  return std::make_unique<QSettings>(folder + "/Quelb/VNBuilder 6.ini", QSettings::IniFormat);
}

Options Read(const QString& group) {
  const auto store = Open();
  store->beginGroup(group);
  Options options;
  for (const QString& key : store->allKeys()) {
    if (!key.endsWith(c_typeSuffix)) continue;
    const QString name = key.chopped(c_typeSuffix.size());
    try {
      options[name] = Parse(store->value(name).toString(), store->value(key).toUInt());
    } catch (const CbException&) {
      // A type of another version: as if the value were not there.
    }
  }
  return options;
}

bool Write(const QString& group, const Options& options) {
  const auto store = Open();
  store->remove(group);
  store->beginGroup(group);
  for (const auto& [key, value] : options) {
    store->setValue(key, value.ConvertTo<QString>());
    store->setValue(key + c_typeSuffix, value.GetCode());
  }
  store->sync();
  return store->status() == QSettings::NoError;
}

QString GetInstalledDataFolder() {
  return GetInstalledDataFolder(KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::Program));
}

QString GetInstalledDataFolder(const QString& programFolder) {
  // By hand: QSettings would take the "\" of a path for an escape.
  QString data;
  QFile file(programFolder + "/VNS.ini");
  bool isInSection = false;
  if (file.open(QIODevice::ReadOnly)) {
    for (const QString& line : QString::fromUtf8(file.readAll()).split(u'\n')) {
      const QString text = line.trimmed();
      if (text.startsWith(u'[')) isInSection = text.compare(u"[VNS]", Qt::CaseInsensitive) == 0;
      const QString key = text.section(u'=', 0, 0).trimmed();
      if (isInSection && key.compare(u"data", Qt::CaseInsensitive) == 0) data = text.section(u'=', 1).trimmed();
    }
  }
  const QString folder = QDir(programFolder).absoluteFilePath(KvFileSystem::FromForeign(data));
  return QDir::cleanPath(data.isEmpty() ? programFolder : folder) + u'/';
}

}  // namespace OptionStore
