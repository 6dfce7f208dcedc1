#pragma once

#include <QDateTime>
#include <QFile>
#include <QString>
#include <functional>
#include <memory>
#include <vector>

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

// These throw `CbExceptionStream` with the system's reason, such as "No space left on device".

/// Moves a file, also to another file system. Replacing one is a failure.
/// @return false when it was copied there, but somebody else took the source away meanwhile
bool MoveFile(const QString& source, const QString& target);
/// The new content is there whole, or the old file stays.
void ReplaceFile(const QString& path, const QByteArray& content);
/// The same for content that is written piece by piece. The function may throw, too.
void ReplaceFile(const QString& path, const std::function<void(QFileDevice&)>& write);
/// Writes all the bytes into an open file.
void Write(QIODevice& file, QByteArrayView bytes);
/// Waits until the disk has what was written. A network drive may tell only now that it is full.
void Flush(QFileDevice& file);
/// Lets the disk start on what was written so far, so that the Flush of a large file has less to wait for.
void BeginFlush(QFileDevice& file);
/// Appends the source's content; a missing target is created.
void AppendFile(const QString& source, const QString& target);

/// Waits until the disk has the file's name, so that a power cut cannot take back a rename. It never fails: not every
/// file system can do it, and the file is in its place by then.
void FlushFolderOf(const QString& path);

/// Replaces every `%NAME%` by the environment variable; unknown names stay as they are.
QString InterpretEnvironment(const QString& text);

/// Opens a file that only one process at a time may have open in this way. Null while another one has it; throws when
/// it cannot be opened.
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
