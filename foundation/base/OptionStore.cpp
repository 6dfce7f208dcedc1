#include "foundation/base/OptionStore.h"

#include <QDataStream>
#include <QDir>
#include <QFile>
#include <QStandardPaths>

#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Http.h"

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

// The INI file is written here, not by Qt: its own format puts an empty file in the old one's place when the disk is
// full, and calls that a success. Numbers and texts of one line stand as they are, all else as "@Base64(...)".

const QByteArray c_general = "General", c_encoded = "@Base64(";

QByteArray Encode(const QVariant& value) {
  const QByteArray text = value.toString().toUtf8();
  const int type = value.typeId();
  const bool isText = type == QMetaType::QString || type == QMetaType::Int || type == QMetaType::UInt;
  if (isText && !text.contains('\n') && !text.contains('\r') && !text.startsWith(c_encoded)) return text;
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream << value;
  return c_encoded + bytes.toBase64() + ')';
}

QVariant Decode(const QByteArray& text) {
  if (!text.startsWith(c_encoded)) return QString::fromUtf8(text);
  QDataStream stream(QByteArray::fromBase64(text.mid(c_encoded.size())));
  QVariant value;
  stream >> value;
  return value;
}

bool ReadIni(QIODevice& file, QSettings::SettingsMap& values) {
  QByteArray group;
  for (QByteArray line : file.readAll().split('\n')) {
    if (line.endsWith('\r')) line.chop(1);
    if (line.startsWith('[') && line.endsWith(']')) {
      const QByteArray section = line.mid(1).chopped(1);
      group = section == c_general ? QByteArray() : section + '/';
    } else if (const qsizetype sign = line.indexOf('='); sign > 0) {
      values[QString::fromUtf8(group + line.left(sign))] = Decode(line.mid(sign + 1));
    }
  }
  return true;
}

bool WriteIni(QIODevice& file, const QSettings::SettingsMap& values) {
  std::map<QByteArray, QByteArray> sections;
  for (const auto& [key, value] : values.asKeyValueRange()) {
    const qsizetype slash = key.indexOf(u'/');
    sections[slash < 0 ? c_general : key.left(slash).toUtf8()] +=
        key.mid(slash + 1).toUtf8() + '=' + Encode(value) + '\n';
  }
  QByteArray content;
  for (const auto& [section, lines] : sections) content += '[' + section + "]\n" + lines + '\n';
  try {
    KvFileSystem::Write(file, content);
    KvFileSystem::Flush(dynamic_cast<QFileDevice&>(file));
  } catch (const CbExceptionStream&) {
    return false;  // QSettings is calling
  }
  return true;
}

/// A value of `VNS.ini`. By hand: QSettings would take the "\" of a path for an escape.
QString ReadInstallationSetting(const QString& programFolder, QStringView wantedKey) {
  QFile file(programFolder + "/VNS.ini");
  if (!file.open(QIODevice::ReadOnly)) return {};
  QString value;
  bool isInSection = false;
  for (const QString& line : QString::fromUtf8(file.readAll()).split(u'\n')) {
    const QString text = line.section(QChar::Null, 0, 0).trimmed();  // the system would end each path there
    if (text.startsWith(u'[')) isInSection = text.compare(u"[VNS]", Qt::CaseInsensitive) == 0;
    const QString key = text.section(u'=', 0, 0).trimmed();
    if (isInSection && key.compare(wantedKey, Qt::CaseInsensitive) == 0) value = text.section(u'=', 1).trimmed();
  }
  return value;
}

}  // namespace

std::unique_ptr<QSettings> Open() {
  static const QSettings::Format c_format = QSettings::registerFormat("ini", ReadIni, WriteIni);
  const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
  return std::make_unique<QSettings>(folder + "/Quelb/VNBuilder 6.ini", c_format);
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
  const QString data = ReadInstallationSetting(programFolder, u"data");
  const QString folder = QDir(programFolder).absoluteFilePath(KvFileSystem::FromForeign(data));
  return QDir::cleanPath(data.isEmpty() ? programFolder : folder) + u'/';
}

QString GetServiceAddress() {
  return GetServiceAddress(KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::Program));
}

QString GetServiceAddress(const QString& programFolder) {
  const QString address = ReadInstallationSetting(programFolder, u"service");
  const bool isProtected =
      address.startsWith("https://") || (address.startsWith("http://") && Network::Http::IsLoopback(address));
  if (!isProtected) return {};
  return address.endsWith(u'/') ? address : address + u'/';
}

}  // namespace OptionStore
