#include "foundation/base/FileSystem.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>
#include <cerrno>

#include "foundation/base/Text.h"

#ifndef RENAME_NOREPLACE
#define RENAME_NOREPLACE 1
#endif

namespace KvFileSystem {

QString FromForeign(const QString& path) { return QDir::cleanPath(QString(path).replace(u'\\', u'/')); }

SPathParts SplitPath(const QString& path) {
  const qsizetype name = path.lastIndexOf(u'/') + 1, dot = path.lastIndexOf(u'.');
  if (dot < name) return {path.left(name), path.mid(name), {}};
  return {path.left(name), path.mid(name, dot - name), path.mid(dot + 1)};
}

QString GetFolderParent(const QString& path) {
  QStringView rest = path;
  while (rest.endsWith(u'/')) rest.chop(1);
  return rest.left(rest.lastIndexOf(u'/') + 1).toString();
}

std::vector<SFolderEntry> ListFolder(const QString& folder) {
  std::vector<SFolderEntry> entries;
  const auto filter = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
  for (const QFileInfo& info : QDir(folder).entryInfoList(filter, QDir::Unsorted)) {
    entries.push_back({info.fileName(), info.isDir(), info.isHidden(), info.lastModified()});
  }
  std::sort(entries.begin(), entries.end(),
            [](const SFolderEntry& a, const SFolderEntry& b) { return a.name < b.name; });
  return entries;
}

// Sets errno when it fails.
static bool RenameToNew(const QString& source, const QString& target) {
  const QByteArray from = QFile::encodeName(source), to = QFile::encodeName(target);
  // In one step, so that nobody else's file can come in between.
  if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Some network drives and memory sticks know only the plain way.
  return access(to.constData(), F_OK) != 0 && rename(from.constData(), to.constData()) == 0;
}

/// Waits until the disk has the file's content.
static bool Sync(int handle) { return fsync(handle) == 0 || errno == EINVAL; }  // not every file system can

static bool Sync(const QString& path) {
  const int handle = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
  if (handle < 0) return false;
  const bool isDone = Sync(handle);
  close(handle);
  return isDone;
}

bool MoveFile(const QString& source, const QString& target) {
  if (RenameToNew(source, target)) return true;
  if (errno != EXDEV) return false;

  // Another file system: complete beside the target before it gets its name.
  const QString part = target + Text(".%d.part", QCoreApplication::applicationPid());
  if (!QFile::copy(source, part)) return false;
  // The last bytes may have found no room.
  const bool isWhole = QFileInfo(part).size() == QFileInfo(source).size() && Sync(part);
  const bool hasArrived = isWhole && RenameToNew(part, target);
  if (hasArrived && (QFile::remove(source) || !QFileInfo::exists(source))) return true;
  QFile::remove(hasArrived ? target : part);  // a copy would stand in the way of the next attempt
  return false;
}

bool ReplaceFile(const QString& path, const QByteArray& content) {
  QSaveFile file(path);
  return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && Commit(file);
}

bool Commit(QSaveFile& file) {
  if (Flush(file)) return file.commit();
  file.cancelWriting();
  return false;
}

bool Flush(QFileDevice& file) { return file.flush() && Sync(file.handle()); }

bool AppendFile(const QString& source, const QString& target) {
  QFile from(source), to(target);
  if (!from.open(QIODevice::ReadOnly) || !to.open(QIODevice::Append)) return false;
  // Its size now, in case both are the same file.
  for (qint64 rest = from.size(); rest > 0;) {
    const QByteArray block = from.read(std::min<qint64>(rest, 1 << 20));
    if (block.isEmpty() || to.write(block) != block.size()) return false;
    rest -= block.size();
  }
  return to.flush();
}

QString InterpretEnvironment(const QString& text) {
  static const QRegularExpression c_name("%([^%]+)%");
  QString result;
  qsizetype end = 0;
  for (QRegularExpressionMatch match = c_name.match(text); match.hasMatch(); match = c_name.match(text, end)) {
    const QByteArray name = match.captured(1).toLocal8Bit();
    result += QStringView(text).mid(end, match.capturedStart() - end);
    if (qEnvironmentVariableIsSet(name.constData())) {
      result += qEnvironmentVariable(name.constData());
      end = match.capturedEnd();
    } else {  // its second "%" may begin another name
      result += u'%' + match.captured(1);
      end = match.capturedEnd() - 1;
    }
  }
  return result + text.mid(end);
}

std::unique_ptr<QFile> OpenExclusively(const QString& path, QIODevice::OpenMode mode) {
  // Another process may be writing: its content must not go before the lock is ours.
  auto file = std::make_unique<QFile>(path);
  const bool isTruncated =
      mode & QIODevice::Truncate ||
      ((mode & QIODevice::WriteOnly) && !(mode & (QIODevice::ReadOnly | QIODevice::Append | QIODevice::NewOnly)));
  const QIODevice::OpenMode gentle = isTruncated ? (mode & ~QIODevice::Truncate) | QIODevice::ReadWrite : mode;
  if (!file->open(gentle) || flock(file->handle(), LOCK_EX | LOCK_NB) != 0) return nullptr;
  if (isTruncated && !file->resize(0)) return nullptr;
  return file;
}

QString GetSpecialFolder(ESpecialFolder folder) {
  switch (folder) {
    case ESpecialFolder::UserData: {
      const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Quelb/VNBuilder/";
      if (!QFileInfo::exists(path) && QDir().mkpath(path)) chmod(QFile::encodeName(path).constData(), 0700);
      return path;
    }
    case ESpecialFolder::Documents: {
      const QString path = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
      return (QFileInfo(path).isDir() ? path : QDir::homePath()) + u'/';
    }
    case ESpecialFolder::DebugPictures: {
      const QString path = GetSpecialFolder(ESpecialFolder::UserData) + "debug/";
      QDir().mkpath(path);
      return path;
    }
    case ESpecialFolder::Program:
      return QCoreApplication::applicationDirPath() + u'/';
  }
  return {};
}

EFileCode GetFileCode(const QString& path, bool makeFolder) {
  const QFileInfo info(path);
  if (info.isDir()) return EFileCode::Folder;
  if (info.exists()) return info.isFile() && info.isWritable() ? EFileCode::WritableFile : EFileCode::AccessDenied;

  const QString folder = info.absolutePath();
  if (!QFileInfo::exists(folder)) {
    if (!makeFolder) return EFileCode::Free;
    if (!QDir().mkpath(folder)) return EFileCode::Error;
  }
  if (!QFileInfo(folder).isDir()) return EFileCode::Error;
  return QFileInfo(folder).isWritable() ? EFileCode::Free : EFileCode::AccessDenied;
}

}  // namespace KvFileSystem
