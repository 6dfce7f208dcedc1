#pragma once

#include <QDateTime>
#include <QFile>
#include <QString>
#include <memory>
#include <vector>

class QSaveFile;

/// What Qt's file classes do not have. Paths use "/".
namespace KvFileSystem {

/// Cleans a path from a file, a message or a setting, where "\\" may separate folders.
QString FromForeign(const QString& path);

struct SPathParts {
  QString folder;  // with its final "/"; empty for a name alone
  QString title;
  QString extension;  // without dot
};
SPathParts SplitPath(const QString& path);

/// The folder around a folder or file, with its final "/". Empty above the top level: callers climb until then.
QString GetFolderParent(const QString& path);

struct SFolderEntry {
  QString name;
  bool isFolder = false;
  bool isHidden = false;
  QDateTime lastChange;
};
std::vector<SFolderEntry> ListFolder(const QString& folder);  // sorted by name; empty when it cannot be read

/// Moves a file, also to another file system. Never replaces one: false then, and on any other failure.
bool MoveFile(const QString& source, const QString& target);
/// The new content is there whole, or the old file stays and the result is false.
bool ReplaceFile(const QString& path, const QByteArray& content);
/// Does the same for a file that was written piece by piece. QSaveFile's own commit() also replaces the old file when
/// the last piece found no room on the disk.
bool Commit(QSaveFile& file);
/// Waits until the disk has what was written. A network drive may tell only now that it is full.
bool Flush(QFileDevice& file);
/// Appends the source's content; a missing target is created. False on any failure.
bool AppendFile(const QString& source, const QString& target);

/// Replaces every `%NAME%` by the environment variable; unknown names stay as they are.
QString InterpretEnvironment(const QString& text);

/// Opens a file that only one process at a time may have open in this way. Null when it cannot be opened or is held.
std::unique_ptr<QFile> OpenExclusively(const QString& path, QIODevice::OpenMode mode);

enum class ESpecialFolder {
  UserData = 0,   // readable by the user alone
  Documents = 5,  // or the home folder when there is none
  DebugPictures = 16,
  Program = 18
};
/// Ends in "/". Those below the user's data exist afterwards.
QString GetSpecialFolder(ESpecialFolder folder);

/// What stands in the way of writing to a path.
enum class EFileCode { Free = 0, Error = 2, AccessDenied = 4, Folder = 10, WritableFile = 12 };
EFileCode GetFileCode(const QString& path, bool makeFolder = false);

}  // namespace KvFileSystem
