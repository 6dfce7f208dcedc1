#include "builder/erplink/Checks.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <climits>

#include "builder/erplink/IssueTracker.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace ERPLink {

bool CheckSpecified(const QString& text, const QString& noun, CIssueTracker& issues) {
  if (!text.trimmed().isEmpty()) return true;
  return issues.AddIssue(EIssueKind::MissingValue, Text("The %s is not specified.", noun));
}

QString ExpandEnvironment(const QString& path) {
  return KvFileSystem::FromForeign(KvFileSystem::InterpretEnvironment(path));
}

bool CheckPath(const QString& path, CIssueTracker& issues) {
  if (path.size() > PATH_MAX) {
    constexpr qsizetype c_quoted = 60;
    return issues.AddIssue(EIssueKind::InvalidPath, Text("The path '%s...' is too long.", path.left(c_quoted)));
  }
  // A drive, or server and share: servers called "srv" or "media" have a folder of their name on every computer.
  static const QRegularExpression c_place("^([A-Za-z]:|//[^/]+(/[^/]+(?=/))?)");
  const QString expanded = KvFileSystem::InterpretEnvironment(path).replace('\\', '/');
  const QString place = c_place.match(expanded).captured();
  // A share may be mounted under its own name.
  if (place.isEmpty() || (place.startsWith('/') && QFileInfo::exists(place))) return true;
  // The sender gets this text, and must not learn from it what the environment holds.
  const QString where = path.contains('%') ? "a drive or share that" : Text("'%s', which", place);
  return issues.AddIssue(EIssueKind::InvalidPath,
                         Text("The path '%s' is on %s does not exist on this computer.", path, where));
}

}  // namespace ERPLink
