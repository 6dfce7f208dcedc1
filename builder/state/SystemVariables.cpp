#include "builder/state/SystemVariables.h"

#include <QFile>
#include <QRegularExpression>
#include <QTextStream>
#include <QThread>
#include <QUuid>
#include <algorithm>
#include <limits>
#include <memory>

#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"

namespace {

/// The file appears with its number in it, so that an empty one always means damage.
void CreateIfMissing(const QString& path) {
  if (QFile::exists(path)) return;
  const QString fresh = path + '.' + QUuid::createUuid().toString(QUuid::Id128);
  KvFileSystem::ReplaceFile(fresh, "0");
  try {
    KvFileSystem::MoveFile(fresh, path);
  } catch (const CbExceptionStream&) {
    QFile::remove(fresh);
    if (!QFile::exists(path)) throw;  // otherwise another computer was faster
  }
}

/// Waits a moment for another computer that is taking its number right now.
std::unique_ptr<QFile> Open(const QString& path) {
  constexpr int c_attempts = 100, c_millisecondsBetween = 10;
  for (int attempt = 0; attempt < c_attempts; ++attempt) {
    if (auto file = KvFileSystem::OpenExclusively(path, QIODevice::ReadWrite | QIODevice::ExistingOnly)) return file;
    QThread::msleep(c_millisecondsBetween);
  }
  throw CbExceptionStream("Another program holds the file.");
}

unsigned ReadNumber(QFile& file) {
  constexpr qint64 c_longestText = 100;
  static const QRegularExpression c_number(R"(^\s*\+?(\d+)(\s|$))");
  const QByteArray bytes = file.read(c_longestText);
  const QString text = QTextStream(bytes).readLine();  // follows the byte order mark that an editor may have put there
  bool isNumber = false;
  const unsigned number = c_number.match(text).captured(1).toUInt(&isNumber);
  if (!isNumber) throw CbExceptionStream(bytes.isEmpty() ? "The file is empty." : "The file is damaged.");
  return number;
}

/// In place, because the lock belongs to this very file, and in one write: blanks cover the rest of a longer old text
/// until it is cut off, so the file holds the old or the new number at any moment.
void WriteNumber(QFile& file, unsigned number) {
  constexpr qint64 c_sectorSize = 512;
  const QByteArray text = QByteArray::number(number);
  file.seek(0);
  KvFileSystem::Write(file, text.leftJustified(std::min(file.size(), c_sectorSize)));
  KvFileSystem::Flush(file);
  file.resize(text.size());
}

}  // namespace

bool CSystemVariables::SetPlatformCounter(unsigned number) {
  PlatformCounterValidation = CStateValidation();
  PlatformCounter = number;
  return true;
}

bool CSystemVariables::SetPlatformCounterFromText(const QString& text) {
  bool isNumber = false;
  const unsigned number = text.toUInt(&isNumber);
  return ReactiveState::SetValidation(PlatformCounterValidation.Modify(), !isNumber,
                                      "Enter a whole number such as 12000.") &&
         SetPlatformCounter(number);
}

void CSystemVariables::ReadPlatformCounter(const QString& path) {
  try {
    SetPlatformCounter(QFile::exists(path) ? ReadNumber(*Open(path)) : 0);
  } catch (const CbException& failure) {
    PlatformCounter = 0;
    PlatformCounterValidation =
        CStateValidation{CStateValidation::Warning, "The platform counter could not be read. " + failure.GetText()};
  }
}

void CSystemVariables::WritePlatformCounter(const QString& path) {
  PlatformCounterValidation = CStateValidation{CStateValidation::Error, "The platform counter could not be saved."};
  CreateIfMissing(path);
  WriteNumber(*Open(path), PlatformCounter);
  PlatformCounterValidation = CStateValidation();
}

unsigned IncrementPlatformCounterFile(const QString& path) {
  CreateIfMissing(path);
  const auto file = Open(path);
  const unsigned last = ReadNumber(*file);
  if (last == std::numeric_limits<unsigned>::max()) throw CbException("The counter has reached its largest number.");
  WriteNumber(*file, last + 1);
  return last + 1;
}
