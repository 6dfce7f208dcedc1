#include "foundation/base/FileSystem.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QScopeGuard>
#include <QStandardPaths>
#include <cerrno>

#include "foundation/base/Exception.h"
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

namespace {

[[noreturn]] void ThrowSystemError() { throw CbExceptionStream(qt_error_string(errno)); }

/// After a write that went in part, Qt's files know no reason, but errno does. It must be cleared before the write.
[[noreturn]] void ThrowWriteError(const QIODevice& device) {
  if (errno != 0 && qobject_cast<const QFileDevice*>(&device)) ThrowSystemError();
  throw CbExceptionStream(device.errorString());
}

void Open(QFileDevice& file, QIODevice::OpenMode mode) {
  if (!file.open(mode)) throw CbExceptionStream(file.errorString());
}

/// Sets errno when it fails.
bool RenameToNew(const QString& source, const QString& target) {
  const QByteArray from = QFile::encodeName(source), to = QFile::encodeName(target);
  // In one step, so that nobody else's file can come in between.
  if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Some network drives and memory sticks know only the plain way.
  if (access(to.constData(), F_OK) != 0) return rename(from.constData(), to.constData()) == 0;
  errno = EEXIST;
  return false;
}

void CopyContent(QFile& from, QFileDevice& to) {
  constexpr qint64 c_blockSize = 1 << 20;
  // Its size now, in case both are the same file.
  for (qint64 rest = from.size(); rest > 0;) {
    const QByteArray block = from.read(std::min(rest, c_blockSize));
    if (block.isEmpty()) throw CbExceptionStream(from.errorString());
    Write(to, block);
    rest -= block.size();
  }
}

}  // namespace

bool MoveFile(const QString& source, const QString& target) {
  if (RenameToNew(source, target)) {
    FlushFolderOf(target);
    FlushFolderOf(source);
    return true;
  }
  if (errno != EXDEV) ThrowSystemError();

  // Another file system: complete beside the target before it gets its name.
  QString copy = target + Text(".%d.part", QCoreApplication::applicationPid());
  auto removeCopy = qScopeGuard([&] { QFile::remove(copy); });  // it would stand in the way of the next attempt
  QFile from(source);
  Open(from, QIODevice::ReadOnly);
  ReplaceFile(copy, [&](QFileDevice& to) {
    CopyContent(from, to);
    to.setPermissions(from.permissions());
  });
  if (!RenameToNew(copy, target)) ThrowSystemError();
  copy = target;
  FlushFolderOf(target);
  const bool isRemoved = from.remove();
  if (!isRemoved && QFileInfo::exists(source)) throw CbExceptionStream(from.errorString());
  removeCopy.dismiss();
  FlushFolderOf(source);
  return isRemoved;
}

void ReplaceFile(const QString& path, const QByteArray& content) {
  ReplaceFile(path, [&](QFileDevice& file) { Write(file, content); });
}

void ReplaceFile(const QString& path, const std::function<void(QFileDevice&)>& write) {
  QSaveFile file(path);
  Open(file, QIODevice::WriteOnly);
  write(file);
  Flush(file);  // commit() would replace the old file also when the last piece finds no room on the disk
  if (!file.commit()) throw CbExceptionStream(file.errorString());
  FlushFolderOf(QFileInfo(path).canonicalFilePath());  // of a link, its target was replaced
}

void Write(QIODevice& file, QByteArrayView bytes) {
  errno = 0;
  if (file.write(bytes.data(), bytes.size()) != bytes.size()) ThrowWriteError(file);
}

void Flush(QFileDevice& file) {
  errno = 0;
  if (!file.flush()) ThrowWriteError(file);
  if (fsync(file.handle()) != 0 && errno != EINVAL) ThrowSystemError();  // not every file system can
}

void BeginFlush(QFileDevice& file) {
  sync_file_range(file.handle(), 0, 0, SYNC_FILE_RANGE_WRITE);  // a failure shows in Flush
}

void AppendFile(const QString& source, const QString& target) {
  QFile from(source), to(target);
  Open(from, QIODevice::ReadOnly);
  Open(to, QIODevice::Append);
  CopyContent(from, to);
  Flush(to);
}

void FlushFolderOf(const QString& path) {
  const int folder = open(QFile::encodeName(QFileInfo(path).path()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return;
  fsync(folder);
  close(folder);
}

QString InterpretEnvironment(const QString& text) {
  const QList<QStringView> pieces = QStringView(text).split(u'%');
  QString result = pieces[0].toString();
  for (qsizetype i = 1; i < pieces.size(); ++i) {
    const QByteArray name = pieces[i].toLocal8Bit();
    const bool isClosed = i + 1 < pieces.size();
    if (isClosed && !name.isEmpty() && qEnvironmentVariableIsSet(name.constData())) {
      result += qEnvironmentVariable(name.constData());
      ++i;  // what follows the closing "%" is text
    } else {
      result += u'%';  // and the next "%" may begin another name
    }
    result += pieces[i];
  }
  return result;
}

std::unique_ptr<QFile> OpenExclusively(const QString& path, QIODevice::OpenMode mode) {
  // Another process may be writing: its content must not go before the lock is ours.
  auto file = std::make_unique<QFile>(path);
  const bool isTruncated =
      mode & QIODevice::Truncate ||
      ((mode & QIODevice::WriteOnly) && !(mode & (QIODevice::ReadOnly | QIODevice::Append | QIODevice::NewOnly)));
  const QIODevice::OpenMode gentle = isTruncated ? (mode & ~QIODevice::Truncate) | QIODevice::ReadWrite : mode;
  Open(*file, gentle);
  if (flock(file->handle(), LOCK_EX | LOCK_NB) != 0) {
    if (errno == EWOULDBLOCK) return nullptr;
    ThrowSystemError();
  }
  if (isTruncated && !file->resize(0)) throw CbExceptionStream(file->errorString());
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
