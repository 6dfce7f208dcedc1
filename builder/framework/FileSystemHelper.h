#pragma once

#include <QDate>
#include <QStringList>

namespace vns {

/// What is the matter with a path that is to be written. `CheckPath` finds some of these, callers may find others.
enum class EPathStatus {
  Free = 0,
  Empty = 1,
  FileError = 2,
  FolderError = 3,
  FileDenied = 4,
  FolderDenied = 5,
  FolderReadOnly = 6,
  FolderNotWritable = 7,
  InvalidName = 8,
  ExtensionNotAllowed = 9,
  IsFolder = 10,
  IsFile = 11,
  FileExists = 12
};

/// Finds files by patterns, and checks paths before something is written there.
class CFileSystemHelper {
 public:
  static bool CreateFolderOf(const QString& path);
  static EPathStatus CheckPath(const QString& path, bool createMissingFolder);
  /// What the status says to the operator.
  static QString GetPathStatusText(EPathStatus status, const QString& path);
  /// Why nothing is written to a relative path, such as a job may name. Empty for an absolute one.
  static QString ExplainRelativePath(const QString& path);
  /// Whether the path may be written. With messages the operator learns why not, and decides about a file that exists.
  static bool ReportPathStatus(EPathStatus status, const QString& path, bool showMessage);
  /// The path itself or the nearest folder above it that exists. False, with an empty text, when there is none.
  static bool FindExistingAncestor(const QString& path, QString& existing);

  /// Whether dates in names have their full year and two digits for month and day. Without a call: they have.
  void SetPatternOptions(bool isYearInFull, bool hasMonthTwoDigits, bool hasDayTwoDigits);
  /// Adds the files and folders that fit a pattern with {{year}}, {{month}}, {{day}} and placeholders without a name,
  /// for each of the last days, today included. False when the list is empty afterwards.
  bool ExpandDatedPattern(const QString& pattern, unsigned days, QStringList& paths,
                          const QDate& today = QDate::currentDate()) const;
  /// All files and folders that fit a path with "*" and "?" at any level. Hidden ones never fit.
  static QStringList ListMatchingFiles(const QString& pattern);

 private:
  QString FormatDate(const QString& pattern, const QDate& date) const;

  bool isYearInFull_ = true, hasMonthTwoDigits_ = true, hasDayTwoDigits_ = true;
};

}  // namespace vns

using vns::CFileSystemHelper;
using vns::EPathStatus;
