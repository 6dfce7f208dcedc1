#include "builder/erplink/Checks.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "builder/erplink/IssueTracker.h"
#include "foundation/base/FileSystem.h"

namespace ERPLink {

bool CheckSpecified(const QString& text, const QString& noun, CIssueTracker& issues) {
  if (!text.trimmed().isEmpty()) return true;
  return issues.AddIssue(EIssueKind::MissingValue, QStringLiteral("The %1 is not specified.").arg(noun));
}

QString ExpandEnvironment(const QString& path) {
  return KvFileSystem::FromForeign(KvFileSystem::InterpretEnvironment(path));
}

bool CheckPath(const QString& path, CIssueTracker& issues) {
  static const QRegularExpression c_place(QStringLiteral("^([A-Za-z]:|//[^/]+)"));
  const QString expanded = KvFileSystem::InterpretEnvironment(path).replace('\\', '/');
  const QString place = c_place.match(expanded).captured();
  // A share may be mounted under its own name.
  if (place.isEmpty() || (place.startsWith('/') && QFileInfo::exists(place))) return true;
  return issues.AddIssue(
      EIssueKind::InvalidPath,
      QStringLiteral("The path '%1' is on '%2', which does not exist on this computer.").arg(path, place));
}

}  // namespace ERPLink
