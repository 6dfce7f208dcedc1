#pragma once

#include <QString>

/// What a job's texts are checked for before anybody works with them.
namespace ERPLink {

class CIssueTracker;

/// @param noun what it is, for the issue: "document file"
bool CheckSpecified(const QString& text, const QString& noun, CIssueTracker&);

/// A message's path as one of this computer: `%NAME%` stands for an environment variable, "\\" separates folders, too.
QString ExpandEnvironment(const QString& path);
/// False for a Windows drive or share that this computer does not have. An empty path is none.
bool CheckPath(const QString& path, CIssueTracker&);

}  // namespace ERPLink
