#pragma once

#include <QIODevice>
#include <memory>

struct z_stream_s;

/// Writes one zlib stream into another open device. Ready for writing from the start.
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
  bool deflateInput(int flush);

  QIODevice& target_;
  std::unique_ptr<z_stream_s> zlib_;
  QByteArray input_;
};

/// Reads one zlib stream from another open device. Reading fails when the stream is damaged, ends early or when
/// anything follows it. Ready for reading from the start.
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
