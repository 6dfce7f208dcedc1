#include "builder/state/SystemVariables.h"

#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

unsigned ReadNumber(QFile& file) { return ParseLeadingInt<unsigned>(QString::fromLatin1(file.readLine(100))); }

bool WriteNumber(QFile& file, unsigned number) {
  const QByteArray text = QByteArray::number(number);
  // The number is in place before the rest of a longer old text goes.
  return file.seek(0) && file.write(text) == text.size() && file.flush() && file.resize(text.size());
}

}  // namespace

bool CSystemVariables::SetPlatformCounter(unsigned number) {
  PlatformCounterValidation = CStateValidation();
  PlatformCounter = number;
  return true;
}

void CSystemVariables::ReadPlatformCounter(const QString& path) {
  const auto file = KvFileSystem::OpenExclusively(path, QIODevice::ReadWrite);
  PlatformCounter = file ? ReadNumber(*file) : 0;
}

bool CSystemVariables::WritePlatformCounter(const QString& path) {
  const auto file = KvFileSystem::OpenExclusively(path, QIODevice::ReadWrite);
  const bool isWritten = file && WriteNumber(*file, PlatformCounter);
  return ReactiveState::SetValidation(PlatformCounterValidation.Modify(), !isWritten,
                                      "The platform counter could not be saved.");
}

unsigned IncrementPlatformCounterFile(const QString& path) {
  const auto file = KvFileSystem::OpenExclusively(path, QIODevice::ReadWrite);
  if (!file) return 0;
  const unsigned next = ReadNumber(*file) + 1;
  return WriteNumber(*file, next) ? next : 0;
}
