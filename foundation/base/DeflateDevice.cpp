#include "foundation/base/DeflateDevice.h"

#include <zlib.h>

#include "foundation/base/Exception.h"

namespace {
constexpr size_t c_bufferSize = 65536;
}

CbDeflateDevice::CbDeflateDevice(QIODevice& target, int level) : target_(target), zlib_(new z_stream_s{}) {
  if (deflateInit(zlib_.get(), level) != Z_OK) throw CbException("Compressing cannot start.");
  input_.reserve(c_bufferSize);
  QIODevice::open(QIODevice::WriteOnly);
}

CbDeflateDevice::~CbDeflateDevice() {
  deflateEnd(zlib_.get());
  QIODevice::close();
}

void CbDeflateDevice::close() {
  if (!isOpen()) return;
  const bool isDone = deflateInput(Z_FINISH);
  QIODevice::close();
  if (!isDone) throw CbExceptionStream(QStringLiteral("Writing failed: %1").arg(target_.errorString()));
}

qint64 CbDeflateDevice::writeData(const char* data, qint64 size) {
  // Records come in pieces of a few bytes: they are collected before each call of zlib.
  for (qint64 begin = 0; begin < size;) {
    const qint64 count = std::min<qint64>(size - begin, qint64(c_bufferSize) - input_.size());
    input_.append(data + begin, count);
    begin += count;
    if (size_t(input_.size()) == c_bufferSize && !deflateInput(Z_NO_FLUSH)) return -1;
  }
  return size;
}

bool CbDeflateDevice::deflateInput(int flush) {
  char output[c_bufferSize];
  zlib_->next_in = reinterpret_cast<Bytef*>(input_.data());
  zlib_->avail_in = uInt(input_.size());
  do {
    zlib_->next_out = reinterpret_cast<Bytef*>(output);
    zlib_->avail_out = sizeof output;
    deflate(zlib_.get(), flush);
    const qint64 count = qint64(sizeof output - zlib_->avail_out);
    if (target_.write(output, count) != count) {
      setErrorString(target_.errorString());
      return false;
    }
  } while (zlib_->avail_out == 0);
  input_.resize(0);
  return true;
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
  if (!ended_) throw CbExceptionStream(QStringLiteral("Reading failed: %1").arg(errorString()));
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
    if (result == Z_STREAM_END) {
      if (zlib_->avail_in > 0 || !source_.atEnd()) return fail("Something follows the compressed data.");
      ended_ = true;
    } else if (result != Z_OK && result != Z_BUF_ERROR) {
      return fail("The compressed data is damaged.");
    }
  }
  return done;
}
