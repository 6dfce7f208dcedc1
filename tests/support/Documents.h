#pragma once

#include <QBuffer>

#include "foundation/base/DeflateDevice.h"
#include "foundation/base/StreamBinary.h"

/// Platform documents and preferences files in memory.
namespace TestDocuments {

template <class T>
QByteArray Write(const T& source) {
  QBuffer file;
  file.open(QIODevice::WriteOnly);
  source.WriteFile(file);
  return file.data();
}

template <class T>
void Read(T& target, QByteArray content) {
  QBuffer file(&content);
  file.open(QIODevice::ReadOnly);
  target.ReadFile(file);
}

/// A file as another version of the program wrote it: the body writes it value by value.
template <class Body>
QByteArray Make(const char* signature, uint32_t version, Body body) {
  QBuffer file;
  file.open(QIODevice::WriteOnly);
  file.write(QByteArray(signature).leftJustified(16, '\0'));
  CbDeflateDevice deflate(file);
  CbStreamWriteBinary stream(deflate);
  stream.WriteVersion(version);
  body(stream);
  deflate.close();
  return file.data();
}

}  // namespace TestDocuments
