#pragma once

#include <QIODevice>
#include <deque>
#include <future>
#include <memory>

struct z_stream_s;

/// Writes one zlib stream into another open device. Ready for writing from the start. Large data are compressed on
/// several threads; the result does not depend on their number.
class CbDeflateDevice : public QIODevice {
 public:
  /// Level 1 makes meshes three times as fast as the default level, for 3 % more bytes.
  explicit CbDeflateDevice(QIODevice& target, int level = 1);
  ~CbDeflateDevice() override;  // without close() the stream has no end and does not read back

  void close() override;  // writes the end; throws CbExceptionStream when that fails
  bool isSequential() const override { return true; }

 protected:
  qint64 readData(char*, qint64) override { return -1; }
  qint64 writeData(const char* data, qint64 size) override;

 private:
  struct SPart {
    QByteArray content;
    uint32_t checksum;
    size_t inputSize;
  };
  static SPart deflatePart(const QByteArray& input, const QByteArray& before, int level, bool isLast);
  bool startPart(bool isLast);
  bool writePart();
  bool writeToTarget(QByteArrayView bytes);

  QIODevice& target_;
  const int level_;
  QByteArray input_, before_;             // the next part; the end of the one before it
  std::deque<std::future<SPart>> parts_;  // in their order
  uint32_t checksum_ = 1;
  bool hasBegun_ = false, hasFailed_ = false;
};

/// Reads one zlib stream from another open device. Reading fails when the stream is damaged, ends early or when
/// anything follows it, and when it inflates beyond all reason: to more than 16 MB plus 30 times the compressed bytes
/// read so far (meshes reach about 3 times). Ready for reading from the start.
class CbInflateDevice : public QIODevice {
 public:
  explicit CbInflateDevice(QIODevice& source);
  ~CbInflateDevice() override;

  /// Throws CbExceptionStream unless everything was read and the stream ended well. Its checksum comes last: call this
  /// after the last value.
  void VerifyEnd();
  bool isSequential() const override { return true; }

 protected:
  qint64 readData(char* data, qint64 size) override;
  qint64 writeData(const char*, qint64) override { return -1; }

 private:
  qint64 fail(const char* text);

  QIODevice& source_;
  std::unique_ptr<z_stream_s> zlib_;
  QByteArray input_;
  bool ended_ = false;
  bool failed_ = false;
};
