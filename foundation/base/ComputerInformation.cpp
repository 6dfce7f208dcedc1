#include "foundation/base/ComputerInformation.h"

#include <pwd.h>
#include <unistd.h>

#include <QSysInfo>
#include <vector>

namespace KvComputerInformation {

QString GetCurrentUserDisplayName() {
  passwd entry{};
  passwd* found = nullptr;
  std::vector<char> texts(16384);
  if (getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &found) != 0 || !found) {
    return qEnvironmentVariable("USER");  // no entry, as in some containers
  }
  // The first of several fields separated by commas; "&" stands for the login name.
  const QString login = QString::fromLocal8Bit(entry.pw_name);
  QString name = QString::fromLocal8Bit(entry.pw_gecos).section(u',', 0, 0).trimmed();
  if (name.contains(u'&')) name.replace(u'&', login.left(1).toUpper() + login.mid(1));
  return name.isEmpty() ? login : name;
}

QString GetName() { return QSysInfo::machineHostName(); }

}  // namespace KvComputerInformation
