#include "foundation/base/DeflateDevice.h"

#include <zlib.h>

#include <algorithm>
#include <thread>
#include <utility>

#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"

namespace {
constexpr qsizetype c_bufferSize = 65536;
constexpr qsizetype c_partSize = 1 << 19;
constexpr qsizetype c_windowSize = 32768;  // how far back compressed data can refer
constexpr uLong c_freelyInflated = 16 << 20, c_largestRatio = 30;
}  // namespace

CbDeflateDevice::CbDeflateDevice(QIODevice& target, int level) : target_(target), level_(level) {
  QIODevice::open(QIODevice::WriteOnly);
}

CbDeflateDevice::~CbDeflateDevice() { QIODevice::close(); }

void CbDeflateDevice::close() {
  if (!isOpen()) return;
  bool isDone = startPart(true);
  const char end[] = {char(checksum_ >> 24), char(checksum_ >> 16), char(checksum_ >> 8), char(checksum_)};
  isDone = isDone && writeToTarget({end, sizeof end});
  const QString reason = errorString();
  QIODevice::close();
  if (!isDone) throw CbExceptionStream(reason);
}

qint64 CbDeflateDevice::writeData(const char* data, qint64 size) {
  for (qint64 begin = 0; begin < size;) {
    if (input_.isEmpty()) input_.reserve(std::min<qint64>(c_partSize, std::max<qint64>(size, c_bufferSize)));
    const qint64 count = std::min<qint64>(size - begin, c_partSize - input_.size());
    input_.append(data + begin, count);
    begin += count;
    if (input_.size() == c_partSize && !startPart(false)) return -1;
  }
  return size;
}

/// Parts are raw deflate data that end at a whole byte, so that one can follow the other.
CbDeflateDevice::SPart CbDeflateDevice::deflatePart(const QByteArray& input, const QByteArray& before, int level,
                                                    bool isLast) {
  const auto bytes = [](const QByteArray& array) { return reinterpret_cast<const Bytef*>(array.constData()); };
  z_stream zlib{};
  if (deflateInit2(&zlib, level, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK) {
    throw CbException("Compressing cannot start.");
  }
  deflateSetDictionary(&zlib, bytes(before), uInt(before.size()));
  QByteArray output(qsizetype(deflateBound(&zlib, uLong(input.size()))) + 16, Qt::Uninitialized);
  zlib.next_in = const_cast<Bytef*>(bytes(input));
  zlib.avail_in = uInt(input.size());
  zlib.next_out = reinterpret_cast<Bytef*>(output.data());
  zlib.avail_out = uInt(output.size());
  deflate(&zlib, isLast ? Z_FINISH : Z_SYNC_FLUSH);
  output.truncate(qsizetype(zlib.total_out));
  deflateEnd(&zlib);
  return {output, uint32_t(adler32(1, bytes(input), uInt(input.size()))), size_t(input.size())};
}

/// The last part waits until all are written.
bool CbDeflateDevice::startPart(bool isLast) {
  const auto policy = isLast && parts_.empty() ? std::launch::deferred : std::launch::async;
  const QByteArray end = input_.right(c_windowSize);
  parts_.push_back(std::async(policy, deflatePart, std::move(input_), std::move(before_), level_, isLast));
  input_ = {};
  before_ = end;
  while (!parts_.empty() && (isLast || parts_.size() > std::max(2u, std::thread::hardware_concurrency()))) {
    if (!writePart()) return false;
  }
  return true;
}

bool CbDeflateDevice::writePart() {
  static constexpr char c_header[] = {0x78, 0x01};
  const SPart part = parts_.front().get();
  parts_.pop_front();
  checksum_ = uint32_t(adler32_combine(checksum_, part.checksum, z_off_t(part.inputSize)));
  return (std::exchange(hasBegun_, true) || writeToTarget({c_header, sizeof c_header})) && writeToTarget(part.content);
}

/// After a failure the stream has a gap, so nothing more is written.
bool CbDeflateDevice::writeToTarget(QByteArrayView bytes) {
  try {
    if (!hasFailed_) KvFileSystem::Write(target_, bytes);
  } catch (const CbExceptionStream& failure) {
    setErrorString(failure.GetText());
    hasFailed_ = true;
  }
  return !hasFailed_;
}

CbInflateDevice::CbInflateDevice(QIODevice& source) : source_(source), zlib_(new z_stream_s{}) {
  if (inflateInit(zlib_.get()) != Z_OK) throw CbException("Decompressing cannot start.");
  QIODevice::open(QIODevice::ReadOnly);
}

CbInflateDevice::~CbInflateDevice() {
  inflateEnd(zlib_.get());
  QIODevice::close();
}

void CbInflateDevice::VerifyEnd() {
  char next;
  const qint64 count = read(&next, 1);
  if (count > 0) throw CbExceptionStream("The data is damaged: it goes on behind its end.");
  if (!ended_) throw CbExceptionStream("Reading failed: " + errorString());
}

qint64 CbInflateDevice::fail(const char* text) {
  failed_ = true;
  setErrorString(QString::fromLatin1(text));
  return -1;
}

qint64 CbInflateDevice::readData(char* data, qint64 size) {
  if (failed_) return -1;
  qint64 done = 0;
  while (done < size && !ended_) {
    if (zlib_->avail_in == 0) {
      input_ = source_.read(c_bufferSize);
      if (input_.isEmpty()) return fail("The compressed data ends too early.");
      zlib_->next_in = reinterpret_cast<Bytef*>(input_.data());
      zlib_->avail_in = uInt(input_.size());
    }
    zlib_->next_out = reinterpret_cast<Bytef*>(data + done);
    zlib_->avail_out = uInt(std::min<qint64>(size - done, 1 << 30));
    const uInt room = zlib_->avail_out;
    const int result = inflate(zlib_.get(), Z_NO_FLUSH);
    done += room - zlib_->avail_out;
    if (zlib_->total_out > c_freelyInflated + c_largestRatio * zlib_->total_in) {
      return fail("The compressed data is far too large.");
    }
    if (result == Z_STREAM_END) {
      if (zlib_->avail_in > 0 || !source_.atEnd()) return fail("Something follows the compressed data.");
      ended_ = true;
    } else if (result != Z_OK && result != Z_BUF_ERROR) {
      return fail("The compressed data is damaged.");
    }
  }
  return done;
}
