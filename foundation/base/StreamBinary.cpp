#include "foundation/base/StreamBinary.h"

#include <QIODevice>
#include <QStringDecoder>
#include <QUtf8StringView>

#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

void CbStreamWriteBinary::WriteBuffer(const void* data, size_t size) {
  KvFileSystem::Write(device_, {static_cast<const char*>(data), qsizetype(size)});
}

void CbStreamReadBinary::ReadBuffer(void* data, size_t size) {
  char* target = static_cast<char*>(data);
  while (size > 0) {
    const qint64 count = device_.read(target, qint64(size));
    if (count < 0) throw CbExceptionStream(Text("Reading failed: %s", device_.errorString()));
    if (count == 0) throw CbExceptionStream("The data ends too early.");
    target += count;
    size -= size_t(count);
  }
}

uint32_t CbStreamReadBinary::ReadAndCompareVersion(uint32_t highest) {
  const uint32_t version = Read<uint32_t>();
  if (version > highest) {
    throw CbExceptionWrongFileVersion(Text("The data has version %d, which this program does not know yet.", version));
  }
  return version;
}

bool CbStored<bool>::Read(CbStreamReadBinary& stream) {
  const uint8_t value = stream.Read<uint8_t>();
  if (value > 1) throw CbExceptionStream("The data is damaged: neither yes nor no.");
  return value == 1;
}

namespace {

void CheckUtf8(QUtf8StringView text) {
  if (!text.isValidUtf8()) throw CbExceptionStream("The data is damaged: a text is not valid.");
}

void WriteText(CbStreamWriteBinary& stream, const char* bytes, size_t size) {
  if (size > UINT32_MAX) throw CbExceptionStream("A text is too long.");
  stream.Write(uint32_t(size));
  stream.WriteBuffer(bytes, size);
}

std::vector<char> ReadText(CbStreamReadBinary& stream) {
  std::vector<char> bytes = stream.ReadArray<char>(stream.Read<uint32_t>());
  CheckUtf8(QUtf8StringView(bytes.data(), qsizetype(bytes.size())));
  return bytes;
}

}  // namespace

void CbStored<std::string>::Write(CbStreamWriteBinary& stream, const std::string& text) {
  CheckUtf8(QUtf8StringView(text.data(), qsizetype(text.size())));
  WriteText(stream, text.data(), text.size());
}

std::string CbStored<std::string>::Read(CbStreamReadBinary& stream) {
  const std::vector<char> bytes = ReadText(stream);
  return {bytes.begin(), bytes.end()};
}

void CbStored<QString>::Write(CbStreamWriteBinary& stream, const QString& text) {
  const QByteArray bytes = text.toUtf8();
  WriteText(stream, bytes.constData(), size_t(bytes.size()));
}

QString CbStored<QString>::Read(CbStreamReadBinary& stream) {
  const std::vector<char> bytes = ReadText(stream);
  // QString::fromUtf8 would drop a byte order mark at the start.
  using Flag = QStringDecoder::Flag;
  QStringDecoder decoder(QStringDecoder::Utf8, Flag::Stateless | Flag::ConvertInitialBom);
  return decoder(QByteArrayView(bytes.data(), qsizetype(bytes.size())));
}

void CbStored<QUuid>::Write(CbStreamWriteBinary& stream, const QUuid& id) {
  stream.WriteBuffer(id.toRfc4122().constData(), 16);
}

QUuid CbStored<QUuid>::Read(CbStreamReadBinary& stream) {
  char bytes[16];
  stream.ReadBuffer(bytes, sizeof bytes);
  return QUuid::fromRfc4122(QByteArrayView(bytes, sizeof bytes));
}
