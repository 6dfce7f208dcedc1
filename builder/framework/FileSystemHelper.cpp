#include "builder/framework/FileSystemHelper.h"

#include <QDir>
#include <QFileInfo>
#include <set>

#include "builder/framework/Operator.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace vns {

namespace {

bool HasWildcard(QStringView text) { return text.contains('*') || text.contains('?'); }

/// "*" is any text, "?" one character; everything else is itself. Takes length times length at worst.
bool FitsWildcard(QStringView name, QStringView pattern) {
  qsizetype n = 0, p = 0, star = -1, starEnd = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      starEnd = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
      ++n, ++p;
    } else if (star >= 0) {
      p = star + 1;
      n = ++starEnd;
    } else {
      return false;
    }
  }
  while (p < pattern.size() && pattern[p] == '*') ++p;
  return p == pattern.size();
}

}  // namespace

bool CFileSystemHelper::CreateFolderOf(const QString& path) { return QDir().mkpath(QFileInfo(path).path()); }

EPathStatus CFileSystemHelper::CheckPath(const QString& path, bool createMissingFolder) {
  return static_cast<EPathStatus>(KvFileSystem::GetFileCode(path, createMissingFolder));
}

QString CFileSystemHelper::GetPathStatusText(EPathStatus status, const QString& path) {
  const auto [folder, title, extension] = KvFileSystem::SplitPath(path);
  switch (status) {
    case EPathStatus::Free:
      return {};
    case EPathStatus::Empty:
      return "Path is empty!";
    case EPathStatus::FileError:
      return Text("Error while accessing file '%s'!", path);
    case EPathStatus::FolderError:
      return Text("Error while accessing directory '%s'!", path);
    case EPathStatus::FileDenied:
      return Text("Access to file '%s' is denied!", path);
    case EPathStatus::FolderDenied:
      return Text("Access to directory '%s' is denied!", path);
    case EPathStatus::FolderReadOnly:
    case EPathStatus::FolderNotWritable:
      return Text("Directory '%s' is read only!", path);
    case EPathStatus::InvalidName:
      return Text("File name '%s' is invalid!", title);
    case EPathStatus::ExtensionNotAllowed:
      return Text("File extension '%s' ist not allowed in path '%s'!", extension, path);
    case EPathStatus::IsFolder:
      return Text("Specified file '%s' is a directory!", path);
    case EPathStatus::IsFile:
      return Text("Specified directory '%s' is a file!", path);
    case EPathStatus::FileExists:
      return Text("File '%s' already exists.", path);
  }
  return Text("Unknown error accessing path '%s'!", path);
}

QString CFileSystemHelper::ExplainRelativePath(const QString& path) {
  if (QDir::isAbsolutePath(path)) return {};
  return Text("Path '%s' is relative, but must begin with '/'!", path);  // nobody could tell which folder it begins in
}

bool CFileSystemHelper::ReportPathStatus(EPathStatus status, const QString& path, bool showMessage) {
  if (status == EPathStatus::Free) return true;
  const QString text = GetPathStatusText(status, path);
  if (status == EPathStatus::FileExists) {
    return !showMessage || Operator().Ask(EIcon::Warning, "Warning", text + "\nDou you want to replace it?",
                                          {EAnswer::Yes, EAnswer::No}) == EAnswer::Yes;
  }
  if (showMessage) Operator().Ask(EIcon::Error, "Error", text);
  return false;
}

bool CFileSystemHelper::FindExistingAncestor(const QString& path, QString& existing) {
  existing = path;
  while (!existing.isEmpty() && !QFileInfo::exists(existing)) existing = KvFileSystem::GetFolderParent(existing);
  return !existing.isEmpty();
}

void CFileSystemHelper::SetPatternOptions(bool isYearInFull, bool hasMonthTwoDigits, bool hasDayTwoDigits) {
  isYearInFull_ = isYearInFull;
  hasMonthTwoDigits_ = hasMonthTwoDigits;
  hasDayTwoDigits_ = hasDayTwoDigits;
}

QString CFileSystemHelper::FormatDate(const QString& pattern, const QDate& date) const {
  return QString(pattern)
      .replace("{{year}}", isYearInFull_ ? QString::number(date.year()) : Text("%02d", date.year() % 100))
      .replace("{{month}}", Text(hasMonthTwoDigits_ ? "%02d" : "%d", date.month()))
      .replace("{{day}}", Text(hasDayTwoDigits_ ? "%02d" : "%d", date.day()));
}

bool CFileSystemHelper::ExpandDatedPattern(const QString& pattern, unsigned days, QStringList& paths,
                                           const QDate& today) const {
  QString text = pattern;
  while (text.contains("{{??")) text.replace("{{??", "?{{?");
  text.replace("{{?}}", "?").replace("{{+}}", "?*").replace("{{*}}", "*").replace("{{}}", "");
  const bool hasWildcards = text != pattern;

  // Days that look the same in the pattern are searched once.
  std::set<QString> searched;
  for (unsigned day = 0; day < std::max(days, 1u); ++day) {
    const QString dated = FormatDate(text, today.addDays(-static_cast<qint64>(day)));
    if (!searched.insert(dated).second) {
      if (dated == text) break;
      continue;
    }
    if (hasWildcards) {
      paths += ListMatchingFiles(dated);
    } else if (QFileInfo::exists(dated)) {
      paths.append(dated);
    }
  }
  return !paths.isEmpty();
}

QStringList CFileSystemHelper::ListMatchingFiles(const QString& pattern) {
  // Names that were found are kept apart from the levels still to come: they may hold "*" and "?" themselves.
  const QString path = KvFileSystem::FromForeign(pattern);
  QStringList found{path.startsWith('/') ? "/" : ""};
  const QStringList levels = path.split('/', Qt::SkipEmptyParts);
  for (qsizetype level = 0; level < levels.size(); ++level) {
    const bool isLast = level + 1 == levels.size();
    const QString end = isLast ? "" : "/";
    QStringList next;
    for (const QString& folder : found) {
      if (!HasWildcard(levels[level])) {
        next.append(folder + levels[level] + end);
        continue;
      }
      for (const KvFileSystem::SFolderEntry& entry : KvFileSystem::ListFolder(folder.isEmpty() ? "." : folder)) {
        if (entry.isHidden || (!isLast && !entry.isFolder) || !FitsWildcard(entry.name, levels[level])) continue;
        next.append(folder + entry.name + end);
      }
    }
    found = next;
  }
  found.removeIf([](const QString& candidate) { return !QFileInfo::exists(candidate); });
  return found;
}

}  // namespace vns
