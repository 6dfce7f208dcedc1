#include "builder/erplink/ProtocolVersion.h"

namespace ERPLink {

const QStringList& SupportedVersions() {
  static const QStringList c_versions{"6.0", "5.3", "5.2", "5.1.1", "5.1", "5.0.2", "5.0.1", "5.0", "2.0"};
  return c_versions;
}

const QStringList& ObsoleteVersions() {
  static const QStringList c_versions{"1.1", "1.0"};
  return c_versions;
}

const QString& CurrentVersion() { return SupportedVersions().front(); }

bool IsSupportedVersion(const QString& version) { return SupportedVersions().contains(version); }
bool IsObsoleteVersion(const QString& version) { return ObsoleteVersions().contains(version); }

bool IsVersionAtLeast(const QString& version, const QString& other) {
  static const QStringList c_all = SupportedVersions() + ObsoleteVersions();
  const qsizetype place = c_all.indexOf(version), otherPlace = c_all.indexOf(other);
  return place >= 0 && otherPlace >= 0 && place <= otherPlace;
}

}  // namespace ERPLink
